/*
 * Checks at run time that an unknown value has the shape of an automation program, and turns a
 * failed check into lines that name the place and the fault. The step schema and the list schema
 * refer to each other, so repeat and check steps may nest to any depth. The yes-or-no guard and
 * the issue lines read the same root schema, so they agree on what passes. Note scopes are
 * narrowed by hand instead, and a bad one throws.
 */
import * as v from 'valibot';
import {
  type AutomationProgram,
  type AutomationScope,
  CONDITION_TESTS,
  type JsonValue,
  type ProgramCondition,
} from './program.ts';

/** Models write programs by these descriptions. What a program holds beside the named fields is kept. */

const text = v.pipe(v.string(), v.minLength(1));
const described = <Schema extends v.GenericSchema>(schema: Schema, description: string) =>
  v.pipe(schema, v.description(description));

/**
 * Lazy, since the schema contains itself: the inner lookup waits until a value is checked. The
 * written type is needed because TypeScript can't infer a constant from its own initializer.
 */
const json: v.GenericSchema<JsonValue> = v.lazy(() =>
  v.union([v.string(), v.number(), v.boolean(), v.null(), v.array(json), v.record(v.string(), json)]),
);

const step = {
  id: described(text, 'Unique id, like s1. Later steps use {{s1}}.'),
  label: described(text, "A few words for the step's block, in the user's language."),
};
const texts = {
  gives: v.optional(
    described(
      v.string(),
      "Its result's short name in the user's language, like 찾은 글 or Notion 문서, shown where later steps use it.",
    ),
  ),
  sentence: v.optional(
    described(
      v.string(),
      "The step as one sentence in the user's language, every value it uses as a placeholder: {argument} (or a path into one, like {pages.0.properties.title}), an AI step's {input}.",
    ),
  ),
};
const names = v.record(v.string(), v.string());

/**
 * `satisfies` lets the compiler hold this schema against ProgramCondition while keeping its
 * narrower inferred type.
 */
const condition = v.object({
  value: v.string(),
  test: v.picklist(CONDITION_TESTS),
  text: v.optional(v.string()),
}) satisfies v.GenericSchema<ProgramCondition>;

/**
 * Lazy because anyStep is declared further down; reading it here at once would throw while the
 * module loads. The minimum length holds at each level, so an empty repeat or check branch is
 * refused just like an empty program.
 */
const steps: v.GenericSchema = v.lazy(() => v.pipe(v.array(anyStep), v.minLength(1)));

/**
 * The value of `kind` picks the one schema to check against, so a faulty tool step isn't also
 * measured as an AI step. A kind outside these five is refused.
 */
const anyStep = v.variant('kind', [
  v.object({
    kind: v.literal('tool'),
    ...step,
    service: text,
    tool: text,
    args: v.record(v.string(), json),
    ...texts,
    argLabels: v.optional(
      described(names, 'A readable name for each argument that holds an id, like 「회의록」 DB.'),
    ),
    argNames: v.optional(
      described(names, "Each argument's name in the user's language, like 채널 for channel_id."),
    ),
    once: v.optional(described(v.boolean(), "While recording: run on the recording's first batch only.")),
    reads: v.optional(v.boolean()),
  }),
  v.object({
    kind: v.literal('ai'),
    ...step,
    instruction: text,
    input: v.optional(described(v.string(), 'What it writes from; the note when left out.')),
    output: v.optional(v.picklist(['text', 'list'])),
    fields: v.optional(
      described(
        v.pipe(names, v.minEntries(1, 'fields names at least one field; leave it out for one text')),
        "Fields it writes instead of one text, by key with its name in the user's language, like { title: '제목', body: '본문' }; later steps use {{s3.title}}. Not with output list.",
      ),
    ),
    ...texts,
  }),
  v.object({
    kind: v.literal('repeat'),
    ...step,
    over: described(text, 'A reference to a list, like {{s2}}.'),
    steps,
  }),
  v.object({
    kind: v.literal('filter'),
    ...step,
    when: v.union([
      condition,
      v.object({
        join: v.picklist(['all', 'any']),
        conditions: v.pipe(v.array(condition), v.minLength(1)),
      }),
    ]),
  }),
  v.object({
    kind: v.literal('check'),
    ...step,
    key: described(text, 'What it is handled by, usually a reference like {{s2.id}}.'),
    // biome-ignore lint/suspicious/noThenProperty: nobody waits for a step; programs have named its branch so from the start
    then: steps,
  }),
]);

export const automationProgramSchema = v.object({ steps });

/**
 * The value itself is narrowed, not a parsed copy, so further fields survive here although
 * v.object leaves them out of its output. The compiler doesn't compare the schema with
 * AutomationProgram: change both together.
 */
export const isAutomationProgram = (value: unknown): value is AutomationProgram =>
  v.is(automationProgramSchema, value);

/** One line for each thing that is wrong: where, and what. */
export function programIssues(value: unknown): string[] {
  const { issues = [] } = v.safeParse(automationProgramSchema, value);
  // Wrapped in a function because flatMap also passes the index, which would land in `around`.
  return issues.flatMap((issue) => issueLines(issue));
}

/** Where a value may have several forms, only what is wrong inside them helps. */
function issueLines(issue: v.BaseIssue<unknown>, around?: string): string[] {
  // Issues inside a union have paths relative to the union's value, so the place reached so far
  // goes in front: `steps.0.when` and `test` give `steps.0.when.test`.
  const place = [around, v.getDotPath(issue)].filter(Boolean).join('.');
  // An inner issue without a path only says that the whole value has another type. If no others
  // remain, the union's own message is used.
  const inner = (issue.issues ?? []).filter((one) => v.getDotPath(one));
  return inner.length > 0 ? inner.flatMap((one) => issueLines(one, place)) : [`${place}: ${issue.message}`];
}

/** Nothing means the user's own notes. */
export function validScope(scope: unknown): AutomationScope {
  // Null counts as left out, like undefined. A bare string such as 'personal' has no `kind` and
  // ends at the throw.
  const { kind, workspaceId } = (scope ?? { kind: 'personal' }) as Partial<Record<string, unknown>>;
  if (kind === 'personal') return { kind };
  if (kind === 'workspace' && typeof workspaceId === 'string' && workspaceId !== '') {
    // Built anew, so that further fields of the input don't travel along.
    return { kind, workspaceId };
  }
  throw new Error('Unknown note scope');
}
