/*
 * Checks the way of a note to Notion at three stages: nodes turned into blocks, a note's
 * components turned into titled sections, and a page sent through the service to a test cloud. The
 * block and section tests compare text outlines, since full block objects would bury the nesting
 * and words that matter. Limits that an outline can't show are left to findNotionFault, where
 * undefined means that nothing was found. Only the service test makes a device, which the shared
 * hook removes afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestDevice, type TestDevice } from '#main/sync/service/test-device.ts';
import type { RichTextNode } from '#shared/rich-text/value.ts';
import { apiRefusal } from '#tests/services/cloud.ts';
import { findNotionFault } from '#tests/services/notion-rules.ts';
import { type NotionBlock, nodesToBlocks } from './notion-blocks.ts';
import { buildNotionExportSections } from './notion-sections.ts';
import { NotionService } from './notion-service.ts';
import type { NotionText } from './notion-text.ts';

const text = (content: string, marks: object = {}) => ({ text: content, ...marks });
const p = (content: string, more: object = {}): RichTextNode => ({
  type: 'p',
  children: [text(content)],
  ...more,
});
/**
 * Passing undefined for the children picks the default, a single empty leaf, so a caller can give
 * only the extra fields.
 */
const element = (type: string, children: RichTextNode[] = [text('')], more: object = {}): RichTextNode => ({
  type,
  children,
  ...more,
});
/**
 * A list item is a paragraph with an indent and a list style. The nodes stay flat, and nesting has
 * to come out of the conversion.
 */
const item = (content: string, indent: number, listStyleType = 'disc') =>
  p(content, { indent, listStyleType });

/** Types and words, a line for each block, indented as the blocks are nested. */
function outline(blocks: readonly NotionBlock[], depth = 0): string[] {
  // What a block holds sits under a key named after its own type, hence the lookup by one.type.
  // Children are found there too and are outlined one level deeper.
  return blocks.flatMap((one) => {
    const { rich_text, caption, cells, url, expression, children } = one[one.type] as {
      [Name in 'rich_text' | 'caption']?: NotionText[];
    } & { cells?: NotionText[][]; url?: string; expression?: string; children?: NotionBlock[] };
    // The cells of a row are flattened with nothing between them, so a row of "a" and "b" reads
    // "ab".
    const texts = rich_text ?? caption ?? cells?.flat() ?? [];
    const words = texts
      .map((part) => (part.type === 'text' ? part.text.content : `$${part.equation.expression}$`))
      .join('');
    // Two spaces stand for each level. The address or formula is shown only where a block has no
    // words, and trimEnd drops the blank left by blocks with neither, such as a table.
    const own = `${'  '.repeat(depth)}${one.type} ${words || url || expression || ''}`.trimEnd();
    return [own, ...outline(children ?? [], depth + 1)];
  });
}

const cell = (type: string, ...children: RichTextNode[]) => element(type, children);
const FILM = 'orvo-media://local/home/ann/Videos/waves.mp4';

// Each case is a name, the nodes and the outline expected. In the first, "d" asks for a fourth
// level but lands beside "c" on the third. Among the films, the one with neither name nor caption
// leaves no line, because its local address may not stand in for them. The timestamp of 3,725,000
// ms is 3,725 s: 3,600 + 120 + 5, so 1:02:05.
test.each<[string, RichTextNode[], string[]]>([
  [
    'items nest as deep as Notion lets them, and none gets before another',
    [item('a', 1), item('b', 2), item('c', 3), item('d', 4), item('e', 2, 'decimal'), p('end')],
    [
      'bulleted_list_item a',
      '  bulleted_list_item b',
      '    bulleted_list_item c',
      '    bulleted_list_item d',
      '  numbered_list_item e',
      'paragraph end',
    ],
  ],
  [
    'a table that is too deep stands further out, and what follows stays behind it',
    [
      item('a', 1),
      item('b', 2),
      element('table', [element('tr', [cell('td', p('x'), p('y'))])], { indent: 3 }),
      item('c', 3),
    ],
    [
      'bulleted_list_item a',
      '  bulleted_list_item b',
      '  table',
      '    table_row x\ny',
      '  bulleted_list_item c',
    ],
  ],
  [
    'a callout keeps what it holds',
    [
      element('callout', [
        p('Mind'),
        item('one', 1),
        element('table', [element('tr', [cell('th', p('x'))])]),
      ]),
    ],
    ['callout Mind', '  bulleted_list_item one', '  table', '    table_row x'],
  ],
  [
    'columns follow each other, and empty lines go',
    [
      element('column_group', [element('column', [p('a')]), element('column', [p('b')])]),
      p(''),
      element('h5', [text('')]),
    ],
    ['paragraph a', 'paragraph b'],
  ],
  [
    'no address but one on the web is written, and no path on this device',
    [
      element('p', [
        element('a', [text('part')], { url: '#part' }),
        element('a', [text(' mail')], { url: 'mailto:x@y' }),
      ]),
      element('video', undefined, { url: FILM, name: 'Waves' }),
      element('video', undefined, { url: FILM }),
      element('img', undefined, { url: 'orvo-file:///0b1c', caption: [text('a picture')] }),
      element('img', undefined, { url: 'https://example.com/a.png', caption: [text('a wave')] }),
      element('media_embed', undefined, { url: 'https://example.com/film' }),
    ],
    [
      'paragraph part mail',
      'paragraph Waves',
      'paragraph a picture',
      'image a wave',
      'bookmark https://example.com/film',
    ],
  ],
  [
    'chips and formulas are told in the line',
    [
      element('p', [
        text('At '),
        element('recording_timestamp', undefined, { ms: 3_725_000 }),
        text(' '),
        element('mention', undefined, { value: 'Bea' }),
        text(' '),
        element('date', undefined, { date: '2026-03-04' }),
        text(' '),
        element('inline_equation', undefined, { texExpression: 'x^2' }),
        text(' '),
      ]),
      element('equation', undefined, { texExpression: 'y' }),
    ],
    ['paragraph At [1:02:05] @Bea 2026-03-04 $x^2$', 'equation y'],
  ],
])('%s', (_name, nodes, expected) => {
  const blocks = nodesToBlocks(nodes);
  expect(outline(blocks)).toEqual(expected);
  expect(findNotionFault(blocks)).toBeUndefined();
  // These letters come from the folder in FILM, so a leaked path is caught even where the outline
  // doesn't show it. The key "annotations" begins with them too: a case whose blocks carry marks
  // such as bold would fail here.
  expect(JSON.stringify(blocks)).not.toContain('ann');
});

test('whatever is too long is split, between whole signs and without a loss', () => {
  // The emoji takes units 1999 and 2000, counted from zero, so a cut after 2000 units would halve
  // it. piecesOf therefore ends the first piece at 1999; the second holds the emoji and 1998
  // letters, the third the remaining 1002.
  const long = `${'a'.repeat(1999)}🌊${'b'.repeat(3000)}`;
  // Every second run is bold, so neighbours differ in their marks. With 250 of them, capRichText
  // keeps the first 99 as they are and joins the other 151 into one plain text, which makes
  // exactly 100.
  const runs = Array.from({ length: 250 }, (_, index) => text(`w${index} `, index % 2 ? { bold: true } : {}));
  const rows = Array.from({ length: 250 }, (_, index) => element('tr', [cell('td', p(`r${index}`))]));
  // 1200 units, more than the 1000 an equation may have, so formula() returns it as text.
  const tex = 'x+'.repeat(600);
  // One cell more than a row may have; "c100" below is the last.
  const wide = element(
    'tr',
    Array.from({ length: 101 }, (_, index) => cell('td', p(`c${index}`))),
  );
  // The last 119 items are one level deeper than "i0", so they would be more children than one
  // block may hold. The unknown language must not lead to a fault either.
  const blocks = nodesToBlocks([
    p(long),
    element('p', runs),
    element('table', [element('tr', [cell('td', element('p', runs))])]),
    element('table', rows),
    element('table', [wide]),
    element('equation', undefined, { texExpression: tex }),
    element('code_block', [element('code_line', [text('let x')]), element('code_line', [text('x')])], {
      lang: 'ts',
    }),
    element('code_block', [text('?')], { lang: 'klingon' }),
    ...Array.from({ length: 120 }, (_, index) => item(`i${index}`, index === 0 ? 1 : 2)),
  ]);
  expect(findNotionFault(blocks)).toBeUndefined();
  const words = outline(blocks).join('\n');
  // Mostly the ends of the long inputs, since a cut would lose those first. The joined runs are
  // trimmed because blanks at the end of a line aren't kept.
  const wanted = [
    long,
    runs
      .map((run) => run.text)
      .join('')
      .trim(),
    'r249',
    'c100',
    tex,
    'let x\nx',
    'i119',
  ];
  for (const one of wanted) expect(words).toContain(one);
  // The outline leaves the language out, so the change from "ts" to Notion's name is looked up in
  // the raw blocks.
  expect(JSON.stringify(blocks)).toContain('"language":"typescript"');
});

let device: TestDevice;
beforeEach(() => {
  for (const method of ['log', 'warn', 'error', 'debug'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
});
afterEach(async () => {
  // Tests that run before the first device is made leave this undefined.
  await device?.remove();
  vi.restoreAllMocks();
});

test('a note becomes a page under the one that was chosen, or a code says why not', async () => {
  device = await createTestDevice();
  const { cloud } = device;
  const notion = new NotionService({ openExternalHttps: async () => {} });
  await device.addNote('waves', '');
  const [lectures] = cloud.notion.pages;
  // The options are spread last, so a call can replace the parent page, as the one with "gone"
  // does.
  const send = (options: object = {}) =>
    device.run(() => notion.exportNote('waves', { parentPageId: lectures?.id ?? '', ...options }));
  // The note is collected and its sections are built before the cloud is asked. The note must
  // therefore exist and hold something for the 409 to be reached.
  expect(await send()).toEqual({ success: false, error: 'not_connected' });
  cloud.notion.connect('ann@example.com');

  const { targets } = await device.run(() => notion.searchTargets({ query: 'lect' }));
  expect(targets).toEqual([{ id: lectures?.id, title: 'Lectures' }]);
  // Labels travel with the options that exportNote doesn't use itself and passes to
  // buildNotionExportSections. "Notiz" comes back as the first line of the page.
  const sent = await send({ sectionLabels: { note: 'Notiz' } });
  expect(sent).toMatchObject({ success: true, url: expect.stringContaining(cloud.url) });
  expect(cloud.notion.pages.at(-1)).toMatchObject({ title: 'New note', parentId: lectures?.id });
  expect(cloud.notion.read(cloud.notion.pages.at(-1)?.id ?? '')).toBe('Notiz\nText of');

  // Counted just before the call, as earlier exports, refused or not, may have reached the cloud.
  // The same number afterwards proves that "no_content" was decided here.
  const requests = cloud.received('POST', '/api/notion/export').length;
  expect(await send({ selectedComponents: { meeting_notes: false } })).toEqual({
    success: false,
    error: 'no_content',
  });
  expect(cloud.received('POST', '/api/notion/export')).toHaveLength(requests);
  // The disturbance lasts for one request: the next export gets another answer. A silent second
  // try would have succeeded, so "rate_limited" also shows that there was none.
  cloud.disturb('/api/notion/export', apiRefusal(429));
  expect(await send()).toEqual({ success: false, error: 'rate_limited' });
  expect(await send({ parentPageId: 'gone' })).toEqual({ success: false, error: 'invalid_request' });

  const write = (request: object) => device.run(() => notion.write(request));
  expect(await write({ pageId: lectures?.id, text: 'More' })).toMatchObject({ id: lectures?.id });
  // A missing page is a 404 here, which codeOfWrite names "page_not_shared". The export above
  // reports a missing parent as "invalid_request".
  expect(await write({ pageId: 'gone', text: 'More' })).toEqual({ success: false, error: 'page_not_shared' });
});

test('a transcript tells who said what and when, and slides stand with what is written on them', () => {
  const slides = (fileName: string) => ({ componentId: fileName, fileName, source: 'missing' as const });
  // Times are in milliseconds, so 3,600,000 reads 1:00:00. SPEAKER_01 has no entry in speakerNames
  // and becomes "Speaker 2", its number plus one.
  const note = {
    noteId: 'n',
    noteTitle: 'Waves',
    components: {
      transcript: JSON.stringify([
        {
          relativeStart: 0,
          segments: [
            { start: 0, end: 1, text: 'Hello', speaker: 'SPEAKER_00' },
            { start: 3_600_000, end: 3_600_001, text: 'Good evening', speaker: 'SPEAKER_01' },
          ],
        },
      ]),
      speakerNames: { SPEAKER_00: 'Bea' },
      summary: '',
      slides: slides('one.pdf'),
      extraSlides: [slides('two.pdf')],
      meeting_notes: null,
      memo: null,
      audio: null,
      slideMemos: [{ pdfIndex: 1, slideIndex: 3, content: 'Look here' }],
      slideComments: null,
      images: [],
    },
  };
  const sections = (options: object = {}) =>
    buildNotionExportSections(note, options).flatMap(({ title, blocks }) => [title, ...outline(blocks)]);
  expect(sections()).toEqual([
    'Transcript',
    'paragraph 0:00 Bea: Hello',
    'paragraph 1:00:00 Speaker 2: Good evening',
    'Slides',
    'paragraph Slides: one.pdf',
    'paragraph Slides: two.pdf',
    'heading_3 Memo for slide 3',
    'paragraph Look here',
  ]);
  // Leaving out the slides drops only "one.pdf"; extra slides and the memo stay under the same
  // title.
  expect(sections({ selectedComponents: { transcript: false, slides: false } })).toEqual([
    'Slides',
    'paragraph Slides: two.pdf',
    'heading_3 Memo for slide 3',
    'paragraph Look here',
  ]);
});
