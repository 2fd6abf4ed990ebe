/*
 * Moves notes between the data without an account, whose id is null here, and accounts that sync,
 * and interrupts each move at a chosen point. The first test kills the program during an upload;
 * the second signs one side out while the cloud's check can't be reached. Notes are made through
 * the page's own API, but recordings and films go straight into the storage folder and the
 * database. As moves go on in the background, most results are polled for.
 */
import { execFileSync } from 'node:child_process';
import { statSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { PNG } from 'pngjs';
import { expect, test } from 'vitest';
import { databasePathsIn } from '#main/database/paths.ts';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import { cutLecture } from '#tests/lecture.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram({ cloud: true, hasSecureFiles: true });

const row = (name: string) => program.page.locator(`[role="treeitem"]:has-text("${name}")`);
const button = (name: string) => program.page.getByRole('button', { name, exact: true });
const show = (accountId: string | null) =>
  program.page.evaluate((wanted) => window.api.accounts.select(wanted), accountId);
/**
 * Takes the first account of the list, so it names the right one only while a single account is
 * signed in. With none it gives an empty string.
 */
const signedIn = async () =>
  (await program.page.evaluate(() => window.api.accounts.list())).accounts.map(({ id }) => id)[0] ?? '';

/** As a recording and a film of the screen leave them. */
function addFile(
  noteId: string,
  type: 'recording' | 'video',
  make: (folder: string) => string,
  mime: string,
): void {
  const { dbPath, storageDir } = databasePathsIn(program.userData);
  // The folder's name is the type in the plural: "recording" gives "recordings", "video" gives
  // "videos".
  const file = make(path.join(storageDir, `${type}s`));
  // The inode ties the two rows together: the file's row stores it as inode, the component's as
  // file_inode. The file must therefore exist before either row is written.
  const { ino, size } = statSync(file);
  // The running program uses the same database, so a lock is waited for up to five seconds. The
  // connection closes by itself when the function ends.
  using database = new DatabaseSync(dbPath, { timeout: 5000 });
  database
    .prepare(
      'INSERT INTO file_metadata (inode, file_path, file_name, file_size, mime_type) VALUES (?, ?, ?, ?, ?)',
    )
    .run(ino, file, path.basename(file), size, mime);
  database
    .prepare(
      'INSERT INTO note_components (id, note_id, component_type, title, file_inode) VALUES (?, ?, ?, ?, ?)',
    )
    .run(crypto.randomUUID(), noteId, type, path.basename(file), ino);
}

const film = (folder: string) => {
  const file = path.join(folder, 'board.webm');
  // One second of a test pattern, 64 by 48 pixels. It needs ffmpeg on the path, and throws if that
  // fails.
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc=s=64x48:d=1', '-c:v', 'libvpx', file]);
  return file;
};

/**
 * Gives one note four kinds of file that a move has to carry along: slides, a picture in the text,
 * a recording and a film.
 */
async function addPhysics(): Promise<string> {
  // The bytes go into the page as plain arrays of numbers and become a Uint8Array again there. The
  // width of 30 is what the test later looks for in the moved picture.
  const picture = [...PNG.sync.write(new PNG({ width: 30, height: 20 }))];
  const noteId = await program.page.evaluate(
    async ([pdf, png]) => {
      const { api } = window;
      const folder = await api.folders.create({ name: 'Physics' });
      const note = { title: 'Forces', lecture_date: '2026-03-02', folder_id: folder.id };
      const { id: note_id } = await api.lectureNotes.create(note);
      await api.noteComponents.saveSlidesFile({
        noteId: note_id,
        fileName: 'Forces.pdf',
        fileData: new Uint8Array(pdf),
      });
      const file = { data: new Uint8Array(png), mimeType: 'image/png', originalName: 'board.png' };
      const { fileUrl: url } = await api.editorMedia.importFile({ ...file, noteId: note_id });
      const content_text = JSON.stringify([{ type: 'img', url, children: [{ text: '' }] }]);
      await api.noteComponents.create({ note_id, component_type: 'meeting_notes', title: '', content_text });
      return note_id;
    },
    [[...makePdf(['Gravity'])], picture] as const,
  );
  addFile(
    noteId,
    'recording',
    (folder) => cutLecture(path.join(folder, 'forces.wav'), 18.2, 22.2),
    'audio/wav',
  );
  addFile(noteId, 'video', film, 'video/webm');
  return noteId;
}

test('a folder goes into an account that syncs, also when Orvo dies on the way', async () => {
  await addPhysics();
  await program.signIn();
  const ann = await signedIn();
  expect(await program.page.evaluate(() => window.api.desktopSync.claimLocalData())).toMatchObject({
    ok: true,
  });
  await show(null);

  // An upload that stalls keeps the move unfinished, so that the kill below falls into the middle
  // of it.
  program.cloud.objects.disturb('PUT', 'stall');
  await row('Physics').click({ button: 'right' });
  await program.page.getByRole('menuitem', { name: 'Move to another account' }).click();
  await program.page.getByRole('combobox', { name: 'Where to' }).click();
  await program.page.getByRole('option', { name: 'ann@example.com · Personal notes' }).click();
  await button('Move').click();
  await program.page.getByRole('dialog').getByText('Moving...').waitFor();
  await program.page.getByRole('dialog').getByRole('button', { name: 'Close' }).first().click();
  // Killing before an upload has begun would test a different moment, so one PUT must have reached
  // the cloud first.
  await soon(() => expect(program.cloud.objects.transfers.some(({ method }) => method === 'PUT')).toBe(true));
  await program.kill();
  await program.start();

  // Nobody asks for the move again after the start: the program has to take it up by itself. An
  // empty list alone could also mean that it was given up, hence the look at both sides
  // afterwards.
  await soon(async () =>
    expect(await program.page.evaluate(() => window.api.accounts.transferPending(null))).toEqual([]),
  );
  expect(await program.page.evaluate(() => window.api.lectureNotes.getAll())).toEqual([]);
  await show(ann);
  // Of the two places that the sidebar shows, one.
  await soon(async () => expect(await row('Physics').count()).toBe(1));
  await row('Physics').click();
  await program.page.getByRole('main').getByText('Forces').click();
  await button('Play recording').click();
  await program.page.locator('.pdfViewer .page canvas').first().waitFor();
  // An image that hasn't loaded, or can't be, has a natural width of 0. The 30 therefore proves
  // that the picture's bytes arrived, not just its link.
  await soon(async () =>
    expect(
      await program.page
        .locator('[data-slate-editor] img')
        .first()
        .evaluate((image: HTMLImageElement) => image.naturalWidth),
    ).toBe(30),
  );
  const [video] = await program.page.evaluate(async (accountId) => {
    const { api } = window;
    const [note] = await api.forAccount(accountId).lectureNotes.getAll();
    return api.screenRecording.listVideos(String(note?.id));
  }, ann);
  expect(video).toBeDefined();
});

/** Begins a move that stops before the last step: the cloud can't be asked. */
async function moveUntilCloud(
  from: string | null,
  to: string,
  title: string,
): Promise<{ note: string; job: string }> {
  program.cloud.disturb('/sync/transfers/verify', 'drop');
  const begun = await program.page.evaluate(
    async ([sourceAccountId, targetAccountId, name]) => {
      const { api } = window;
      const note = { title: name, lecture_date: '2026-03-02' };
      const { id: sourceId } = await api.forAccount(sourceAccountId).lectureNotes.create(note);
      // The title doubles as the id of the request, so two moves need two titles.
      const request = { requestId: name, sourceKind: 'note', sourceId, targetSpaceId: null } as const;
      const { id } = await api.accounts.transferPrepare({ ...request, sourceAccountId, targetAccountId });
      return { note: sourceId, job: id };
    },
    [from, to, title] as const,
  );
  // Waits for a failed attempt, not just for the state: lastError is a string only once the
  // dropped check was noticed. Signing out earlier could hit another step of the move.
  await soon(async () => {
    const [job] = await program.page.evaluate((id) => window.api.accounts.transferPending(id), from);
    expect(job).toMatchObject({ state: 'verifying', lastError: expect.any(String) });
  });
  return begun;
}

const titles = (accountId: string | null) =>
  program.page.evaluate(async (id) => {
    const notes = await window.api.forAccount(id).lectureNotes.getAll();
    // Sorted, so that a comparison doesn't hang on the order in which the notes are listed.
    return notes.map(({ title }) => title).sort();
  }, accountId);
const rename = (accountId: string | null, title: string, to: string) =>
  program.page.evaluate(
    async ([id, old, next]) => {
      const { lectureNotes } = window.api.forAccount(id);
      // The first note with the old title is taken, so titles have to be unique within an account.
      const note = (await lectureNotes.getAll()).find((one) => one.title === old);
      await lectureNotes.update(String(note?.id), { title: next });
    },
    [accountId, title, to] as const,
  );
const signOut = (accountId: string) => program.page.evaluate((id) => window.api.auth.signOut(id), accountId);

test('nothing stays locked when one of the two accounts leaves in between', async () => {
  const accounts: string[] = [];
  for (const email of ['ann@example.com', 'bob@example.com']) {
    await program.signIn(email);
    const claimed = await program.page.evaluate(async () => {
      await window.api.desktopSync.claimLocalData();
      return (await window.api.accounts.list()).selectedAccountId;
    });
    accounts.push(String(claimed));
  }
  const [ann = '', bob = ''] = accounts;

  const { job } = await moveUntilCloud(null, bob, 'Optics');
  await signOut(bob);
  // The note at the source stays locked although the target's account has left. Cancelling is what
  // frees it.
  await expect(rename(null, 'Optics', 'Changed')).rejects.toThrow('transfer_in_progress');
  const kept = await program.page.evaluate((id) => window.api.accounts.transferCancel(null, id, true), job);
  expect(kept.state).toBe('cancelled');
  await rename(null, 'Optics', 'Here');
  await program.signIn('bob@example.com');
  // The cancelled move leaves a note on both sides, each of which can be changed: "Here" without
  // an account, "There" with Bob.
  await rename(bob, 'Optics', 'There');

  await moveUntilCloud(ann, bob, 'Waves');
  await expect(rename(bob, 'Waves', 'Changed')).rejects.toThrow('transfer_in_progress');
  await signOut(ann);
  // This time the source leaves, and Bob's copy is free without any cancelling. The title is then
  // put back for the last comparison.
  await rename(bob, 'Waves', 'Waves and sound');
  await rename(bob, 'Waves and sound', 'Waves');
  await program.signIn();
  // With Ann back, the move comes to its end and her note goes. Bob's exact list shows that he got
  // it once, not twice.
  await soon(async () => expect(await titles(ann)).toEqual([]));
  expect(await titles(bob)).toEqual(['There', 'Waves']);
});
