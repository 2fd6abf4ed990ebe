/*
 * Runs the note editor with its full plugin list but without drawing it. A test builds a document
 * from plain values, places the caret, calls the transforms that keys and pastes lead to, and
 * compares the resulting document. Slate closes a batch of operations in a microtask, so tests
 * about undo wait between their steps. The recording, the player, the faked clock and the stubbed
 * globals are shared by all tests here, so whoever sets one puts it back.
 */
import type { TElement } from 'platejs';
import { createPlateEditor, type PlateEditor } from 'platejs/react';
import { expect, test, vi } from 'vitest';
import {
  lettersOf,
  type RichTextElement,
  type RichTextNode,
  type RichTextValue,
} from '#shared/rich-text/value.ts';
import { GfmEditorKit } from './editable-kit.tsx';
import { MarkdownJoiner } from './markdown-joiner.ts';
import {
  clearPlaybackRegistration,
  setPlaybackRegistration,
  setRecordingAnchor,
} from './recording-timeline.ts';
import { findNoteMatches, replaceNoteMatches } from './search/note-matches.ts';
import { gfmInsertBlock } from './slash/insert-block.ts';
import { emptyEditor, MarkdownStream } from './streamed-markdown.ts';
import {
  insertRecordingTimestamp,
  insertRecordingTimestampNow,
  insertTimestampIntoNote,
  registerNoteTimestampInserter,
  tryConvertTimestampBeforeCaret,
} from './timestamps/recording-timestamps.ts';
import { getBlockType, selectedBlocks, setBlockType } from './toolbar/block-types.ts';

const p = (...children: RichTextNode[]) => ({ type: 'p', children });
const text = (content: string, marks = {}) => ({ text: content, ...marks });

/** The caret stands at the end unless a path says otherwise. */
function open(value: RichTextValue, path?: number[]): PlateEditor {
  const editor = createPlateEditor({
    plugins: GfmEditorKit,
    value: value as never,
  }) as unknown as PlateEditor;
  // The empty path is the root, so without a path this is the end of the whole note. With `[0, 1,
  // 0]` it is the end of the first cell in a table's second row.
  const point = editor.api.end(path ?? []);
  if (point) editor.tf.select(point);
  return editor;
}

function content(editor: PlateEditor): unknown {
  // Leaving out `id` at every depth lets documents be compared with values written by hand. The
  // result is a copy, so one taken before a change can be held against the note after it.
  return JSON.parse(JSON.stringify(editor.children, (key, value) => (key === 'id' ? undefined : value)));
}

/**
 * A timer runs after all waiting microtasks, so Slate has closed its batch by then and the next
 * change begins a new one.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve, 0));

test('a time before the caret becomes a timestamp', () => {
  const editor = open([p(text('at 12:34'))]);
  expect(tryConvertTimestampBeforeCaret(editor)).toBe(true);
  editor.tf.insertText('x');
  // 12 minutes and 34 seconds are 754 seconds, hence 754,000 ms. The space before the `x` comes
  // from the conversion, which leaves the caret behind it.
  const chip = { type: 'recording_timestamp', ms: 754_000, children: [text('')] };
  expect(content(editor)).toEqual([p(text('at '), chip, text(' x'))]);
  // A letter directly before the digits keeps them from being read as a time.
  expect(tryConvertTimestampBeforeCaret(open([p(text('v12:34'))]))).toBe(false);
  const expanded = open([p(text('12:34'))]);
  // Selecting the root spans the whole text. The conversion wants a caret and refuses a range,
  // even one that ends behind a time.
  expanded.tf.select([]);
  expect(tryConvertTimestampBeforeCaret(expanded)).toBe(false);
});

test('the caret passes a timestamp in one step, and goes on behind a picture', () => {
  const chip = { type: 'recording_timestamp', ms: 5, children: [text('')] };
  const editor = open([p(text('a'), chip, text('b'))], [0, 0]);
  // The chip holds an empty text of its own. If the caret stopped in there, the `x` would not land
  // before the `b`.
  editor.tf.move();
  editor.tf.insertText('x');
  expect(content(editor)).toEqual([p(text('a'), chip, text('xb'))]);

  const picture = { type: 'img', url: 'https://a.b/c.png', children: [text('')] };
  const behind = open([picture]);
  // The caret is inside the picture, which can't show text, so typing has to open a paragraph
  // below.
  behind.tf.insertText('x');
  expect(content(behind)).toEqual([picture, p(text('x'))]);
});

test('the current moment is that of the recording, else of the player', () => {
  const stamped = (): unknown => {
    const editor = open([p(text(''))]);
    // Gives false when nothing was inserted, otherwise the time in the chip. The chip is child 1,
    // because Slate keeps an empty text before an inline element that begins a block.
    return (
      insertRecordingTimestampNow(editor) && (editor.children[0]?.children[1] as RichTextNode | undefined)?.ms
    );
  };
  expect(stamped()).toBe(false);
  setPlaybackRegistration({ available: true, currentMs: 42_123.4, seekAndPlay: () => {} });
  expect(stamped()).toBe(42_123);
  // Here the chip needs a new paragraph below the picture, hence block 1 in the check.
  const behindPicture = open([{ type: 'img', children: [text('')] }]);
  insertRecordingTimestampNow(behindPicture);
  expect(behindPicture.children[1]?.children[1]).toMatchObject({ ms: 42_123 });
  // Only the date is faked: it stands still between the two calls that read it, while real timers
  // go on working.
  vi.useFakeTimers({ toFake: ['Date'] });
  setRecordingAnchor(Date.now() - 1000);
  // The player is still registered at 42,123, so the 0 shows that the recording comes first. It
  // also shows that the result isn't the bare distance from the anchor, which would be 1000.
  expect(stamped()).toBe(0);
  vi.useRealTimers();
  setRecordingAnchor(undefined);
  clearPlaybackRegistration();
  const editor = open([p(text(''))]);
  insertRecordingTimestamp(editor, 1234.6, { select: true });
  // The first call has moved the caret behind its chip, so this one follows it. 1234.6 is rounded
  // to 1235, and a negative time becomes 0.
  insertRecordingTimestamp(editor, -300);
  // Nodes without a time become empty lists and vanish. `??` keeps the 0, which `||` would drop.
  expect(editor.children.flatMap((block) => block.children).flatMap((node) => node.ms ?? [])).toEqual([
    1235, 0,
  ]);
});

test('a note has one inserter of timestamps, the last one', () => {
  const stamps: string[] = [];
  expect(insertTimestampIntoNote('n', 1)).toBe(false);
  const removeFirst = registerNoteTimestampInserter('n', (ms) => stamps.push(`first ${ms}`));
  const removeSecond = registerNoteTimestampInserter('n', (ms) => stamps.push(`second ${ms}`));
  // The first inserter has already been replaced, so its late removal must leave the second in
  // place.
  removeFirst();
  expect(insertTimestampIntoNote('n', 5)).toBe(true);
  removeSecond();
  expect([stamps, insertTimestampIntoNote('n', 1)]).toEqual([['second 5'], false]);
});

test.each(['h1', 'disc', 'blockquote', 'code_block'])(
  'pictures, formulas and tables outlive that what is around them, or in their cells, becomes a %s',
  (type) => {
    const leaf = (kind: string) => ({ type: kind, children: [text('')] });
    const cell = (content: string) => ({ type: 'td', children: [p(text(content))] });
    const table = { type: 'table', children: [{ type: 'tr', children: [cell('b'), cell('c')] }] };
    const value = [p(text('a')), leaf('img'), leaf('equation'), table, p(text('d'))];
    // Three selections: from the first paragraph to the last, across two cells of one row, and
    // from within a cell to the text below the table.
    for (const [from, to] of [
      [[0], [4]],
      [
        [3, 0, 0],
        [3, 0, 1],
      ],
      [[3, 0, 1], [4]],
    ] as const) {
      // Each round begins with a fresh copy, so that no round sees what an earlier one did to the
      // blocks.
      const editor = open(structuredClone(value));
      const [anchor, focus] = [editor.api.start([...from]), editor.api.end([...to])];
      if (anchor && focus) editor.tf.select({ anchor, focus });
      setBlockType(editor, type);
      const kinds = [...editor.api.nodes<TElement>({ at: [] })].map(([node]) => node.type);
      // Asks for at least one of each kind, not for their number or order. The letters are checked
      // separately below.
      expect(kinds).toEqual(expect.arrayContaining(['img', 'equation', 'table', 'tr', 'td']));
      expect(editor.api.string([])).toBe('abcd');
    }
  },
);

test('typing over a picture and the words behind it leaves the rest of their line', () => {
  const editor = open([{ type: 'img', children: [text('')] }, p(text('one two'))]);
  // The range covers the picture and `one`. Deleting must remove both and keep ` two` as a
  // paragraph, which is the case that deleteFromVoids handles.
  editor.tf.select({ anchor: { path: [0, 0], offset: 0 }, focus: { path: [1, 0], offset: 3 } });
  editor.tf.insertText('x');
  expect(content(editor)).toEqual([p(text('x two'))]);
  const above = open([p(text('one two')), { type: 'img', children: [text('')] }]);
  // The other direction: the range only touches the picture with its end, so `two` goes and the
  // picture stays.
  above.tf.select({ anchor: { path: [0, 0], offset: 4 }, focus: { path: [1, 0], offset: 0 } });
  above.tf.insertText('x');
  expect(content(above)).toEqual([p(text('one x')), { type: 'img', children: [text('')] }]);
});

test('whoever deletes the only picture of a note goes on writing', () => {
  const editor = open([{ type: 'img', children: [text('')] }]);
  editor.tf.deleteForward();
  // Typing needs a text to go into, so a paragraph must have taken the picture's place by now.
  editor.tf.insertText('x');
  expect(content(editor)).toEqual([p(text('x'))]);
});

test('blocks turn into other kinds and back', () => {
  // A list item is a paragraph with extra properties. Turning it into a heading has to clear all
  // three, or they would show up in the comparison below.
  const item = { ...p(text('a')), listStyleType: 'todo', indent: 1, checked: true };
  const editor = open([item, { type: 'h1', children: [text('b')] }, p(text(''))]);
  editor.tf.select({ anchor: { path: [0, 0], offset: 0 }, focus: { path: [1, 0], offset: 1 } });
  expect(selectedBlocks(editor).map((entry) => getBlockType(editor, entry))).toEqual(['todo', 'h1']);
  setBlockType(editor, 'h2');
  expect(content(editor)).toEqual([
    { type: 'h2', children: [text('a')] },
    { type: 'h2', children: [text('b')] },
    p(text('')),
  ]);
  // Each kind starts from the result of the one before, so this also tests the way out of a quote,
  // a code block and a list. `p` comes last, to compare with plain paragraphs.
  for (const type of ['blockquote', 'code_block', 'decimal', 'p']) {
    setBlockType(editor, type);
    expect(new Set(selectedBlocks(editor).map((entry) => getBlockType(editor, entry)))).toEqual(
      new Set([type]),
    );
  }
  expect(content(editor)).toEqual([p(text('a')), p(text('b')), p(text(''))]);
  // `at` wins over the selection, which still covers the first two blocks: only the second
  // changes.
  setBlockType(editor, 'h3', { at: [1] });
  expect(editor.children.map((block) => block.type)).toEqual(['p', 'h3', 'p']);
});

test('a new block takes the place of the empty one that asked for it', () => {
  const insertInto = (value: RichTextValue, type: string) => {
    const editor = open(value);
    gfmInsertBlock(editor, type);
    editor.tf.insertText('x');
    // A list item is a paragraph by type, so its list style is what tells it apart.
    return editor.children.map((block) => block.listStyleType ?? block.type);
  };
  const empty = [p(text(''))];
  expect(insertInto(empty, 'h2')).toEqual(['h2']);
  // The empty block already is a paragraph, so replacing it would do nothing visible. A second one
  // is added instead.
  expect(insertInto(empty, 'p')).toEqual(['p', 'p']);
  expect(insertInto(empty, 'disc')).toEqual(['disc']);
  expect(insertInto(empty, 'code_block')).toEqual(['code_block']);
  expect(insertInto([p(text('a'))], 'table')).toEqual(['p', 'table']);
  expect(insertInto([p(text('a'))], 'blockquote')).toEqual(['p', 'blockquote']);
});

test('a search runs across marks, stops at formulas, and replaces all in one step', async () => {
  const formula = { type: 'inline_equation', texExpression: 'ab', children: [text('')] };
  const cell = { type: 'td', children: [p(text('A.B'))] };
  // The first block reads `xa.b a.b axb`: one match crosses into the bold text, one is plain, and
  // `axb` shows that the dot stands for itself. The second would read `a.b` if the formula counted
  // for nothing. The cell shows that case doesn't matter.
  const value = [
    p(text('xa'), text('.b', { bold: true }), text(' a.b axb')),
    p(text('a.'), formula, text('b')),
    { type: 'table', children: [{ type: 'tr', children: [cell] }] },
    p(text('')),
  ];
  const editor = open(value);
  const matches = findNoteMatches(editor, 'a.b');
  expect(matches.map(({ blockPath, indexInBlock }) => [blockPath, indexInBlock])).toEqual([
    [[0], 0],
    [[0], 1],
    [[2, 0, 0, 0], 0],
  ]);
  expect(matches[0]).toMatchObject({
    anchor: { path: [0, 0], offset: 1 },
    focus: { path: [0, 1], offset: 2 },
  });
  // Keeps the replacement apart from the opening of the note, so that the undo below takes back
  // the three replacements and nothing else.
  await settled();
  const before = content(editor);
  expect(replaceNoteMatches(editor, matches, 'c')).toBe(3);
  expect(findNoteMatches(editor, 'c')).toHaveLength(3);
  expect(editor.api.string([0])).toBe('xc c axb');
  await settled();
  editor.tf.undo();
  expect(content(editor)).toEqual(before);
});

test('streamed markdown is the same as markdown at once', () => {
  // The code block holds an empty line with `# no heading` behind it. Text that is cut there must
  // still be read as code, and `[1]` must not be taken for the start of a link.
  const markdown =
    '# Title\n\nSome **bold** text, in 2024 [a link](https://example.com/a).\n\n- [ ] one\n- two\n\n| a | b |\n| - | - |\n| 1 | 2 |\n\n```js\nconst a = [1];\n\n# no heading\n```\n\nEnd *here*';
  const stream = (size: number) => {
    const editor = open([p(text('old'))]);
    emptyEditor(editor);
    const joiner = new MarkdownJoiner();
    const target = new MarkdownStream(editor);
    for (let at = 0; at < markdown.length; at += size)
      target.insert(joiner.processText(markdown.slice(at, at + size)));
    // The joiner may still hold back an unfinished mark, which would be missing from the note
    // without this.
    target.insert(joiner.flush());
    return content(editor);
  };
  // Both sides come from the same reader. This proves that the cuts make no difference, not that
  // the markdown is read correctly.
  expect(stream(1)).toEqual(stream(markdown.length));
  expect(stream(7)).toEqual(stream(markdown.length));
});

test('a part that takes long to read holds up neither the pieces behind it nor the end', () => {
  const editor = open([p(text(''))]);
  const target = new MarkdownStream(editor);
  const start = process.cpuUsage();
  // 1500 headings without an empty line between them, so there is no clear place to cut off a
  // finished part.
  for (let piece = 0; piece < 300; piece++) target.insert('a\n=\n'.repeat(5));
  target.insert('\n\nA **good** end');
  target.finish();
  // The usage is in microseconds, so this allows 15 seconds of computing. Unlike the time on the
  // clock, it doesn't count waiting while other programs run.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(15_000);
  expect(content(editor).at(-1)).toEqual(p(text('A '), text('good', { bold: true }), text(' end')));
}, 30_000);

test('half-received markdown is held back', () => {
  const joiner = new MarkdownJoiner();
  // Everything from the opening `**` on waits until the closing one has come, and then goes out in
  // one piece.
  expect(['so **im', 'portant', '** it is'].map((piece) => joiner.processText(piece))).toEqual([
    'so ',
    '',
    '**important** it is',
  ]);
  // Not even a line break releases an open link. The flush hands it out as it came, without adding
  // the missing bracket.
  expect([joiner.processText('see [x](http://a.b/'), joiner.processText('c\nd'), joiner.flush()]).toEqual([
    'see ',
    '',
    '[x](http://a.b/c\nd',
  ]);
});

test('a large paste is undone and done again, the caret with it', async () => {
  const editor = open([p(text('a'))]);
  await settled();
  editor.tf.insertFragment(Array.from({ length: 150 }, (_, index) => p(text(`line ${index}`))) as never);
  // The caret is kept as well, because redo has to restore it along with the text.
  const [pasted, caret] = [content(editor), editor.selection];
  await settled();
  editor.tf.undo();
  expect(content(editor)).toEqual([p(text('a'))]);
  editor.tf.redo();
  expect([content(editor), editor.selection]).toEqual([pasted, caret]);
});

test('Tab in the last cell of a table begins a new row', () => {
  const row = (...cells: string[]) => ({
    type: 'tr',
    children: cells.map((cell) => ({ type: 'td', children: [p(text(cell))] })),
  });
  const editor = open(
    [{ type: 'table', children: [row('a', 'b'), row('c', 'd')] }, p(text('end'))],
    [0, 1, 0],
  );
  editor.tf.tab({ reverse: false });
  // Tab has selected what the next cell holds, so the `1` replaces the `d`. The row then reads
  // `c1`, and the next Tab starts from the last cell.
  editor.tf.insertText('1');
  editor.tf.tab({ reverse: false });
  editor.tf.insertText('2');
  expect([0, 1, 2].map((index) => editor.api.string([0, index]))).toEqual(['ab', 'c1', '2']);
});

test('a text with a table in it goes behind the table that it is pasted into', () => {
  const table = (cell: string) => ({
    type: 'table',
    children: [{ type: 'tr', children: [{ type: 'td', children: [p(text(cell))] }] }],
  });
  // The caret is in the cell that says `kept`. A table among the pasted blocks sends all of them
  // behind this one, in their order.
  const editor = open([table('kept')], [0]);
  editor.tf.insertFragment([p(text('intro')), table('new'), p(text('end'))] as never);
  expect(editor.children.map((_, index) => editor.api.string([index]))).toEqual([
    'kept',
    'intro',
    'new',
    'end',
  ]);
});

test('text that was copied from the middle of a table on is pasted with whole rows', () => {
  const cell = (letter: string) => ({ type: 'td', children: [p(text(letter))] });
  // The first row has lost its first cell, as when copying began at `b`. The empty cell must be
  // added in front, or `b` would end up in the column of `c`.
  const rows = [['b'], ['c', 'd']].map((letters) => ({ type: 'tr', children: letters.map(cell) }));
  const editor = open([p(text(''))]);
  editor.tf.insertFragment([{ type: 'table', children: rows }, p(text('end'))] as never);
  const [table] = editor.children as RichTextValue;
  expect(table?.children.map((row) => (row as RichTextElement).children.map(lettersOf))).toEqual([
    ['', 'b'],
    ['c', 'd'],
  ]);
});

test('a line begun behind what the AI suggests is the user’s own', () => {
  const aiSuggestion = { type: 'insert' };
  const editor = open([{ ...p(text('said')), aiSuggestion }]);
  // Splitting a block gives both halves its properties, so the new line would be marked as a
  // suggestion too if nothing took the mark off.
  editor.tf.insertBreak();
  editor.tf.insertText('mine');
  expect(content(editor)).toEqual([{ ...p(text('said')), aiSuggestion }, p(text('mine'))]);
});

test('one undo brings back all that was deleted across several lines', async () => {
  const editor = open([p(text('one')), p(text('two')), p(text('three'))]);
  const before = content(editor);
  // From behind `one` to behind the `t` of `three`: the middle line goes, and the rest joins the
  // first.
  editor.tf.select({ anchor: { path: [0, 0], offset: 3 }, focus: { path: [2, 0], offset: 1 } });
  editor.tf.deleteFragment();
  expect(content(editor)).toEqual([p(text('onehree'))]);
  await Promise.resolve();
  editor.tf.undo();
  expect(content(editor)).toEqual(before);
});

test('undo takes back what was typed since the last pause', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const editor = open([p(text(''))]);
  for (const word of ['one ', 'two ', 'three']) {
    for (const letter of word) {
      editor.tf.insertText(letter);
      // Closes the batch after each letter, as between real key presses. So it is the clock that
      // joins letters into one step.
      await Promise.resolve();
      vi.setSystemTime(Date.now() + 100);
    }
    // The last letter of a word is now 1100 ms old, while letters within a word are 100 ms apart.
    // The space belongs to the word before it.
    vi.setSystemTime(Date.now() + 1000);
  }
  const steps = [1, 2, 3].map(() => {
    editor.tf.undo();
    return editor.api.string([]);
  });
  vi.useRealTimers();
  expect(steps).toEqual(['one two ', 'one ', '']);
});

test('a table or a quote stays whole when it is pasted between words', () => {
  const cell = { type: 'td', children: [p(text('cell'))] };
  const table = { type: 'table', children: [{ type: 'tr', children: [cell, cell] }] };
  const quote = { type: 'blockquote', children: [p(text('quote'))] };
  const editor = open([p(text('before after'))]);
  // Offset 7 lies behind `before `. The paste begins with a quote and ends with a table, so
  // neither half of the split line may join them.
  editor.tf.select({ path: [0, 0], offset: 7 });
  editor.tf.insertFragment([quote, p(text('middle')), table] as never);
  expect(content(editor)).toEqual([p(text('before ')), quote, p(text('middle')), table, p(text('after'))]);
});

test('a very long paste comes in pieces, keeps its order whatever happens meanwhile, and is undone at once', async () => {
  const soon = (check: () => void) => vi.waitFor(check, { timeout: 20_000 });
  // Timers stand in for drawn frames, so that the later pieces arrive although nothing is drawn.
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
  const lines = Array.from({ length: 950 }, (_, index) => `line ${index}`);
  const editor = open([p(text('before after'))]);
  const read = () => editor.children.map((_, index) => editor.api.string([index]));
  // The first and last lines join the halves of the split paragraph, so 950 lines make 950 blocks.
  const pasted = ['before line 0', ...lines.slice(1, -1), 'line 949after'];
  await settled();
  editor.tf.select({ path: [0, 0], offset: 7 });
  editor.tf.insertFragment(lines.map((line) => p(text(line))) as never);
  // The call returns while most lines are still to come.
  expect(editor.children.length).toBeLessThan(200);
  await soon(() => expect(read()).toEqual(pasted));
  await settled();
  editor.tf.undo();
  expect(read()).toEqual(['before after']);
  editor.tf.redo();
  expect(read()).toEqual(pasted);

  editor.tf.undo();
  editor.tf.insertFragment(lines.map((line) => p(text(line))) as never);
  await settled();
  // Typed while the rest is outstanding. It has to end up behind the last pasted line and before
  // `after`, not amid the lines.
  editor.tf.insertText('!');
  await soon(() => expect(read()).toEqual([...pasted.slice(0, -1), 'line 949!after']));

  // Lists are read whole, and may be longer than what goes in at once.
  const lists = [120, 300, 300].flatMap((size, list) =>
    Array.from({ length: size }, (_, index) => `${list % 2 ? '' : '- '}${list}.${index}`),
  );
  // 720 lines: the first and third groups are bulleted, the second isn't. Each line must become a
  // block of its own.
  const listed = open([p(text(''))]);
  const getData = (type: string) => (type === 'text/plain' ? lists.join('\n') : '');
  listed.tf.insertData({ getData, files: [], types: ['text/plain'] } as unknown as DataTransfer);
  await soon(() =>
    expect(listed.children.map((_, index) => listed.api.string([index]))).toEqual(
      lists.map((line) => line.replace('- ', '')),
    ),
  );

  const quote = { type: 'blockquote', children: [p(text('quote'))] };
  // 300 blocks with a quote at the end, which can't take in `after`. That gets its own paragraph,
  // hence 301.
  const ending = [...lines.slice(0, 299).map((line) => p(text(line))), quote];
  const around = open([p(text('before after'))]);
  around.tf.select({ path: [0, 0], offset: 7 });
  around.tf.insertFragment(ending as never);
  await soon(() => expect(around.children.length).toBe(301));
  expect(content(around).slice(-3)).toEqual([p(text('line 298')), quote, p(text('after'))]);

  const code = open([{ type: 'code_block', children: [{ type: 'code_line', children: [text('')] }] }]);
  code.tf.insertFragment(lines.map((line) => p(text(line))) as never);
  // In a code block the pieces must all become lines of that same block, not paragraphs behind it.
  await soon(() =>
    expect(code.children[0]?.children.map((_, index) => code.api.string([0, index]))).toEqual(lines),
  );
  vi.unstubAllGlobals();
});
