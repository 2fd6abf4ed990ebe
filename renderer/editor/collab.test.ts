/*
 * Ties editors to Yjs documents in memory and checks what several of them see, and what undo gives
 * back. An edit goes from an editor into its own document, from there as an update into the core
 * document, and on to the other editors paired with that core. An editor must be made with the
 * collaboration plugins and then initialized through its binding before it shares anything.
 * Changes arrive in later microtasks, so the tests wait between writing in one editor and reading
 * another.
 */
import { slateNodesToInsertDelta, type YHistoryEditor } from '@slate-yjs/core';
import { createPlateEditor, type PlateEditor } from 'platejs/react';
import { expect, test } from 'vitest';
import { applyUpdate, Doc, encodeStateAsUpdate, XmlText } from 'yjs';
import { SHARED_ROOT } from '#shared/rich-text/shared-document.ts';
import type { RichTextElement } from '#shared/rich-text/value.ts';
import {
  type CollabProvider,
  type CollabProviderInput,
  createCollabBinding,
  createCollabPlugins,
  type NoteCollabConfig,
  registerCollabProviderType,
} from './collab-binding.ts';
import { acquireCollabDocLifecycle, releaseCollabDocLifecycle } from './collab-lifecycle.ts';
import { GfmEditorKit } from './editable-kit.tsx';
import { fillPlaceholder, insertMedia } from './media/media-plugin.ts';

/** Joins the document with one that stands for the core's. */
class PairedProvider implements CollabProvider {
  /**
   * Shared by all tests in here, and bindings that a test leaves open stay counted. That is why
   * the lifecycle test compares with the number it found at its start instead of with zero.
   */
  static connections = 0;
  isConnected = false;
  isSynced = false;
  readonly #input: CollabProviderInput;

  constructor(input: CollabProviderInput) {
    this.#input = input;
  }

  connect(): void {
    PairedProvider.connections++;
    const { doc, options, onSyncChange } = this.#input;
    const core = options as Doc;
    // The core's state is copied in one direction only, so the joining document is expected to
    // start out empty. The last argument becomes the origin of the change, which the listeners
    // below go by.
    applyUpdate(doc, encodeStateAsUpdate(core), core);
    // The origin stops an echo: what came from the core isn't sent back to it. An edit made here
    // reaches the core with this document as origin, so this pair's other listener skips it, while
    // those of other pairs on the same core pass it on.
    doc.on('update', (update, origin) => origin !== core && applyUpdate(core, update, doc));
    core.on('update', (update, origin) => origin !== doc && applyUpdate(doc, update, core));
    this.isConnected = true;
    this.isSynced = true;
    // Resolves the promise that initialize waits for. With a document that is still empty nothing
    // else does, and initialize would never finish.
    onSyncChange(true);
  }

  disconnect(): void {
    this.isConnected = false;
  }

  destroy(): void {
    PairedProvider.connections--;
  }
}
// Has to run before the first initialize, which throws for a type that nobody registered.
registerCollabProviderType('paired', PairedProvider);

/**
 * The editor isn't connected yet when this returns; the caller does that with a binding made from
 * the same config. The random instanceId keeps the origins of two editors apart, and nodeId gives
 * blocks the ids that the first test compares.
 */
function openShared(core: Doc): { editor: PlateEditor; config: NoteCollabConfig } {
  const config: NoteCollabConfig = {
    localOrigin: { type: 'renderer', noteId: 'n', instanceId: String(Math.random()) },
    provider: { type: 'paired', options: core },
    doc: new Doc(),
  };
  const editor = createPlateEditor({
    nodeId: true,
    plugins: [...createCollabPlugins(config), ...GfmEditorKit],
  });
  return { editor: editor as unknown as PlateEditor, config };
}

/**
 * Slate reports changes in a microtask, and a released lifecycle ends in a timer of 0 ms. Ten
 * milliseconds let both happen before anything is checked.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve, 10));

// The second editor joins only after the insertion, so it has to get the timestamp from the core's
// state and not from a live update. In the comparison of ids only one side falls back to 'none':
// ids missing in both editors therefore fail instead of passing as equal.
test('two editors write in one document, timestamps included', async () => {
  const core = new Doc();
  const [one, two] = [openShared(core), openShared(core)];
  await createCollabBinding(one.editor, one.config).initialize();
  one.editor.tf.insertNodes(
    {
      type: 'p',
      children: [
        { text: 'at ' },
        { type: 'recording_timestamp', ms: 5, children: [{ text: '' }] },
        { text: '' },
      ],
    } as never,
    { at: [0] },
  );
  await settled();
  await createCollabBinding(two.editor, two.config).initialize();
  expect(two.editor.children[0]).toMatchObject({ children: [{ text: 'at ' }, { ms: 5 }, { text: '' }] });
  two.editor.tf.insertText('half past, ', { at: { path: [0, 0], offset: 0 } });
  await settled();
  expect(one.editor.api.string([0])).toBe('half past, at ');
  // Whoever speaks of a block means the same one in every window.
  expect(one.editor.children.map(({ id }) => id)).toEqual(two.editor.children.map(({ id }) => id ?? 'none'));
});

// The first release brings refs from 1 to 0 and sets the timer; acquiring again in the same turn
// clears it and brings refs back to 1. After the wait there is still one connection, and only the
// second release, which nobody follows up, ends it.
test('a view that comes back at once keeps the connection', async () => {
  const { editor, config } = openShared(new Doc());
  const before = PairedProvider.connections;
  const acquire = () => acquireCollabDocLifecycle(editor, () => createCollabBinding(editor, config), 'n');
  const first = acquire();
  releaseCollabDocLifecycle(editor, first);
  const second = acquire();
  await settled();
  expect([second === first, PairedProvider.connections - before]).toEqual([true, 1]);
  releaseCollabDocLifecycle(editor, second);
  await settled();
  expect(PairedProvider.connections - before).toBe(0);
});

test('in a shared note undo takes back the picture, never to its placeholder', async () => {
  const { editor, config } = openShared(new Doc());
  await createCollabBinding(editor, config).initialize();
  await settled();
  const file = new File(['abc'], 'a.png', { type: 'image/png' });
  insertMedia(editor, [file], { at: [0], replaces: true });
  await settled();
  const uploaded = {
    fileName: 'a',
    key: 'a',
    mimeType: 'image/png',
    name: 'a.png',
    originalName: 'a.png',
    size: 3,
  };
  const placeholder = editor.children[0] as RichTextElement;
  // Taking in a file lasts longer than what one step gathers.
  (editor as unknown as YHistoryEditor).undoManager.stopCapturing();
  fillPlaceholder(editor, placeholder, { ...uploaded, type: 'image/png', url: 'orvo-file:///a' });
  await settled();
  const kinds = () => editor.children.map(({ type }) => type);
  expect(kinds()).toEqual(['img']);
  // A single undo has to pass over both states, although stopCapturing has just separated the
  // filling from the insertion: neither the picture nor its placeholder may be left.
  editor.tf.undo();
  expect(kinds()).not.toContain('placeholder');
  expect(kinds()).not.toContain('img');
  editor.tf.redo();
  expect(kinds()).toEqual(['img']);
});

test('in a shared note undo gives back a word deleted in haste, and leaves what stood before it', async () => {
  const { editor, config } = openShared(new Doc());
  await createCollabBinding(editor, config).initialize();
  editor.tf.insertNodes({ type: 'p', children: [{ text: '' }] } as never, { at: [0] });
  editor.tf.select(editor.api.end([0]));
  const type = async (text: string) => {
    for (const letter of text) {
      if (letter === '\n') editor.tf.insertBreak();
      else editor.tf.insertText(letter);
      // Lets Slate close its list of operations after each key. Otherwise all letters and the
      // break would count as one action, and a single undo would take back everything.
      await Promise.resolve();
    }
  };
  const lines = () => editor.children.map((block) => editor.api.string(block as never));
  await type('one\ntwo three');
  // No time passes after the last letter, so only the kind of operation can separate the steps: a
  // removal doesn't continue an insertion. The first undo then restores 'three' alone. The second
  // takes back the whole of 'two three', whose letters continue one another: 'w' at offset 1
  // follows 't' at offset 0.
  editor.tf.deleteBackward('word');
  await settled();
  expect(lines()).toEqual(['one', 'two ']);
  editor.tf.undo();
  expect(lines()).toEqual(['one', 'two three']);
  editor.tf.undo();
  expect(lines()).toEqual(['one', '']);
  // These letters must form a step of their own even right after an undo, so that taking them back
  // leaves the first line and the break alone.
  await type('four');
  editor.tf.undo();
  expect(lines()).toEqual(['one', '']);
});

test('letters arrive where they were written, and undo brings the caret back', async () => {
  const core = new Doc();
  const cell = (text: string) => ({ type: 'td', children: [{ type: 'p', children: [{ text }] }] });
  const text = [
    { type: 'p', children: [{ text: 'plain ' }, { text: 'bold', bold: true }, { text: ' end' }] },
    { type: 'table', children: [{ type: 'tr', children: [cell('a'), cell('b')] }] },
  ];
  // Fills the core before any editor joins, so both editors start from the same blocks and none of
  // this is theirs to undo.
  core.get(SHARED_ROOT, XmlText).applyDelta(slateNodesToInsertDelta(text as never));
  const [one, two] = [openShared(core), openShared(core)];
  await createCollabBinding(one.editor, one.config).initialize();
  await createCollabBinding(two.editor, two.config).initialize();
  const { tf } = one.editor;
  const write = (path: number[], offset: number, text: string) => {
    tf.select({ path, offset });
    tf.insertText(text);
  };
  write([0, 1], 4, 'er');
  // In one go: whoever writes the second half needs the first.
  tf.insertBreak();
  write([1, 0], 0, '한 ');
  // Makes 'b!' of the second cell, and the two deletions empty it again. That leaves just 'a' as
  // the table's text.
  write([2, 0, 1, 0, 0], 1, '!');
  tf.deleteBackward('character');
  tf.deleteBackward('character');
  await settled();
  const texts = ({ children }: PlateEditor) => JSON.parse(JSON.stringify(children));
  expect(texts(two.editor)).toEqual(texts(one.editor));
  expect(one.editor.children.map((_, index) => one.editor.api.string([index]))).toEqual([
    'plain bolder',
    '한  end',
    'a',
  ]);

  // Closes the step of the edits above, so that the undo below takes back 'xy' and nothing before
  // it.
  (one.editor as unknown as YHistoryEditor).undoManager.stopCapturing();
  tf.select({ path: [0, 0], offset: 2 });
  await settled();
  tf.insertText('xy');
  await settled();
  two.editor.tf.insertText('>> ', { at: { path: [0, 0], offset: 0 } });
  await settled();
  tf.undo();
  expect(one.editor.api.string([0])).toBe('>> plain bolder');
  // The caret stood at 2 before 'xy' was typed. The other editor has since put three characters in
  // front, so the same place is now 2 + 3 = 5.
  expect(one.editor.selection?.focus).toEqual({ path: [0, 0], offset: 5 });

  // What others write right at the caret stands behind it.
  const end = one.editor.api.end([1]);
  tf.select(end as never);
  await settled();
  // The first editor's point is valid here as well, since both hold the same blocks by now.
  two.editor.tf.insertText('?', { at: end as never });
  await settled();
  expect([one.editor.api.string([1]), one.editor.selection?.focus]).toEqual(['한  end?', end]);
});

/** A shared note with some lines, and what a user does to them. */
async function openLines(lines: string[]) {
  const core = new Doc();
  const text = lines.map((line) => ({ type: 'p', id: line, children: [{ text: line }] }));
  // The lines come from the core, not from this editor, so the first undo in a test meets the
  // first thing the test did.
  core.get(SHARED_ROOT, XmlText).applyDelta(slateNodesToInsertDelta(text as never));
  const { editor, config } = openShared(core);
  await createCollabBinding(editor, config).initialize();
  return {
    doc: config.doc,
    lines: () => linesOf(editor),
    // Ends are given as line and offset. A deletion across lines joins what is left: from [1, 2]
    // to [2, 5], 'second line' and 'third' become 'se'.
    async deleteBetween(...ends: [line: number, offset: number][]) {
      const [anchor, focus] = ends.map(([line, offset]) => ({ path: [line, 0], offset }));
      editor.tf.select({ anchor, focus } as never);
      editor.tf.deleteFragment();
      await settled();
    },
    async type(letter: string, [line, offset]: [line: number, offset: number]) {
      editor.tf.select({ path: [line, 0], offset });
      editor.tf.insertText(letter);
      await settled();
    },
    async undo() {
      editor.tf.undo();
      await settled();
    },
    async redo() {
      editor.tf.redo();
      await settled();
    },
  };
}

const linesOf = (editor: PlateEditor) => editor.children.map((_, index) => editor.api.string([index]));

// Typing at offset 4 turns the restored 'second line' into 'secoxnd line', which the next deletion
// and undo must bring back with its x.
test('others see an undo as it is, also where words come back for the second time', async () => {
  const one = await openLines(['first line', 'second line', 'third']);
  await one.deleteBetween([1, 2], [2, 5]);
  await one.undo();
  await one.type('x', [1, 4]);
  await one.deleteBetween([0, 2], [2, 5]);
  await one.undo();
  expect(one.lines()).toEqual(['first line', 'secoxnd line', 'third']);
  // Uses the first editor's document as the core, so the new editor builds its lines from what is
  // stored there. A difference between that document and what the first editor shows would come to
  // light.
  const two = openShared(one.doc);
  await createCollabBinding(two.editor, two.config).initialize();
  expect(linesOf(two.editor)).toEqual(one.lines());
});

test('undo brings back just what stood there, however often it had been deleted and restored', async () => {
  const note = await openLines(['first line', 'second line', 'third']);
  await note.deleteBetween([0, 0], [2, 3]);
  await note.undo();
  await note.type('x', [2, 2]);
  const written = note.lines();
  // Cuts 'second line' to 'seco' and takes all six letters of 'thxird', which leaves two lines.
  await note.deleteBetween([1, 4], [2, 6]);
  const deleted = note.lines();
  await note.undo();
  expect(note.lines()).toEqual(written);
  await note.redo();
  expect(note.lines()).toEqual(deleted);
  // The first of these undoes the deletion that redo brought back, the second the typed x.
  for (let step = 0; step < 2; step++) await note.undo();
  expect(note.lines()).toEqual(['first line', 'second line', 'third']);
});
