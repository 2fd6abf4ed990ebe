/*
 * Checks that file rows recorded under another home folder are rewritten to the present storage
 * folder when a file is found there, and that editor media URLs made from such old paths resolve
 * to the present folder too. The library is made before the test and removed after it.
 */
import { writeFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NoteComponentsRepository } from '../components/note-components-repository.ts';
import { createEditorMediaUrl, resolveEditorMediaPath } from '../media/editor-media-path.ts';
import { createTestLibrary, type TestLibrary } from '../test-library.ts';
import { followMovedStorage } from './moved-storage.ts';

let library: TestLibrary;
beforeEach(() => {
  library = createTestLibrary();
});
afterEach(() => library.remove());

test('files are known on a new computer, where the user has another name', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const components = new NoteComponentsRepository();
  await library.addNote('note');
  for (const name of ['slides/a.pdf', 'slides/gone.pdf']) {
    writeFileSync(library.path(name), name);
    const slides = { note_id: 'note', component_type: 'slides', title: name } as const;
    await components.createNoteComponentWithFile(slides, library.path(name));
  }
  const before = (path: string) => `/home/ann/.config/Orvo/data/storage/${path}`;
  const move = library.database.prepare('UPDATE file_metadata SET file_path = ? WHERE file_path = ?');
  move.run(before('slides/a.pdf'), library.path('slides/a.pdf'));
  // This row names a file that was never written, so `existsSync` fails for its present path and
  // the old path stays in the row.
  move.run(before('slides/lost.pdf'), library.path('slides/gone.pdf'));

  await followMovedStorage();
  const paths = (await components.getNoteComponentsByNoteId('note')).map(({ file }) => file?.file_path);
  expect(paths).toEqual([library.path('slides/a.pdf'), before('slides/lost.pdf')]);
  const drawing = createEditorMediaUrl(before('files/a.svg'));
  expect(resolveEditorMediaPath(drawing)).toBe(library.path('files/a.svg'));
  // Three steps up would leave the storage folder, so the answer is null, not a path outside.
  expect(resolveEditorMediaPath(createEditorMediaUrl(before('../../../x')))).toBeNull();
});
