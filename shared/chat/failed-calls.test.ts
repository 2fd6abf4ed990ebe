/*
 * Checks both helpers for failed tool calls: which failures a later call makes obsolete, and what
 * readable text is left of an error. Plain literals are enough, as the helpers work on their
 * arguments alone.
 */
import { expect, test } from 'vitest';
import { readableToolError, retriedFailures } from './failed-calls.ts';

test('a failed call disappears once it was tried again', () => {
  // The calls are walked from last to first, so place 3 enters the set before 0. Place 1 has
  // another query than the later searches, and place 2 another tool.
  const calls = [
    { tool: 'search', args: { query: 'budget', limit: 900 }, failed: true },
    { tool: 'search', args: { query: 'roadmap' }, failed: true },
    { tool: 'read', args: { query: 'budget' }, failed: true },
    { tool: 'search', args: { query: 'budget', sort: ['date'] }, failed: true },
    { tool: 'search', args: { query: 'budget', sort: ['name'] }, failed: false },
    { tool: 'search', args: { query: 'budget', limit: 900 }, failed: false },
  ];
  // The fourth only has its question in common with the last, which is enough; the fifth sorts otherwise.
  expect([
    ...retriedFailures(
      calls,
      (call) => call,
      ({ failed }) => failed,
    ),
  ]).toEqual([3, 0]);
  // A call without anything to compare is skipped before its failure is even looked at.
  expect(
    retriedFailures(
      calls,
      () => undefined,
      () => true,
    ).size,
  ).toBe(0);
});

// Wrappers come off one after the other. "Error: " loses its space to the trim first, so it no
// longer counts as a wrapper and stays.
test.each([
  ['Not found', 'Not found'],
  ['AI_ToolExecutionError: MCP error -32603: The page is not shared', 'The page is not shared'],
  ['{"error":{"code":404,"message":"No such repository"}}', 'No such repository'],
  [
    'MCP error -32602: Invalid arguments for tool search: [{"path":["query"],"message":"Required"},{"message":"Too long"}]',
    'Invalid arguments for tool search: Required\nToo long',
  ],
  ['Failed {broken', 'Failed {broken'],
  ['{"code":7}', '{"code":7}'],
  ['Error: ', 'Error:'],
])('says %s as %s', (raw, readable) => {
  expect(readableToolError(raw)).toBe(readable);
});
