/*
 * Compares an automation's program with the tools that exist, and labels its steps by them.
 * `checkProgram` walks the steps in order, nested ones included, and hands each tool step to
 * `toolProblems`, which holds its arguments against the tool's input schema. Problems are gathered
 * in one list, so a single pass reports them all. `withToolLabels` is independent of the check and
 * returns a new program.
 */
import { fromJSONSchema } from 'zod';
import { isPlainObject } from '../plain-object.ts';
import type { AutomationProgram, AutomationStep, JsonValue, ProgramToolInfo, ToolStep } from './program.ts';
import { referencesIn, rootOf, stepReferences } from './references.ts';

/** What is wrong with a program, beside its form. Its readers word it: a model takes it as it is. */
export type ProgramProblem = { readonly stepId: string } & (
  | { readonly kind: 'duplicate_id' | 'empty_repeat' | 'empty_branch' }
  | { readonly kind: 'unknown_reference'; readonly reference: string }
  | { readonly kind: 'unknown_tool'; readonly tool: string }
  | { readonly kind: 'missing_argument' | 'unknown_argument'; readonly argument: string }
  | { readonly kind: 'invalid_argument'; readonly argument: string; readonly problems: readonly string[] }
);

/** Why a value doesn't fit a JSON Schema. A schema that can't be read refuses nothing. */
export function schemaProblems(jsonSchema: unknown, value: unknown): string[] {
  let schema: ReturnType<typeof fromJSONSchema>;
  try {
    schema = fromJSONSchema(jsonSchema as Parameters<typeof fromJSONSchema>[0]);
  } catch {
    return [];
  }
  const issues = schema.safeParse(value).error?.issues ?? [];
  // The path leads to the part that is wrong: `['to', 0]` becomes `to.0: ` before the message. A
  // problem with the value as a whole has an empty path and stands without a prefix.
  return issues.map(({ path, message }) => (path.length > 0 ? `${path.join('.')}: ${message}` : message));
}

export const requiredArguments = (inputSchema: unknown): string[] =>
  isPlainObject(inputSchema) && Array.isArray(inputSchema.required) ? inputSchema.required : [];

export const propertiesOf = (inputSchema: unknown): Record<string, unknown> =>
  isPlainObject(inputSchema) && isPlainObject(inputSchema.properties) ? inputSchema.properties : {};

/** Undefined for a tool that takes others than those it names. */
function knownArguments(inputSchema: unknown): string[] | undefined {
  // Undefined and an empty list differ: the first turns the check for unknown arguments off, the
  // second refuses every argument.
  if (!isPlainObject(inputSchema) || !isPlainObject(inputSchema.properties)) return undefined;
  const { properties, additionalProperties } = inputSchema;
  // Both `true` and a schema for further arguments count as taking others. A schema that says
  // nothing is read as closed, which is stricter than JSON Schema itself.
  const takesOthers = additionalProperties !== undefined && additionalProperties !== false;
  return takesOthers ? undefined : Object.keys(properties);
}

const findTool = (tools: readonly ProgramToolInfo[], { service, tool }: ToolStep) =>
  tools.find((one) => one.service === service && one.name === tool);

export function checkProgram(
  { steps }: AutomationProgram,
  tools: readonly ProgramToolInfo[],
): ProgramProblem[] {
  const problems: ProgramProblem[] = [];
  // One set for the whole program, so an id may not return even in another branch.
  const seen = new Set<string>();

  const walk = (list: readonly AutomationStep[], reachable: ReadonlySet<string>, inRepeat: boolean) => {
    // A copy for each list: steps inside a repeat or branch see what came before it, but their own
    // ids stay unknown to the steps after it.
    const known = new Set(reachable);
    for (const step of list) {
      const stepId = step.id;
      if (seen.has(stepId)) problems.push({ stepId, kind: 'duplicate_id' });
      seen.add(stepId);
      for (const reference of stepReferences(step)) {
        const root = rootOf(reference);
        // `item` exists only inside a repeat, and a check nested in one passes that on.
        const isFine = ['note', 'now', 'live'].includes(root) || (root === 'item' && inRepeat);
        if (!isFine && !known.has(root)) problems.push({ stepId, kind: 'unknown_reference', reference });
      }
      if (step.kind === 'tool') problems.push(...toolProblems(step, tools));
      if (step.kind === 'repeat') {
        if (step.steps.length === 0) problems.push({ stepId, kind: 'empty_repeat' });
        walk(step.steps, known, true);
      }
      if (step.kind === 'check') {
        if (step.then.length === 0) problems.push({ stepId, kind: 'empty_branch' });
        walk(step.then, known, inRepeat);
      }
      // Added last, so neither a step itself nor the steps nested in it can refer to its id. For
      // steps a, b, a reference to `b` in a is a problem, and one to `a` in b is fine.
      known.add(stepId);
    }
  };
  walk(steps, new Set(), false);
  return problems;
}

function toolProblems(step: ToolStep, tools: readonly ProgramToolInfo[]): ProgramProblem[] {
  const { id: stepId, args } = step;
  const tool = findTool(tools, step);
  // Without the tool there is no schema, so its arguments can't be judged.
  if (!tool) return [{ stepId, kind: 'unknown_tool', tool: step.tool }];
  const problems: ProgramProblem[] = requiredArguments(tool.inputSchema)
    .filter((argument) => !Object.hasOwn(args, argument))
    .map((argument) => ({ stepId, kind: 'missing_argument', argument }));
  const known = knownArguments(tool.inputSchema);
  const properties = propertiesOf(tool.inputSchema);
  for (const [argument, value] of Object.entries(args)) {
    if (known && !known.includes(argument)) problems.push({ stepId, kind: 'unknown_argument', argument });
    // A value with a reference in it isn't final yet, so its schema can't be applied. An argument
    // without a schema of its own has nothing to be held against.
    if (!Object.hasOwn(properties, argument) || referencesIn(value as JsonValue).length > 0) continue;
    const wrong = schemaProblems(properties[argument], value);
    if (wrong.length > 0) problems.push({ stepId, kind: 'invalid_argument', argument, problems: wrong });
  }
  return problems;
}

/** Marks the steps whose tools only read, as these say themselves. */
export function withToolLabels(
  program: AutomationProgram,
  tools: readonly ProgramToolInfo[],
): AutomationProgram {
  // Goes into repeats and branches and copies each step it changes, so the given program stays as
  // it was.
  const label = (step: AutomationStep): AutomationStep => {
    if (step.kind === 'repeat') return { ...step, steps: step.steps.map(label) };
    // biome-ignore lint/suspicious/noThenProperty: a step's branch
    if (step.kind === 'check') return { ...step, then: step.then.map(label) };
    if (step.kind !== 'tool') return step;
    // The old mark is dropped first; otherwise a step whose tool is gone or no longer says whether
    // it reads would keep a stale one.
    const { reads: _, ...unmarked } = step;
    const readOnly = findTool(tools, step)?.readOnly;
    return readOnly === undefined ? unmarked : { ...unmarked, reads: readOnly };
  };
  return { ...program, steps: program.steps.map(label) };
}
