import type { AiStep, JsonValue, ToolStep } from '#shared/automations/program.ts';
import { asText, fieldOf, referencesIn, WHOLE_REFERENCE } from '#shared/automations/references.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';
import { holdsPlace, renamed } from '../places.ts';
import { chipName, type ResultNames, readable, wholeReadable } from './value-names.ts';

/** The pieces of a step that the user changes where its sentence says them. */

export type SentenceStep = ToolStep | AiStep;

interface Piece {
  /** Leads into the arguments of a tool; "input" or "instruction" of an AI step. */
  readonly path: readonly string[];
  /** What its chip shows. */
  readonly name: string;
}

export interface TextSlot extends Piece {
  readonly kind: 'text';
  /** How the text reads in full: its end decides the particle behind it. */
  readonly whole: string;
}

/** An id that is picked by name. */
export interface PlaceSlot extends Piece {
  readonly kind: 'place';
}

/** A value that is made elsewhere. */
export interface ValueSlot extends Piece {
  readonly kind: 'value';
  /** In double braces, or the whole note. */
  readonly reference: string;
}

export type Slot = TextSlot | PlaceSlot | ValueSlot;

/** What an AI step reads when it names no input. Never stored, and nothing that anybody could type. */
export const NOTE_ALL = '\u0000note';

export const samePath = (path: readonly string[], other: readonly string[]): boolean =>
  path.join('.') === other.join('.');

export function sentenceSlots(step: SentenceStep, names: ResultNames, t: TextLookup): Slot[] {
  const slotFor = (path: readonly string[], text: string) => slotOf(path, text, names, t);
  if (step.kind === 'ai') {
    const input: Slot = step.input
      ? materialSlot(slotFor(['input'], step.input), step.input, names, t)
      : { kind: 'value', path: ['input'], name: t('automationFlowNoteAll'), reference: NOTE_ALL };
    const { instruction } = step;
    return instruction.trim() === '' ? [input] : [input, textSlot(['instruction'], instruction, names, t)];
  }
  return Object.entries(step.args).flatMap(([argument, value]): Slot[] => {
    const label = step.argLabels?.[argument];
    const isFixed = referencesIn(value).length === 0;
    if (isFixed && holdsPlace(step, argument))
      return [{ kind: 'place', path: [argument], name: label ?? '' }];
    // Fixed words inside a list or record belong to the tool's own form, unless the sentence names them.
    if (isFixed && (typeof value !== 'string' || value.trim() === '' || label !== undefined)) return [];
    return textsIn(value, [argument])
      .filter(([, text]) => typeof value === 'string' || referencesIn(text).length > 0)
      .map(([path, text]) => slotFor(path, text));
  });
}

/** Words around several values are only there to tell these apart. */
function materialSlot(slot: Slot, text: string, names: ResultNames, t: TextLookup): Slot {
  const values = referencesIn(text).map((reference) => chipName(reference, names, t));
  return slot.kind === 'text' && values.length > 0 ? { ...slot, name: values.join(' · ') } : slot;
}

const textSlot = (path: readonly string[], text: string, names: ResultNames, t: TextLookup): TextSlot => ({
  kind: 'text',
  path,
  name: readable(text, names, t),
  whole: wholeReadable(text, names, t),
});

export function slotOf(path: readonly string[], text: string, names: ResultNames, t: TextLookup): Slot {
  const reference = WHOLE_REFERENCE.exec(text)?.[1];
  if (reference === undefined) return textSlot(path, text, names, t);
  return { kind: 'value', path, name: chipName(reference, names, t), reference: `{{${reference}}}` };
}

function textsIn(value: JsonValue, path: readonly string[]): [path: readonly string[], text: string][] {
  if (typeof value === 'string') return [[path, value]];
  if (typeof value !== 'object' || value === null) return [];
  return Object.entries(value).flatMap(([key, inner]) => textsIn(inner, [...path, key]));
}

/** What a slot holds now. */
export function slotValue(step: SentenceStep, { path }: Pick<Slot, 'path'>): JsonValue | undefined {
  if (step.kind === 'tool') return fieldOf(step.args, path);
  return path[0] === 'input' ? step.input || NOTE_ALL : step.instruction;
}

export function withSlotValue(step: SentenceStep, { path }: Pick<Slot, 'path'>, text: string): SentenceStep {
  if (step.kind === 'tool') return { ...step, args: putAt(step.args, path, text) as ToolStep['args'] };
  if (path[0] === 'input') {
    const { input: _, ...reader } = step;
    return text === NOTE_ALL ? reader : { ...reader, input: text };
  }
  // A sentence that told the earlier instruction in its own words would now be wrong.
  const { sentence, ...rest } = step;
  const isSaid = sentence?.includes('{instruction}');
  return { ...rest, ...(isSaid && { sentence }), instruction: text };
}

/** A value picked from the list; a step that is named after the earlier one is renamed. */
export function withPickedValue(
  step: SentenceStep,
  slot: Slot,
  { value, label }: { value: string; label?: string | undefined },
): SentenceStep {
  const changed = withSlotValue(step, slot, value);
  return label ? { ...changed, label: renamed(changed.label, slot.name, label) } : changed;
}

function putAt(value: JsonValue, path: readonly string[], text: string): JsonValue {
  const [key, ...rest] = path;
  if (key === undefined) return text;
  if (Array.isArray(value)) return value.with(Number(key), putAt(value[Number(key)], rest, text));
  const record = isPlainObject(value) ? (value as Readonly<Record<string, JsonValue>>) : {};
  return { ...record, [key]: putAt(record[key] ?? '', rest, text) };
}

export const textOfSlot = (step: SentenceStep, slot: Slot): string => {
  const value = slotValue(step, slot);
  return value === NOTE_ALL ? '' : asText(value);
};
