/** Measures what users feel, and prints one table: `npm run bench`, or `npm run bench start` for one subject. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { startDesktopSession } from '../tests/desktop-session.ts';
import { type Benchmark, CannotMeasure } from './bench/benchmark.ts';
import { type Figure, rowOf, tableHead } from './figures.ts';
import { buildInterface } from './interface.ts';

/** Of one subject: much more than any needs on a calm machine. */
const LONGEST_MS = 12 * 60_000;
/** What all of them need there. */
const WHOLE_RUN_MINUTES = 45;
const LINES_OF_A_FAILURE = 15;

/** What the process of one subject tells the one that prints. */
type Told = { figure: Figure } | { skipped: string };

const folder = path.join(import.meta.dirname, 'bench');
/** What concerns the whole program. */
const FIRST = ['everything', 'start', 'writing'];
const names = readdirSync(folder)
  .map((file) => path.parse(file).name)
  .filter((name) => name !== 'benchmark');
const all = [
  ...FIRST.filter((name) => names.includes(name)),
  ...names.filter((name) => !FIRST.includes(name)),
];
const wanted = process.argv.slice(2);

if (process.send) await measure(wanted[0] ?? '');
else process.exitCode = await measureEach(wanted.length > 0 ? wanted : all);
process.exit();

async function measure(subject: string): Promise<void> {
  const tell = (told: Told) => void process.send?.(told);
  const session = await startDesktopSession();
  try {
    const { measure } = (await import(path.join(folder, `${subject}.ts`))) as { measure: Benchmark };
    await measure({ session, print: (figure) => tell({ figure }) });
  } catch (error) {
    if (!(error instanceof CannotMeasure)) throw error;
    tell({ skipped: error.message });
  } finally {
    await session.stop();
  }
}

/** Answers the exit code. Each subject has a process of its own: what one leaves behind is nothing to the next one. */
async function measureEach(subjects: readonly string[]): Promise<number> {
  const unknown = subjects.filter((subject) => !all.includes(subject));
  if (unknown.length > 0) {
    console.error(`There is no benchmark ${unknown.join(', ')}. There are: ${all.join(', ')}`);
    return 1;
  }
  await buildInterface();
  if (subjects === all) {
    console.log(
      `All benchmarks take about ${WHOLE_RUN_MINUTES} minutes on a computer that does nothing else.`,
    );
    console.log(`One alone: npm run bench NAME. There are: ${all.join(', ')}\n`);
  }
  console.log(tableHead());
  const started = Date.now();
  const troubles: string[] = [];
  for (const subject of subjects) {
    const trouble = await measureAside(subject);
    if (!trouble) continue;
    console.log(`Not measured: ${subject}, ${trouble}`);
    troubles.push(subject);
  }
  console.log(`\nMeasured in ${((Date.now() - started) / 60_000).toFixed(1)} minutes`);
  if (troubles.length > 0) console.log(`Failed: ${troubles.join(', ')}`);
  return troubles.length > 0 ? 1 : 0;
}

/** Prints its rows as they come, and answers what went wrong. */
async function measureAside(subject: string): Promise<string | undefined> {
  const args = [...process.execArgv, import.meta.filename, subject];
  // With a process group of its own, so that it ends with everything that it has started.
  const child = spawn(process.execPath, args, {
    stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
    detached: true,
    // JSON has no word for a figure that came to nothing.
    serialization: 'advanced',
  });
  child.on('message', (told: Told) =>
    console.log('figure' in told ? rowOf(told.figure) : `Skipped: ${subject}, ${told.skipped}`),
  );
  let words = '';
  child.stderr?.on('data', (chunk) => (words += chunk));
  const kill = () => process.kill(-(child.pid as number), 'SIGKILL');
  const leave = () => process.exit(1);
  process.once('exit', kill);
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, leave);
  const limit = setTimeout(kill, LONGEST_MS);
  const [code, signal] = await once(child, 'exit');
  clearTimeout(limit);
  process.off('exit', kill);
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.off(signal, leave);
  if (signal) return `it took more than ${LONGEST_MS / 1000} s`;
  if (code === 0) return undefined;
  return `it failed:\n${words.trim().split('\n').slice(-LINES_OF_A_FAILURE).join('\n')}`;
}
