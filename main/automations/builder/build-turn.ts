/*
 * Runs one answer of the conversation in which an automation is made: the model works in steps
 * with tools until there is a single reply for the window. Tools with an execute function feed
 * their result back to the model, while the two that ask the user have none, and a valid call to
 * one hands the turn over. The reply is either set by a tool through the shared `reply` variable,
 * or read from the last step by answerOf. The tool list fetched at the start serves the lookups,
 * the program checks, the labels and the system prompt, so they all judge by the same set.
 */
import { generateText, stepCountIs, type ToolSet, tool } from 'ai';
import * as v from 'valibot';
import { toolInput } from '#main/chat/tools/tool-input.ts';
import { orvoProvider } from '#main/models/provider.ts';
import { getOrvoRequestOptions } from '#main/models/request-options.ts';
import type {
  BuilderContext,
  BuilderLookup,
  BuilderMessage,
  BuilderReply,
  BuilderTurn,
  ProposedAutomation,
} from '#shared/automations/builder.ts';
import { AUTOMATION_TRIGGERS, type AutomationTrigger, type JsonValue } from '#shared/automations/program.ts';
import { checkProgram, withToolLabels } from '#shared/automations/program-checks.ts';
import { programIssues } from '#shared/automations/program-schema.ts';
import { type McpService, PROGRAM_MCP_SERVICES } from '#shared/automations/services.ts';
import { AUTO_MODEL_ID } from '#shared/models/model-catalog.ts';
import { BUILDER_TIMEOUT_MS, MAX_BUILDER_STEPS, MAX_OPTIONS } from '../constants.ts';
import { programTools } from '../services/program-services.ts';
import { Lookups } from './lookups.ts';
import { recommendedLabel, toModelMessages } from './messages.ts';
import { systemPrompt } from './system-prompt.ts';

const filled = v.pipe(v.string(), v.minLength(1));
/**
 * Like `filled`, it refuses an empty string but lets a single space pass. The description is
 * schema metadata and takes no part in validation.
 */
const described = (description: string) => v.pipe(v.string(), v.minLength(1), v.description(description));
const services = Object.keys(PROGRAM_MCP_SERVICES) as McpService[];
const triggers = Object.keys(AUTOMATION_TRIGGERS) as AutomationTrigger[];

/**
 * `recommended` is free text that need not equal a label; answerOf matches it to an option
 * afterwards. Only the upper bound of the options is checked, so an empty list is valid and leads
 * to a question without a recommendation.
 */
const question = v.object({
  question: filled,
  options: v.pipe(
    v.array(
      v.object({ label: described('Plain words for a button: no Markdown.'), value: v.optional(v.string()) }),
    ),
    v.maxLength(MAX_OPTIONS),
    v.description(
      'EVERY candidate your lookup returned (up to 50), best first — not a selection, even when only a few seem to fit: the user sees 4 as buttons and searches all of them in a list.',
    ),
  ),
  recommended: v.optional(v.string()),
});
const connection = v.object({ service: v.picklist(services) });

/**
 * Handed back as a tool result and not thrown, so the model reads it and carries on within the
 * same turn.
 */
const NOTHING_PROPOSED = {
  ok: false,
  problem: 'Nothing is proposed yet: say so, and go on making it with the user.',
};

/** One answer to the user in the conversation in which an automation is made. */
export async function buildAutomationTurn(
  messages: readonly BuilderMessage[],
  context: BuilderContext,
  onLookups: (lookups: BuilderLookup[]) => void,
  signal: AbortSignal,
): Promise<BuilderTurn> {
  const all = await programTools();
  const lookups = new Lookups(context.noteId, onLookups);
  // Settled before the model runs, so a proposal made in this turn doesn't count. A try beside a
  // first propose_automation gets NOTHING_PROPOSED, and the proposal stays the reply.
  const hasProposal =
    Boolean(context.editing) || messages.some((one) => one.role === 'assistant' && one.kind === 'automation');
  // Written by the execute functions below and read by stopWhen after each step. One step can hold
  // several calls: register followed by try ends as try, and try followed by register stays try.
  let reply: BuilderReply | undefined;
  /** What the window does with the proposal ends the turn. */
  const ask = (asked: BuilderReply) => {
    // `reply` stays unset here, which keeps the loop going; setting it would end the turn with
    // nothing to try or register.
    if (!hasProposal) return NOTHING_PROPOSED;
    // Whoever wants both sees it run first.
    if (!reply || reply.kind === 'register') reply = asked;
    return { ok: true };
  };

  const tools = {
    tool_details: tool({
      description: 'Describes a tool and its arguments in full.',
      inputSchema: toolInput(v.object({ name: v.string() })),
      execute({ name }) {
        const found = all.find((one) => one.name === name);
        if (!found) return { error: `No tool named ${name}` };
        // Lookups.run holds back the first call of a tool that has a `method` argument until its
        // details were seen. Marking it here saves the model that extra round.
        lookups.known.add(name);
        return { description: found.description ?? '', inputSchema: found.inputSchema ?? {} };
      },
    }),
    lookup: tool({
      description:
        'Runs a read-only tool now to find real values (pages, databases, people, notes, folders).',
      inputSchema: toolInput(
        v.object({
          tool: v.picklist(all.filter(({ readOnly }) => readOnly).map(({ name }) => name)),
          args: v.record(v.string(), v.unknown()),
          label: described("A few words in the user's language, like 「GitHub 저장소 검색」."),
        }),
      ),
      execute({ tool: name, args, label }) {
        // The readOnly test repeats what the picklist already demands, so a tool that writes is
        // not run from here. The arguments were only checked to be a record so far; Lookups.run
        // checks them against the tool's own schema.
        const found = all.find((one) => one.name === name && one.readOnly);
        return found
          ? lookups.run(found, args as Record<string, JsonValue>, label)
          : { error: `No tool named ${name}` };
      },
    }),
    ask_connection: tool({
      description:
        'The request needs a service that is not connected: asks the user to connect it. Call it alone, before anything else about that service.',
      inputSchema: toolInput(connection),
    }),
    ask_user: tool({
      description: 'Asks the user one question and waits for the answer.',
      inputSchema: toolInput(question),
    }),
    try_automation: tool({
      description:
        'Tries the proposed automation on a past note, as the button 실행해 보기 does: for requests like 「한번 보내봐」. Call it alone.',
      inputSchema: toolInput(
        v.object({
          note: v.optional(v.pipe(v.string(), v.description('Its title, if the user names one.'))),
        }),
      ),
      // A title of nothing but spaces counts as none: " Waves " gives note "Waves", while "  "
      // gives a reply without the key.
      execute: ({ note }) => {
        const title = note?.trim();
        return ask({ role: 'assistant', kind: 'try', ...(title && { note: title }) });
      },
    }),
    register_automation: tool({
      description:
        'Registers the proposed automation, as the button 등록 does: for requests like 「등록해줘」. Call it alone.',
      inputSchema: toolInput(v.object({})),
      execute: () => ask({ role: 'assistant', kind: 'register' }),
    }),
    propose_automation: tool({
      description: 'Proposes the finished automation. Comes back with problems to fix, if any.',
      inputSchema: toolInput(
        v.object({
          name: filled,
          trigger: v.picklist(triggers),
          summary: described('One short sentence in everyday words.'),
          program_json: described('The program as JSON: {"steps": [...]}.'),
        }),
      ),
      // Problems are returned and not thrown, so the model can mend the program and propose again
      // in its next step. `about` holds the name, trigger and summary, which go into the
      // automation unchanged.
      execute({ program_json, ...about }) {
        let program: ProposedAutomation['program'];
        try {
          // The declared type is only assumed at this point: JSON.parse gives back anything, even
          // a number or null, and programIssues is the first to test the shape.
          program = JSON.parse(program_json);
        } catch {
          return { ok: false, problems: ['program_json is not valid JSON'] };
        }
        const issues = programIssues(program);
        // The second check runs only when the schema finds nothing. A program wrong in both shape
        // and content therefore needs at least two rounds of mending.
        const problems = issues.length > 0 ? issues : checkProgram(program, all);
        if (problems.length > 0) return { ok: false, problems };
        const automation = { ...about, program: withToolLabels(program, all) };
        // Unlike `ask`, this sets the reply without a condition, so a sound proposal replaces a
        // try or register from the same step.
        reply = { role: 'assistant', kind: 'automation', automation };
        return { ok: true };
      },
    }),
  } satisfies ToolSet;

  // A step without tool calls ends the loop by itself; otherwise any one of the stopWhen
  // conditions does. The call is aborted by the caller's signal or the time limit, whichever comes
  // first. buildTurn answers quietly only for its own signal, so running out of time reaches the
  // window as an error.
  const result = await generateText({
    model: orvoProvider.languageModel(AUTO_MODEL_ID),
    system: systemPrompt(all, context),
    messages: toModelMessages(messages),
    tools,
    stopWhen: [stepCountIs(MAX_BUILDER_STEPS), asksUser, () => reply !== undefined],
    abortSignal: AbortSignal.any([signal, AbortSignal.timeout(BUILDER_TIMEOUT_MS)]),
    ...getOrvoRequestOptions({ purpose: 'automation_plan', quotaHandling: 'dialog' }),
  });
  // A reply set by a tool goes first. answerOf isn't even called then, so a last step without text
  // can't turn a finished proposal into an error.
  return { lookups: lookups.shown(), reply: reply ?? answerOf(result) };
}

/**
 * The part of a step that the helpers read. The result of generateText has the same fields for its
 * last step, which is why answerOf can take it directly.
 */
interface Step {
  readonly text: string;
  readonly toolCalls: readonly { toolName: string; input?: unknown; invalid?: boolean | undefined }[];
}

/** A malformed call asks nothing: the model is told, and mends it. */
const callOf = ({ toolCalls }: Step, name: string) =>
  toolCalls.find(({ toolName, invalid }) => toolName === name && !invalid)?.input;

/**
 * Looking at the last step is enough, because a valid question in an earlier one would already
 * have ended the loop.
 */
const asksUser = ({ steps }: { steps: readonly Step[] }): boolean => {
  const last = steps.at(-1);
  return Boolean(last && (callOf(last, 'ask_connection') ?? callOf(last, 'ask_user')));
};

/**
 * Removes backticks and double asterisks, so "**general**" becomes "general". Single asterisks and
 * underscores stay.
 */
const plain = (text: string) => text.replace(/`|\*\*/g, '').trim();

/** The reply to the user in a model's last step. */
function answerOf(step: Step): BuilderReply {
  // When one step asks for both a connection and an answer, the connection wins and the question
  // is dropped. The casts rely on callOf skipping calls that failed their schema.
  const service = callOf(step, 'ask_connection');
  if (service)
    return { role: 'assistant', kind: 'connect', ...(service as v.InferOutput<typeof connection>) };
  const asked = callOf(step, 'ask_user') as v.InferOutput<typeof question> | undefined;
  if (!asked) {
    const text = step.text.trim();
    // The model may have used up its rounds.
    if (!text) throw new Error('The AI gave no answer');
    return { role: 'assistant', kind: 'text', text };
  }
  // Labels and the recommendation are stripped alike before they are compared, otherwise
  // "**Random**" would not match "random". The value of an option is passed on untouched.
  const options = asked.options.map((option) => ({ ...option, label: plain(option.label) }));
  const recommended = recommendedLabel(options, plain(asked.recommended ?? ''));
  return {
    role: 'assistant',
    kind: 'question',
    question: asked.question,
    options,
    ...(recommended !== undefined && { recommended }),
  };
}
