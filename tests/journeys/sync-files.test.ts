/*
 * Carries files between two programs that share one cloud, and breaks off transfers on both sides.
 * `here` makes a note with slides, a picture and a recording, and `there` has to show and play
 * them in spite of lost objects and a sudden end. Transfers are stalled before the step that
 * starts them, so that `failDuring` finds one under way. At the end both draw on the same slides,
 * and the drawings have to come together.
 */
import path from 'node:path';
import { PNG } from 'pngjs';
import { expect, test } from 'vitest';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import { cutLecture } from '#tests/lecture.ts';
import { soon, type TestedProgram, withProgram } from '#tests/with-program.ts';

/**
 * Owns the cloud; `there` is given this program and uses the same one.
 */
const here = withProgram({ cloud: true, microphone: true });
const there = withProgram({ cloud: here });

const button = ({ page }: TestedProgram, name: string) => page.getByRole('button', { name, exact: true });
const openNote = ({ page }: TestedProgram, name: string) =>
  page.locator(`[role="treeitem"]:has-text("${name}")`).click();
/**
 * Turns sync on through the window's interface and hands back the result, which the test checks
 * for `ok`.
 */
const turnOn = ({ page }: TestedProgram) => page.evaluate(() => window.api.desktopSync.claimLocalData());
const drawings = ({ page }: TestedProgram) => page.locator('.inkAnnotation');

/** Ends the power in the middle of a transfer. */
async function failDuring(program: TestedProgram, method: 'GET' | 'PUT'): Promise<void> {
  // Needs a stalled transfer: one that runs through quickly might be done before it is seen here,
  // and the wait would not end well.
  const { transfers } = here.cloud.objects;
  await soon(() => expect(transfers.some((one) => one.method === method && !one.isDone)).toBe(true));
  await program.kill();
  await program.start();
}

async function draw({ page }: TestedProgram, y: number): Promise<void> {
  const first = page.locator('.pdfViewer .page').first();
  // The page must have been painted before anything can be drawn on it.
  await first.locator('canvas').first().waitFor();
  await page.locator('.orvo-pdf-area').hover();
  await page.getByRole('button', { name: 'Draw (P)', exact: true }).click();
  await page.locator('.annotationEditorLayer.inkEditing').first().waitFor({ state: 'attached' });
  const box = await first.boundingBox();
  if (!box) throw new Error('No page');
  // A stroke from a quarter to half of the page's width, falling by 20 pixels. On a page 600 wide
  // it runs from 150 to 300. `y` keeps the strokes of the two computers apart.
  await page.mouse.move(box.x + box.width / 4, box.y + y);
  await page.mouse.down();
  await page.mouse.move(box.x + box.width / 2, box.y + y + 20, { steps: 10 });
  await page.mouse.up();
}

test('a lecture recorded on one computer plays on the other, with its slides and what is drawn on them', async () => {
  const { objects } = here.cloud;
  for (const program of [here, there]) {
    await program.signIn();
    expect(await turnOn(program)).toMatchObject({ ok: true });
  }

  objects.disturb('PUT', 'stall');
  // The width of 30 serves as a mark by which the picture is recognised on the other computer.
  const picture = [...PNG.sync.write(new PNG({ width: 30, height: 20 }))];
  await here.page.evaluate(
    async ([pdf, png]) => {
      const { api } = window;
      const { id: note_id } = await api.lectureNotes.create({ title: 'Physics', lecture_date: '2026-03-02' });
      await api.noteComponents.saveSlidesFile({
        noteId: note_id,
        fileName: 'Forces.pdf',
        fileData: new Uint8Array(pdf),
      });
      const file = { data: new Uint8Array(png), mimeType: 'image/png', originalName: 'board.png' };
      // The picture is imported first, because its address has to stand in the text of the note
      // that is created from it.
      const { fileUrl: url } = await api.editorMedia.importFile({ ...file, noteId: note_id });
      const content_text = JSON.stringify([{ type: 'img', url, children: [{ text: '' }] }]);
      await api.noteComponents.create({ note_id, component_type: 'meeting_notes', title: '', content_text });
      await api.transcription.startRecording({ noteId: note_id, lectureLanguage: 'en' });
    },
    [[...makePdf(['Gravity'])], picture] as const,
  );
  await here.microphone.play(cutLecture(path.join(here.session.folder, 'speech.wav'), 18.2, 22.2));
  await here.page.evaluate(() => window.api.transcription.stopRecording());
  // Power ends while files are still going up. After the restart three objects must arrive all the
  // same: slides, picture and recording.
  await failDuring(here, 'PUT');
  await soon(() => expect(objects.keys()).toHaveLength(3));

  // The cloud loses the recording. The other computer has the note before its files, and then fails, too.
  const recording = here.cloud.sync.rows('file_refs').find(({ kind }) => kind === 'recording');
  objects.lose(objects.keys().find((key) => key.endsWith(String(recording?.id))) ?? '');
  // Makes sure that an object was really lost; with a key that matches none, there would still be
  // three.
  expect(objects.keys()).toHaveLength(2);
  // Set before the note is opened, as opening it may be what starts the downloads.
  objects.disturb('GET', 'stall', 2);
  await openNote(there, 'Physics');
  await failDuring(there, 'GET');
  await openNote(there, 'Physics');
  // A file that was cut off is asked for again after a minute.
  await button(there, 'Play recording').click({ timeout: 120_000 });
  // An image that hasn't loaded has a natural width of 0, so 30 shows that the file itself has
  // arrived and not just its place in the text.
  await soon(async () =>
    expect(
      await there.page
        .locator('[data-slate-editor] img')
        .first()
        .evaluate((image: HTMLImageElement) => image.naturalWidth),
    ).toBe(30),
  );

  // Both draw. Whoever has the pen in the hand keeps it; the other's drawing shows once it is put away.
  await openNote(here, 'Physics');
  // `here` draws first and keeps the pen, while `there` draws and then leaves the note. Only when
  // "v" puts the pen away is the second drawing waited for.
  await draw(here, 200);
  await draw(there, 60);
  await button(there, 'Home').click();
  await here.page.keyboard.press('v');
  await drawings(here).nth(1).waitFor({ state: 'attached' });
}, 300_000);
