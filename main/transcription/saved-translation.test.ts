/*
 * Runs the translation of saved transcripts against real stored entries, with the model's answers
 * set by the test. `shout` installs an answer that turns "line" into "LINE", so a translated line
 * can be told from its original, and its hook runs before each answer to edit the note or refuse
 * the call. `notes` is shared, so each test makes a note of its own and installs its own answer.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createNoteAiTest, type NoteAiTest } from '#main/note-ai/test-note-ai.ts';
import {
  appendEntries,
  getExistingEntries,
  updateEntries,
} from '#main/notes/transcripts/transcript-store.ts';
import { modelRefusal } from '#tests/services/model-endpoint.ts';
import { translateNoteTranscript } from './saved-translation.ts';

let notes: NoteAiTest;

beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  notes = await createNoteAiTest();
});
afterAll(() => notes.remove());

const line = (index: number) => ({
  createdAt: index,
  relativeStart: index * 1000,
  segments: [{ start: index * 1000, end: index * 1000 + 900, text: `line ${index}` }],
});

/** The model shouts; whatever else it is asked to do meanwhile comes first. */
function shout(before: (call: number) => unknown = () => {}): void {
  let call = 0;
  notes.cloud.models.answer = async ({ prompt }) => {
    // A Response from the hook goes out in place of the translation; whatever else it returns is
    // ignored, but waited for.
    const answer = await before(++call);
    return answer instanceof Response ? answer : prompt.replaceAll('line', 'LINE');
  };
}

const translate = (noteId: string, options?: { countOnly: boolean }) =>
  notes.inNotes(() => translateNoteTranscript(noteId, 'fr', options));
/**
 * Looks at the first segment, and at the entry itself where that has no translation, as with an
 * entry that has no segments.
 */
const translationsOf = async (noteId: string) =>
  (await getExistingEntries(noteId)).map(
    ({ segments, translatedText }) => segments?.[0]?.translatedText ?? translatedText,
  );

test('only what needs it is translated, and a line that was edited meanwhile keeps its new text', async () => {
  const noteId = await notes.newNote();
  const done = { ...line(3), targetLanguage: 'fr' };
  done.segments = done.segments.map((segment) => ({ ...segment, translatedText: 'ligne 3' }));
  await appendEntries(noteId, [line(1), line(2), done, { createdAt: 4, originalText: 'line 4' }]);
  expect(await translate(noteId, { countOnly: true })).toEqual({ success: true, total: 3, translated: 0 });
  shout(() =>
    updateEntries(noteId, (entries) =>
      entries.map((entry) =>
        entry.createdAt === 2 ? { ...entry, segments: [{ start: 2000, end: 2900, text: 'mine' }] } : entry,
      ),
    ),
  );
  expect(await translate(noteId)).toEqual({ success: true, total: 3, translated: 2 });
  expect(await translationsOf(noteId)).toEqual(['LINE 1', undefined, 'ligne 3', 'LINE 4']);
});

test('a quota that ends midway keeps the translations that it has paid for', async () => {
  const noteId = await notes.newNote();
  await appendEntries(
    noteId,
    Array.from({ length: 60 }, (_, index) => line(index)),
  );
  notes.cloud.models.usage = { metered: true, llmRemainingPercentage: 0 };
  // 60 lines make batches of 40 and 20 that start together, and either may get the one answer:
  // hence at least 20 and fewer than 60.
  shout((call) => (call > 1 ? modelRefusal(429, 'rate_limit_exceeded')() : undefined));
  expect(await translate(noteId)).toEqual({ success: false, errorCode: 'quota_exceeded' });
  const translations = await translationsOf(noteId);
  expect(translations.filter(Boolean).length).toBeGreaterThanOrEqual(20);
  expect(translations.filter(Boolean).length).toBeLessThan(60);
});
