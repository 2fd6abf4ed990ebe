/**
 * Texts that colleagues, models, plugins and other versions may write, to hurt or by mistake, each named after what is wrong
 * with it. None may cost more than itself: whatever reads texts answers within a second, and leaves the notes beside them
 * alone. The word that each of them holds must never be lost.
 */
export const KEPT_WORD = 'keepsake';

/**
 * The text goes through JSON.stringify, so a quote or backslash in it cannot break the JSON around
 * it. Without an argument the leaf holds the word that must survive; `leaf('')` is for places such
 * as a picture or its caption, where the entry puts the word elsewhere.
 */
const leaf = (text = KEPT_WORD) => `{"text":${JSON.stringify(text)}}`;
/**
 * `properties` is pasted in as raw JSON and has to end with its own comma, as `"lang":5,` does,
 * because `"children"` follows directly. Being raw, it can hold what JSON.stringify would not
 * write, such as `1e999`, which parses to Infinity. `inside` is the children already joined with
 * commas; an empty one gives `"children":[]`.
 */
const block = (type: string, inside: string, properties = '') =>
  `{"type":"${type}",${properties}"children":[${inside}]}`;
/**
 * Repeats the opening and the closing part equally often instead of stringifying a real tree, so
 * making the text needs no recursion however deep it gets. Depth 2 of `a` gives
 * `{"type":"a","children":[{"type":"a","children":[` then the leaf, then `]}]}`. Both counts have
 * to stay equal, or the text is no longer JSON and would test the parser instead of the reader.
 */
const nested = (type: string, depth: number, inside = leaf()) =>
  `${`{"type":"${type}","children":[`.repeat(depth)}${inside}${']}'.repeat(depth)}`;
/**
 * Takes rows of finished cells as JSON; `join()` without an argument puts the commas between them.
 * Nothing checks that a cell is a `td`, and an empty row becomes a `tr` with empty children:
 * `[[leaf()], []]` relies on both.
 */
const table = (rows: readonly (readonly string[])[]) =>
  block('table', rows.map((cells) => block('tr', cells.join())).join());
/**
 * The leaf stands directly in the `td`, with no paragraph between. The spans come first, as they
 * vary more often than the text, and follow the comma rule of `block`.
 */
const cell = (properties = '', text = KEPT_WORD) => block('td', leaf(text), properties);
/**
 * Calls `make` anew for each place, counting from 0. So `at + 1` gives indents from 1 to 1000, and
 * `at / 1000` gives 0 to 0.999.
 */
const times = (count: number, make: (index: number) => string) =>
  Array.from({ length: count }, (_, at) => make(at));

/** As notes store them. */
export const HOSTILE_TEXTS: Readonly<Record<string, string>> = {
  'quotes in quotes': `[${nested('blockquote', 3000)}]`,
  'quotes deeper than anything': `[${nested('blockquote', 9000)}]`,
  'quotes with words between them': `[${`{"type":"blockquote","children":[${leaf('a')},`.repeat(2000)}${leaf()}${']}'.repeat(2000)}]`,
  'links in links': `[${block('p', nested('a', 3000))}]`,
  'cells in cells': `[${nested('td', 3000)}]`,
  'tables in tables': `[${nested('table', 3000)}]`,
  'columns in columns': `[${nested('column_group', 3000)}]`,
  'lists without a type': `[${block('p', `${'['.repeat(5000)}${leaf()}${']'.repeat(5000)}`)}]`,
  'a caption without end': `[${block('img', leaf(''), `"caption":[${nested('p', 3000, leaf(''))}],`)},${block('p', leaf())}]`,
  'items each one step deeper': `[${times(1000, (at) => block('p', leaf(), `"listStyleType":"disc","indent":${at + 1},`)).join()}]`,
  'items each a thousandth deeper': `[${times(1000, (at) => block('p', leaf(), `"listStyleType":"disc","indent":${at / 1000},`)).join()}]`,
  'cells over a thousand others': `[${table(times(20, () => cell('"colSpan":1000,"rowSpan":1000,')).map((one) => [one]))}]`,
  'a cell over a billion others': `[${table([[cell('"colSpan":1e9,"attributes":{"colspan":"1000000000","rowspan":"1e9"},')]])}]`,
  'a wide row over short ones': `[${table([times(1000, () => cell()), ...times(1000, () => cell()).map((one) => [one])])}]`,
  'contents in hundreds of places': `[${[...times(900, () => block('h1', leaf())), ...times(600, () => block('toc', leaf('')))].join()}]`,
  'nothing but pictures': `[${block('p', leaf())},${times(1800, () => block('img', leaf(''), '"url":"x",')).join()}]`,
  'nothing but tables': `[${times(1000, () => table([[cell()]])).join()}]`,
  'two words in a chip in a cell': `[${table([[block('td', block('p', `${block('mention', `${leaf('a')},${leaf('b')}`)},${leaf()}`))]])}]`,
  'a table without rows': `[${block('table', leaf())},${block('table', '')}]`,
  'a row without cells': `[${table([[leaf()], []])}]`,
  'cells without a row': `[${cell()},${cell()},${block('tr', cell())}]`,
  'columns without a column': `[${block('column_group', leaf())}]`,
  'a column alone': `[${block('column_group', block('column', leaf()))}]`,
  'code without lines': `[${block('code_block', leaf(), '"lang":5,')}]`,
  'numbers and lists for words': `[${[
    block('equation', '', '"texExpression":5,'),
    block('img', '', '"url":{"a":1},"caption":[null],'),
    block('file', '', '"name":{},"url":5,'),
    block('callout', leaf(), '"icon":[],"backgroundColor":{},'),
    block('p', leaf(), '"listStyleType":{"a":1},"indent":"2","listStart":1e999,'),
    block('p', [block('inline_equation', '', '"texExpression":{},'), block('a', '"x"', '"url":5,')].join()),
    block('toString', leaf()),
    '{"type":"toc"},null,5',
  ].join()}]`,
  'half an emoji': `[${block('p', [block('mention', leaf(''), '"value":"\\ud83d","key":"\\ud83d",'), block('date', leaf(''), '"date":"\\ud83d",'), leaf(), '{"text":"\\ud83d"}'].join())}]`,
  'a change that nobody suggested': `[${block('p', `{"text":"${KEPT_WORD}","suggestion":true,"suggestion_a":{"id":"a"}}`)}]`,
};

/** As models, files and pages bring them. */
export const HOSTILE_MARKDOWN: Readonly<Record<string, string>> = {
  'quotes in quotes': `${'>'.repeat(1510)} ${KEPT_WORD}`,
  'headings without end': `${'a\n=\n'.repeat(5000)}${KEPT_WORD}`,
  'stars that open and never close': `${'*a_ '.repeat(10_000)}${KEPT_WORD}`,
  'lists in one line': `${'- * '.repeat(1500)}${KEPT_WORD}`,
  'formulas that never end': `${'\\['.repeat(20_000)}${KEPT_WORD}`,
  'callouts in callouts': `${'<!-- callout -->\n\n'.repeat(2000)}${KEPT_WORD}\n\n${'<!-- /callout -->\n\n'.repeat(2000)}`,
  'cells over a thousand others': `| a |\n| - |\n${`| ${KEPT_WORD} <!-- span 1000x1000 --> |\n`.repeat(20)}`,
  'short lines below a wide heading': `${'|a'.repeat(3000)}|\n${'|-'.repeat(3000)}|\n${`|${KEPT_WORD}|\n`.repeat(3000)}`,
  'properties of another kind': `<!-- callout {"icon":5,"indent":1e9,"listStyleType":"disc"} -->\n\n${KEPT_WORD}\n\n<!-- /callout -->`,
};
