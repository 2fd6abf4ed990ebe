import { chmodSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createSecrets } from './key-file.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvo-secrets-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

test('a sealed token opens in a later run, and only the user can read the key', () => {
  const first = createSecrets(folder);
  const [one, two] = [first.seal('tökén-123'), first.seal('tökén-123')];
  expect(one).not.toBe(two);
  expect(one + two).not.toContain('123');

  chmodSync(join(folder, 'secrets.key'), 0o644);
  const later = createSecrets(folder);
  expect([later.open(one), later.open(two)]).toEqual(['tökén-123', 'tökén-123']);
  expect(statSync(join(folder, 'secrets.key')).mode & 0o777).toBe(0o600);
  expect(readdirSync(folder)).toEqual(['secrets.key']);
});

test('what was changed, sealed elsewhere or never sealed does not open', () => {
  const secrets = createSecrets(folder);
  const sealed = secrets.seal('token');
  const middle = sealed.length - 8;
  const changed = sealed.slice(0, middle) + (sealed[middle] === 'A' ? 'B' : 'A') + sealed.slice(middle + 1);
  const foreign = createSecrets(join(folder, 'other')).seal('token');
  for (const value of [changed, foreign, sealed.slice(0, 20), 'sealed:1:', 'token', '']) {
    expect(secrets.open(value)).toBeNull();
  }
});

test('a damaged key file gives way to a new key', () => {
  const old = createSecrets(folder).seal('old');
  writeFileSync(join(folder, 'secrets.key'), 'short');
  const secrets = createSecrets(folder);
  expect(secrets.open(old)).toBeNull();
  expect(secrets.open(secrets.seal('new'))).toBe('new');
});
