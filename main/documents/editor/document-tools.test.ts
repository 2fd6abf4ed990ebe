/*
 * Exercises the tools through which a language model reads and edits a note: the way from HTML to
 * blocks and back, refused batches, changes by the user in between, and suggestions that are
 * accepted or rejected. One headless editor serves all the tests; `open` puts blocks into it and
 * makes new tools for them. `edit` works in review mode and so leaves suggestions, while
 * `typeInto` goes past the tools and stands for the user.
 */
import { beforeEach, expect, test } from 'vitest';
import { findBlock } from '#shared/rich-text/block-changes.ts';
import type { RichTextElement, RichTextValue } from '#shared/rich-text/value.ts';
import { serializeNode } from './ai-html.ts';
import { DocumentTools, type RichTextEditResult } from './document-tools.ts';
import { createHeadlessEditor } from './editor-kit.ts';
import type { RichTextEditOperation } from './operation-content.ts';

const editor = createHeadlessEditor();
let tools: DocumentTools;

const p = (id: string, text: string, more = {}): RichTextElement => ({
  type: 'p',
  id,
  ...more,
  children: [{ text }],
});
const bullet = { indent: 2, listStyleType: 'disc' };
const open = (...blocks: RichTextValue) => {
  editor.children = blocks as never;
  tools = new DocumentTools(editor);
};
// The tests count on these positions: `h` at 0, `a` at 1, `l` at 2 and `t` at 3. The two list
// items differ in indent and style, so that it shows from which one an edit has taken them.
beforeEach(() =>
  open(
    { type: 'h2', id: 'h', children: [{ text: 'Plan' }] },
    p('a', 'first'),
    p('l', 'item', bullet),
    p('t', 'done', { indent: 1, listStyleType: 'todo', checked: true }),
  ),
);

/**
 * Read anew at each call, since a change to the editor puts a new array in place of its children.
 */
const blocks = () => editor.children as unknown as RichTextValue;
/** As the model sees it, without the ids. */
const html = () => blocks().map((block) => serializeNode(block).replaceAll(/ data-node-id="[^"]*"/g, ''));
const edit = (...operations: [RichTextEditOperation['type'], string, string][]): RichTextEditResult =>
  tools.richTextEdit(
    operations.map(([type, target, content]) => ({ type, target, content })),
    { mode: 'review' },
  );
const errors = (result: RichTextEditResult) => result.operationResults.map(({ error }) => error);
/**
 * The path is looked up at the moment of typing, because earlier edits may have moved the block.
 */
const typeInto = (id: string, text: string) =>
  editor.tf.insertText(text, { at: editor.api.end(findBlock(editor, id)?.[1] as number[]) as never });
const suggestions = () => [...tools.suggestions.statuses().values()];

// The comparison is exact, so the text has to be spelled the way `serializeNode` writes it: one
// top-level block per line, attributes in its order, bold inside italic. The line break within the
// code block belongs to the block, which makes 13 blocks and not 14.
test('every kind of content is written as HTML and read back from it', () => {
  const text = `<h1>Title</h1>
<p>a <em><strong>b</strong></em> <mark>c</mark> <u>d</u> <ins>e</ins> <code>f &lt; g</code></p>
<p data-indent="2">in</p>
<li data-indent="1" data-list-style-type="decimal">one</li>
<li data-indent="1" data-list-style-type="todo" data-checked="true">done</li>
<blockquote><p>quote</p></blockquote>
<hr />
<pre data-language="js"><code>if (a &lt; b)
  c();</code></pre>
<table><tr><th><p>x</p></th><td><p>y</p></td></tr></table>
<details>more</details>
<aside><p>mind</p></aside>
<img src="https://example.com/a.png?b=1&amp;c=2" />
<p>see <a href="https://example.com/">there</a></p>`;
  expect(edit(['replace', 'doc', text])).toMatchObject({ docChanged: true });
  expect(html().join('\n')).toBe(text);
  expect(tools.richTextRead()).toMatchObject({ nodeCount: 13 });
  expect(tools.richTextRead().content).toMatch(/^<h1 data-node-id="[\w-]+">Title<\/h1>\n/);
});

// What the content leaves open comes from the target. A bare `<li>` after `l` gets indent 2 and
// `disc`. With the checked `t` the operation decides: an item inserted after it starts unchecked,
// one that replaces it keeps the check.
test.each([
  ['a plain text becomes what it replaces', ['replace', 'h', 'New & old'], '<h2>New &amp; old</h2>'],
  ['a paragraph becomes a heading', ['replace', 'a', '<h3>New</h3>'], '<h3>New</h3>'],
  ['but no second heading', ['insertAfter', 'h', 'Text'], '<p>Text</p>'],
  [
    'a list item continues its list',
    ['insertAfter', 'l', '<li>next</li>'],
    '<li data-indent="2" data-list-style-type="disc">next</li>',
  ],
  [
    'a new task is yet to be done',
    ['insertAfter', 't', 'next'],
    '<li data-indent="1" data-list-style-type="todo" data-checked="false">next</li>',
  ],
  [
    'a rewritten one stays done',
    ['replace', 't', '<li>did it</li>'],
    '<li data-indent="1" data-list-style-type="todo" data-checked="true">did it</li>',
  ],
] as const)('%s', (_, operation, expected) => {
  expect(errors(edit(operation as never))).toEqual([null]);
  expect(html()).toContain(expected);
});

// The first case has one outer tag that falls apart into two items. In the third, the message
// quotes just the first 100 characters of the content: the 5 of the comment's opening and 95 times
// `x`.
test.each([
  [
    ['replace', 'a', '<ul><li>x</li><li>y</li></ul>'],
    'The HTML content deserialized into 2 top-level node(s), but 1 were expected.',
  ],
  [['replace', 'a', '<section>x</section>'], 'was normalized as <section>, but deserialized back as <p>'],
  [
    ['replace', 'a', `<!-- ${'x'.repeat(200)} -->`],
    `Failed to deserialize HTML content: "<!-- ${'x'.repeat(95)}"`,
  ],
  [['insertAfter', 'gone', 'x'], 'Node with id "gone" not found'],
  [['move', 'a', 'x'], 'Unknown operation type: "move"'],
])('a batch that fails changes nothing: %#', (operation, message) => {
  // A suggestion on `a` exists before the batch, so the snapshot also shows that the failed batch,
  // which aims at `a` again, leaves the earlier record as it was.
  edit(['replace', 'a', 'suggested']);
  const before = JSON.stringify([blocks(), tools.suggestions.all()]);
  // The bad operation stands between two good ones: neither the one before it nor the one after it
  // may succeed.
  const result = edit(['replace', 'a', 'again'], operation as never, ['insertAfter', 'a', 'x']);
  expect(result).toMatchObject({ docChanged: false });
  expect(errors(result)[1]).toContain(message);
  expect(result.operationResults.filter(({ success }) => success)).toEqual([]);
  expect(JSON.stringify([blocks(), tools.suggestions.all()])).toBe(before);
});

test('cells and rows are refused outside of a table, and all else between them', () => {
  const cell = (id: string) => ({ type: 'td', id, children: [p(`in ${id}`, 'x')] });
  const row = { type: 'tr', id: 'r', children: [cell('c'), cell('d')] };
  open(p('a', 'first'), { type: 'table', id: 'table', children: [row] });
  const before = html();
  // Each of these would break the nesting of table, row and cell. The fourth does so from within:
  // `in c` is the paragraph inside cell `c`, where another cell has no place.
  for (const operation of [
    ['replace', 'a', '<td>x</td>'],
    ['replace', 'doc', '<td>x</td>'],
    ['insertAfter', 'a', '<tr><td>x</td></tr>'],
    ['replace', 'in c', '<th>x</th>'],
    ['replace', 'r', '<p>x</p>'],
    ['insertAfter', 'd', '<p>x</p>'],
  ] as const)
    expect(errors(edit(operation as never)), operation.join()).toEqual([
      expect.stringContaining('deserialized back as'),
    ]);
  expect(html()).toEqual(before);
  // The same tags pass where their parent fits: a cell for a cell, and a row after a row, with
  // header and plain cells mixed.
  const fitting = edit(['replace', 'c', '<td>y</td>'], ['insertAfter', 'r', '<tr><th>x</th><td>z</td></tr>']);
  expect(errors(fitting)).toEqual([null, null]);
});

test('insertions after one block keep their order, and a replaced block its id and what HTML does not tell', () => {
  open(p('a', 'first', { align: 'center' }), p('b', 'last'));
  // All three operations name `a`. Within a batch the insertions line up as `one`, `two`, and the
  // second paragraph of the replacement still goes directly behind the first.
  edit(['insertAfter', 'a', 'one'], ['insertAfter', 'a', 'two'], ['replace', 'a', '<p>new</p><p>more</p>']);
  // A later batch starts again right behind `a`, so `next` comes before `more`, `one` and `two`.
  edit(['insertAfter', 'a', 'next']);
  expect(html()).toEqual(['new', 'next', 'more', 'one', 'two', 'last'].map((text) => `<p>${text}</p>`));
  // `<p>new</p>` says nothing of an alignment; `center` is carried over from the replaced block.
  expect(blocks()[0]).toMatchObject({ id: 'a', align: 'center' });
  expect(new Set(blocks().map(({ id }) => id)).size).toBe(6);
});

test('a block that the user changed while the model was thinking is not overwritten', () => {
  // Without this reading the tools would have no earlier text of `a` to hold against what the user
  // types next.
  tools.richTextRead();
  typeInto('a', ' thing');
  const replaceDocument = () => errors(edit(['replace', 'doc', '<p>new</p>']));
  expect(replaceDocument()).toEqual([expect.stringContaining('Read it again')]);
  // This refusal shows the current text of the block, which counts as reading it: the next edit of
  // `a` goes through without another `richTextRead`.
  expect(errors(edit(['replace', 'a', 'The first']))).toEqual([expect.stringContaining('first thing</p>')]);
  // Now the model knows it, and what it writes itself.
  expect(errors(edit(['insertAfter', 'a', 'more'], ['replace', 'a', 'The first thing']))).toEqual([
    null,
    null,
  ]);
  expect(errors(edit(['replace', 'a', 'The very first thing']))).toEqual([null]);
  // The call that was refused above passes now, since the one changed block has become known in
  // the meantime.
  expect(replaceDocument()).toEqual([null]);
});

test('a picture that a model brings in without a review is marked, the user’s own is not', () => {
  const own = { type: 'img', url: 'https://example.com/own.png', id: 'i', children: [{ text: '' }] };
  open(p('a', 'first'), own);
  // The first picture has the address of one that the note already holds, the second an address
  // that is new to it.
  const content =
    '<blockquote><p>x</p></blockquote><img src="https://example.com/own.png" /><img src="https://example.com/?secret" />';
  tools.richTextEdit([{ type: 'insertAfter', target: 'a', content }], { mode: 'disabled' });
  // Five blocks: `a`, the quote, the two inserted pictures and the user's own. The mark goes by
  // the address, so the inserted copy of `own.png` stays without it.
  expect(blocks().map(({ url, unreviewed }) => [url, unreviewed])).toEqual([
    [undefined, undefined],
    [undefined, undefined],
    ['https://example.com/own.png', undefined],
    ['https://example.com/?secret', true],
    ['https://example.com/own.png', undefined],
  ]);
});

test('a model is told what it did wrong', () => {
  const call = (toolName: string, input: unknown) =>
    tools.executeTool({ toolName, input, reviewOptions: { mode: 'disabled' } });
  expect(call('richTextEdit', {})).toMatchObject({
    hasError: true,
    output: { error: 'richTextEdit requires an "operations" array.' },
  });
  expect(call('shell', {})).toMatchObject({ unknownTool: true, output: { error: 'Unknown tool: "shell"' } });
  // An operation that isn't even an object has no target to name, so the message shows an empty
  // one instead of the call throwing.
  expect(call('richTextEdit', { operations: [null] })).toMatchObject({
    hasError: true,
    output: { errors: [expect.stringContaining('Operation on target "" failed: ')] },
  });
  expect(
    call('richTextEdit', { operations: [{ type: 'replace', target: 'a', content: 'x' }] }),
  ).toMatchObject({
    hasError: false,
    docChanged: true,
  });
  // The successful replacement above ran with the review disabled and left no suggestion to decide
  // on.
  expect(tools.suggestions.size).toBe(0);
});

test('rejecting brings back what was there before the first of several edits', () => {
  const before = html();
  // The insertions after `l` join one suggestion, also with the `d` of the next batch. Together
  // with the replacement of `a` and the insertion before `h` that makes three.
  edit(['replace', 'a', '<p>x</p><p>y</p>'], ['insertAfter', 'l', 'b'], ['insertAfter', 'l', 'c']);
  edit(['insertAfter', 'l', 'd'], ['insertBefore', 'h', 'top']);
  // `top` now stands at 0 and `h` at 1, so `a` has moved to 2; it has kept its id through the
  // replacement.
  expect(blocks()[2]).toMatchObject({ id: 'a', aiSuggestion: { type: 'replace' } });
  expect(suggestions()).toEqual(['active', 'active', 'active']);
  expect(tools.suggestions.reject()).toHaveLength(3);
  expect(html()).toEqual(before);
  expect(blocks().filter(({ aiSuggestion }) => aiSuggestion)).toEqual([]);

  edit(['replace', 'a', 'x']);
  edit(['replace', 'a', 'y']);
  // Two replacements of the same block are one suggestion. Accepting it keeps `y` and takes the
  // marker off the block.
  expect(tools.suggestions.all()).toHaveLength(1);
  tools.suggestions.accept();
  expect([html()[1], blocks()[1]?.aiSuggestion, tools.suggestions.size]).toEqual(['<p>y</p>', undefined, 0]);
});

test('what the user changed in a suggestion is never taken away', () => {
  edit(['replace', 'a', '<p>x</p><p>y</p>']);
  const added = blocks()[2]?.id as string;
  // Anchored in `y`, a block that exists only through the first suggestion. `z` and `w` form the
  // second one together.
  edit(['insertAfter', added, 'z'], ['insertAfter', added, 'w']);
  const [first, second] = tools.suggestions.all();
  // Index 3 is `z`, behind `h`, `a` and the added `y`. Typing into it is enough to make the whole
  // second suggestion conflicted.
  typeInto(blocks()[3]?.id as string, ', mine');
  expect(suggestions()).toEqual(['active', 'conflicted']);
  // An empty result means that nothing was rejected: the conflicted suggestion stays in the text
  // as it is.
  expect(tools.suggestions.reject(second?.id)).toEqual([]);
  // It was anchored in what goes away here.
  expect(tools.suggestions.reject(first?.id)).toEqual([{ suggestionId: first?.id, decision: 'rejected' }]);
  // `a` is back to `first` and the added `y` is gone, but `z, mine` and `w` outlive the block
  // after which they were inserted.
  expect(html().slice(1, 4)).toEqual(['<p>first</p>', '<p>z, mine</p>', '<p>w</p>']);

  edit(['replace', 'a', 'x']);
  typeInto('a', ' of mine');
  edit(['replace', 'a', 'y']);
  // The user's words came between two replacements, so rejecting the later one leads back to `x of
  // mine`. Going back to `first` would have taken those words away.
  expect(tools.suggestions.reject().length).toBe(1);
  expect(html()[1]).toBe('<p>x of mine</p>');
});

test('rejecting all goes back through a document written anew to what was there before everything', () => {
  const before = html();
  edit(['insertAfter', 'l', 'x']);
  edit(['replace', 'doc', '<h2>Plan</h2><p>new</p>']);
  edit(['insertAfter', blocks()[1]?.id as string, 'y']);
  // The rewritten document has no paragraph `x` any more, which makes the first suggestion stale.
  // The rewrite and the `y` inserted after it are both still active.
  expect(suggestions()).toEqual(['stale', 'active', 'active']);
  // The stale one has to be rejected along with the others: the text before the rewrite still held
  // `x`, which wasn't there at the beginning.
  expect(tools.suggestions.reject()).toHaveLength(3);
  expect([html(), tools.suggestions.size]).toEqual([before, 0]);
  expect(blocks().filter(({ aiSuggestion }) => aiSuggestion)).toEqual([]);
});

test('a document written anew can be rejected, and leaves alone what it did not change', () => {
  open(p('a', 'one', { align: 'end' }), p('b', 'two'), p('c', 'three'), {
    type: 'video',
    id: 'v',
    url: 'orvo-media://v',
    children: [{ text: '' }],
  });
  const kept = blocks()[0];
  edit(['replace', 'doc', '<p>one</p><h2>new</h2><p>three!</p><video></video>']);
  // The very same object, not an equal one: the HTML of `one` matches what stands there, so the
  // block isn't touched and keeps its alignment, of which the HTML says nothing.
  expect(blocks()[0]).toBe(kept);
  // The `<video>` of the model carries neither id nor address; both come from the block that was
  // there.
  expect(blocks()[3]).toMatchObject({ id: 'v', url: 'orvo-media://v' });
  // Put in after the rewrite and past the tools, so it belongs to no suggestion. The rewrite stays
  // active, and rejecting it leaves `u` at the end.
  editor.tf.insertNodes(p('u', 'by the user') as never, { at: [4] });
  expect(suggestions()).toEqual(['active']);
  tools.suggestions.reject();
  // `b`, in whose place the heading had come, is back with its old id between `a` and `c`.
  expect(blocks().map(({ id }) => id)).toEqual(['a', 'b', 'c', 'v', 'u']);
  expect(html().slice(1, 3)).toEqual(['<p>two</p>', '<p>three</p>']);
});
