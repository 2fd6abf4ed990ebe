/*
 * Compares notes in a synced account with the same notes kept without one, in start time, sidebar
 * reads and typing, and then measures how far the account's database grows over an hour's worth of
 * saves. A first run of the program signs in and leaves the account's database behind. With the
 * program closed, the device's notes are copied over it, so both sides begin with equal contents.
 * The starts are then timed in turns, and one last program serves the remaining measurements,
 * which build on each other's notes.
 */
import { copyFileSync, globSync, rmSync, statSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { type Program, startProgram, writeServices } from '../../tests/program.ts';
import { startCloud } from '../../tests/services/cloud.ts';
import { joinCore } from '../core.ts';
import { end, watchFirstWindow } from '../first-window.ts';
import { someKeys, timeKeys } from '../key-times.ts';
import { makeLibrary } from '../library.ts';
import { type Benchmark, median, medianRatio } from './benchmark.ts';
import { addNote } from './writing.ts';

const NOTES = 10_000;
const BLOCKS = 2000;
const STARTS = 9;
const READS = 30;
const KEYS = 160;
/** An open document is stored about once a second while somebody types. */
const SAVES_AN_HOUR = 3600;
const EMAIL = 'ann@example.com';

/** What an account, whose notes are in the sync engine, costs beside the device with the same notes. */
export const measure: Benchmark = async ({ session, print }) => {
  await joinCore();
  const cloud = await startCloud();
  await makeLibrary(session, 'device', NOTES);
  writeServices(session, cloud.settings, 'account');
  // This run is only there to sign in, which creates the account's database. It has to quit before
  // the files are replaced below, or it would still hold them open.
  let program = await startProgram(session, { env: { ORVO_DEV_PROFILE: 'account' } });
  const accountId = await signIn(program.page, (email) => cloud.accounts.codeFor(email) ?? '');
  await program.quit();
  // The same notes, as an account had them before there was sync.
  const databases = path.join(program.userData, 'data', 'database');
  const [file = ''] = globSync(path.join(databases, 'synced_notes.account-*.db'));
  // Only the first 'account' in the path is replaced, and that has to be the folder of the
  // profile.
  const notes = path.join(databases.replace('account', 'device'), 'lecture_notes.db');
  // Both databases of the profile get the notes: the account's own file and the one beside it.
  for (const place of [file, path.join(databases, 'lecture_notes.db')]) {
    // These files belong to the database being replaced. SQLite could otherwise read the old log
    // together with the new file.
    for (const suffix of ['-wal', '-shm']) rmSync(place + suffix, { force: true });
    copyFileSync(notes, place);
  }

  const { timeToTree, startOrvo, stop } = await watchFirstWindow(session);
  const starts = { device: [] as number[], account: [] as number[] };
  // Ten runs give nine figures for each profile. Run 0 is left out of both lists, and for the
  // account it is printed as a figure of its own.
  for (let run = 0; run <= STARTS; run++) {
    // The profiles take turns, so a slow spell of the machine meets both. Equal positions in the
    // two lists therefore come from the same run.
    for (const profile of ['device', 'account'] as const) {
      const { time, child } = await timeToTree(startOrvo(profile));
      await end(child);
      // The first one takes the notes over.
      if (run > 0) starts[profile].push(time);
      else if (profile === 'account') {
        print({
          name: 'First start after sign-in',
          means: `Takes ${NOTES} notes of this computer into the account`,
          value: time,
          unit: 'ms',
        });
      }
    }
  }
  stop();
  print({
    name: 'Start with a synced account',
    means: `From npm start until its ${NOTES} notes are listed`,
    value: median(starts.account),
    unit: 'ms',
    beside: { what: 'the same notes without an account', value: median(starts.device) },
    times: medianRatio(starts.account, starts.device),
    atMostTimes: 1.2,
  });

  program = await startProgram(session, { env: { ORVO_DEV_PROFILE: 'account' } });
  await measureInWindow(program, accountId, print);
  // Has to follow measureInWindow, which adds the note 'Long account' that is looked up here by
  // its title.
  await measureHour(program.page, accountId, file, print);
  await program.quit();
  await cloud.stop();
};

/**
 * Takes a function instead of a code, because the code can be asked for only after sendCode has
 * been answered.
 */
async function signIn(page: Page, codeFor: (email: string) => string): Promise<string> {
  await page.evaluate((email) => window.api.auth.sendCode(email), EMAIL);
  const code = codeFor(EMAIL);
  await page.evaluate(([email, code]) => window.api.auth.verifyCode(email, code), [EMAIL, code] as const);
  return page.evaluate(async () => (await window.api.accounts.list()).selectedAccountId ?? '');
}

type Print = Parameters<Benchmark>[0]['print'];

async function measureInWindow({ page }: Program, accountId: string, print: Print): Promise<void> {
  // Null stands for the notes without an account, so one window serves both sides.
  const places = { device: null, account: accountId };
  const names = ['device', 'account'] as const;
  const reads = { device: [] as number[], account: [] as number[] };
  for (let round = 0; round <= READS; round++) {
    for (const name of names) {
      // The clock runs inside the page, so the way between this script and the browser is not
      // measured.
      const time = await page.evaluate(async (id) => {
        const started = performance.now();
        await window.api.forAccount(id).sidebar.getLists();
        return performance.now() - started;
      }, places[name]);
      // The first round is a warm-up, which leaves 30 times for each side.
      if (round > 0) reads[name].push(time);
    }
  }
  print({
    name: 'List of a synced account',
    means: 'Until a window has all names and folders of the sidebar',
    value: median(reads.account),
    unit: 'ms',
    beside: { what: 'without an account', value: median(reads.device) },
    atMostTimes: 2,
  });

  const keys = { device: [] as number[], account: [] as number[] };
  // Added only after the list has been timed, so the long notes play no part in those reads.
  for (const name of names) await addNoteTo(page, name, places[name]);
  for (let round = 0; round < 4; round++) {
    for (const name of names) {
      await select(page, places[name]);
      await page.getByRole('treeitem', { name: `Long ${name}`, exact: true }).click();
      await page.locator('article h2').first().waitFor();
      await page
        .locator('[data-slate-editor] p, [data-slate-editor] [data-slate-node="element"]')
        .nth(3)
        .click();
      // Four rounds of 40 letters make the 160 for each side, in turns and not in one go.
      keys[name].push(...(await timeKeys(page, someKeys(KEYS / 4))));
    }
  }
  print({
    name: 'Typing in a synced note',
    means: `From a key press until its letter is drawn, in ${BLOCKS} paragraphs`,
    value: median(keys.account),
    unit: 'ms',
    beside: { what: 'without an account', value: median(keys.device) },
    atMostTimes: 1.1,
  });
}

const select = (page: Page, accountId: string | null) =>
  page.evaluate((id) => window.api.accounts.select(id), accountId);

async function addNoteTo(page: Page, name: string, accountId: string | null): Promise<void> {
  await select(page, accountId);
  await addNote(page, `Long ${name}`, BLOCKS, accountId);
}

/** As many saves as an hour brings, of a text that changes each time, while nothing can be sent. */
async function measureHour(page: Page, accountId: string, file: string, print: Print): Promise<void> {
  // With a write-ahead log, new pages lie in the -wal file until they are moved into the database,
  // so the main file alone would show too little. A file that does not exist counts as 0.
  const size = () =>
    ['', '-wal'].reduce(
      (sum, suffix) => sum + (statSync(file + suffix, { throwIfNoEntry: false })?.size ?? 0),
      0,
    );
  const before = size();
  await page.evaluate(
    async ({ accountId, saves }) => {
      const { lectureNotes, noteComponents } = window.api.forAccount(accountId);
      const note = (await lectureNotes.getAll()).find(({ title }) => title === 'Long account');
      const [body] = await noteComponents.getByType(note?.id ?? '', 'meeting_notes');
      for (let save = 0; save < saves; save++) {
        const text = (body?.content_text ?? '').replace('Line 1 ', `Line 1 ${'x'.repeat(save)} `);
        // The saves follow each other without a pause, each waiting for the one before. The hour
        // is one of saves, not of time.
        await noteComponents.update(body?.id ?? '', { content_text: text });
      }
    },
    { accountId, saves: SAVES_AN_HOUR },
  );
  print({
    name: 'An hour of typing offline',
    means: 'How much the file of the notes grows until the network is back',
    value: (size() - before) / 1024 ** 2,
    unit: 'MB',
    atMost: 20,
  });
}
