/** Measures what users feel, one line a figure: `npm run bench`, or `npm run bench start` for one subject. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { startDesktopSession } from '../tests/desktop-session.ts';
import type { Benchmark } from './bench/benchmark.ts';
import { buildInterface } from './interface.ts';

/** The longest subject takes a third of it. */
const LONGEST_MS = 10 * 60_000;
/** The last subject begins before that, so that the whole run fits into a break. */
const LAST_START_MS = 20 * 60_000;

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
  const began = Date.now();
  const troubles: string[] = [];
  for (const subject of subjects) {
    if (Date.now() - began > LAST_START_MS) {
      troubles.push(`${subject}: no time was left`);
      continue;
    }
    const args = [...process.execArgv, import.meta.filename, subject];
    const child = spawn(process.execPath, args, { stdio: 'inherit' });
    const limit = setTimeout(() => child.kill('SIGKILL'), LONGEST_MS);
    const [code, signal] = await once(child, 'exit');
    clearTimeout(limit);
    if (signal) troubles.push(`${subject}: it did not end`);
    else if (code !== 0) troubles.push(`${subject}: it failed`);
    console.log('TIME', subject, Math.round((Date.now() - began) / 1000));
  }
  if (troubles.length > 0) console.log(`\nNot measured:\n  ${troubles.join('\n  ')}`);
  return troubles.length === 0;
}
