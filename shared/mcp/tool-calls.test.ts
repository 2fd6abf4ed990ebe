/*
 * Checks how texts become typed tool arguments and how a tool's reply becomes one text, with the
 * message of each failure.
 */
import { expect, test } from 'vitest';
import { coerceMcpToolArgs, mcpToolReplyText } from './tool-calls.ts';

/**
 * The lists cover both rules for several types: page skips "null" and is read as an integer, while
 * name allows a string, so '007' keeps its zeros.
 */
const schema = {
  properties: {
    count: { type: 'number' },
    page: { type: ['null', 'integer'] },
    name: { type: ['string', 'number'] },
    flag: { type: 'boolean' },
    tags: { type: 'array' },
  },
};

test('texts become what the tool declares', () => {
  const values = {
    count: ' 3 ',
    page: '2',
    name: '007',
    flag: 'true',
    tags: '["a"]',
    note: ' x ',
    none: '  ',
  };
  expect(coerceMcpToolArgs(values, schema)).toEqual({
    count: 3,
    page: 2,
    name: '007',
    flag: true,
    tags: ['a'],
    note: ' x ',
  });
  expect(coerceMcpToolArgs({ count: '3' }, undefined)).toEqual({ count: '3' });
  // The valid ' 3 ' beside 'True' shows that one bad value fails the whole call.
  for (const [wrong, message] of [
    [{ count: ' 3 ', flag: 'True' }, '"flag" must be true or false'],
    [{ count: '0x10' }, '"count" must be a number'],
    [{ tags: '[a' }, '"tags" must be JSON'],
  ] as const) {
    expect(() => coerceMcpToolArgs(wrong, schema)).toThrow(message);
  }
});

test('an answer is read as one text, and an error fails', () => {
  // The image has no text and the next part an empty one, so neither leaves a blank line between a
  // and b.
  const content = [{ type: 'text', text: 'a' }, { type: 'image' }, { text: '' }, { text: 'b' }];
  expect(mcpToolReplyText({ content })).toBe('a\nb');
  expect(mcpToolReplyText('a')).toBe('a');
  expect(mcpToolReplyText({ a: 1 })).toBe('{"a":1}');
  expect(mcpToolReplyText(undefined)).toBe('null');
  expect(() => mcpToolReplyText({ content, isError: true })).toThrow('a\nb');
  expect(() => mcpToolReplyText({ content: [{ type: 'image' }], isError: true })).toThrow(
    'The tool reported an error',
  );
});
