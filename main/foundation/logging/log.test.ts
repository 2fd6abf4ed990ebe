import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { closeSync, mkdtempSync, openSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { LOG_FILE_BYTES } from '../constants.ts';
import { installLogRedaction, startLogFile } from './log.ts';

test('the log holds no credentials, runs no foreign code, and never outgrows its two files', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-log-'));
  installLogRedaction();
  startLogFile(path.join(folder, 'logs'), { showInTerminal: false });
  const read = (name: string) => readFileSync(path.join(folder, 'logs', name), 'utf8');

  const trap = {
    get secretCode() {
      throw new Error('ran');
    },
    password: 'hunter2',
    deep: { error: new Error('disk full') },
  };
  console.error('[Notes] Could not save:', trap, 5);
  console.debug('only for the terminal');
  expect(read('main.log')).toMatch(
    /^\[\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{3}\] \[error\] \[Notes\] Could not save: \{/,
  );
  expect(read('main.log')).toContain('disk full');
  expect(read('main.log')).not.toMatch(/hunter2|ran|only for/);

  const long = 'x'.repeat(LOG_FILE_BYTES / 4);
  for (let index = 0; index < 9; index++) console.log(index, long);
  expect(read('main.old.log')).toContain('[info] 4 x');
  expect(read('main.log')).toContain('[info] 8 x');
  for (const name of ['main.log', 'main.old.log']) {
    const { size, mode } = statSync(path.join(folder, 'logs', name));
    expect([size <= LOG_FILE_BYTES, mode & 0o077]).toEqual([true, 0]);
  }

  // Somebody tidies up while Orvo runs.
  rmSync(path.join(folder, 'logs'), { recursive: true });
  for (let index = 0; index < 5; index++) console.log(index, long);
  const other = openSync(path.join(folder, 'other'), 'w');
  console.log(long);
  closeSync(other);
  expect(read('main.log')).toContain('[info] 4 x');
  rmSync(folder, { recursive: true });
});

test('a closed terminal is no error that logs itself again and again', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-log-'));
  const script = path.join(import.meta.dirname, 'fixtures', 'logs-without-terminal.ts');
  const child = spawn(process.execPath, [script, folder], { stdio: 'pipe' });
  await once(child.stdout, 'data');
  child.stdout.destroy();
  child.stderr.destroy();
  child.stdin.write('go on');
  await once(child, 'exit');
  const lines = readFileSync(path.join(folder, 'main.log'), 'utf8').split('\n');
  expect(lines.length - 1, lines.slice(0, 20).join('\n')).toBe(7);
  rmSync(folder, { recursive: true });
});
