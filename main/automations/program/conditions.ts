/*
 * Decides whether conditions hold and reads loosely shaped values as lists, numbers or nothing. A
 * condition's source is resolved against the scope first, and its test then chooses how the result
 * is compared. Groups go through their conditions in order and stop at the first that settles
 * them; AI conditions cost a call to the write worker, the others are decided here. Loops and
 * number comparisons look for lists in the same way, so both see the same items.
 */
import {
  conditionsOf,
  type FilterStep,
  type JsonValue,
  type ProgramCondition,
} from '#shared/automations/program.ts';
import {
  asText,
  lookUp,
  type ProgramScope,
  resolveText,
  resolveValue,
  rootOf,
  WHOLE_REFERENCE,
} from '#shared/automations/references.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import type { ProgramWorkers } from './workers.ts';

/** The bullet with which written lists begin their lines. */
export const BULLET = '• ';

/**
 * Zero and false are something here, but saysNothing takes a falsy field of a record for nothing:
 * {"messages":[],"count":0} is empty, a bare 0 is not.
 */
const isEmpty = (value: JsonValue | undefined): boolean =>
  value === undefined ||
  value === null ||
  (typeof value === 'string' && value.trim() === '') ||
  (Array.isArray(value) && value.length === 0);

/** Tools say that they found nothing in many words: {"messages":[],"next_cursor":null}. */
const saysNothing = (value: unknown): boolean =>
  isPlainObject(value)
    ? Object.values(value).every((one) => !one || saysNothing(one))
    : isEmpty(value as JsonValue);

/** Tools answer a list inside of a record, beside its next page, say. */
const listIn = (value: JsonValue): readonly JsonValue[] | undefined =>
  [value, ...(isPlainObject(value) ? Object.values(value) : [])].find((one) => Array.isArray(one));

/** The root of the first reference that stands for a whole value and has nothing to give. */
export function emptySource(value: JsonValue, scope: ProgramScope): string | undefined {
  if (typeof value === 'string') {
    const reference = WHOLE_REFERENCE.exec(value)?.[1];
    return reference !== undefined && isEmpty(lookUp(reference, scope)) ? rootOf(reference) : undefined;
  }
  if (typeof value !== 'object' || value === null) return undefined;
  for (const one of Object.values(value)) {
    const source = emptySource(one, scope);
    if (source !== undefined) return source;
  }
  return undefined;
}

/** A text has an item on each line. */
export function listItems(value: JsonValue): readonly JsonValue[] {
  const list = listIn(value);
  if (list) return list;
  if (typeof value !== 'string') return isEmpty(value) ? [] : [value];
  return linesOf(value).map((line) => (line.startsWith(BULLET) ? line.slice(BULLET.length) : line));
}

const linesOf = (text: string) => text.split('\n').filter((line) => line.trim() !== '');

/** Lists, written ones too, count by their items, and nothing is none. */
function asNumber(value: JsonValue): number {
  const list = listIn(value);
  if (list) return list.length;
  const text = asText(value).trim();
  const lines = linesOf(text);
  // Bulleted text counts its lines, so two bullets give 2, and blank text has no lines and gives
  // 0. Plain words give NaN, with which both comparisons fail.
  return lines.every((line) => line.startsWith(BULLET)) ? lines.length : Number(text);
}

export function conditionHolds(
  { value: source, test, text: wanted = '' }: ProgramCondition,
  scope: ProgramScope,
): boolean {
  const value = resolveValue(source, scope);
  const text = asText(value).toLowerCase();
  const other = resolveText(wanted, scope).toLowerCase();
  // Number('') would be 0, so a blank bound is made NaN and neither comparison holds.
  const number = () => (other.trim() === '' ? Number.NaN : Number(other));
  switch (test) {
    case 'empty':
      return saysNothing(value);
    case 'not_empty':
      return !saysNothing(value);
    case 'contains':
      return text.includes(other);
    case 'not_contains':
      return !text.includes(other);
    case 'equals':
      return text.trim() === other.trim();
    case 'starts_with':
      return text.trim().startsWith(other.trim());
    case 'ends_with':
      return text.trim().endsWith(other.trim());
    case 'greater_than':
      return asNumber(value) > number();
    case 'less_than':
      return asNumber(value) < number();
    case 'before':
      // Text that is no date parses to NaN, so both 'before' and 'after' are false for it.
      return Date.parse(text.trim()) < Date.parse(other.trim());
    case 'after':
      return Date.parse(text.trim()) > Date.parse(other.trim());
    case 'ai':
      throw new Error('An AI condition is decided by the runner');
  }
}

/** Asks no further than it needs to. */
export async function whenHolds(
  when: FilterStep['when'],
  scope: ProgramScope,
  workers: Pick<ProgramWorkers, 'write'>,
): Promise<boolean> {
  // The result that settles the group early: true for 'any', false for 'all' and for a condition
  // on its own. If no condition gives it, the opposite is returned.
  const decidedBy = 'join' in when && when.join === 'any';
  for (const condition of conditionsOf(when)) {
    const holds =
      condition.test === 'ai' ? await judge(condition, scope, workers) : conditionHolds(condition, scope);
    if (holds === decidedBy) return decidedBy;
  }
  return !decidedBy;
}

async function judge(
  { value, text = '' }: ProgramCondition,
  scope: ProgramScope,
  { write }: Pick<ProgramWorkers, 'write'>,
): Promise<boolean> {
  const answer = await write({
    instruction: `Decide whether the material meets this criterion: ${resolveText(text, scope)}\nReply with only the English word "yes" or "no", whatever the language of the material.`,
    input: resolveText(value, scope),
  });
  // Quotes or asterisks before the word are let through, and the word boundary keeps out
  // "yesterday". Whatever else comes back, an empty answer too, counts as no.
  return /^\W*yes\b/i.test(answer);
}
