import type { ChildProcess } from 'node:child_process';
import { cpSync, readFileSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { databasePathsIn } from '#main/database/paths.ts';
import { startPanel } from '../../tests/panel.ts';
import { type Program, startProgram, userDataOf } from '../../tests/program.ts';
import { startClaude } from '../../tests/services/claude.ts';
import { startCloud } from '../../tests/services/cloud.ts';
import { startCodex } from '../../tests/services/codex.ts';
import { startSoundServer } from '../../tests/services/sound-server.ts';
import { joinCore } from '../core.ts';
import { makeSyncingProfile, switchEverythingOn } from '../every-feature.ts';
import { end, watchFirstWindow } from '../first-window.ts';
import { someKeys, timeKeys } from '../key-times.ts';
import { memoryOf, processTree, watchProcessorTime } from '../process-tree.ts';
import { type Benchmark, median, medianRatio } from './benchmark.ts';

const NOTES = 3000;
const ANN = 'ann@example.com';
const ACCOUNTS = { plain: [ANN], accounts: ['ben@example.com', 'cid@example.com', ANN] };
const FURTHER_ACCOUNTS = ACCOUNTS.accounts.length - ACCOUNTS.plain.length;
const STARTS = 5;
const ROUNDS = 4;
const LETTERS = 30;
/** For as long the browser still tidies up after it has opened profiles, and the core after its start: that isn't idle yet. */
const SETTLE_MS = 120_000;
/** So often each is watched for a minute: what comes once in half an hour, such as a copy of the notes, isn't counted. */
const RESTS = 3;
const REST_MS = 60_000;
/** Fewer belong to no program with a window. */
const WINDOW_PROCESSES = 8;

/** One account that syncs and nothing else. */
const PLAIN = 'plain';
/** Three of them. */
const THREE = 'accounts';
/** Three of them, and everything that can be switched on. */
const ALL = 'everything';
/** The same with the windows of plugins closed. */
const CLOSED = 'closed';

/** What everything that Orvo can do costs whoever uses all of it, beside somebody who has one account and no more. */
export const measure: Benchmark = async ({ session, print }) => {
  await joinCore();
  const [cloud, codex, claude] = await Promise.all([startCloud(), startCodex(), startClaude()]);
  process.env.SHELL = session.env.SHELL = codex.shell;
  // A computer without sound has nothing to watch for.
  const sound = await startSoundServer();
  Object.assign(session.env, sound.env);
  await startPanel();
  const of = (profile: string) => ({ ...session.env, ORVO_DEV_PROFILE: profile });
  const users = { session, notes: NOTES, cloud, claude };
  await makeSyncingProfile(users, PLAIN, ACCOUNTS.plain);
  await makeSyncingProfile(users, THREE, ACCOUNTS.accounts);
  cpSync(userDataOf(of(THREE)), userDataOf(of(ALL)), { recursive: true });
  await switchEverythingOn(users, ALL, ANN);

  const { timeToTree, startOrvo, stop } = await watchFirstWindow(session);
  const starts = { [PLAIN]: [] as number[], [ALL]: [] as number[] };
  // In turns, since the machine may be busier at one time than at another.
  for (let run = 0; run <= STARTS; run++) {
    for (const profile of [PLAIN, ALL] as const) {
      const { time, child } = await timeToTree(startOrvo(profile));
      await end(child);
      // The first one fills the caches.
      if (run > 0) starts[profile].push(time);
    }
  }
  const what = 'one synced account and nothing else';
  print({
    name: 'Start with every feature on',
    means: `From npm start until the ${NOTES} notes are listed`,
    value: median(starts[ALL]),
    unit: 'ms',
    beside: { what, value: median(starts[PLAIN]) },
    times: medianRatio(starts[ALL], starts[PLAIN]),
    atMostTimes: 1.3,
  });

  cpSync(userDataOf(of(ALL)), userDataOf(of(CLOSED)), { recursive: true });
  closePlugins(userDataOf(of(CLOSED)));
  const idle = await rest([PLAIN, THREE, CLOSED, ALL], startOrvo);
  stop();
  print({
    name: 'Resting with every feature on',
    means: 'How busy Orvo keeps one processor while nobody uses it',
    value: median(idle[ALL].busy),
    unit: '%',
    beside: { what, value: median(idle[PLAIN].busy) },
    times: medianRatio(idle[ALL].busy, idle[PLAIN].busy),
    atMostTimes: 1.15,
  });
  print({
    name: '  without windows of plugins',
    means: 'The same with those closed: each has a part of the browser for itself',
    value: median(idle[CLOSED].busy),
    unit: '%',
    beside: { what, value: median(idle[PLAIN].busy) },
    times: medianRatio(idle[CLOSED].busy, idle[PLAIN].busy),
  });
  print({
    name: 'Memory of a further account',
    means: 'What Orvo needs for each account more that syncs while nobody uses it',
    value: (idle[THREE].memory - idle[PLAIN].memory) / FURTHER_ACCOUNTS,
    unit: 'MB',
    atMost: 70,
  });
  print({
    name: 'Memory of all other features',
    means: 'What everything needs that can be switched on, but for the windows of plugins',
    value: idle[CLOSED].memory - idle[THREE].memory,
    unit: 'MB',
    atMost: 50,
  });
  print({
    name: 'Memory of two plugins',
    means: 'What their windows need, which show next to nothing',
    value: idle[ALL].memory - idle[CLOSED].memory,
    unit: 'MB',
  });

  const keys = await measureKeys(session);
  print({
    name: 'Typing with every feature on',
    means: 'From a key press in a new note until its letter is drawn',
    value: median(keys[ALL]),
    unit: 'ms',
    beside: { what, value: median(keys[PLAIN]) },
    atMostTimes: 1.15,
  });

  await Promise.all([cloud.stop(), codex.remove(), claude.stop(), sound.stop()]);
};

interface Rest {
  /** In MB. */
  memory: number;
  /** How much of one processor, in each minute. */
  busy: number[];
}

/** Side by side, so that a busy machine hits all alike. */
async function rest<Name extends string>(
  profiles: readonly Name[],
  start: (profile: Name) => () => ChildProcess,
): Promise<Record<Name, Rest>> {
  const children = profiles.map((profile) => start(profile)());
  await sleep(SETTLE_MS);
  const trees = children.map(({ pid }) => processTree(pid as number));
  if (trees.some((tree) => tree.length < WINDOW_PROCESSES)) throw new Error('Orvo did not start');
  const busy = trees.map(() => [] as number[]);
  for (let rest = 0; rest < RESTS; rest++) {
    const timesSince = trees.map(watchProcessorTime);
    await sleep(REST_MS);
    for (const [place, timeSince] of timesSince.entries()) busy[place]?.push((timeSince() / REST_MS) * 100);
  }
  const results = trees.map((tree, place) => ({
    memory: memoryOf(tree.filter(isLasting)),
    busy: busy[place] ?? [],
  }));
  await Promise.all(children.map(end));
  return Object.fromEntries(profiles.map((name, place) => [name, results[place]])) as Record<Name, Rest>;
}

/** What recognises speech is loaded ahead for dictation, and ends when nobody has spoken for some minutes. */
function isLasting(pid: number): boolean {
  try {
    return !readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes('workers/speech/helper.ts');
  } catch {
    return false; // It has just ended.
  }
}

/** Both programs stand side by side, and somebody types in one after the other. */
async function measureKeys(session: Parameters<typeof startProgram>[0]) {
  const programs: [typeof PLAIN | typeof ALL, Program][] = [];
  for (const profile of [PLAIN, ALL] as const) {
    const program = await startProgram(session, { env: { ORVO_DEV_PROFILE: profile } });
    programs.push([profile, program]);
    await writeNote(program.page);
  }
  // What a start leaves to do is over by then.
  await sleep(10_000);
  const keys = { [PLAIN]: [] as number[], [ALL]: [] as number[] };
  for (let round = 0; round < ROUNDS; round++) {
    for (const [profile, { page }] of round % 2 ? programs.toReversed() : programs) {
      await page.bringToFront();
      await page.locator('[data-slate-editor] [data-slate-node="element"]').first().click();
      keys[profile].push(...(await timeKeys(page, someKeys(LETTERS))));
    }
  }
  for (const [, program] of programs) await program.quit();
  return keys;
}

async function writeNote(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'New note', exact: true }).first().click();
  const title = await page.getByRole('textbox', { name: 'Title' }).elementHandle();
  await page.waitForFunction((field) => field === document.activeElement, title);
  await page.keyboard.type('Typed into');
  await page.keyboard.press('Enter');
  await page.keyboard.type('Some words');
}

/** Their windows don't open with the next start. */
function closePlugins(userData: string): void {
  using database = new DatabaseSync(databasePathsIn(userData).dbPath);
  database.exec('UPDATE installed_plugins SET enabled = 0');
}
