/*
 * Runs `moveToTrash` against real folders. Each test gets a fresh temporary folder with
 * `XDG_DATA_HOME` inside it, so the user's own home trash isn't touched, and the whole folder is
 * deleted afterwards. The last test needs a second file system and cleans up there by itself.
 */
import { lstatSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { moveToTrash } from './trash.ts';

let folder: string;
let files: string;
let info: string;
let environment: NodeJS.ProcessEnv;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvo-trash-'));
  environment = { XDG_DATA_HOME: join(folder, 'data') };
  files = join(folder, 'data/Trash/files');
  info = join(folder, 'data/Trash/info');
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

// The second name is taken, so a number goes before the extension: `.mp3` becomes `.2.mp3`. In
// `Path` each part is percent-encoded, `ü` as `%C3%BC` and `%` as `%25`, while the slashes stay.
test('a file and a folder of the same name are in the trash, each with its origin', async () => {
  const origin = join(folder, 'Vorlesung 1 ü%.mp3');
  writeFileSync(origin, 'sound');
  await moveToTrash(origin, environment);
  mkdirSync(origin);
  writeFileSync(join(origin, 'inside'), 'x');
  await moveToTrash(origin, environment);

  expect(readFileSync(join(files, 'Vorlesung 1 ü%.mp3'), 'utf8')).toBe('sound');
  expect(readdirSync(join(files, 'Vorlesung 1 ü%.2.mp3'))).toEqual(['inside']);
  expect(readFileSync(join(info, 'Vorlesung 1 ü%.2.mp3.trashinfo'), 'utf8')).toMatch(
    /^\[Trash Info\]\nPath=.*\/Vorlesung%201%20%C3%BC%25\.mp3\nDeletionDate=\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\n$/,
  );
  expect(readdirSync(folder)).toEqual(['data']);
});

test('what is not there or cannot be moved is told, and leaves nothing in the trash', async () => {
  await expect(moveToTrash(join(folder, 'missing'), environment)).rejects.toThrow('ENOENT');
  // The trash lies within this folder, and a folder can't be moved into itself. By then its
  // information is written and has to be taken back.
  await expect(moveToTrash(folder, environment)).rejects.toThrow();
  expect(readdirSync(info)).toEqual([]);
});

// Linux keeps this folder in memory: another file system everywhere.
const other = '/dev/shm';
const device = lstatSync(other, { throwIfNoEntry: false })?.dev;
const isOther = device !== undefined && device !== lstatSync(tmpdir()).dev;
test.runIf(isOther)('a file of another file system goes to the trash over there', async () => {
  const place = mkdtempSync(join(other, 'orvo-trash-'));
  const trash = join(other, `.Trash-${process.getuid?.()}`);
  // The six random characters keep the name free in a trash that outlives the test; a taken name
  // would get `.2`.
  const name = `${place.slice(-6)}.txt`;
  try {
    writeFileSync(join(place, name), 'far');
    await moveToTrash(join(place, name), environment);
    expect(readFileSync(join(trash, 'files', name), 'utf8')).toBe('far');
    expect(readFileSync(join(trash, 'info', `${name}.trashinfo`), 'utf8')).toContain(
      `Path=${place.slice(other.length + 1)}/${name}\n`,
    );
  } finally {
    // Only what this test made goes: the trash folder itself may hold other files.
    for (const path of [place, join(trash, 'files', name), join(trash, 'info', `${name}.trashinfo`)]) {
      rmSync(path, { recursive: true, force: true });
    }
  }
});
