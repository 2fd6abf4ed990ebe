/*
 * Tests what keeps an image's original file and what counts as use of an image in a note's text.
 * Both work on real files and rows in a library that is made anew for each test and removed after
 * it, so nothing carries over between them.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { hasLiveInlineImageReference } from '../components/inline-images.ts';
import { createTestLibrary, type TestLibrary } from '../test-library.ts';
import {
  findImageOriginal,
  removeUnreferencedImageOriginals,
  writeImageOriginal,
} from './image-originals.ts';

/**
 * Well-formed UUIDs are needed: the cleanup passes over file names of any other form.
 */
const [LIVE, GONE] = ['0190b0a0-0000-7000-8000-00000000000a', '0190b0a0-0000-7000-8000-00000000000b'];
let library: TestLibrary;

beforeEach(() => {
  library = createTestLibrary();
});
afterEach(() => library.remove());

test('originals stay as long as their image, and are never overwritten', async () => {
  const synced = library.path('files/small.png');
  const original = { bytes: Buffer.from('large'), extension: '.png' };
  for (const id of [LIVE, GONE]) await writeImageOriginal(synced, id, original);
  // The file is opened with the `wx` flag, which refuses an existing one.
  await expect(writeImageOriginal(synced, LIVE, original)).rejects.toThrow('EEXIST');
  const foreign = library.path('files/originals/my own.png');
  writeFileSync(foreign, '');
  // One reference is active, the other deleted; any text in `deleted_at` will do for that.
  library.database.exec(`INSERT INTO file_refs (id, kind, r2_key, deleted_at)
    VALUES ('${LIVE}', 'image', '', NULL), ('${GONE}', 'image', '', 'then')`);

  // Just the original of the deleted reference goes. "my own.png" has no reference either, but its
  // name isn't a UUID, so it must survive.
  expect(await removeUnreferencedImageOriginals(library.store, library.path('files'))).toBe(1);
  expect(await findImageOriginal(synced, LIVE)).toBe(library.path(`files/originals/${LIVE}.png`));
  expect(await findImageOriginal(synced, GONE)).toBeNull();
  expect(existsSync(foreign)).toBe(true);
  // This folder has no `originals` inside, which counts as nothing to remove, not as an error.
  mkdirSync(library.path('other'));
  expect(await removeUnreferencedImageOriginals(library.store, library.path('other'))).toBe(0);
});

test('an image is in use while a living text shows it', async () => {
  await library.addNote('note');
  const isUsed = (excluded?: { note_components: string[] }) =>
    hasLiveInlineImageReference(library.store, LIVE, excluded);
  const insert = library.database.prepare(
    "INSERT INTO note_components (id, note_id, component_type, title, content_text) VALUES (?, 'note', 'summary', '', ?)",
  );
  // Holds the bare id of one image and the address of another: neither makes the first one used.
  insert.run('mention', `${LIVE} orvo-file:///${GONE}`);
  expect(await isUsed()).toBe(false);
  insert.run('shown', JSON.stringify([{ url: `orvo-file:///${LIVE}`, children: [{ text: '' }] }]));
  expect(await isUsed()).toBe(true);
  // With the only component that shows the image left out, no use remains.
  expect(await isUsed({ note_components: ['shown'] })).toBe(false);
  // The text still shows the image, but a deleted component no longer counts.
  library.database.exec("UPDATE note_components SET deleted_at = 'then'");
  expect(await isUsed()).toBe(false);
});
