import { copyFileSync, lstatSync, mkdirSync, rmSync, type Stats, symlinkSync, writeFileSync } from 'node:fs';
import { readdir, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';
import { userDataPath } from '#main/foundation/process/user-data.ts';
import { getUserAuthPath } from './sign-in.ts';

/** Codex runs in a home folder of Orvo's own, so that the user's settings and tools of it stay out of the notes. */

export interface CodexSkill {
  /** Also the name of its folder. */
  readonly name: string;
  readonly files: readonly CodexSkillFile[];
}

export interface CodexSkillFile {
  /** Below the skill's folder. */
  readonly path: string;
  readonly content: string;
  readonly encoding?: 'base64';
}

let wikiSkill: CodexSkill | null = null;

/** The wiki hands over how it is to be written; it is there from the next start of Codex on. */
export function connectWikiSkill(skill: CodexSkill): void {
  wikiSkill = skill;
}

export const getOrvoCodexHome = () => path.join(userDataPath(), 'codex');

/** Where Codex works in chats, unless the user chooses another folder. */
export const getDefaultCodexCwd = () => path.join(homedir(), 'Desktop', 'orvo');

/** At each start of Codex; answers the folder. */
export function provisionCodexHome(): string {
  const home = getOrvoCodexHome();
  mkdirSync(home, { recursive: true });
  writeOrvoWikiSkill(home);
  const signIn = path.join(home, 'auth.json');
  if (process.platform === 'win32') copySignIn(signIn);
  else linkSignIn(signIn);
  return home;
}

/** Over the files of the last version. */
export function writeOrvoWikiSkill(home: string): void {
  if (!wikiSkill) return;
  const folder = path.join(home, 'skills', wikiSkill.name);
  for (const { path: name, content, encoding } of wikiSkill.files) {
    const file = path.join(folder, name);
    mkdirSync(path.dirname(file), { recursive: true });
    writeFileSync(file, content, encoding ?? 'utf8');
  }
}

/** The user signs in and out with `codex login` whenever they like: a link shows it to Orvo's Codex as well. */
function linkSignIn(signIn: string): void {
  if (!lstatIfExists(signIn)) symlinkSync(getUserAuthPath(), signIn);
}

/** Windows lets only administrators make links. */
function copySignIn(signIn: string): void {
  const source = getUserAuthPath();
  const isSignedIn = lstatIfExists(source) !== undefined;
  const existing = lstatIfExists(signIn);
  if (existing && (!isSignedIn || existing.isSymbolicLink())) rmSync(signIn);
  if (isSignedIn) copyFileSync(source, signIn);
}

/** Codex writes each conversation into a file that has the thread in its name: with all that it has read. */
export async function removeThreadFiles(threadIds: readonly string[]): Promise<void> {
  const folder = path.join(getOrvoCodexHome(), 'sessions');
  try {
    for (const file of await readdir(folder, { recursive: true })) {
      if (threadIds.some((id) => id && path.basename(file).includes(id))) await rm(path.join(folder, file));
    }
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') console.error('[codex] A thread stays:', error);
  }
}

/** Of a link itself, wherever it leads. */
function lstatIfExists(file: string): Stats | undefined {
  return lstatSync(file, { throwIfNoEntry: false });
}
