import { beforeEach, expect, test, vi } from 'vitest';
import type { TextRequest } from '#main/models/extra-ai.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import { createSessionTranslator, translateSegments, translationPrompt } from './segment-translation.ts';

const segment = (text: string, translatedText?: string): TranscriptSegment => ({
  start: 0,
  end: 1,
  text,
  ...(translatedText && { translatedText }),
});
const quotaError = Object.assign(new Error('RATE_LIMIT_EXCEEDED'), { code: 'RATE_LIMIT_EXCEEDED' });

let requests: TextRequest[];
let reply: (sentences: string[], separator: string) => string;
const model = async () => ({
  async generateText(request: TextRequest) {
    requests.push(request);
    const separator = /"(.+)"/.exec(request.system)?.[1] ?? '';
    return reply(request.messages[0]?.content.split(`\n${separator}\n`) ?? [], `\n${separator}\n`);
  },
});
const translate = async (segments: TranscriptSegment[]) =>
  (await translateSegments(segments, 'fr', 'note', { model })).map(({ translatedText }) => translatedText);

beforeEach(() => {
  requests = [];
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

test('each segment gets its own translation, whatever the model splits or joins', async () => {
  const segments = [segment(' one '), segment(' ', 'old'), segment('two', 'old'), segment('three', 'old')];
  reply = (sentences, separator) => sentences.map((text) => text.toUpperCase()).join(separator);
  expect(await translate(segments)).toEqual(['ONE', 'old', 'TWO', 'THREE']);
  reply = (_, separator) => ['a', 'b', 'c', 'd'].join(separator);
  expect(await translate(segments)).toEqual(['a', 'old', 'b', 'c d']);
  reply = () => 'all in one';
  expect(await translate(segments)).toEqual(['all in one', 'old', undefined, undefined]);
  expect(requests[0]).toMatchObject({
    maxOutputTokens: 20_000,
    providerOptions: { orvo: { metadata: { purpose: 'translate', noteId: 'note' } } },
  });
});

test('a failure leaves the segments as they are; only a spent quota is told', async () => {
  const segments = [segment('one')];
  reply = () => {
    throw new Error('offline');
  };
  expect(await translateSegments(segments, 'en', 'note', { model })).toBe(segments);
  expect(await translateSegments(segments, 'en', 'note')).toBe(segments);
  reply = () => {
    throw quotaError;
  };
  await expect(translate(segments)).rejects.toThrow('RATE_LIMIT_EXCEEDED');
  expect(await translate([segment(' ')])).toEqual([undefined]);

  requests = [];
  const ofSession = createSessionTranslator((...[list, language, note, options]) =>
    translateSegments(list, language, note, { ...options, model }),
  );
  for (let batch = 0; batch < 3; batch++) expect(await ofSession(segments, 'en', 'note')).toBe(segments);
  expect(requests).toHaveLength(1);
});

test('the prompt speaks the language that it asks for, where it can', () => {
  expect(translationPrompt('ko')).toContain('문장들을 한국어로 번역하세요.');
  expect(translationPrompt('de')).toContain('Sätze ins Deutsch.');
  expect(translationPrompt('fr')).toContain('into French.');
});
