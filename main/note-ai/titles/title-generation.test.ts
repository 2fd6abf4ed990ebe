/*
 * Checks the answers of generateTitle that end without a title, and that the note keeps its old
 * title in each of these cases.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { DatabaseService } from '#main/notes/database-service.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { generateTitle } from './title-generation.ts';

let library: TestLibrary;
const spoken = JSON.stringify([{ createdAt: 0, originalText: 'hello' }]);

beforeAll(() => {
  library = createTestLibrary();
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterAll(() => {
  vi.restoreAllMocks();
  library.remove();
});

// The columns are the note's title, its transcript, the options and the expected error. The broken
// transcript is requested silently, which keeps the parse error out of the console, as only
// console.log is muted here. With force the named note gets past the title check and fails at the
// generation itself.
test.each([
  ['Mine', spoken, {}, 'CUSTOM_TITLE'],
  ['New note', '[]', {}, 'NO_TRANSCRIPT'],
  ['New note', '[', { quotaHandling: 'silent' }, 'Failed to parse transcript'],
  // There is no language model yet.
  ['Mine', spoken, { force: true }, 'Failed to generate title'],
] as const)('no title is generated for %s with %s %j: %s', async (title, transcript, options, error) => {
  const { lectureNotes, noteComponents } = DatabaseService.getInstance();
  const { id } = await lectureNotes.createLectureNote({ title, lecture_date: '2026-03-02' });
  await noteComponents.createNoteComponent({
    note_id: id,
    component_type: 'transcript',
    title: '',
    content_text: transcript,
  });
  expect(await generateTitle(id, options)).toMatchObject({ success: false, error });
  expect((await lectureNotes.getLectureNoteById(id))?.title).toBe(title);
});
