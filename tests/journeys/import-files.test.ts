/*
 * Runs the program through imports of one recording: first dropped on the dialog, then handed
 * straight to window.api while somebody writes, closes the window, quits, or the process is
 * killed. The recording is cut once before the tests, and importInto gives it a new file name for
 * each import. The tests share one program and its notes, so their order matters: the quit test
 * expects the notes Later and Whole that the two tests before it made. A test that ends the
 * program starts it again for the next.
 */
import path from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { connectX11 } from '#platform/desktop/linux/x11.ts';
import { parseTranscriptEntries } from '#shared/transcript/stored.ts';
import { dropFiles } from '#tests/drop-files.ts';
import { cutLecture, readLecture, textOf, wordErrorRate } from '#tests/lecture.ts';
import { withProgram } from '#tests/with-program.ts';

/** The lecturer is asked by a student, and answers. */
const [FROM, TO] = [0, 32];

const program = withProgram({ isShared: true });
let talk: string;

beforeAll(() => {
  talk = cutLecture(path.join(program.session.folder, 'Leaves.m4a'), FROM, TO);
});

const LONG = { timeout: 120_000 };
const button = (name: string | RegExp) => program.page.getByRole('button', { name });

test('a dropped recording of two people becomes a transcript that tells them apart', async () => {
  const { page } = program;
  await button('New note').first().click();
  // The home screen has recording options as well, until the note takes its place.
  await page.getByPlaceholder('New note').waitFor();
  await button('Recording options').first().click();
  await button('Add recording file').click();
  await dropFiles(page.locator('[data-slot=audio-drop-area]'), [talk]);
  await page.getByText('Leaves.m4a').waitFor();
  await button('Start').click();
  // The cancel button shows that the work has begun. Closing the dialog before that would prove
  // nothing about an import going on without it.
  await button('Cancel transcription').waitFor(LONG);
  // It goes on without the dialog.
  await button('Close').first().click();
  await button('Transcribing').first().waitFor();
  await page.getByText('Your transcript is ready').waitFor(LONG);

  // The function runs inside the window, so it reaches window.api but none of this module's
  // imports. It returns plain pairs of type and text. The first note in the list is taken for the
  // imported one, which suits a test that runs before the others add theirs.
  const stored = await page.evaluate(async () => {
    const [note] = await window.api.lectureNotes.getAll();
    const parts = await window.api.noteComponents.getByNoteId(note?.id ?? '');
    return parts.map(({ component_type, content_text }) => [component_type, content_text] as const);
  });
  expect(stored.map(([type]) => type)).toContain('recording');
  const lines = parseTranscriptEntries(stored.find(([type]) => type === 'transcript')?.[1]);
  const segments = lines.flatMap((line) => line.segments ?? []);
  const { turns } = readLecture();
  // Turns are compared only if they end within the 32 seconds that were cut. Words of a turn that
  // runs over the cut may still be heard, and count as errors against the limit.
  const said = textOf({ turns: turns.filter(({ to }) => to <= TO) });
  // The rate is errors per word of the reference, so with 100 words said, 19 errors pass and 20
  // fail.
  expect(wordErrorRate(said, segments.map(({ text }) => text).join(' '))).toBeLessThan(0.2);
  // An undefined speaker would count as a value of its own, so two means two labels, or one label
  // and segments without one.
  expect(new Set(segments.map(({ speaker }) => speaker)).size).toBe(2);
});

/** A press on the window's cross; there is no tray to bring it back with. */
async function closeWindow(): Promise<void> {
  const x = await connectX11(program.session.display);
  // The window manager keeps this list of the windows it manages, and the first is taken. If the
  // list is empty, 0 stands in.
  const [window = 0] = await x.numbers(x.root, '_NET_CLIENT_LIST');
  // Asking the window manager closes the window as a user would, instead of ending the process
  // from outside.
  await x.askWindowManager(window, '_NET_CLOSE_WINDOW', []);
  x.close();
}

/**
 * The promise settles while the import is still running; the tests below close, quit or kill after
 * it. The path and name travel as an argument because the function in the window can't see talk. A
 * note is titled by the file name without its ending, as Later.m4a becomes Later.
 */
const importInto = (fileName: string) =>
  program.page.evaluate((file) => window.api.transcription.transcribeAudioFile({ ...file, language: 'en' }), {
    filePath: talk,
    fileName,
  });

test('whoever writes while a file becomes a note goes on writing', async () => {
  const { page } = program;
  const text = page.locator('[data-slate-editor]').first();
  await text.click();
  await importInto('Later.m4a');
  await button('Open note').waitFor(LONG);
  // Typed without another click into the text, so the words arrive there only if the finished
  // import has left the focus alone.
  await page.keyboard.type('My own words');
  expect(await text.innerText()).toContain('My own words');
  await button('Open note').click();
  await page.getByPlaceholder('New note').filter({ hasText: 'Later' }).waitFor();
});

test('an import goes on behind the closed window, and Orvo ends with it', async () => {
  expect(await importInto('Whole.m4a')).toMatchObject({ success: true });
  await closeWindow();
  // Nobody asks the program to quit here. It has to end by itself once the import is through, with
  // exit code 0.
  expect(await program.ended).toBe(0);
  await program.start();
  await program.page.getByRole('treeitem', { name: 'Whole' }).click();
  await program.page
    .getByText(/photosynthesis/)
    .first()
    .waitFor(LONG);
});

test('quitting waits for no import, and leaves nothing half done', async () => {
  expect(await importInto('Half.m4a')).toMatchObject({ success: true });
  // Waits until the note can be seen, so that there is something half done for the quit to clear
  // away.
  await program.page.getByText('Half', { exact: true }).first().waitFor(LONG);
  const before = Date.now();
  expect(await program.quit()).toBe(0);
  // The eight seconds are the bound that tells quitting at once from waiting for the
  // transcription.
  expect(Date.now() - before).toBeLessThan(8000);

  await program.start();
  const titles = await program.page.evaluate(async () =>
    (await window.api.lectureNotes.getAll()).map(({ title }) => title),
  );
  expect(titles).not.toContain('Half');
  // The finished notes must outlive the clearing away that removes Half.
  expect(titles).toEqual(expect.arrayContaining(['Later', 'Whole']));
});

test('an import that Orvo did not survive is told of, and its sound can be written down', async () => {
  expect(await importInto('Torn.m4a')).toMatchObject({ success: true });
  // Until an import is active, progress is undefined, the comparison fails and the poll tries
  // again. Past 30, part of the work is done when the process dies.
  await expect
    .poll(
      () =>
        program.page.evaluate(async () => (await window.api.backgroundTranscription.getActive())?.progress),
      LONG,
    )
    .toBeGreaterThan(30);
  // A kill, unlike the quit above, leaves the program no time to tidy up, so the next start has to
  // find out what happened.
  await program.kill();

  await program.start();
  const { page } = program;
  await page.getByText('The import of Torn.m4a was interrupted').waitFor(LONG);
  await page.getByRole('treeitem', { name: 'Torn' }).click();
  await button('Transcribe missed part').click();
  await page.getByText('Missed part transcribed').waitFor(LONG);
});
