/*
 * Runs real shells and small scripts to check how programs are started, stopped and asked for
 * their environment. The tests share one temporary folder, which holds the scripts and the files
 * these write. The last test also replaces `SHELL`, which the clean-up at the end undoes.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import {
  getLoginShellNetworkEnv,
  getLoginShellPath,
  parseLoginShellEnv,
  readLoginShellEnv,
} from './login-shell.ts';
import { terminateProcessTree } from './process-tree.ts';
import { runProgram } from './run-program.ts';

let folder: string;

beforeAll(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-processes-'));
});

afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

/** Each level writes its name when it is asked to end, and ends a moment later. */
const LEVELS = `
  level() {
    trap "echo $1 >> ended; exit 0" TERM
    [ $1 -lt 3 ] && sh ./levels.sh $(($1 + 1)) &
    echo $1 >> started
    while :; do sleep 0.02; done
  }
  level $1
`;

test('a program ends with all that it has started', async () => {
  writeFileSync(path.join(folder, 'levels.sh'), LEVELS);
  const child = spawn('sh', ['./levels.sh', '1'], { cwd: folder, stdio: 'ignore' });
  const linesOf = (name: string) => readFileSync(path.join(folder, name), 'utf8').split('\n').filter(Boolean);
  // All three levels must run before the tree is ended, as only processes listed at that moment
  // get the signal. A missing file throws, so it is simply tried again.
  await vi.waitFor(() => expect(linesOf('started')).toHaveLength(3));
  terminateProcessTree(child);
  await once(child, 'exit');
  await vi.waitFor(() => expect(linesOf('ended').toSorted()).toEqual(['1', '2', '3']));
});

test('a program that hangs is ended, and what it leaves behind isn’t waited for', async () => {
  // The sleeping child keeps the output open for 2 s, but the answer comes at most about 200 ms
  // after the shell's exit.
  await expect(runProgram('sh', ['-c', 'echo started; sleep 2 & exit 0'])).resolves.toBe('started\n');
  await expect(runProgram('sleep', ['60'], { timeoutMs: 50 })).rejects.toThrow(
    'sleep took longer than 50 ms',
  );
  await expect(runProgram('sh', ['-c', 'echo No disk >&2; exit 3'])).rejects.toThrow('No disk');
  await expect(runProgram('no-such-program', [])).rejects.toThrow('ENOENT');
});

test('what the user’s shell sets is found, whatever else it prints', async () => {
  expect(parseLoginShellEnv('Welcome!\nA=1\nB=two\nlines=no\n more\nC=x=y\n')).toEqual({
    A: '1',
    B: 'two',
    lines: 'no\n more',
    C: 'x=y',
  });
  // Asked directly, this read bypasses the answer kept for a minute, so its failure can't reach
  // the calls below.
  vi.stubEnv('SHELL', '/no/such/shell');
  await expect(readLoginShellEnv()).resolves.toBeUndefined();
  const shell = path.join(folder, 'shell');
  writeFileSync(shell, '#!/bin/sh\n[ "$1" = -ilc ] && PATH=/own:$PATH https_proxy=http://p "$2"', {
    mode: 0o755,
  });
  vi.stubEnv('SHELL', shell);
  // This call reads the shell and keeps the result; the next one answers from it.
  expect((await getLoginShellPath())?.startsWith('/own:')).toBe(true);
  await expect(getLoginShellNetworkEnv()).resolves.toMatchObject({ https_proxy: 'http://p' });
});
