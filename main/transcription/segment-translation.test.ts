/*
 * Runs the translator against a local cloud whose model answers are set by each test, and checks
 * how answers are shared out among segments and what failures do. The cloud and the program are
 * started once for the file, so settings and usage changed in one test last into the next; only
 * the list of calls and the console spies are renewed before each test.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { connectToModels } from '#main/models/test-models.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import { type Cloud, startCloud } from '#tests/services/cloud.ts';
import { modelRefusal } from '#tests/services/model-endpoint.ts';
import { createSessionTranslator, translateSegments, translationPrompt } from './segment-translation.ts';

const segment = (text: string, translatedText?: string): TranscriptSegment => ({
  start: 0,
  end: 1,
  text,
  ...(translatedText && { translatedText }),
});

let cloud: Cloud;
let program: TestProgram;

beforeAll(async () => {
  cloud = await startCloud();
  program = createTestProgram(cloud.settings);
  await connectToModels(cloud);
});

afterAll(async () => {
  program.remove();
  await cloud.stop();
});

beforeEach(() => {
  // Emptied in place, so that the cloud goes on recording into the same array.
  cloud.models.calls.length = 0;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

/** The model gets each sentence and writes them anew. */
function translateWith(write: (sentences: string[]) => string[]): void {
  cloud.models.answer = ({ system, prompt }) => {
    // The separator is read from the quotes in the system prompt, so this also fails if the prompt
    // and the joined sentences use different ones.
    const separator = `\n${/"(.+)"/.exec(system)?.[1]}\n`;
    return write(prompt.split(separator)).join(separator);
  };
}

const translate = async (segments: TranscriptSegment[]) =>
  (await translateSegments(segments, 'fr', 'note')).map(({ translatedText }) => translatedText);

test('each segment gets its own translation, whatever the model splits or joins', async () => {
  // The blank second segment isn't sent: three sentences go out, and it keeps its old translation
  // throughout.
  const segments = [segment(' one '), segment(' ', 'old'), segment('two', 'old'), segment('three', 'old')];
  translateWith((sentences) => sentences.map((text) => text.toUpperCase()));
  expect(await translate(segments)).toEqual(['ONE', 'old', 'TWO', 'THREE']);
  translateWith(() => ['a', 'b', 'c', 'd']);
  // Four pieces for three sentences: the last segment takes the third and fourth.
  expect(await translate(segments)).toEqual(['a', 'old', 'b', 'c d']);
  translateWith(() => ['all in one']);
  // One piece goes to the first segment; the other two lose their old translation instead of
  // keeping it.
  expect(await translate(segments)).toEqual(['all in one', 'old', undefined, undefined]);
  expect(cloud.models.calls[0]).toMatchObject({ model: 'orvo/auto', purpose: 'translate', noteId: 'note' });
});

test('a failure leaves the segments as they are; only a spent quota is told', async () => {
  const segments = [segment('one')];
  cloud.disturb('/ai/chat/completions', 'drop');
  expect(await translateSegments(segments, 'en', 'note')).toBe(segments);
  settingsStorage.set('modelPreferences', 'extra.modelId', 'off');
  expect(await translateSegments(segments, 'en', 'note')).toBe(segments);
  // Set back, or the quota checks below would never reach the model.
  settingsStorage.set('modelPreferences', 'extra.modelId', 'orvo/auto');

  cloud.models.usage = { metered: true, llmRemainingPercentage: 0 };
  cloud.models.answer = modelRefusal(429, 'rate_limit_exceeded');
  await expect(translate(segments)).rejects.toThrow('RATE_LIMIT_EXCEEDED');
  // Blank text returns before a request is made, so even a spent quota raises nothing.
  expect(await translate([segment(' ')])).toEqual([undefined]);

  cloud.models.calls.length = 0;
  const ofSession = createSessionTranslator();
  // The first batch is refused; the other two come back without a request.
  for (let batch = 0; batch < 3; batch++) expect(await ofSession(segments, 'en', 'note')).toBe(segments);
  expect(cloud.models.calls).toHaveLength(1);
});

test('the prompt speaks the language that it asks for, where it can', () => {
  expect(translationPrompt('ko')).toContain('문장들을 한국어로 번역하세요.');
  expect(translationPrompt('de')).toContain('Sätze ins Deutsch.');
  expect(translationPrompt('fr')).toContain('into French.');
});
