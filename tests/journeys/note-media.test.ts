/*
 * Checks that pictures and videos of a note can be stored and then loaded by the page through the
 * address that mediaAddress makes of them. A note made in beforeAll takes the picture and the
 * film, while the crash test makes its own. Sizes and duration are read from the loaded media, so
 * an address that leads nowhere, or to a damaged file, fails the test.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { PNG } from 'pngjs';
import { beforeAll, expect, test } from 'vitest';
import { mediaAddress } from '#shared/media-address.ts';
import { withProgram } from '#tests/with-program.ts';

const program = withProgram({ isShared: true });
let noteId: string;

beforeAll(async () => {
  noteId = await program.page.evaluate(async () => {
    const note = await window.api.lectureNotes.create({ title: 'Physics', lecture_date: '2026-03-02' });
    return note.id;
  });
});

test('a picture that is put into a note is shown', async () => {
  const { page } = program;
  const png = [...PNG.sync.write(new PNG({ width: 30, height: 20 }))];
  const stored = await page.evaluate(
    async ([note, bytes]) => {
      // The import answers with a reference, not a path. That has to be resolved before an address
      // can be made of it.
      const file = { data: new Uint8Array(bytes), mimeType: 'image/png', originalName: 'board.png' };
      const { fileRefId } = await window.api.editorMedia.importFile({ ...file, noteId: note });
      return window.api.editorMedia.resolveFile(fileRefId ?? '');
    },
    [noteId, png] as const,
  );
  const size = await page.evaluate(
    async (address) => {
      const image = new Image();
      image.src = address;
      // Rejects when the picture can't be loaded or read, so the sizes below belong to a picture
      // that was really decoded.
      await image.decode();
      return [image.naturalWidth, image.naturalHeight];
    },
    mediaAddress(stored ?? ''),
  );
  expect(size).toEqual([30, 20]);
});

test('a picture that was pasted just before a crash finds its place when the note is opened', async () => {
  const { page } = program;
  const png = [...PNG.sync.write(new PNG({ width: 30, height: 20 }))];
  // As Orvo leaves them when it dies before the text is saved again.
  await page.evaluate(async (bytes) => {
    const { lectureNotes, noteComponents, editorMedia } = window.api;
    const { id: note_id } = await lectureNotes.create({ title: 'Crashed', lecture_date: '2026-03-02' });
    const file = { data: new Uint8Array(bytes), mimeType: 'image/png', originalName: 'board.png' };
    // The id "pasted" links the two halves: the stored file names the placeholder it was meant
    // for, and the note's text holds a placeholder with that id. Opening the note has to bring
    // them together.
    await editorMedia.importFile({ ...file, noteId: note_id, placeholderId: 'pasted' });
    const placeholder = { type: 'placeholder', mediaType: 'img', id: 'pasted', children: [{ text: '' }] };
    const body = {
      title: 'memo',
      component_type: 'meeting_notes',
      content_text: JSON.stringify([placeholder]),
    } as const;
    await noteComponents.create({ ...body, note_id });
  }, png);
  await page.getByRole('treeitem', { name: 'Crashed' }).click();
  const picture = page.locator('[data-slate-editor] img');
  // Polled, because the width stays 0 until the picture has taken the placeholder's place and is
  // loaded.
  await expect.poll(() => picture.evaluate((image) => (image as HTMLImageElement).naturalWidth)).toBe(30);
});

test('the screen is filmed, and the note’s video plays', async () => {
  const { page } = program;
  const sessionId = await page.evaluate(async (note) => {
    const [screen] = await window.api.screenRecording.listSources();
    if (!screen) throw new Error('Nothing to film');
    const source = { sourceId: screen.id, sourceName: screen.name };
    return (await window.api.screenRecording.prepare({ noteId: note, ...source, audioOffsetMs: 0 }))
      .sessionId;
  }, noteId);
  // Gives the film its length. About three seconds are recorded, and the check for more than 2
  // leaves room for a slow start.
  await wait(3000);
  const [video] = await page.evaluate(
    async ([note, id]) => {
      // Has to come before the list is asked for, as it ends the recording whose video is expected
      // there.
      await window.api.screenRecording.finish(id);
      return window.api.screenRecording.listVideos(note);
    },
    [noteId, sessionId] as const,
  );
  expect(video).toMatchObject({ title: 'Screen 1', timelineOffsetMs: expect.any(Number) });

  const film = await page.evaluate(
    async (address) => {
      const player = document.createElement('video');
      player.src = address;
      // Duration and size are known once the first frame is loaded. A film that can't be played
      // rejects with the player's own message instead of running into the time limit.
      await new Promise((resolve, reject) => {
        player.onloadeddata = resolve;
        player.onerror = () => reject(new Error(player.error?.message));
      });
      return [player.duration, player.videoWidth, player.videoHeight];
    },
    mediaAddress(video?.playbackUrl ?? ''),
  );
  expect(film[0]).toBeGreaterThan(2);
  expect(film.slice(1)).toEqual([1280, 800]);
});
