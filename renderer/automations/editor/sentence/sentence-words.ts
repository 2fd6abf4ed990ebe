/*
 * Turns a step into lines of text and chips. Three sources are tried in turn: the sentence that
 * the step carries, the translated template for its tool, and last its label, with chips cut in
 * where their names occur. The first two share a resolver that maps each placeholder to a slot or
 * a fixed word, and one placeholder that leads nowhere discards the whole sentence. Slots that no
 * line shows are returned as rest, so they stay within reach of the user.
 */
import { asText, fieldOf } from '#shared/automations/references.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';
import { placeInName } from '../places.ts';
import { fitParticle } from './particles.ts';
import { type SentenceStep, type Slot, samePath, slotOf } from './slots.ts';
import type { ResultNames } from './value-names.ts';

/** A step as a sentence: its words, with the pieces that the user changes between them. */

/** A word that the step holds and nobody changes here. */
export interface FixedWord {
  readonly kind: 'fixed';
  readonly name: string;
}

export type SentencePart = string | Slot | FixedWord;
export type SentenceLine = readonly SentencePart[];

export interface StepWords {
  /** The sentence, and what goes under it. */
  readonly lines: readonly SentenceLine[];
  /** What no line says. */
  readonly rest: readonly Slot[];
}

type TemplateOf = (args: Readonly<Record<string, unknown>>) => readonly string[] | undefined;

/** The sentences of tools that programs often use, one text a line. */
const TEMPLATES: Readonly<Record<string, TemplateOf>> = {
  'slack/slack_send_message': ({ thread_ts }) => [thread_ts ? 'slackReply' : 'slackPost'],
  'slack/slack_read_channel': () => ['slackRead'],
  'notion/notion-create-pages': (args) =>
    fieldOf(args as never, ['pages', '0', 'content']) ? ['notionCreate', 'contentLine'] : ['notionCreate'],
  'notion/notion-update-page': ({ command }) => (command === 'insert_content' ? ['notionAppend'] : undefined),
  'github/issue_write': ({ method, body }) => {
    // Only creating an issue has a template. For another method the step relies on its own
    // sentence or, failing that, its label.
    if (method !== 'create') return undefined;
    return body === undefined ? ['githubIssue'] : ['githubIssue', 'bodyLine'];
  },
  'github/add_issue_comment': () => ['githubComment'],
  'github/list_issues': () => ['githubListIssues'],
  'orvo/orvo_append_to_note': () => ['orvoAppend'],
};

export function stepTemplate(step: SentenceStep): string[] | undefined {
  // False for an AI step, which then takes the one template named ai. A tool without an entry
  // gives undefined.
  const tool = step.kind === 'tool' && `${step.service}/${step.tool}`;
  const lines = tool
    ? Object.hasOwn(TEMPLATES, tool) && step.kind === 'tool'
      ? TEMPLATES[tool]?.(step.args)
      : undefined
    : ['ai'];
  // A Slack message without thread_ts becomes automationSentence_slackPost, which is a key to
  // translate and not yet a sentence.
  return lines?.map((line) => `automationSentence_${line}`);
}

interface Placeholder {
  /** Names an argument, what lies inside one, or what an argument is called. */
  readonly path?: string | undefined;
  readonly reference?: string | undefined;
}

type Resolve = (placeholder: Placeholder) => Slot | FixedWord | undefined;

/**
 * Makes {{ s2 }} and {{s2}} count as the same reference.
 */
const unspaced = (text: string) => text.replace(/\s+/g, '');

export function resolver(
  step: SentenceStep,
  slots: readonly Slot[],
  names: ResultNames,
  t: TextLookup,
): Resolve {
  const withReference = (reference: string) =>
    slots.find((slot) => slot.kind === 'value' && unspaced(slot.reference) === unspaced(reference));
  return ({ path, reference }) => {
    if (reference) return withReference(reference);
    if (!path) return undefined;
    // A placeholder may also say the name that a slot shows, but a match by path or argument goes
    // first.
    const named = slots.find(({ name }) => name === path);
    if (step.kind === 'ai') return slots.find((slot) => samePath(slot.path, [path])) ?? named;

    const { args, argNames = {}, argLabels } = step;
    const isArgument = Object.hasOwn(args, path.split('.', 1)[0] ?? '');
    // {channel_id} is a key of the arguments and is used as it stands. {채널} isn't, so the argument
    // that argNames calls 채널 is looked for, which leads to channel_id again.
    const key = isArgument ? path : Object.keys(args).find((argument) => argNames[argument] === path);
    if (key === undefined) return named;
    const segments = key.split('.');
    const value = fieldOf(args, segments);
    // An argument without a value can't be said, so the sentence is given up.
    if (value === undefined) return undefined;
    // The dot added to both sides compares whole segments: the key page takes in page.title but
    // not page_id.
    const inside = slots.filter((slot) => `${slot.path.join('.')}.`.startsWith(`${key}.`));
    // Of several the sentence can't say which it means.
    if (inside.length > 0) return inside.length === 1 ? inside[0] : undefined;
    const label = argLabels?.[key];
    if (label !== undefined) return { kind: 'fixed', name: label };
    if (typeof value === 'string') return slotOf(segments, value, names, t);
    // A number can be read but not changed here. Other values, such as a list or a flag, have no
    // word.
    return typeof value === 'number' ? { kind: 'fixed', name: asText(value) } : undefined;
  };
}

/**
 * The first form takes {{s1}} from its outer brace. Without it, the inner {s1} would be read as a
 * path.
 */
const PLACEHOLDER = /(?<reference>\{\{[^{}]*\}\})|\{(?<path>[^{}]*)\}/g;

/** Nothing when a placeholder leads nowhere. */
export function sentenceParts(sentence: string, resolve: Resolve): SentenceLine | undefined {
  const parts: SentencePart[] = [];
  let end = 0;
  for (const match of sentence.matchAll(PLACEHOLDER)) {
    const part = resolve({ path: match.groups?.path?.trim(), reference: match.groups?.reference });
    if (!part) return undefined;
    // Text goes in ahead of the part that follows it, so addText still finds the previous chip at
    // the end and can fit the particle to it.
    addText(parts, sentence.slice(end, match.index));
    parts.push(part);
    end = match.index + match[0].length;
  }
  addText(parts, sentence.slice(end));
  return parts;
}

function addText(parts: SentencePart[], text: string): void {
  if (text === '') return;
  const before = parts.at(-1);
  // The word that decides the particle is whole where the part has it, else name. After plain
  // text, or at the start of a line, there is no such word and the text stays as it is.
  const word = typeof before === 'object' && ('whole' in before ? before.whole : before.name);
  parts.push(word ? fitParticle(word, text) : text);
}

const isSlot = (part: SentencePart): part is Slot => typeof part === 'object' && part.kind !== 'fixed';
const isInstruction = (step: SentenceStep, slot: Slot) =>
  step.kind === 'ai' && slot.path[0] === 'instruction';

/** The step's own sentence when it says everything that can be changed, else the one for its tool. */
export function stepWords(
  step: SentenceStep,
  slots: readonly Slot[],
  names: ResultNames,
  t: TextLookup,
): StepWords | undefined {
  const template = stepTemplate(step);
  const resolve = resolver(step, slots, names, t);
  // Slots are compared as objects, so a line must hold the very slot from the list. An equal copy
  // would count as unsaid.
  const unsaid = (lines: readonly SentenceLine[]) =>
    slots.filter((slot) => !lines.some((line) => line.includes(slot)));

  const own = step.sentence && sentenceParts(step.sentence.trim().replace(/[.。]$/, ''), resolve);
  if (own && !repeatsAName(own)) {
    const left = unsaid([own]);
    const instruction = left.filter((slot) => isInstruction(step, slot));
    const places = left.filter(({ kind }) => kind === 'place' && !template);
    // The step's own sentence may leave out just two things: the instruction, which gets a line of
    // its own, and places of a tool that has no template. "Tell {channel_id}" leaves out the
    // message as well, so 0 + 0 isn't 1 and the template takes over.
    if (instruction.length + places.length === left.length) {
      return { lines: instruction.length > 0 ? [own, instruction] : [own], rest: places };
    }
  }

  const sentences = template?.map((key) => [key, t(key)] as const);
  // A text equal to its key is taken as one that isn't there.
  if (!sentences || sentences.some(([key, text]) => text === key)) return undefined;
  const lines = sentences.map(([, text]) => sentenceParts(text, resolve));
  if (!lines.every((line) => line !== undefined)) return undefined;
  return { lines, rest: unsaid(lines) };
}

/** "Post the summary 「summary」": the sentence was written for other values. */
function repeatsAName(line: SentenceLine): boolean {
  // Names of a single character are passed over, as they would turn up by chance in almost any
  // sentence.
  const names = line.flatMap((part) => (typeof part === 'string' || part.name.length < 2 ? [] : [part.name]));
  const said = line.filter((part) => typeof part === 'string').join(' ');
  return new Set(names).size < names.length || names.some((name) => said.includes(name));
}

/** Where no sentence fits: the step's name, with chips for what it names. */
export function stepSentence(
  label: string,
  slots: readonly Slot[],
): { parts: SentenceLine; rest: readonly Slot[] } {
  let parts: SentencePart[] = [label];
  const rest: Slot[] = [];
  for (const slot of slots) {
    const match = (part: SentencePart) =>
      typeof part === 'string' && slot.name.length > 1 ? placeInName(part, slot.name) : undefined;
    // Slots of kind text are never looked for in the name. Their index of -1 finds no part, which
    // sends them to rest.
    const index = slot.kind === 'text' ? -1 : parts.findIndex((part) => match(part) !== undefined);
    const text = parts[index];
    const found = text === undefined ? undefined : match(text);
    if (typeof text !== 'string' || !found) {
      rest.push(slot);
      continue;
    }
    // One string becomes up to three parts. "Tell #general" turns into "Tell ", the chip and an
    // empty string, which is dropped at the end. Later slots search only the strings that are
    // left.
    parts = parts.toSpliced(index, 1, text.slice(0, found.at), slot, text.slice(found.at + found.length));
  }
  return { parts: parts.filter((part) => part !== ''), rest };
}

export function wordsOfStep(
  step: SentenceStep,
  slots: readonly Slot[],
  names: ResultNames,
  t: TextLookup,
): StepWords {
  const words = stepWords(step, slots, names, t);
  if (words) return words;
  const { parts, rest } = stepSentence(step.label, slots);
  return { lines: [parts], rest };
}

/** Everything that a sentence offers to change. */
export const slotsOfWords = ({ lines, rest }: StepWords): Slot[] => [...lines.flat().filter(isSlot), ...rest];
