/*
 * Runs a PageText against wiki files in a test library and a real Plate editor, and compares what
 * the editor shows with what the file holds. The functions handed to PageText stand between the
 * two: `gate` holds their answers back and `failure` makes saves throw, so a test decides what
 * overlaps. Other writers are played by calling `saveWikiFile` directly, past PageText. Everything
 * is made anew before each test, and a test types, flushes and then looks at both sides.
 */
import { rmSync } from 'node:fs';
import { createPlateEditor, type PlateEditor } from 'platejs/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { readWikiFile, saveKnownWikiFile, saveWikiFile } from '#main/wiki/pages/wiki-files.ts';
import { GfmEditorKit } from '#renderer/editor/editable-kit.tsx';
import { normalizeRichTextValue } from '#shared/rich-text/normalize.ts';
import { PageText } from './page-text.ts';

const PAGE = 'physics/heat.md';
const BEGIN = '# Heat\n\nIt moves.\n\nIt is warm.\n';

let library: TestLibrary;
let text: PageText;
let editor: PlateEditor;
/** Reads and saves end when this does. */
let gate: Promise<void>;
let failure: Error | undefined;
let saves: number;

beforeEach(async () => {
  library = createTestLibrary();
  gate = Promise.resolve();
  failure = undefined;
  saves = 0;
  saveWikiFile(PAGE, BEGIN);
  const files = {
    // The file is read before the gate is awaited, so a read that is held back brings the text
    // from when it began.
    async readFile(path: string) {
      const read = await readWikiFile(path);
      await gate;
      return read;
    },
    // A failure is thrown before anything is counted or written. Otherwise the save is called
    // first and only its answer waits at the gate.
    async saveFile(path: string, markdown: string, known?: string[]) {
      if (failure) throw failure;
      saves++;
      const saved = saveKnownWikiFile(path, markdown, known);
      await gate;
      return saved;
    },
  };
  text = new PageText(PAGE, files, { read: () => null, write() {} });
  // The first read has to come before the editor is made: until then `text.value` is undefined.
  await text.read();
  editor = createPlateEditor({ plugins: GfmEditorKit, value: text.value as never }) as never;
  // As the view around it does.
  (editor as unknown as { onChange(): void }).onChange = () =>
    text.change(normalizeRichTextValue(editor.children));
  // Handing over the editor takes its own form of the text as the saved one, so what it put in
  // order by itself doesn't count as typing.
  text.setEditor(editor);
});

afterEach(() => library.remove());

/**
 * Slate calls `onChange` in a microtask, so without the await PageText would not know of the
 * letters yet.
 */
const type = async (letters: string, block: number) => {
  editor.tf.insertText(letters, { at: editor.api.end([block]) as never });
  await Promise.resolve();
};
const shown = () => editor.children.map((_, block) => editor.api.string([block])).join('|');
const saved = () => readWikiFile(PAGE);
/**
 * Holds back reads and saves that reach the gate from now on, until the returned function is
 * called. The promise runs its executor at once, so `open` is already the real one when it is
 * returned.
 */
function close(): () => void {
  let open = () => {};
  gate = new Promise((resolve) => {
    open = resolve;
  });
  return open;
}

test('what is typed while a save or a read is under way stays, and is saved, too', async () => {
  await type(' Fast', 1);
  const open = close();
  const first = text.flush();
  await type('er', 1);
  // The save is told of as every change to the pages.
  const reading = text.read();
  open();
  await Promise.all([first, reading]);
  expect(shown()).toBe('Heat|It moves. Faster|It is warm.');
  await text.flush();
  expect(await saved()).toContain('It moves. Faster');
  expect(text.getState().other).toBeNull();

  // Somebody else adds a block. The read that would bring it finds "!" unsaved and only notes that
  // the editor is behind; the next save joins both texts.
  saveWikiFile(PAGE, `${await saved()}\nIt glows.\n`);
  const openAgain = close();
  const late = text.read();
  await type('!', 1);
  openAgain();
  await late;
  expect(shown()).toContain('Faster!');
  await text.flush();
  // The flush doesn't wait for the read that follows a joined save, so the new block may appear a
  // little later.
  await vi.waitFor(() => expect(shown()).toBe('Heat|It moves. Faster!|It is warm.|It glows.'));
  expect(await saved()).toMatch(/Faster!.*glows/s);

  // A text that is the same as the saved form isn't written again.
  const before = saves;
  await text.read();
  await text.flush();
  expect(saves).toBe(before);
});

test('words that others have changed at the same time wait beside the user’s own', async () => {
  const path = [1, 0];
  // Offsets 3 to 8 of "It moves." are the word "moves", the same one that `theirs` changes, so the
  // two can't be joined.
  editor.tf.insertText('runs', { at: { anchor: { path, offset: 3 }, focus: { path, offset: 8 } } });
  await Promise.resolve();
  const theirs = BEGIN.replace('moves', 'rests');
  saveWikiFile(PAGE, theirs);
  await text.read();
  await text.flush();
  expect(await saved()).toBe(BEGIN.replace('moves', 'runs'));
  expect(text.getState().other).toBe(theirs);

  text.takeOther();
  await text.flush();
  expect(shown()).toBe('Heat|It rests.|It is warm.');
  expect(await saved()).toBe(theirs);
  expect(text.getState().other).toBeNull();
  // Undo works because `takeOther` leaves the editor's history alone, while a read that shows new
  // text empties it.
  editor.tf.undo();
  await Promise.resolve();
  await text.flush();
  expect(await saved()).toBe(BEGIN.replace('moves', 'runs'));
});

test('a page that is too much for the parser is only read: what is shown never replaces it', async () => {
  // 66,000 characters of marks that are never closed.
  const theirs = `${'a *b_ '.repeat(11_000)}\n\n**Good**\n`;
  saveWikiFile(PAGE, theirs);
  await text.read();
  expect(text.getState().isOnlyRead).toBe(true);
  // `change` remembers the typed value but doesn't mark it as unsaved while the page is only read,
  // so the flush has nothing to write.
  await type(' More.', 0);
  await text.flush();
  expect(await saved()).toBe(theirs);

  saveWikiFile(PAGE, BEGIN);
  await text.read();
  expect(text.getState().isOnlyRead).toBe(false);
  await type(' Slowly.', 1);
  await text.flush();
  expect(await saved()).toBe(BEGIN.replace('moves.', 'moves. Slowly.'));
});

test('a save that fails is told of, and what was typed is saved later; in a deleted page as well', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  failure = new Error('ENOSPC');
  await type(' Slowly.', 1);
  await expect(text.flush()).rejects.toThrow('ENOSPC');
  expect(text.getState().hasSaveFailed).toBe(true);
  expect(text.draft).toContain('Slowly.');
  failure = undefined;
  // When a save answers that the page has no current text, PageText saves again without the known
  // texts, which makes the page anew.
  rmSync(library.path('wiki/physics'), { recursive: true });
  await text.flush();
  expect(text.getState().hasSaveFailed).toBe(false);
  expect(text.draft).toBeUndefined();
  expect(await saved()).toContain('Slowly.');
});
