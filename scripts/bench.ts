/** Measures what users feel, one line a figure: `npm run bench`, or `npm run bench start` for one subject. */
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { startDesktopSession } from '../tests/desktop-session.ts';
import type { Benchmark } from './bench/benchmark.ts';
import { buildInterface } from './interface.ts';

const folder = path.join(import.meta.dirname, 'bench');
const wanted = process.argv.slice(2);
const subjects = readdirSync(folder)
  .map((file) => path.parse(file).name)
  .filter((name) => name !== 'benchmark' && (wanted.length === 0 || wanted.includes(name)));

const print = (name: string, value: number, unit: string) => {
  const text = value.toFixed(value < 10 ? 2 : value < 100 ? 1 : 0);
  process.stdout.write(`${name.padEnd(56)}${text.padStart(8)} ${unit}\n`);
};

await buildInterface();
const session = await startDesktopSession();
try {
  for (const subject of subjects) {
    const { measure } = (await import(path.join(folder, `${subject}.ts`))) as { measure: Benchmark };
    await measure({ session, print });
  }
} finally {
  await session.stop();
}
process.exit();
