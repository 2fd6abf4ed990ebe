import { expect, test } from 'vitest';
import { parseSummaryContent } from './markdown.ts';
import { countMathDelimiters, preprocessChatMath, preprocessMath, splitCode } from './markdown-math.ts';
import { normalizeRichTextValue } from './normalize.ts';
import { extractPlainTextFromRichText } from './plain-text.ts';
import { formatRecordingTimestamp, parseTimestamp } from './recording-timestamp.ts';
import { saveFailureMessage } from './save-failure.ts';
import { mergeStoredRichTextValues, parseStoredRichText, tryParseStoredRichText } from './stored.ts';
import {
  createEmptyRichTextValue,
  isEmptyRichTextValue,
  type RichTextNode,
  richTextHasNothingToKeep,
  serializeRichTextContentIdentity,
} from './value.ts';

const p = (...children: RichTextNode[]) => ({ type: 'p', children });

test('recording times are written and read', () => {
  const written = [0, 59_999, 60_000, 3_599_999, 3_600_000, 36_000_000, -5, Number.NaN].map(
    formatRecordingTimestamp,
  );
  expect(written).toEqual(['0:00', '0:59', '1:00', '59:59', '1:00:00', '10:00:00', '0:00', '0:00']);
  const read = ['5:07', ' 12:34 ', '99:59', '1:02:03', '1:2', '100:00', '0:60', '1:60:00', '1:02:03:04'].map(
    parseTimestamp,
  );
  expect(read).toEqual([307_000, 754_000, 5_999_000, 3_723_000, ...Array(5).fill(undefined)]);
});

test('plain text has a line for each block with text', () => {
  const cell = (text: string) => ({ type: 'td', children: [p({ text })] });
  const value = [
    p({ text: 'Intro' }),
    p({ text: '  ' }),
    p({ type: 'recording_timestamp', ms: 65_000, children: [{ text: '' }] }, { text: ' start' }),
    { type: 'table', children: [{ type: 'tr', children: [cell('a'), cell('b')] }] },
    p({ text: 'one' }, { type: 'a', url: 'x', children: [{ text: ' ' }] }, { text: 'two' }),
  ];
  expect(extractPlainTextFromRichText(value)).toBe('Intro\n[1:05] start\nab\nonetwo');
  expect(extractPlainTextFromRichText([p({ text: ' ' })])).toBe('');
});

test('a broken value is repaired and a sound one left alone', () => {
  const sound = [p({ text: 'a', bold: true }), { type: 'hr', children: [{ text: '' }] }];
  expect(normalizeRichTextValue(sound)).toBe(sound);
  expect(normalizeRichTextValue(undefined)).toEqual(createEmptyRichTextValue());
  const broken = [
    { text: 'loose' },
    null,
    { type: 'a', url: 'x', children: [{ text: 'link' }] },
    { type: 'h1' },
    { children: [{ text: 5 }, 'b'] },
  ];
  expect(normalizeRichTextValue(broken)).toEqual([
    p({ text: 'loose' }, { type: 'a', url: 'x', children: [{ text: 'link' }] }),
    { type: 'h1', children: [{ text: '' }] },
    p({ text: '5' }, { text: 'b' }),
  ]);
});

test('stored text is told from markdown', () => {
  const stored = JSON.stringify([p({ text: 'a' })]);
  expect(tryParseStoredRichText(stored)).toEqual([p({ text: 'a' })]);
  expect(['[1]', '[x](y)', '{"a":1}', '# a', '', undefined].map(tryParseStoredRichText)).toEqual(
    Array(6).fill(undefined),
  );
  expect(parseStoredRichText('lost\nform')).toEqual([p({ text: 'lost' }), p({ text: 'form' })]);
  expect(parseSummaryContent('   ')).toEqual(createEmptyRichTextValue());
  expect(parseSummaryContent(stored)).toEqual([p({ text: 'a' })]);
  expect(parseSummaryContent('# a')).toEqual([{ type: 'h1', children: [{ text: 'a' }] }]);
});

test('joined notes lose what ties their blocks to a place', () => {
  const first =
    '[{"type":"p","id":"1","aiSuggestion":{"id":"s","type":"replace"},"children":[{"text":"a","suggestion":true}]}]';
  expect(mergeStoredRichTextValues([])).toBe('');
  expect(mergeStoredRichTextValues([first])).toBe(first);
  expect(
    JSON.parse(mergeStoredRichTextValues([first, '[{"type":"p","id":"2","children":[{"text":"b"}]}]'])),
  ).toEqual([p({ text: 'a', suggestion: true }), { type: 'hr', children: [{ text: '' }] }, p({ text: 'b' })]);
});

test('values count as empty, worth keeping and unchanged by their content', () => {
  const image = { type: 'img', url: 'x', children: [{ text: '' }] };
  const rule = { type: 'hr', children: [{ text: '' }] };
  const cases = [createEmptyRichTextValue(), [p({ text: ' ' })], [rule], [image]];
  expect(cases.map(isEmptyRichTextValue)).toEqual([true, false, false, false]);
  expect(cases.map(richTextHasNothingToKeep)).toEqual([true, true, true, false]);
  const identity = serializeRichTextContentIdentity;
  expect(identity([{ type: 'p', id: 'x', children: [{ text: 'a', bold: true }] }])).toBe(
    identity([{ children: [{ bold: true, text: 'a' }], id: 'y', type: 'p' }]),
  );
  const suggested = (id: string) =>
    identity([{ type: 'p', aiSuggestion: { id, type: 'replace' }, children: [] }]);
  expect(suggested('a')).not.toBe(suggested('b'));
});

test('a failed save says when the disk is full', () => {
  const messages = [new Error('SQLITE_FULL: database'), 'ENOSPC', new Error('timed out'), undefined].map(
    (error) => saveFailureMessage(error, (key) => key),
  );
  expect(messages).toEqual(['saveFailedDiskFull', 'saveFailedDiskFull', 'saveFailed', 'saveFailed']);
});

test('formulas are rewritten and counted outside code only', () => {
  const code = '`\\(x\\)`';
  expect(splitCode(`a ${code} b`)).toEqual(['a ', code, ' b']);
  expect(preprocessMath(`\\(x^2\\) \\[y\\] ${code}\n\n\`\`\`\n\\[z\\]\n\`\`\``)).toBe(
    `$x^2$ $$y$$ ${code}\n\n\`\`\`\n\\[z\\]\n\`\`\``,
  );
  expect(preprocessMath('$$a \\\\[4pt] b$$ \\]')).toBe('$$a \\\\[4pt] b$$ \\]');
  expect(preprocessChatMath('$$E=mc^2$$')).toBe('$$\nE=mc^2\n$$');
  expect(preprocessChatMath('so \\(x\\) is')).toBe('so $$x$$ is');
  expect(['$a$ $$b$$ `$c$`', 'from $ 5', 'costs $10', '\\(a\\)\\[b\\]'].map(countMathDelimiters)).toEqual([
    2, 0, 0, 2,
  ]);
});
