import { isPlainObject } from '../plain-object.ts';
import { type AutomationStep, conditionsOf, type JsonValue, type StepOutput } from './program.ts';

/** {{note.title}}, {{s2.results.0.id}}: values that a program takes from its note and its earlier steps. */

/** Columns of a table have names like "Due date". */
const FIELD = String.raw`[^\s.{}](?:[^.{}\n]*[^\s.{}])?`;
const PATH = String.raw`[\p{L}_][\p{L}\p{N}_]*(?:\.${FIELD})*`;

export const REFERENCE = new RegExp(String.raw`\{\{\s*(${PATH})\s*\}\}`, 'gu');
/** A text that is a reference and nothing else: its value stays a list, a record or a number. */
export const WHOLE_REFERENCE = new RegExp(String.raw`^\s*\{\{\s*(${PATH})\s*\}\}\s*$`, 'u');

export const NOTE_FIELDS = [
  'id',
  'title',
  'summary',
  'transcript',
  'date',
  'dateLabel',
  'folder',
  'channel',
] as const;
export const NOW_FIELDS = ['date', 'dateLabel'] as const;

export interface ProgramScope {
  readonly note: { readonly [Field in (typeof NOTE_FIELDS)[number]]?: string | undefined };
  readonly now?: { readonly [Field in (typeof NOW_FIELDS)[number]]: string } | undefined;
  /** What was said since the last batch, while a note is being recorded. */
  readonly live?: string | undefined;
  readonly item?: StepOutput | undefined;
  readonly steps: ReadonlyMap<string, StepOutput>;
}

export const rootOf = (reference: string): string => reference.split('.', 1)[0] ?? '';

export function lookUp(reference: string, scope: ProgramScope): JsonValue | undefined {
  const [root = '', ...path] = reference.split('.');
  switch (root) {
    case 'note':
      return path.length === 1 ? ownField(scope.note, NOTE_FIELDS, path[0]) : undefined;
    case 'now':
      return path.length === 1 ? ownField(scope.now ?? {}, NOW_FIELDS, path[0]) : undefined;
    case 'live':
      return path.length === 0 ? scope.live : undefined;
  }
  const output = root === 'item' ? scope.item : scope.steps.get(root);
  if (!output) return undefined;
  return path.length === 0 ? (output.json ?? output.text) : fieldOf(output.json, path);
}

function ownField(
  record: Readonly<Record<string, string | undefined>>,
  fields: readonly string[],
  name = '',
): string | undefined {
  return fields.includes(name) ? record[name] : undefined;
}

/** Walks into records by key and into lists by position. */
export function fieldOf(json: JsonValue | undefined, path: readonly string[]): JsonValue | undefined {
  let value: unknown = json;
  for (const segment of path) {
    if (Array.isArray(value)) value = /^\d+$/.test(segment) ? value[Number(segment)] : undefined;
    else if (isPlainObject(value) && Object.hasOwn(value, segment)) value = value[segment];
    else return undefined;
  }
  return value as JsonValue | undefined;
}

export function asText(value: JsonValue | undefined): string {
  if (typeof value === 'string') return value;
  return value === undefined || value === null ? '' : JSON.stringify(value);
}

export function resolveValue(value: JsonValue, scope: ProgramScope): JsonValue {
  if (typeof value === 'string') {
    const whole = WHOLE_REFERENCE.exec(value)?.[1];
    if (whole !== undefined) return lookUp(whole, scope) ?? '';
    return value.replace(REFERENCE, (_, reference: string) => asText(lookUp(reference, scope)));
  }
  if (Array.isArray(value)) return value.map((one: JsonValue) => resolveValue(one, scope));
  if (!isPlainObject(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, one]) => [key, resolveValue(one as JsonValue, scope)]),
  );
}

export const resolveText = (value: JsonValue, scope: ProgramScope): string =>
  asText(resolveValue(value, scope));

/** All of them in their order, repeated ones too. */
export function referencesIn(value: JsonValue): string[] {
  if (typeof value === 'string') return [...value.matchAll(REFERENCE)].map(([, path = '']) => path);
  if (typeof value !== 'object' || value === null) return [];
  return Object.values(value).flatMap(referencesIn);
}

/** Those that a step uses itself; steps inside it have their own. */
export function stepReferences(step: AutomationStep): string[] {
  switch (step.kind) {
    case 'tool':
      return referencesIn(step.args);
    case 'ai':
      return referencesIn([step.instruction, step.input ?? '']);
    case 'repeat':
      return referencesIn(step.over);
    case 'filter':
      return conditionsOf(step.when).flatMap(({ value, text = '' }) => referencesIn([value, text]));
    case 'check':
      return referencesIn(step.key);
    default:
      // A later version may know further kinds.
      return [];
  }
}
