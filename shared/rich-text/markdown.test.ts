/*
 * Checks that rich text and markdown turn into each other without losing what a reader would miss.
 * Values are built with small helpers, written by richTextValueToMarkdown and read back by
 * markdownToRichTextValue. Some must come back equal, while others may change in the first round
 * but must then stay as they are and keep their letters. Further tests start from markdown, look
 * at the sections a long text is cut into, and put a bound on the processor time for input that is
 * slow to parse. The tests share constants such as EVERYTHING, which none of them may change.
 */
import { expect, test, vi } from 'vitest';
import { markdownToRichTextValue, richTextValueToMarkdown } from './markdown.ts';
import { splitMarkdown } from './markdown-sections.ts';
import {
  lettersOf,
  type RichTextElement,
  type RichTextNode,
  type RichTextValue,
  serializeRichTextContentIdentity,
  stripNodeIdentity,
} from './value.ts';

const text = (content: string, marks = {}) => ({ text: content, ...marks });
/**
 * The properties are spread last, so one named `type` or `children` would replace the argument of
 * that name.
 */
const block = (type: string, children: RichTextNode[], properties = {}) => ({
  type,
  children,
  ...properties,
});
const p = (...children: RichTextNode[]) => block('p', children);
/**
 * One array stands as the children of many blocks at once, so a change to it in one place would
 * show in all of them.
 */
const empty = [{ text: '' }];

/** Every kind of block, inline and mark that a note can hold. */
const EVERYTHING: RichTextValue = [
  ...[1, 2, 3, 4, 5, 6].map((level) => block(`h${level}`, [text(`Heading ${level}`)], { id: `h-${level}` })),
  p(
    text('plain '),
    text('bold', { bold: true }),
    text(' '),
    text('both', { bold: true, highlight: true }),
    ...['italic', 'strikethrough', 'code', 'highlight', 'underline', 'wavyUnderline'].flatMap((mark) => [
      text(' '),
      text(mark, { [mark]: true }),
    ]),
  ),
  p(text('first line'), text('\n'), text('second line')),
  p(text('')),
  block('p', [text('bullet')], { listStyleType: 'disc', indent: 1 }),
  block('p', [text('deeper')], { listStyleType: 'disc', indent: 2 }),
  block('p', [text('two')], { listStyleType: 'decimal', indent: 1, listStart: 2, listRestartPolite: 2 }),
  block('p', [text('three')], { listStyleType: 'decimal', indent: 1, listStart: 3 }),
  block('p', [text('done')], { listStyleType: 'todo', indent: 1, checked: true }),
  block('p', [text('open')], { listStyleType: 'todo', indent: 1, checked: false }),
  block('blockquote', [p(text('quote')), p(text('more'))]),
  block('hr', empty),
  block(
    'code_block',
    ['const a = 1;', '', '  `b`'].map((line) => block('code_line', [text(line)])),
    { lang: 'js' },
  ),
  block('table', [
    block('tr', [
      block('th', [p(text('wide'))], { colSpan: 2 }),
      block('th', [p(text('c'))], { rowSpan: 2 }),
    ]),
    block('tr', [block('td', [p(text('a|b'))]), block('td', [p(text('x'), text('\n'), text('y'))])]),
  ]),
  block('toggle', [text('folded')]),
  block('toc', empty),
  block('callout', [text('note')], { icon: '⚠️', backgroundColor: '#fee' }),
  block('column_group', [
    block('column', [p(text('left'))], { width: '30%' }),
    block('column', [p(text('right')), block('hr', empty)], { width: '70%' }),
  ]),
  block('img', empty, { url: 'orvo-file:///0b1c', caption: [text('a picture')] }),
  block('video', empty, { url: 'https://example.com/v.mp4', width: '50%' }),
  block('audio', empty, { url: 'https://example.com/a.mp3' }),
  block('file', empty, { url: 'https://example.com/f.pdf', name: 'f--x.pdf' }),
  block('media_embed', empty, { url: 'https://example.com/e' }),
  block('equation', empty, { texExpression: '\\frac{a}{b}\nc' }),
  p(
    text('inline '),
    block('inline_equation', empty, { texExpression: 'x^2' }),
    text(' '),
    block('date', empty, { date: '2026-03-04' }),
    text(' '),
    block('a', [text('a link')], { url: 'https://example.com/(x)' }),
    text(' '),
    block('mention', empty, { value: 'Ann (HR)', key: 'u (1)' }),
    text(' '),
    block('recording_timestamp', empty, { ms: 65_400 }),
    text(' end'),
  ),
];

test('a document with every kind of node survives markdown', () => {
  const markdown = richTextValueToMarkdown(EVERYTHING);
  const value = markdownToRichTextValue(markdown);
  // The expected side goes through stripNodeIdentity, so what that takes away need not come back
  // from markdown. Everything else must, down to the order of leaves.
  expect(value).toEqual(EVERYTHING.map(stripNodeIdentity));
  // Equal values are not enough: writing what was read must give the same string again, or a note
  // would change a little with each round.
  expect(richTextValueToMarkdown(value)).toBe(markdown);
});

const formula = (texExpression: string) => block('inline_equation', empty, { texExpression });

test('an editor that opens what came from markdown sees no change in it', async () => {
  const [{ createSlateEditor }, { BaseEditorKit }] = await Promise.all([
    import('platejs'),
    import('./plugins.ts'),
  ]);
  // The value has already been through markdown once, so a difference found below comes from the
  // editor and not from the conversion.
  const value = markdownToRichTextValue(richTextValueToMarkdown(EVERYTHING));
  // The editor gets a copy, because normalizing may change nodes in place, and `value` is what
  // both expectations compare against.
  const editor = createSlateEditor({
    plugins: BaseEditorKit,
    value: structuredClone(value),
    shouldNormalizeEditor: true,
  });
  // This shows that opening the value did change something. Were the two equal here, the next
  // expectation would hold without proving anything.
  expect(editor.children).not.toEqual(value);
  // What the editor added must not count as content: both sides have to give the same content
  // identity although the nodes differ.
  expect(serializeRichTextContentIdentity(editor.children)).toBe(serializeRichTextContentIdentity(value));
});

// These go through one round and must come back equal, empty leaves included: the one between the
// two formulas is part of the expected value. A case that only settles after a round belongs in
// the table of the settling test further down.
test.each([
  ['italics beside a letter', [p(text('강조', { italic: true }), text('는 말'))]],
  ['formulas side by side', [p(formula('x'), text(''), formula('y'), text('는'))]],
  ['struck text that begins with a tilde', [p(text('~5', { strikethrough: true }))]],
  [
    'brackets around a backslash',
    [p(text('[a\\]')), block('img', empty, { url: 'x', caption: [text('b]')] })],
  ],
])('%s: comes back as written', (_name, value) => {
  expect(markdownToRichTextValue(richTextValueToMarkdown(value))).toEqual(value);
});

test('a plain address becomes a link without what follows it', () => {
  const chip = block('mention', empty, { value: 'Ann' });
  // The addresses go in as bare text in one leaf, so the links expected below can only come from
  // reading the markdown again.
  const written = richTextValueToMarkdown([
    p(text('(https://a.b/c_(d)?e=1&copy=2)\nwww.f.g/h_i. https://j.k'), chip),
  ]);
  expect(markdownToRichTextValue(written)).toEqual([
    p(
      text('('),
      block('a', [text('https://a.b/c_(d)?e=1&copy=2')], { url: 'https://a.b/c_(d)?e=1&copy=2' }),
      text(')'),
      text('\n'),
      block('a', [text('www.f.g/h_i')], { url: 'http://www.f.g/h_i' }),
      text('. '),
      block('a', [text('https://j.k')], { url: 'https://j.k' }),
      chip,
    ),
  ]);
});

// A row of a table is one line of markdown, and a pipe in it ends a cell. So the pipes of `|x|`
// are written as `\vert`, and lines of code become code spans with `<br/>` between them. The empty
// line of the code block has no span, which leaves two breaks side by side.
test.each([
  ['a formula with pipes', p(formula('|x|')), '$\\vert x\\vert$'],
  ['code with a line break', p(text('a\nb', { code: true })), '`a`<br/>`b`'],
  [
    'a code block with an empty line',
    block(
      'code_block',
      ['a', '', 'b'].map((line) => block('code_line', [text(line)])),
    ),
    '`a`<br/><br/>`b`',
  ],
])('%s stays within its cell of a table', (_name, content, cell) => {
  // The content is the direct child of the cell, so a paragraph and a code block take the same way
  // through the writer.
  const table = block('table', [block('tr', [block('th', [content])])]);
  expect(richTextValueToMarkdown([table])).toBe(`| ${cell} |\n| - |\n`);
});

test('marks and blocks that markdown lacks leave their text', () => {
  const value = [
    p(text('H'), text('2', { subscript: true }), text('O, 10'), text('6', { superscript: true })),
    p(text('Ctrl', { kbd: true }), text(' red', { color: 'red' })),
    p(text('kept', { suggestion: true, suggestion_1: { type: 'insert' } }), text(' too', { comment: true })),
    block('h2', [text('item')], { listStyleType: 'disc', indent: 1 }),
    block('placeholder', empty),
  ];
  // Small digits become characters of their own, as in `H₂O`, while keys, colours, suggestions and
  // comments leave just their words. A heading that is also a list item keeps both signs, and the
  // placeholder adds nothing, not even an empty line at the end.
  expect(richTextValueToMarkdown(value)).toBe('H₂O, 10⁶\n\nCtrl red\n\nkept too\n\n- ## item\n');
});

test.each([
  ['prices are no formula', 'from $5 to $10', [p(text('from $5 to $10'))]],
  ['a range strikes nothing through', '1~2시, 3~4시', [p(text('1~2시, 3~4시'))]],
  ['bold before a Korean particle', '**"강조"**는', [p(text('"강조"', { bold: true }), text('는'))]],
  ['bracket math', 'a \\(x\\)', [p(text('a '), block('inline_equation', empty, { texExpression: 'x' }))]],
  ['tags in capitals', '<MARK>a</MARK>', [p(text('a', { highlight: true }))]],
  ['an underline that is only red', '<u style="color: red">a</u>', [p(text('a', { underline: true }))]],
  [
    'a wavy underline in single quotes',
    "<u style='text-decoration: underline wavy'>a</u>",
    [p(text('a', { wavyUnderline: true }))],
  ],
  ['an open tag stays text', 'a <u>b', [p(text('a <u>b'))]],
  ['an open tag in a pair stays text in it', '<mark>a <u>b</mark>', [p(text('a <u>b', { highlight: true }))]],
  [
    'other tags stay text',
    '<b>x</b> <script>alert(1)</script>',
    [p(text('<b>x</b> <script>alert(1)</script>'))],
  ],
  [
    'a mention by name',
    'ask @ann, not a@b',
    [p(text('ask '), block('mention', empty, { value: 'ann' }), text(', not a@b'))],
  ],
  ['a broken mention address', '[x](mention:%)', [p(block('mention', empty, { value: 'x', key: '%' }))]],
  [
    'a link by reference',
    '[a][1] [b][2]\n\n[1]: https://x.y',
    [p(block('a', [text('a')], { url: 'https://x.y' }), text(' [b][2]'))],
  ],
  ['nothing at all', '', [p(text(''))]],
])('%s', (_name, markdown, expected) => {
  const value = markdownToRichTextValue(markdown);
  // The reader may hand out neighbouring leaves with equal marks, for instance around a tag that
  // stays text. Joining them keeps the expected values independent of where it cut.
  expect(joinLeaves(value)).toEqual(expected);
  const written = richTextValueToMarkdown(value);
  // The markdown given may be spelled differently from what the writer makes of it, so the fixed
  // point is asked of the written form and not of the input.
  expect(richTextValueToMarkdown(markdownToRichTextValue(written))).toBe(written);
});

/** Leaves with the same marks stand as one, as an editor would join them. */
function joinLeaves(nodes: readonly RichTextNode[]): RichTextNode[] {
  const joined: RichTextNode[] = [];
  for (const node of nodes) {
    const last = joined.at(-1);
    // Elements have no `text`, and before the first node `last` is undefined and stands in as an
    // empty object. In both cases one of the two texts is undefined, and nothing is joined.
    const [{ text: before, ...marks }, { text: more, ...otherMarks }] = [last ?? {}, node] as [
      { text?: string },
      { text?: string },
    ];
    // The marks are compared as JSON, so the order of their keys counts: bold then italic is not
    // the same as italic then bold.
    if (before !== undefined && more !== undefined && JSON.stringify(marks) === JSON.stringify(otherMarks)) {
      // A new leaf takes the place of the last one, which leaves the nodes passed in untouched. `a
      // `, `<u>` and `b` without marks become `a <u>`, then `a <u>b`.
      joined[joined.length - 1] = { ...marks, text: before + more };
    } else
      joined.push(
        'children' in node ? { ...node, children: joinLeaves(node.children as RichTextNode[]) } : node,
      );
  }
  return joined;
}

test.each([
  [
    'marks that overlap',
    [p(text('a', { bold: true }), text('b', { bold: true, italic: true }), text('c', { italic: true }))],
  ],
  [
    'blanks at the edges of marks',
    [p(text(' a ', { bold: true }), text('b'), text(' ', { italic: true }), text('c'))],
  ],
  [
    'marks inside a word',
    [p(text('un'), text('believ', { italic: true }), text('able'), text('!', { bold: true }))],
  ],
  ['breaks at both ends', [p(text('\n'), text('a'), text('\n'))]],
  ['only a break', [p(text('\n'))]],
  [
    'text that looks like syntax',
    [
      '# a',
      '1. b',
      '- c',
      '> d',
      '```',
      '$$',
      '| e |',
      '<!-- f -->',
      '---',
      '[g]: h',
      '&amp;',
      '\\',
      '    i',
      '$x$',
      '@j',
      'https://k.l',
    ].map((line) => p(text(line))),
  ],
  [
    'a pipe in a formula in a table',
    [
      block('table', [
        block('tr', [block('th', [p(block('inline_equation', empty, { texExpression: '|x|' }))])]),
      ]),
    ],
  ],
  [
    'blocks in a cell',
    [
      block('table', [
        block('tr', [
          block('td', [
            block('h2', [text('a')]),
            block('code_block', [block('code_line', [text('b|c')])]),
            block('p', [text('d')], { listStyleType: 'disc', indent: 1 }),
          ]),
        ]),
      ]),
    ],
  ],
  ['a formula before a digit', [p(block('inline_equation', empty, { texExpression: 'x' }), text('2'))]],
  [
    'an empty formula',
    [
      p(text('a '), block('inline_equation', empty, { texExpression: '' })),
      block('equation', empty, { texExpression: '' }),
    ],
  ],
  [
    'levels that skip',
    [1, 3, 2, 1].map((indent) => block('p', [text(`at ${indent}`)], { listStyleType: 'decimal', indent })),
  ],
  [
    'two lists in a row',
    [1, 2, 1, 2].map((listStart) =>
      block('p', [text('x')], { listStyleType: 'decimal', indent: 1, listStart }),
    ),
  ],
  [
    'empty items',
    [
      p(text('')),
      ...['disc', 'todo', 'decimal'].map((listStyleType) => block('p', empty, { listStyleType, indent: 1 })),
    ],
  ],
  [
    'blocks as items',
    [
      block('code_block', [block('code_line', [text('a')])], { listStyleType: 'disc', indent: 1 }),
      block('img', empty, { url: 'x', listStyleType: 'disc', indent: 1 }),
    ],
  ],
  [
    'code with fences and breaks',
    [
      block('code_block', [block('code_line', [text('```')]), block('code_line', [text('$$')])]),
      p(text('a`b', { code: true }), text('c\nd', { code: true })),
    ],
  ],
  ['a heading with a break', [block('h3', [text('a\nb')])]],
])('%s: markdown settles after the first round and keeps the text', (_name, value) => {
  const first = markdownToRichTextValue(richTextValueToMarkdown(value));
  const second = markdownToRichTextValue(richTextValueToMarkdown(first));
  expect(second).toEqual(first);
  // This compares with the original value and not with the second round: two rounds that agree
  // could both have lost the same word.
  expect(letters(first)).toBe(letters(value));
});

/** What stands in the note to be read, without blanks and signs. */
function letters(nodes: readonly RichTextNode[]): string {
  // `\vert` has to go as a whole, since a pipe in a formula is written so within a table: `|x|`
  // and `\vert x\vert` both leave `x`. Without that alternative just the backslash would go, and
  // `vert` would count as letters. Formulas and mentions are read from their properties, because
  // their children hold an empty text.
  return nodes
    .map(
      (node) =>
        `${node.text ?? node.texExpression ?? node.value ?? ''}${'children' in node ? letters(node.children as RichTextNode[]) : ''}`,
    )
    .join('')
    .replace(/\\vert|[^\p{L}\d]/gu, '');
}

test('a long text is parsed in sections that no construct crosses', () => {
  const filler = 'Words that fill the text.\n\n'.repeat(120);
  // Each construct has an empty line inside, where a cut would look harmless. The first fence also
  // holds `> ` followed by a fence, which doesn't close it, and the second one is indented within
  // a list item. The fillers, 3240 characters each, make the text long enough to be cut.
  const markdown = [
    filler,
    '```\ncode\n> ```\n\nmore code\n```\n\n',
    filler,
    '- item\n\n  ```\n  code\n\n  more\n  ```\n\n- last\n\n',
    filler,
    '$$\na\n\nb\n$$\n\n',
    filler,
  ].join('');
  const sections = splitMarkdown(markdown);
  // Without this the test would also pass for a text that was never cut.
  expect(sections.length).toBeGreaterThan(3);
  expect(sections.join('')).toBe(markdown);
  const types = markdownToRichTextValue(markdown).map((node) => node.type);
  // List items have the type `p` and drop out with the filler. A cut inside a construct would show
  // as an additional or a missing block here.
  expect(types.filter((type) => type !== 'p')).toEqual(['code_block', 'code_block', 'equation']);
});

test('a table has all cells of its lines, also those that a line leaves out', () => {
  const [table] = markdownToRichTextValue('| a | b |\n| - | - |\n| c |');
  const rows = table?.children.map((row) => (row as RichTextElement).children);
  expect(rows?.map((cells) => cells.map(lettersOf))).toEqual([
    ['a', 'b'],
    ['c', ''],
  ]);
});

test('a text that the parser would need minutes for keeps its letters, and costs its neighbours nothing', () => {
  // 300 list items, each two blanks further in than the one before, so that each is nested in the
  // last.
  const nested = Array.from({ length: 300 }, (_, depth) => `${'  '.repeat(depth)}- deep`).join('\n');
  for (const hostile of [
    'a\n=\n'.repeat(25_000),
    '*a_ '.repeat(20_000),
    `${'~~a '.repeat(10_000)}${'a~~ '.repeat(10_000)}`,
    '![a]'.repeat(20_000),
    'www.a_'.repeat(15_000),
    `${'- * '.repeat(1500)}a`,
    `${'>'.repeat(5000)} a`,
    nested,
  ]) {
    // The spy is made anew for each text, so a call for one of them can't count for the next.
    const onLetters = vi.fn();
    const start = process.cpuUsage();
    const blocks = markdownToRichTextValue(`${hostile}\n\nA **good** end`, onLetters);
    // `cpuUsage` counts microseconds, so the limit is ten seconds of processor time for each text.
    // Time that the process spends waiting for others doesn't count.
    expect(process.cpuUsage(start).user / 1000).toBeLessThan(10_000);
    expect(onLetters).toHaveBeenCalled();
    // The bold word proves that the last paragraph was still read as markdown. Had the whole text
    // fallen back to its letters, the asterisks would stand here.
    expect(blocks.at(-1)).toMatchObject(p(text('A '), text('good', { bold: true }), text(' end')));
    // Unlike the function of the same name above, this one drops just blanks: the signs of a text
    // that was not parsed must be kept too.
    const letters = (written: string) => written.replace(/\s+/g, '');
    expect(letters(blocks.slice(0, -1).map(lettersOf).join(''))).toBe(letters(hostile));
  }
}, 60_000);

// The counterpart of the test before: long but ordinary texts must stay below the limits at which
// the reader gives up. Whoever tightens those limits will see it here, since `onLetters` may not
// be called even once.
test.each([
  ['a list', '- Some **words** in `a` line [without](x) end.\n  - inner item\n'.repeat(1400)],
  [
    'lists and headings with links by name',
    `[x]: https://a.b\n\n${'A **word**.\n\n- a\n- b\n\nhead\n===\n\n'.repeat(2000)}`,
  ],
  ['a table', `| a | **b** |\n| - | - |\n${'| some text | `in` cells |\n'.repeat(3000)}`],
])(
  '%s of 80 KB is read whole',
  (_name, markdown) => {
    const onLetters = vi.fn();
    markdownToRichTextValue(markdown, onLetters);
    expect(onLetters).not.toHaveBeenCalled();
  },
  60_000,
);

test('formulas that are never closed are looked for once', () => {
  const start = process.cpuUsage();
  // A search to the end of the text from each of the 50,000 openers would look at some 2.5 billion
  // characters in all. The closed formula in front shows that giving up on the others doesn't cost
  // those that are complete.
  const [first] = markdownToRichTextValue(`\\(x\\)\n\n${'\\['.repeat(50_000)}`);
  expect(first?.children).toContainEqual(expect.objectContaining({ texExpression: 'x' }));
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(10_000);
});
