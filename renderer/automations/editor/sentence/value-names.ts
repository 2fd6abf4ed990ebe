import { type AutomationStep, allSteps, type JsonValue } from '#shared/automations/program.ts';
import { asText, REFERENCE, referencesIn } from '#shared/automations/references.ts';
import { shorten } from '#shared/rich-text/plain-text.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';

/** What users read in place of references and ids. */

/** What a step has made, by the step's id; a field that it writes by that, a dot and the field's key. */
export type ResultNames = ReadonlyMap<string, string>;

export function resultNames(steps: readonly AutomationStep[], t: TextLookup): ResultNames {
  const names = new Map<string, string>();
  for (const step of allSteps(steps)) {
    if (step.kind !== 'tool' && step.kind !== 'ai') continue;
    names.set(step.id, step.gives || t('automationBlockResult', { label: step.label }));
    if (step.kind !== 'ai') continue;
    for (const [key, name] of Object.entries(step.fields ?? {})) names.set(`${step.id}.${key}`, name);
  }
  return names;
}

const NOTE_VALUES: Readonly<Record<string, string>> = {
  title: 'automationBlockNoteTitle',
  summary: 'automationBlockSummary',
  transcript: 'automationBlockTranscript',
  id: 'automationBlockThisNote',
  date: 'automationBlockNoteDate',
  dateLabel: 'automationBlockNoteDate',
  folder: 'automationBlockNoteFolder',
  channel: 'automationBlockNoteChannel',
};

const RUN_VALUES: Readonly<Record<string, string>> = {
  now: 'automationBlockToday',
  live: 'automationBlockLive',
};

/** The name of what a reference stands for; empty for what a note doesn't have. */
export function chipName(reference: string, names: ResultNames, t: TextLookup): string {
  const [root = '', ...path] = reference.split('.');
  if (root === 'note') {
    const key = path.join('.');
    return Object.hasOwn(NOTE_VALUES, key) ? t(NOTE_VALUES[key] ?? '') : '';
  }
  if (Object.hasOwn(RUN_VALUES, root)) return t(RUN_VALUES[root] ?? '');
  const field = path.length > 0 && names.get(reference);
  if (field) return field;
  const name = root === 'item' ? t('automationBlockItem') : (names.get(root) ?? root);
  // Where a value lies deeper in a service's reply says nothing to the user.
  return path.length === 1 ? `${name} · ${path[0]}` : name;
}

/** Names the value behind a reference in double braces. */
export type ValueLabel = (value: string) => string;

export const valueLabel =
  (names: ResultNames, t: TextLookup): ValueLabel =>
  (value) =>
    chipName(referencesIn(value)[0] ?? '', names, t) || value;

/** Longer ones are cut: chips stand in a sentence. */
const MAX_VALUE_CHARS = 60;

export const readable = (value: JsonValue, names: ResultNames, t: TextLookup): string =>
  shorten(wholeReadable(value, names, t), MAX_VALUE_CHARS);

export function wholeReadable(value: JsonValue, names: ResultNames, t: TextLookup): string {
  const text = asText(value).replace(/[*~`]/g, '');
  return text.replace(REFERENCE, (_, reference: string) => {
    const name = chipName(reference, names, t);
    return name && `「${name}」`;
  });
}

/** The names under which the references of a text stand while it is edited, each its own. */
function editingNames(words: string, nameOf: (reference: string) => string): Map<string, string> {
  const references = new Map<string, string>();
  for (const reference of new Set(referencesIn(words))) {
    const name = nameOf(reference) || reference;
    let own = name;
    for (let number = 2; references.has(own); number++) own = `${name} ${number}`;
    references.set(own, reference);
  }
  return references;
}

/** Brackets keep a name apart from the same word typed by the user. */
export function textForEditing(words: string, nameOf: (reference: string) => string): string {
  const names = new Map([...editingNames(words, nameOf)].map(([name, reference]) => [reference, name]));
  return words.replace(REFERENCE, (_, reference: string) => `「${names.get(reference)}」`);
}

export function textFromEditing(
  edited: string,
  words: string,
  nameOf: (reference: string) => string,
): string {
  const references = editingNames(words, nameOf);
  return edited.replace(/「([^「」]*)」/g, (bracketed, name: string) => {
    const reference = references.get(name);
    return reference === undefined ? bracketed : `{{${reference}}}`;
  });
}

/** For an argument that nobody has named: "parent_page_id" is the parent page. */
export function argumentName(argument: string): string {
  const words = argument
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .replace(/[_-]+/g, ' ')
    .toLowerCase()
    .trim();
  return words.replace(/ ids?$/, '') || argument;
}
