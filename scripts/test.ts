/**
 * Every check of the project: `npm test`. With paths or words behind it (`npm test -- main/shell`) only the tests
 * that match run, without the other checks.
 */
import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { joinCore } from './core.ts';
import { buildInterface } from './interface.ts';

const root = path.resolve(import.meta.dirname, '..');
const tool = (name: string) => path.join(root, 'node_modules', '.bin', name);
const temporary = mkdtempSync(path.join(tmpdir(), 'orvo-test-'));
/** Enough for the step and what the window showed. */
const LINES_OF_A_FAILURE = 25;

interface Check {
  name: string;
  /** Tests that passed only when they were tried again, each with what had failed. */
  triedAgain?: string[];
  passed: number;
  failed: number;
  skipped: number;
}

/**
 * Settles with a result and never rejects, so callers have only the code to look at. Quiet
 * collects stdout for later; otherwise it goes straight to the terminal, and `output` stays empty.
 * Errors on stderr show at once either way.
 */
function run(command: string, args: string[], quiet: boolean): Promise<{ code: number; output: string }> {
  return new Promise((resolve) => {
    const child = spawn(command, args, {
      cwd: root,
      stdio: ['ignore', quiet ? 'pipe' : 'inherit', 'inherit'],
    });
    const chunks: Buffer[] = [];
    child.stdout?.on('data', (chunk) => chunks.push(chunk));
    // A command that can't be started ends up here. A promise settles once, so a later `close`
    // changes nothing.
    child.on('error', (error) => resolve({ code: 1, output: error.message }));
    // The code is null when a signal ended the child, and that counts as a failure.
    child.on('close', (code) => resolve({ code: code ?? 1, output: Buffer.concat(chunks).toString() }));
  });
}

/** A tool that is silent when all is well. */
async function check(name: string, command: string, args: string[]): Promise<Check> {
  const started = performance.now();
  const { code, output } = await run(command, args, true);
  const seconds = ((performance.now() - started) / 1000).toFixed(1);
  console.log(`${code === 0 ? '✓' : '✗'} ${name} (${seconds} s)`);
  if (code !== 0) console.log(output);
  // The whole tool counts as one check in the sums, however many errors it printed.
  return { name, passed: code === 0 ? 1 : 0, failed: code === 0 ? 0 : 1, skipped: 0 };
}

/** Unit tests, and journeys in the real program. */
async function tests(filters: string[]): Promise<Check> {
  const name = 'Tests';
  const report = path.join(temporary, 'tests.json');
  const vitest = path.join(root, 'node_modules', 'vitest', 'vitest.mjs');
  // Stdout belongs to the terminal here, so the counts come through a file that the JSON reporter
  // writes.
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`];
  // Words that match no test aren't a failure, but a full run that finds no tests is one.
  const noneIsFine = filters.length > 0 ? ['--passWithNoTests'] : [];
  const { code } = await run(
    process.execPath,
    [vitest, 'run', ...reporters, ...noneIsFine, ...filters],
    false,
  );
  try {
    const counts = JSON.parse(readFileSync(report, 'utf8'));
    // A file that fails before its first test fails no test, yet the run has failed.
    const failed = Math.max(counts.numFailedTests, code === 0 ? 0 : 1);
    return {
      name,
      passed: counts.numPassedTests,
      failed,
      skipped: counts.numPendingTests + counts.numTodoTests,
      triedAgain: listTriedAgain(counts),
    };
  } catch {
    // Without a readable report the exit code decides, and only a filtered run that ended with 0
    // gets away without a failure.
    return { name, passed: 0, failed: code === 0 && filters.length > 0 ? 0 : 1, skipped: 0 };
  }
}

interface Report {
  testResults: {
    name: string;
    assertionResults: { status: string; fullName: string; failureMessages: string[] }[];
  }[];
}

/**
 * A test that was repeated until it passed has the status `passed` and still carries the messages
 * of its failed tries; the two together pick it out.
 */
function listTriedAgain({ testResults }: Report): string[] {
  return testResults.flatMap(({ name: file, assertionResults }) =>
    assertionResults
      .filter(({ status, failureMessages }) => status === 'passed' && failureMessages.length > 0)
      .map(({ fullName, failureMessages }) => {
        const place = path.relative(root, file);
        // Each message is cut to its first lines, and those after the first are indented to stand
        // under the test's name.
        const failures = failureMessages.map((one) =>
          one.split('\n').slice(0, LINES_OF_A_FAILURE).join('\n    '),
        );
        return `${place}: ${fullName}\n    ${failures.join('\n    ')}`;
      }),
  );
}

const filters = process.argv.slice(2);
const results: Check[] = [];
try {
  // Calling `check` starts its tool at once, so these run side by side with the two builds below.
  const checks =
    filters.length > 0
      ? []
      : [
          check('Types of the core', tool('tsc'), ['--noEmit', '-p', 'tsconfig.json']),
          check('Types of the interface', tool('tsc'), ['--noEmit', '-p', 'renderer/tsconfig.json']),
          check('Lint, format and import roads', process.execPath, [path.join(root, 'scripts', 'lint.ts')]),
        ];
  // Results come in the order of the array, not of finishing, so the first two places are the
  // builds, which count as no check. The tests wait for all of it. When a build rejects, control
  // goes to the catch: no tests run, and the results of the other checks aren't added.
  const [, , ...checked] = await Promise.all([buildInterface(), joinCore(), ...checks]);
  results.push(...checked);
  results.push(await tests(filters));
} catch (error) {
  console.error(error);
  results.push({ name: 'Set-up', passed: 0, failed: 1, skipped: 0 });
} finally {
  // Only after `tests` has read its report from this folder, and also when the set-up failed.
  rmSync(temporary, { recursive: true, force: true });
}

const triedAgain = results.flatMap((one) => one.triedAgain ?? []);
if (triedAgain.length > 0) console.log(`\nPassed only at the second try:\n  ${triedAgain.join('\n  ')}`);
const sum = (what: 'passed' | 'failed' | 'skipped') => results.reduce((total, one) => total + one[what], 0);
/**
 * Names rather than counts: with `Lint` failing once and `Tests` failing three times, two names
 * are listed while the sum says 4 failed.
 */
const broken = results.filter(({ failed }) => failed > 0).map(({ name }) => name);
console.log(broken.length > 0 ? `\nFailed: ${broken.join('; ')}` : '\nAll checks passed.');
console.log(`${sum('passed')} passed, ${sum('failed')} failed, ${sum('skipped')} skipped`);
// Setting the code instead of calling `process.exit` lets pending output be written before the
// process ends.
process.exitCode = broken.length > 0 ? 1 : 0;
