/*
 * Checks that scrubbing takes private paths, mail addresses and secrets out of texts, errors,
 * properties and breadcrumbs, and leaves the rest as it was. Inputs are built from the real home
 * and working folder, so they follow the machine that runs the tests.
 */
import { homedir } from 'node:os';
import { expect, test } from 'vitest';
import {
  redactLocalPaths,
  sanitizePropertyValue,
  sanitizeTrackedError,
  scrubTelemetryBreadcrumb,
} from './scrubbing.ts';

const home = homedir();

test.each([
  [`ENOENT: open '${home}/My notes/Kim.pdf'`, "ENOENT: open '<home>/…'"],
  [`at read (${process.cwd()}/main/app.ts:12:3)`, 'at read (<app>/main/app.ts:12:3)'],
  [`at read (file://${home}/other/x.js:12:3)`, 'at read (file://<home>/…:12:3)'],
  ['/Users/ann/x and C:\\Users\\ann\\y', '<home>/… and <home>/…'],
  ['/usr/share/orvo and /homework', '/usr/share/orvo and /homework'],
])('%s', (text, redacted) => {
  expect(redactLocalPaths(text)).toBe(redacted);
});

test('errors keep their kind and four causes; one without anything to hide stays itself', () => {
  let error = new Error('innermost');
  // Six errors wrap the innermost. Those numbered 6 down to 2 are kept, which makes five messages.
  // In place of number 1 stands a text, and as that is no `Error`, it ends the loop below.
  for (let depth = 1; depth <= 6; depth++) error = new Error(`${home}/${depth}`, { cause: error });
  error.name = 'DatabaseError';
  const chain = [];
  let cause: unknown = sanitizeTrackedError(error);
  expect(cause).toMatchObject({ name: 'DatabaseError' });
  for (; cause instanceof Error; cause = cause.cause) chain.push(cause.message);
  expect(chain).toEqual(Array(5).fill('<home>/…'));
  expect(cause).toBe('[nested-cause-omitted]');
  expect(sanitizeTrackedError(new Error('x', { cause: { path: home } })).cause).toBe(
    '[non-error-cause-omitted]',
  );

  const plain = new Error('plain');
  // The real stack names the path of this test, which would be scrubbed and so lead to a copy.
  plain.stack = 'Error: plain';
  expect(sanitizeTrackedError(plain)).toBe(plain);
});

test('properties are scrubbed all the way down, but end somewhere', () => {
  // The same object twice side by side is no circle: only objects on the way down to a value count
  // as seen.
  const shared = { path: home };
  const record: Record<string, unknown> = { twice: [shared, shared], date: new Date(0) };
  record.self = record;
  expect(sanitizePropertyValue(record)).toEqual({
    twice: [{ path: '<home>/…' }, { path: '<home>/…' }],
    date: new Date(0),
    self: '[circular-property-omitted]',
  });
  // The outermost object has depth 0 and the value of `f` depth 6, where the limit is reached.
  const deep = { a: { b: { c: { d: { e: { f: {} } } } } } };
  expect(sanitizePropertyValue(deep)).toEqual({
    a: { b: { c: { d: { e: { f: '[nested-property-omitted]' } } } } },
  });
});

test('breadcrumbs lose addresses of people and the secret of an address, and nothing else', () => {
  const breadcrumb = {
    category: 'http',
    message: `ann@example.com opened ${home}/x`,
    data: { url: 'https://collect.example/?api_secret=abc&v=2', status_code: 200 },
  };
  expect(scrubTelemetryBreadcrumb(breadcrumb)).toEqual({
    category: 'http',
    message: '[email] opened <home>/…',
    data: { url: 'https://collect.example/?api_secret=[redacted]&v=2', status_code: 200 },
  });
});

test('long texts without any address are done at once', { timeout: 5000 }, () => {
  // The last part makes two million characters. A pattern tried anew from each of them would take
  // quadratic time and miss the timeout.
  for (const part of ['a', 'a+', 'a.b-']) {
    const message = part.repeat(500_000);
    expect(scrubTelemetryBreadcrumb({ message })).toEqual({ message });
  }
});
