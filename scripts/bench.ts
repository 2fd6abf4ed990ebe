/** Measures what users feel, one line a figure: `npm run bench`, or `npm run bench start` for one subject. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { startDesktopSession } from '../tests/desktop-session.ts';
import type { Benchmark } from './bench/benchmark.ts';
import { buildInterface } from './interface.ts';

/** More than twice what any subject needs on a calm machine. */
const LONGEST_MS = 10 * 60_000;
const WHOLE_RUN_MS = 30 * 60_000;

const folder = path.join(import.meta.dirname, 'bench');
const all = readdirSync(folder)
  .map((file) => path.parse(file).name)
  .filter((name) => name !== 'benchmark');
const wanted = process.argv.slice(2);
const subjects = wanted.length > 0 ? all.filter((name) => wanted.includes(name)) : all;

await buildInterface();
const [only, ...others] = subjects;
if (only && others.length === 0) await measure(only);
else process.exitCode = (await measureEach()) ? 0 : 1;
process.exit();

async function measure(subject: string): Promise<void> {
  const print = (name: string, value: number, unit: string) => {
    const text = value.toFixed(value < 10 ? 2 : value < 100 ? 1 : 0);
    process.stdout.write(`${name.padEnd(56)}${text.padStart(8)} ${unit}\n`);
  };
  const session = await startDesktopSession();
  try {
    const { measure } = (await import(path.join(folder, `${subject}.ts`))) as { measure: Benchmark };
    await measure({ session, print });
  } finally {
    await session.stop();
  }
}

/** Each in a process of its own: what one leaves behind, or fails at, is nothing to the next one. */
async function measureEach(): Promise<boolean> {
  const end = Date.now() + WHOLE_RUN_MS;
  const troubles: string[] = [];
  for (const subject of subjects) {
    const patience = Math.min(LONGEST_MS, end - Date.now());
    const trouble = patience > 0 ? await measureAside(subject, patience) : 'no time was left';
    if (trouble) troubles.push(`${subject}: ${trouble}`);
  }
  if (troubles.length > 0) console.log(`\nNot measured:\n  ${troubles.join('\n  ')}`);
  return troubles.length === 0;
}

async function measureAside(subject: string, patienceMs: number): Promise<string | undefined> {
  const args = [...process.execArgv, import.meta.filename, subject];
  // With a process group of its own, so that it ends with everything that it has started.
  const child = spawn(process.execPath, args, { stdio: 'inherit', detached: true });
  const kill = () => process.kill(-(child.pid as number), 'SIGKILL');
  const leave = () => process.exit(1);
  process.once('exit', kill);
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, leave);
  const limit = setTimeout(kill, patienceMs);
  const [code, signal] = await once(child, 'exit');
  clearTimeout(limit);
  process.off('exit', kill);
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.off(signal, leave);
  if (signal) return `it took more than ${Math.round(patienceMs / 1000)} s`;
  return code === 0 ? undefined : 'it failed, see above';
}
