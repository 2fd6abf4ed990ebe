/*
 * Follows files from the page to the disk: a download that the user saves through a window of the
 * system, and the slides of a note from storing to deletion. The tests act through the page and
 * then look at the real files in the session's folder. The second one also ends the program and
 * opens its database, so it has to do everything that needs the page before that.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import { focusedWindow, startHands } from '#tests/hands.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram();

/** Every file below a folder, by its path in it. */
const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => path.join(entry.parentPath, entry.name));

test('what a page offers for download is saved where the user wants it', async () => {
  const downloads = path.join(program.session.env.HOME ?? '', 'Downloads');
  mkdirSync(downloads, { recursive: true });
  const hands = await startHands();
  await program.page.evaluate(() => {
    const link = document.createElement('a');
    link.href = URL.createObjectURL(new Blob(['a diagram']));
    link.download = 'Diagram.txt';
    link.click();
  });
  // Waits for the window that asks where to save. It isn't part of the page, so Enter comes from
  // the hands and not from Playwright's keyboard.
  await focusedWindow('Diagram.txt');
  await hands.type('Enter');
  hands.leave();
  const saved = path.join(downloads, 'Diagram.txt');
  // Reading throws while the file doesn't exist, and soon takes that as a reason to try again.
  await soon(() => expect(readFileSync(saved, 'utf8')).toBe('a diagram'));
});

test('slides of a note: stored, read, annotated, thrown away', async () => {
  const { page, userData } = program;
  // Bytes travel into the page as a plain array of numbers and become a Uint8Array there.
  const pdf = [...makePdf(['Gravity'])];
  const slides = await page.evaluate(async (bytes) => {
    const { id } = await window.api.lectureNotes.create({ title: 'Physics', lecture_date: '2026-03-02' });
    const save = (fileName: string) =>
      window.api.noteComponents.saveSlidesFile({ noteId: id, fileName, fileData: new Uint8Array(bytes) });
    const kept = await save('kept.pdf');
    const removed = await save('removed.pdf');
    // Also tells the types that both results have a component and a path, which the lines below
    // use.
    if (!kept.success || !removed.success) throw new Error('The slides were not stored');
    return { noteId: id, kept, removed };
  }, pdf);
  expect(slides.kept.component.content_text).toContain('Gravity');
  expect(readFileSync(slides.kept.filePath)).toEqual(Buffer.from(pdf));

  // A page can't make the core take in any file of the computer.
  const secret = path.join(program.session.folder, 'secret.pdf');
  writeFileSync(secret, 'secret');
  const taken = await page.evaluate(
    ([noteId, file]) =>
      window.api.noteComponents.createWithFile(
        { note_id: noteId, component_type: 'slides', title: 'x' },
        file,
      ),
    [slides.noteId, secret] as const,
  );
  expect(taken).toBeNull();

  expect(await page.evaluate((id) => window.api.noteComponents.delete(id), slides.removed.component.id)).toBe(
    true,
  );
  expect(existsSync(slides.removed.filePath)).toBe(false);
  // The file is gone from its place but can be restored: it lies in the trash under its own name.
  expect(filesIn(program.session.folder).some((file) => /Trash\/files\/removed\.pdf$/.test(file))).toBe(true);

  const annotated = [...makePdf(['Gravity, with a circle around it'])];
  await page.evaluate(
    ([noteId, componentId, bytes]) =>
      window.api.noteComponents.saveAnnotatedPdf({ noteId, componentId, fileData: new Uint8Array(bytes) }),
    [slides.noteId, slides.kept.component.id, annotated] as const,
  );
  // The annotated file replaces the first one at the same path.
  expect(readFileSync(slides.kept.filePath)).toEqual(Buffer.from(annotated));

  // The end of the program doesn't wait for the pause after which annotations are uploaded again.
  expect(await program.quit()).toBe(0);
  const database = new DatabaseSync(path.join(userData, 'data', 'database', 'lecture_notes.db'));
  // One row is read, so this relies on the removed slides being marked as deleted. The size has to
  // be that of the annotated file, which shows that the change was recorded before the program
  // ended.
  const ref = database.prepare('SELECT size_bytes FROM file_refs WHERE deleted_at IS NULL').get();
  expect(ref?.size_bytes).toBe(annotated.length);
  database.close();
});
