import { existsSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import path from 'node:path';

/** Debian's `chromium` is a shell script of 40 ms that adds nothing which we need; the program itself stands here. */
const DEBIAN_PROGRAM = '/usr/lib/chromium/chromium';
/** `scripts/system-packages.mjs` asks for one of them. */
const PROGRAM_NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'];

export function findBrowser(): string {
  if (existsSync(DEBIAN_PROGRAM)) return DEBIAN_PROGRAM;
  const program = chooseProgram((process.env.PATH ?? '').split(path.delimiter));
  if (program) return program;
  throw new Error('Orvo draws its windows with Chromium, which is not installed');
}

/** A snap only where there is nothing else. */
export function chooseProgram(folders: readonly string[]): string | undefined {
  const programs = PROGRAM_NAMES.flatMap((name) => folders.map((folder) => path.join(folder, name)));
  const present = programs.filter((program) => existsSync(program));
  return present.find((program) => !isSnap(program)) ?? present[0];
}

/** Ubuntu's Chromium: a link to the program that starts all snaps, or a small script that calls it. */
export function isSnap(program: string): boolean {
  const file = realpathSync(program);
  if (path.basename(file) === 'snap') return true;
  return statSync(file).size < 10_000 && readFileSync(file, 'latin1').includes('/snap/bin/');
}

/** Where the browser may keep its data: a snap can write to no hidden folder of the home, where Orvo has its own. */
export function writableBrowserFolder(wanted: string, program = findBrowser()): string {
  if (!isSnap(program)) return wanted;
  return path.join(homedir(), 'snap/chromium/common', `orvo${wanted.replaceAll(path.sep, '-')}`);
}
