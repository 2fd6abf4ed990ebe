/*
 * Tests the way from a finished recording to a saved title, and separately the cleaning of answers
 * and the building of the prompt. One environment serves all tests, while each test gets a new
 * note, empty lists of events and model calls, and a default answer from the model. The tests of
 * whole runs set what the model answers and then look at the returned title, the stored title and
 * the events.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { DatabaseService } from '#main/notes/database-service.ts';
import { beginNoteTitleEditing, endNoteTitleEditing } from '#main/notes/library/title-editing.ts';
import { createNoteAiTest, type NoteAiTest } from '../test-note-ai.ts';
import { autoGenerateNoteTitle } from './auto-title.ts';
import { cleanGeneratedTitle } from './clean-title.ts';
import { selectTitleSourceExcerpt, TitlePromptBuilder } from './title-prompt.ts';

let notes: NoteAiTest;
let noteId: string;

beforeAll(async () => {
  notes = await createNoteAiTest();
});
afterAll(() => notes.remove());

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  notes.events.length = 0;
  notes.cloud.models.calls.length = 0;
  // The stars around the answer show that it is cleaned before it is saved. A test may replace
  // this function, as the next test gets it back here.
  notes.cloud.models.answer = () => '**Physics: heat**';
  const { lectureNotes } = DatabaseService.getInstance();
  noteId = (await lectureNotes.createLectureNote({ title: 'New note', lecture_date: '2026-03-02' })).id;
});

const entries = [{ createdAt: 0, originalText: 'Heat flows.', speaker: 'SPEAKER_00' }];
/**
 * Wrapped in inNotes, so the title is generated and saved with the account context of the test
 * library.
 */
const name = () => notes.inNotes(() => autoGenerateNoteTitle(noteId, () => entries));
const titleOf = async () =>
  (await DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId))?.title;

test('a note that nobody has named gets one title after its recording', async () => {
  // Both calls start before either has finished, so the second joins the first: two equal answers,
  // but one model call and one event.
  expect(await Promise.all([name(), name()])).toEqual(['Physics: heat', 'Physics: heat']);
  expect(notes.cloud.models.calls).toHaveLength(1);
  expect(notes.cloud.models.calls[0]).toMatchObject({ purpose: 'note_title', noteId });
  expect(await titleOf()).toBe('Physics: heat');
  expect(notes.events).toEqual([
    { name: 'lectureNotes:titleUpdated', payload: { noteId, title: 'Physics: heat' } },
  ]);
  // The note has a name by now, so a further call ends at the title check.
  expect(await name()).toBeNull();
});

test('a title that the user is typing stays', async () => {
  // Editing starts while the model is answering, which is after the first checks and before the
  // save. Only the check at saving time can still notice it.
  notes.cloud.models.answer = () => {
    beginNoteTitleEditing(noteId);
    return 'Physics';
  };
  expect(await name()).toBeNull();
  expect(await titleOf()).toBe('New note');
  expect(notes.events).toEqual([]);
  expect(() => endNoteTitleEditing(noteId, 'x')).toThrow('Unknown note title editing session: ');
});

// The two long cases show both ways of cutting at 50. In the repeated words the last space within
// the limit is at index 49, which leaves ten words; sixty letters without a space are cut hard
// after 50.
test.each([
  ['\n\n Physics: heat \nA note', 'Physics: heat'],
  ['Title: "Physics: heat."', 'Physics: heat'],
  ['"제목: 물리학: 열"', '물리학: 열'],
  ['## **Physics**', 'Physics'],
  ['**Physics**: 2 * 3 * 4', 'Physics: 2 * 3 * 4'],
  ['**Title:** **Physics**', 'Physics'],
  ['"Ja" oder "Nein"', '"Ja" oder "Nein"'],
  ['<|channel|>Physics<end_of_turn>', 'Physics'],
  ['“Physics”', 'Physics'],
  [`${'word '.repeat(12)}end`, 'word '.repeat(10).trim()],
  ['x'.repeat(60), 'x'.repeat(50)],
  [' \n', ''],
])('of the answer %j remains %j', (answer, title) => {
  expect(cleanGeneratedTitle(answer)).toBe(title);
});

test('of a long text the model sees the beginning, the middle and the end', () => {
  expect(selectTitleSourceExcerpt('a'.repeat(4000))).toHaveLength(4000);
  // Of these 8000 characters the middle piece starts at (8000 - 500) / 2 = 3750 and ends at 4250,
  // well inside the b's, which run from 3000 to 7000.
  const excerpt = selectTitleSourceExcerpt(`${'a'.repeat(3000)}${'b'.repeat(4000)}${'c'.repeat(1000)}`);
  expect(excerpt).toBe([`${'a'.repeat(3000)}`, 'b'.repeat(500), 'c'.repeat(500)].join('\n[...]\n'));
});

test('the request for a title ends with its language', () => {
  // A count of 0 is treated as unknown, which is why the prompt below has no line about speakers.
  const prompt = new TitlePromptBuilder().withSource('Hi').withSpeakerCount(0);
  expect(() => prompt.build()).toThrow('TitlePromptBuilder: outputLanguage is required');
  const { user } = prompt.withOutputLanguage(' 한국어 ').build();
  expect(user).toMatch(/\n\n\*\*TRANSCRIPT:\*\*\nHi\n\n\*\*TITLE\*\* \(한국어\):$/);
  expect(user).not.toContain('speakers');
  expect(prompt.withSpeakerCount(2).build().user).toContain('speakers: 2');
});
