/*
 * Feeds query strings to `readWindowQuery` and compares the results with `toMatchObject`, which
 * looks only at the keys a row lists, so a row may leave out `name`.
 */
import { expect, test } from 'vitest';
import { readWindowQuery } from './window-query.ts';

test.each([
  ['', { kind: 'main', name: '' }],
  ['?view=elsewhere', { kind: 'main' }],
  ['?x=view=recording-chip', { kind: 'recording-chip' }],
  [
    '?view=meeting-alert&context=&app=Meet%20%26%20Co',
    { kind: 'meeting-alert', context: undefined, app: 'Meet & Co' },
  ],
  ['?view=plugin-shell&name=Cards', { kind: 'plugin-shell', name: 'Cards' }],
])('"%s" tells what the window is for', (query, expected) =>
  expect(readWindowQuery(query)).toMatchObject(expected),
);
