/*
 * Compares a profile with one account to a profile with three: the time of a start, the time of a
 * typed letter, and the data the window receives for it. The accounts are signed in first and the
 * program is closed, so that a generated library can be copied over their database files. Starts
 * are timed before the typing, since the first typing in a profile adds a note to it. The profiles
 * take turns in both loops, so a machine that grows slower meanwhile touches both alike.
 */
import { copyFileSync, globSync, rmSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { type Program, startProgram, writeServices } from '../../tests/program.ts';
import { type Cloud, startCloud } from '../../tests/services/cloud.ts';
import { joinCore } from '../core.ts';
import { end, watchFirstWindow } from '../first-window.ts';
import { someKeys, timeKeys } from '../key-times.ts';
import { makeLibrary } from '../library.ts';
import { type Benchmark, median, medianRatio } from './benchmark.ts';
import { addNote } from './writing.ts';

const NOTES = 10_000;
/**
 * Starts that count for each profile. One more is made before them and dropped; of the nine that
 * are left, the median is the fifth.
 */
const STARTS = 9;
const ROUNDS = 4;
const LETTERS = 40;
const BLOCKS = 200;

/**
 * Ann signs in last in both, so the two profiles end with the same sign-in and differ in what came
 * before it.
 */
const PROFILES = {
  one: ['ann@example.com'],
  three: ['ben@example.com', 'cid@example.com', 'ann@example.com'],
};
type Profile = keyof typeof PROFILES;
const NAMES = Object.keys(PROFILES) as Profile[];

/** What two more signed-in accounts cost whoever works in one. */
export const measure: Benchmark = async ({ session, print }) => {
  await joinCore();
  const cloud = await startCloud();
  await makeLibrary(session, 'device', NOTES);
  for (const profile of NAMES) {
    writeServices(session, cloud.settings, profile);
    const program = await startProgram(session, { env: { ORVO_DEV_PROFILE: profile } });
    for (const email of PROFILES[profile]) await signIn(program.page, cloud, email);
    // The program must have ended before its database files are replaced: a running one could
    // still write to them.
    await program.quit();
    const databases = path.join(program.userData, 'data', 'database');
    const notes = path.join(databases.replace(profile, 'device'), 'lecture_notes.db');
    for (const file of globSync(path.join(databases, 'synced_notes.account-*.db'))) {
      // SQLite would apply a leftover write-ahead log to the database that is copied in, so both
      // companion files go first.
      for (const suffix of ['-wal', '-shm']) rmSync(file + suffix, { force: true });
      copyFileSync(notes, file);
    }
  }

  const { timeToTree, startOrvo, stop } = await watchFirstWindow(session);
  const starts = { one: [] as number[], three: [] as number[] };
  for (let run = 0; run <= STARTS; run++) {
    for (const profile of NAMES) {
      const { time, child } = await timeToTree(startOrvo(profile));
      await end(child);
      // The first one takes the notes over.
      if (run > 0) starts[profile].push(time);
    }
  }
  stop();
  print({
    name: 'Start with three accounts',
    means: `From npm start until the ${NOTES} notes of the chosen account are listed`,
    value: median(starts.three),
    unit: 'ms',
    beside: { what: 'one account', value: median(starts.one) },
    times: medianRatio(starts.three, starts.one),
    atMostTimes: 1.2,
  });

  const keys = { one: [] as number[], three: [] as number[] };
  const bytes = { one: 0, three: 0 };
  for (let round = 0; round < ROUNDS; round++) {
    for (const profile of NAMES) {
      const program = await startProgram(session, { env: { ORVO_DEV_PROFILE: profile } });
      const typed = await typeInNote(program);
      keys[profile].push(...typed.times);
      bytes[profile] += typed.bytes;
      await program.quit();
    }
  }
  print({
    name: 'Typing with three accounts',
    means: 'From a key press in a note until its letter is drawn',
    value: median(keys.three),
    unit: 'ms',
    beside: { what: 'one account', value: median(keys.one) },
    atMostTimes: 1.1,
  });
  // The sums of all rounds become a mean for one letter: 320,000 over 4 rounds of 40 letters would
  // be 2,000.
  print({
    name: 'Data for a typed letter',
    means: 'What the window is sent for each letter, with three accounts',
    value: bytes.three / ROUNDS / LETTERS,
    unit: 'bytes',
    beside: { what: 'one account', value: bytes.one / ROUNDS / LETTERS },
    atMostTimes: 1,
  });
  await cloud.stop();
};

async function signIn(page: Page, cloud: Cloud, email: string): Promise<void> {
  await page.evaluate((address) => window.api.auth.sendCode(address), email);
  const code = cloud.accounts.codeFor(email) ?? '';
  await page.evaluate(([address, sent]) => window.api.auth.verifyCode(address, sent), [email, code] as const);
}

async function typeInNote({ page }: Program): Promise<{ times: number[]; bytes: number }> {
  const title = 'Typed into';
  const accountId = await page.evaluate(async () => (await window.api.accounts.list()).selectedAccountId);
  const isThere = await page.evaluate(
    async (name) => (await window.api.lectureNotes.getAll()).some((note) => note.title === name),
    title,
  );
  // Needed in the first round of a profile alone: later rounds find the note by its title, since
  // the profile keeps its notes between starts.
  if (!isThere) await addNote(page, title, BLOCKS, accountId);
  await page.getByRole('treeitem', { name: title, exact: true }).click();
  await page.locator('article h2').first().waitFor();
  await page.locator('[data-slate-editor] [data-slate-node="element"]').nth(3).click();
  // What a start leaves to do is over by then.
  await page.waitForTimeout(5000);

  const network = await page.context().newCDPSession(page);
  let bytes = 0;
  // Listens before the events are enabled, so no frame is missed, and after the wait above, so the
  // traffic of the start isn't counted. Frames that the window sends don't count either.
  network.on('Network.webSocketFrameReceived', ({ response }) => {
    bytes += response.payloadData.length;
  });
  await network.send('Network.enable');
  const times = await timeKeys(page, someKeys(LETTERS));
  // With what follows the last save.
  await page.waitForTimeout(2000);
  return { times, bytes };
}
