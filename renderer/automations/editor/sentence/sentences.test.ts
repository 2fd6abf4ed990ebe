/*
 * Checks how steps are put into words and how a change to those words gets back into the step.
 * Three sample steps, or variants of them, are read out as one line each, so a wrong chip,
 * particle or left-out value shows up in a plain comparison. The later tests take single pieces:
 * particles, edited values and the names of filters.
 */
import { expect, test } from 'vitest';
import type { AiStep, FilterStep, ToolStep } from '#shared/automations/program.ts';
import { textsOf } from '#tests/texts.ts';
import { whenSentence } from '../chips/conditions.ts';
import { fitParticle } from './particles.ts';
import { type SentencePart, wordsOfStep } from './sentence-words.ts';
import { NOTE_ALL, type SentenceStep, sentenceSlots, withPickedValue, withSlotValue } from './slots.ts';
import { resultNames, textForEditing, textFromEditing, valueLabel } from './value-names.ts';

/**
 * What it gives names its result, so chips for {{s1}} read 찾은 글 in either language.
 */
const found: ToolStep = {
  kind: 'tool',
  id: 's1',
  label: 'Find pages',
  gives: '찾은 글',
  service: 'notion',
  tool: 'notion-search',
  args: { query: 'plan' },
};
/**
 * The label says #general too, which lets the fallback to the name cut a chip out of it. The
 * argument names let a sentence say {채널}.
 */
const post: ToolStep = {
  kind: 'tool',
  id: 's2',
  label: 'Tell #general',
  service: 'slack',
  tool: 'slack_send_message',
  args: { channel_id: 'C1', message: '{{s1}}' },
  argNames: { channel_id: '채널', message: '메시지' },
  argLabels: { channel_id: '#general' },
};
/**
 * It has no input, which reads as the whole note, and no name for its result, which is therefore
 * called after the label.
 */
const write: AiStep = { kind: 'ai', id: 's3', label: 'Write', instruction: 'Sum it up' };

/** Chips stand in square brackets, and what the sentence leaves out behind a bar. */
function read(step: SentenceStep, language: 'en' | 'ko' = 'en'): string {
  const t = textsOf('common', language);
  // Names always come from the three samples, whichever variant is being read.
  const names = resultNames([found, post, write], t);
  const { lines, rest } = wordsOfStep(step, sentenceSlots(step, names, t), names, t);
  const say = (part: SentencePart) => (typeof part === 'string' ? part : `[${part.name}]`);
  const said = lines.map((line) => line.map(say).join('')).join(' / ');
  return rest.length > 0 ? `${said} | ${rest.map(say).join('')}` : said;
}

// The first text completes the test's title. In the Korean sentence 으로 becomes 로, because #general
// ends in l, which counts as ㄹ, and 를 becomes 을 after the consonant of 글. The full stop at its end
// is dropped.
test.each<[string, SentenceStep, string, 'ko'?]>([
  ['its tool', post, 'Send [찾은 글] to [#general]'],
  ['its tool, in Korean', post, '[#general]에 [찾은 글] 보내기', 'ko'],
  [
    'its own words',
    { ...post, sentence: '{채널}으로 {message}를 보내기.' },
    '[#general]로 [찾은 글]을 보내기',
    'ko',
  ],
  [
    'its tool, as its own words leave a value out',
    { ...post, sentence: 'Tell {channel_id}' },
    'Send [찾은 글] to [#general]',
  ],
  ['its name, as nothing fits', { ...post, tool: 'slack_wave' }, 'Tell [#general] | [찾은 글]'],
  ['what AI writes', write, 'Read [the whole note] and write [Sum it up]'],
  [
    'the instruction under its own words',
    { ...write, sentence: 'Shorten {input}' },
    'Shorten [the whole note] / [Sum it up]',
  ],
  [
    'several sources by their names',
    { ...write, input: 'A: {{s1}} B: {{note.title}}' },
    'Read [찾은 글 · note title] and write [Sum it up]',
  ],
  [
    'each value inside a list',
    {
      ...found,
      tool: 'notion-create-pages',
      args: {
        parent: { page_id: '' },
        pages: [{ properties: { title: 'On {{note.date}}' }, content: '{{s3}}' }],
      },
    },
    'Create the page [On 「note date」] in [] / with [Result of “Write”]',
  ],
])('a step reads by %s', (_, step, sentence, language) => {
  expect(read(step, language)).toBe(sentence);
});

test('particles follow the sound before them', () => {
  // Slack ends in a consonant sound and takes 으로, while GitHub counts as open and takes 로. 7 and
  // 서울 end in ㄹ, which also takes 로, with the closing bracket ignored. The 로 of 로그 is followed by
  // another syllable, so it is no particle and stays.
  const fitted = [
    ['Slack', '로'],
    ['GitHub', '으로'],
    ['7', '으로'],
    ['「서울」', '으로'],
    ['「부산」', '로'],
    ['글', '를'],
    ['2', '을'],
    ['글', '로그'],
  ];
  expect(fitted.map(([word = '', text = '']) => fitParticle(word, `${text} x`))).toEqual(
    ['으로', '로', '로', '로', '으로', '을', '를', '로그'].map((text) => `${text} x`),
  );
});

test('a value changes where it stands: in a list, in the words around it, in the name of its step', () => {
  const t = textsOf('common');
  const names = resultNames([found], t);
  const nested: ToolStep = {
    ...found,
    args: { pages: [{ content: '{{s1}}', icon: 'x' }] },
    label: 'Keep 찾은 글',
  };
  const [slot] = sentenceSlots(nested, names, t);
  if (!slot) throw new Error('No slot');
  // The reference deep in the list changes, the icon beside it is kept, and the label follows
  // because it said the old name.
  expect(withPickedValue(nested, slot, { value: '{{note.title}}', label: 'note title' })).toMatchObject({
    args: { pages: [{ content: '{{note.title}}', icon: 'x' }] },
    label: 'Keep note title',
  });

  const told = { ...write, sentence: 'Sum up {input}', input: '{{s1}}' };
  // Choosing the whole note removes the input instead of storing a value for it.
  expect(withSlotValue(told, { path: ['input'] }, NOTE_ALL)).not.toHaveProperty('input');
  // It told what the instruction was.
  expect(withSlotValue(told, { path: ['instruction'] }, 'Count the words')).not.toHaveProperty('sentence');

  // A reference that is said twice keeps one name, while another with the same name gets a number,
  // so the two can be told apart on the way back. {{ s2 }} returns without its spaces, and 「typed」
  // stays as words because no reference goes by it.
  const words = 'Of {{s1}} and {{ s2 }}, {{s1}}';
  const nameOf = () => 'the same';
  const edited = textForEditing(words, nameOf);
  expect(edited).toBe('Of 「the same」 and 「the same 2」, 「the same」');
  expect(textFromEditing(`${edited} 「typed」`, words, nameOf)).toBe(
    'Of {{s1}} and {{s2}}, {{s1}} 「typed」',
  );
});

test.each([
  ['en', "note title contains “Plan 「questions」” or questions isn't empty or folder contains “…”"],
  ['ko', '노트 제목 포함: Plan 「questions」 또는 questions 비어 있지 않음 또는 폴더 포함: …'],
] as const)('a filter is named after its conditions (%s)', (language, name) => {
  const t = textsOf('common', language);
  const labelOf = valueLabel(new Map([['s1', 'questions']]), t);
  // The conditions cover a text with a value inside, a test that needs no text, and an empty text,
  // which reads as an ellipsis.
  const when: FilterStep['when'] = {
    join: 'any',
    conditions: [
      { value: '{{note.title}}', test: 'contains', text: 'Plan {{s1}}' },
      { value: '{{s1}}', test: 'not_empty' },
      { value: '{{note.folder}}', test: 'contains', text: '' },
    ],
  };
  expect(whenSentence(when, labelOf, t)).toBe(name);
});
