/*
 * Checks how ToolSwitch orders its requests, with a mock in place of the toolkit. A test plays the
 * toolkit's part itself by calling confirm, so nothing here waits.
 */
import { expect, test, vi } from 'vitest';
import { CURSOR, FREE_TEXT, HIGHLIGHT, INK } from './annotation-tools.ts';
import { ToolSwitch } from './tool-switch.ts';

test('tools that are chosen in quick succession end with the last one', () => {
  const ask = vi.fn();
  const tools = new ToolSwitch(ask);
  tools.choose(HIGHLIGHT);
  tools.choose(FREE_TEXT);
  tools.choose(INK);
  expect(ask.mock.calls).toEqual([[HIGHLIGHT, undefined]]);
  // This late confirmation also sends the request for INK, the second call that is expected below.
  expect(tools.confirm(HIGHLIGHT)).toBe(false);
  expect(tools.confirm(INK)).toBe(true);
  expect(ask.mock.calls.map(([tool]) => tool)).toEqual([HIGHLIGHT, INK]);
});

test('a tool that was refused can be asked for again', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const ask = vi.fn().mockImplementationOnce(() => {
    throw new Error('The editor is not there yet');
  });
  const tools = new ToolSwitch(ask);
  // The mock throws on this first request, which must leave the switch free to ask again.
  tools.choose(INK);
  // The toolkit tells of its first tool once it can edit.
  expect(tools.confirm(CURSOR)).toBe(false);
  expect(tools.confirm(INK)).toBe(true);
});
