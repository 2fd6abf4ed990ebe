/*
 * Runs the read-only calls of one turn and keeps a record of them for the window. A call is
 * checked against the tool's schema, sent back once if the tool's details are needed first, and
 * only then recorded and carried out. Failures become the result that the model reads, so it can
 * try again, and every change of a recorded lookup goes to the callback as a whole new list.
 */
import type { BuilderLookup } from '#shared/automations/builder.ts';
import type { JsonValue, ProgramToolInfo, ToolStep } from '#shared/automations/program.ts';
import { propertiesOf, schemaProblems } from '#shared/automations/program-checks.ts';
import { readableToolError, retriedFailures } from '#shared/chat/failed-calls.ts';
import { MAX_LOOKUP_CHARS, MAX_SHOWN_REPLY_CHARS } from '../constants.ts';
import { noteAccess } from '../notes/note-tools.ts';
import { callProgramTool } from '../services/program-services.ts';
import { argumentList } from './system-prompt.ts';

/** What a turn looks up in the user's services. */
export class Lookups {
  readonly #noteId: string;
  readonly #onChange: (lookups: BuilderLookup[]) => void;
  /**
   * Entries are replaced in place and never removed, so the position that a running lookup holds
   * stays right when others start beside it.
   */
  readonly #all: BuilderLookup[] = [];
  /** Tools whose details the model has seen in this turn. */
  readonly known = new Set<string>();

  constructor(noteId: string | undefined, onChange: (lookups: BuilderLookup[]) => void) {
    this.#noteId = noteId ?? '';
    this.#onChange = onChange;
  }

  /** Without those that the model has mended. */
  shown(): BuilderLookup[] {
    const retried = retriedFailures(
      this.#all,
      ({ tool, args }) => ({ tool, args }),
      ({ status }) => status === 'failed',
    );
    return this.#all.filter((_, place) => !retried.has(place));
  }

  /** Answers what the model is told: the reply, or what went wrong. */
  async run(tool: ProgramToolInfo, args: Record<string, JsonValue>, label: string): Promise<string | object> {
    const { service, name, description = '', inputSchema = {} } = tool;
    const problems = schemaProblems(inputSchema, args);
    // A refused call returns before it is recorded, so the window never shows it.
    if (problems.length > 0) {
      const takes = argumentList(inputSchema);
      return {
        error: `Wrong arguments for ${name}: ${problems.join('; ')}. It takes: ${takes} (* = required).`,
      };
    }
    // The short argument list can't tell which arguments belong to which method. The first call
    // therefore gets the full description, and as the name is marked before returning, the second
    // goes through.
    if (Object.hasOwn(propertiesOf(inputSchema), 'method') && !this.known.has(name)) {
      this.known.add(name);
      const error = `${name} takes other arguments for each method, described here. Call it again with the ones your method needs.`;
      return { error, description, inputSchema };
    }
    const lookup: BuilderLookup = { label, service, tool: name, args, status: 'running' };
    // push returns the new length, so the third lookup gets place 2.
    const place = this.#all.push(lookup) - 1;
    const tell = (change: Partial<BuilderLookup>) => {
      this.#all[place] = { ...lookup, ...change };
      this.#onChange(this.shown());
    };
    tell({});
    try {
      const step: ToolStep = { kind: 'tool', id: 'lookup', label: '', service, tool: name, args };
      const reply = await callProgramTool(step, args, { noteId: this.#noteId, notes: noteAccess });
      // The two cuts are separate: of a reply of 30,000 characters the window gets 2,000 and the
      // model 20,000.
      tell({ status: 'done', reply: reply.slice(0, MAX_SHOWN_REPLY_CHARS) });
      return reply.slice(0, MAX_LOOKUP_CHARS);
    } catch (failure) {
      const { message } = failure as Error;
      tell({ status: 'failed', reply: readableToolError(message).slice(0, MAX_SHOWN_REPLY_CHARS) });
      // The model gets the raw message with the description and schema, to mend its arguments; the
      // window got only the readable form.
      return { error: message, description, inputSchema };
    }
  }
}
