/*
 * Runs the recognition of slide text from generated PDFs to the stored text, with real drawing and
 * a real recogniser, and tests its smaller parts alone. Most of the tests on whole slides build a
 * PDF from texts and pictures, attach it to a note of their own, call the recognition and read the
 * stored pages back. They share one library and the global settings, so a lecture language set in
 * one test stays set for those after it. Mocks stand in for a recording, missing languages and a
 * recogniser that kills its caller.
 */
import { EventEmitter } from 'node:events';
import { writeFile } from 'node:fs/promises';
import { createCanvas } from '@napi-rs/canvas';
import { PDFDocument } from 'pdf-lib';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { getAudioRecordingService } from '#main/audio/encoding/live-encoder.ts';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { extractPdfTextFromFile, parseSlidePages } from '#main/notes/slides/slides-text.ts';
import { textRecognition } from '#platform/text-recognition/tesseract.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import { createNoteAiTest, type NoteAiTest } from '../test-note-ai.ts';
import { findImagePages } from './image-pages.ts';
import { messagesFrom } from './page-reader.ts';
import { slideRecognitionLanguages } from './recognition-languages.ts';
import { recognizeSlideImagePages } from './slide-text-recognition.ts';

let notes: NoteAiTest;

beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  notes = await createNoteAiTest();
});
afterAll(() => notes.remove());

/** As a scanner would give it back. */
function photograph(text: string, width = 1200, height = 400): Buffer {
  const canvas = createCanvas(width, height);
  const context = canvas.getContext('2d');
  context.fillStyle = 'white';
  context.fillRect(0, 0, width, height);
  context.fillStyle = 'black';
  context.font = '64px "Noto Sans CJK KR", sans-serif';
  // Baselines lie at 120, 230 and 340 pixels, so three lines fit in the default height of 400.
  for (const [line, words] of text.split('\n').entries()) context.fillText(words, 60, 120 + line * 110);
  return canvas.toBuffer('image/png');
}

type Page = { text: string } | { picture: Buffer; height?: number };

/**
 * Writes the PDF into the library and creates the note before the component that belongs to it.
 * The row returned is as of its creation and doesn't show text stored later.
 */
async function addSlides(noteId: string, pages: readonly Page[]): Promise<NoteComponentRow> {
  const document = await PDFDocument.create();
  for (const content of pages) {
    // A picture covers 1200 × 400 points of its page whatever its size in pixels, so a logo and a
    // scan differ only in their pixel count.
    const page = document.addPage([1200, 'text' in content ? 800 : (content.height ?? 800)]);
    if ('text' in content) page.drawText(content.text, { x: 50, y: 700, size: 20, maxWidth: 1100 });
    else page.drawImage(await document.embedPng(content.picture), { x: 0, y: 200, width: 1200, height: 400 });
  }
  const file = notes.library.path(`slides/${noteId}.pdf`);
  await writeFile(file, await document.save());
  await notes.library.addNote(noteId);
  const slides = { note_id: noteId, component_type: 'slides', title: 'Slides' } as const;
  const { noteComponents } = DatabaseService.getInstance();
  return (await noteComponents.createNoteComponentWithFile(slides, file)) as NoteComponentRow;
}

const recognize = (noteId: string, onStart?: () => void) =>
  recognizeSlideImagePages(notes.library.store, noteId, onStart);
/**
 * Reads the component anew from the database. Runs of white space become one space, so that the
 * line breaks of recognised text don't matter when comparing.
 */
const pagesOf = async ({ id }: NoteComponentRow) => {
  const component = await DatabaseService.getInstance().noteComponents.getNoteComponentById(id);
  return parseSlidePages(component?.content_text ?? '')?.map((page) => page.replace(/\s+/g, ' '));
};
const DONE = { languageUnavailable: false, skippedWhileRecording: false };

test('slides that are pictures are read once, and the other pages keep their text', async () => {
  // With 70 letters this page is below IMAGE_PAGE_MAX_CHARS and becomes a candidate like the
  // others; it is left out because it holds no picture.
  const text = 'Everything that this page has to say stands in its text, and that is quite a lot of words.';
  const english = { picture: photograph('The second law\nof thermodynamics') };
  const korean = { picture: photograph('열은 높은 곳에서\n낮은 곳으로 흐른다') };
  const slides = await addSlides('scanned', [{ text }, english, korean, english, english, english]);
  // The slides hold no text in Hangul, kana or Han yet, so the lecture language comes first among
  // the languages to read.
  settingsStorage.set('settings', 'transcription', { lectureLanguage: 'ko' } as never);

  // The recording is noticed after the search for image pages and before anything is read. No
  // attempt is remembered, so the next call starts afresh.
  const isActive = vi.spyOn(getAudioRecordingService(), 'isActive').mockReturnValue(true);
  expect(await recognize('scanned')).toEqual({ ...DONE, skippedWhileRecording: true });
  isActive.mockRestore();

  const onStart = vi.fn();
  // The second call joins the read that the first one has begun. Each call reports to its own
  // `onStart`, and only the first has one that counts.
  expect(await Promise.all([recognize('scanned', onStart), recognize('scanned')])).toEqual([DONE, DONE]);
  expect(onStart).toHaveBeenCalledOnce();
  const pages = (await pagesOf(slides)) ?? [];
  expect(pages).toHaveLength(6);
  expect(pages[0]).toBe(text);
  expect(pages[1]).toMatch(/second law of thermodynamics/i);
  // Spaces are taken out because recognition may set them differently between Korean words.
  expect(pages[2]?.replaceAll(' ', '')).toContain('낮은곳으로흐른다');
  // Pages 2 to 6 are read in batches of four, so page 6 is the one that needs a second batch.
  expect(pages[5]).toMatch(/thermodynamics/);

  // The stored text is no longer the one that the first call began with. This passes only if the
  // attempt was remembered for the text as it was after the read.
  expect(await recognize('scanned', onStart)).toEqual(DONE);
  expect(onStart).toHaveBeenCalledOnce();
});

test('when the helper dies over a page, another one reads what is left', async () => {
  const pages = ['First', 'Second', 'Third'].map((text) => ({ picture: photograph(`${text} page`) }));
  const slides = await addSlides('deadly', pages);
  // In place of the recogniser; the second page that it gets kills who asked.
  const folder = notes.library.path('');
  // Each call adds a line to a file, and one call comes before the pages, so the third line stands
  // for the second page. $PPID is the helper, which can't report anything after signal 9. Cutting
  // the first entry off PATH makes `exec` find the real program instead of this script again.
  const program = `#!/bin/bash
echo >> ${folder}/pages
[ "$1" = stdin ] && [ "$(wc -l < ${folder}/pages)" = 3 ] && kill -9 $PPID
PATH="\${PATH#*:}" exec tesseract "$@"
`;
  await writeFile(`${folder}/tesseract`, program, { mode: 0o755 });
  // The helper inherits this environment, so the script in the library's folder is found before
  // the installed program.
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  const complaints = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(await recognize('deadly')).toEqual(DONE);
  // One complaint means that the first helper failed and the second did not. Its text comes from
  // the exit listener in messagesFrom.
  expect(complaints).toHaveBeenCalledExactlyOnceWith(expect.any(String), 'helper exited');
  // The first page comes from the first helper and the other two from the second, so this also
  // checks that both results are merged.
  expect(await pagesOf(slides)).toEqual(['First page', 'Second page', 'Third page']);
  complaints.mockRestore();
  vi.unstubAllEnvs();
});

test('nobody who leaves their account waits for all pages, and the rest is read another time', async () => {
  const slides = await addSlides('left', [
    { picture: photograph('One page') },
    { picture: photograph('Two') },
  ]);
  // mustStop looks at this signal through the account context, which exists only within
  // runWithAccountOperation.
  const leaving = new AbortController();
  const { store } = notes.library;
  const account = {
    accountId: 'ann',
    auth: null,
    dataStore: store,
    storageRoot: '',
    leaving: leaving.signal,
  };
  // `onStart` runs after the check that would have skipped the component, so the abort is noticed
  // within the read, before the first batch is drawn. The attempt is not remembered.
  await runWithAccountOperation(account, () => recognize('left', () => leaving.abort()));
  expect(await pagesOf(slides)).toEqual(['', '']);
  // Without the account context there is no signal to stop for, and without a remembered attempt
  // both pages are still due.
  await recognize('left');
  expect(await pagesOf(slides)).toEqual(['One page', 'Two']);
});

test('a language that is not installed is named, unless its letters can be read', async () => {
  await addSlides('kana', [{ picture: photograph('熱は流れる') }]);
  // Only English can be read, whatever is installed on the machine that runs the test.
  const supports = vi
    .spyOn(textRecognition, 'isLanguageSupported')
    .mockImplementation(async (one) => one === 'en');
  settingsStorage.set('settings', 'transcription', { lectureLanguage: 'ja' } as never);
  expect(await recognize('kana')).toEqual({ ...DONE, languageUnavailable: true, unavailableLanguage: 'ja' });
  // Swedish is not supported here either, but it is written in Latin letters, so the page is read
  // with English. The call before returned ahead of any reading and remembered nothing.
  settingsStorage.set('settings', 'transcription', { lectureLanguage: 'sv' } as never);
  expect(await recognize('kana')).toEqual(DONE);
  supports.mockRestore();
});

test('only pages with a picture that is large enough are looked at', async () => {
  // 300 × 100 pixels are 30,000, below the limit of 100,000; the other picture has 480,000.
  const logo = photograph('Logo', 300, 100);
  const slides = await addSlides('logo', [{ picture: logo }, { picture: photograph('Big') }, { text: 'Hi' }]);
  const file = notes.library.path('slides/logo.pdf');
  expect(await findImagePages(file, [1, 2, 3], 3)).toEqual([2]);
  // The file has 3 pages, not 4, so the numbers come back without a look at the pictures, though
  // neither page has a large one.
  expect(await findImagePages(file, [1, 3], 4)).toEqual([1, 3]);
  // Each page ends with its marker line, also where it has no text; the pages that hold only a
  // picture are empty before theirs.
  expect(await extractPdfTextFromFile(file)).toBe(
    '\n\n-- 1 of 3 --\n\n\n\n-- 2 of 3 --\n\nHi\n\n-- 3 of 3 --\n\n',
  );
  expect(slides.content_text).toBeNull();
});

// The script of the text goes first, then the lecture language, the display language and English,
// each named once. The second text has 22 kana, just over the 20 needed, and 'auto' adds nothing
// as it is no language code. In the third row text, speech and display all give 'zh-Hant'. In the
// last one the text has no telling script, and 'zh' becomes 'zh-Hans' because the display is not
// in 'zh-Hant'.
test.each([
  ['열은 높은 곳에서 낮은 곳으로 흐른다 그리고 엔트로피는 늘어난다', 'de', 'en', ['ko', 'de', 'en']],
  ['熱は高いところから低いところへと流れていくものである', 'auto', 'ko', ['ja', 'ko', 'en']],
  ['热量总是从高温物体传递到低温物体而熵在孤立系统中不会减少', 'zh', 'zh-Hant', ['zh-Hant', 'en']],
  ['Heat flows', 'zh', 'en', ['zh-Hans', 'en']],
] as const)(
  'the likely languages of "%s" said in %s: %j',
  (page, lectureLanguage, displayLanguage, languages) => {
    expect(slideRecognitionLanguages({ pages: [page], lectureLanguage, displayLanguage })).toEqual(languages);
  },
);

// Text after the last marker is dropped. A marker for page 3 of 2 is out of range, so its text is
// dropped and page 1, which no marker names, stays empty. Text without markers, or with a total of
// 5001, gives null.
test.each([
  ['A\n\n-- 1 of 2 --\n\nB\n\n-- 2 of 2 --\n\nafter', ['A', 'B']],
  ['A\n-- 3 of 2 --\nB\n-- 2 of 2 --', ['', 'B']],
  ['A', null],
  ['A\n-- 1 of 5001 --', null],
])('pages end with a line that names them: %j', (text, pages) => {
  expect(parseSlidePages(text)).toEqual(pages);
});

test('whoever waits for a helper hears when it is silent or gone', async () => {
  const helper = new EventEmitter();
  const next = messagesFrom(helper as never);
  expect(await next(5)).toEqual({ type: 'failed', message: 'helper timed out' });
  // Both events come before anybody waits, so this checks that the queue keeps them and hands them
  // out in order.
  helper.emit('message', { type: 'ready' });
  helper.emit('exit');
  expect([await next(5), await next(5)]).toEqual([
    { type: 'ready' },
    { type: 'failed', message: 'helper exited' },
  ]);
});
