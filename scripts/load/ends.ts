/**
 * Kills Orvo in the middle of everything, again and again, starts it on the same data, and compares what it had said to be
 * saved with what is there: `node scripts/load/ends.ts [times]`.
 */
import { execFileSync } from 'node:child_process';
import {
  appendFileSync,
  globSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { type Browser, chromium, type Page } from 'playwright-core';
import { isJobInProgress } from '#shared/recording/background-job.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { browsersBelow } from '../../tests/desktop-session.ts';
import { cutLecture } from '../../tests/lecture.ts';
import type { Program } from '../../tests/program.ts';
import { buildInterface } from '../interface.ts';
import { processTree } from '../process-tree.ts';
import { startFullLoad } from './full-load.ts';

/**
 * Taken by round number modulo five, and counted from 1: round 1 ends 'all', round 2 'browser',
 * round 3 'core', round 4 'speech', round 5 the first 'core'. Two of five places are 'core', so
 * that one comes up twice as often.
 */
const VICTIMS = ['core', 'all', 'browser', 'core', 'speech'] as const;
type Victim = (typeof VICTIMS)[number];

const [times = 30] = process.argv.slice(2).map(Number);
const EARLIEST_MS = 3000;
const LATEST_MS = 20_000;
const PATIENCE_MS = 90_000;
const SPEED = 1.5;

const folder = path.resolve(process.env.ORVO_LOAD_RECORDS ?? '/tmp/orvo-ends');
mkdirSync(folder, { recursive: true });
let failures = 0;
/**
 * The slice takes the time of day out of the ISO string, in UTC: "2026-01-05T14:03:09.120Z" gives
 * "14:03:09". Lines are appended, so a second run into the same folder goes on in the same log.
 */
const tell = (what: string, values: object = {}) => {
  const line = `${new Date().toISOString().slice(11, 19)} ${what} ${JSON.stringify(values)}`;
  console.log(line);
  appendFileSync(path.join(folder, 'log.txt'), `${line}\n`);
};
/**
 * Counts and goes on in place of throwing, so that one wrong thing doesn't hide those after it.
 * The count decides the exit code at the end.
 */
const complain = (what: string, values: object = {}) => {
  failures++;
  tell(`  WRONG: ${what}`, values);
};

/** What Orvo has answered to be saved. */
const journal = {
  notes: new Map<string, string>(),
  count: 0,
  typed: '',
  lines: [] as string[],
  pages: new Set<string>(),
};

await buildInterface();
const load = await startFullLoad(SPEED);
const temporary = path.join(load.session.folder, 'tmp');
mkdirSync(temporary);
// Must be set before the first start. What the kills leave in this folder of its own is listed by
// `check`.
load.session.env.TMPDIR = temporary;
const talk = cutLecture(path.join(load.session.folder, 'Talk.m4a'), 0, 60);

let program: Program | undefined;
/**
 * The functions below read these variables whenever they are called. A restart and the return of a
 * killed browser both put a new page here, and a copy kept elsewhere would still point at the dead
 * window.
 */
let page: Page;
let browser: Browser | undefined;
let noteId = '';
let round = 0;
try {
  program = await load.start();
  ({ page } = program);
  await load.prepare(page);
  // After a browser's end `program.page` is the old window while `page` is the new one, so the
  // background work is handed the program with the current page each time it asks.
  const stopWork = load.keepBusy(() => program && ({ ...program, page } as Program));
  for (round = 1; round <= times; round++) {
    const victim = VICTIMS[round % VICTIMS.length] as Victim;
    // In 30 rounds these are 8, 12, 16, 20 and 28. Rounds 4 and 24 are divisible by four too, but
    // there the victim is 'speech', which is only ended during a recording.
    const isImport = victim !== 'speech' && round % 4 === 0;
    await (isImport ? beginImport() : beginRecording()).catch((error) =>
      complain('nothing could be begun', { error: String(error).slice(0, 1000) }),
    );
    const writer = keepWriting();
    // From 3 s to just under 20 s: a random 0.5 gives 3000 + 0.5 × 17,000 = 11,500 ms.
    const wait = EARLIEST_MS + Math.random() * (LATEST_MS - EARLIEST_MS);
    await sleep(wait);
    const sound = load.soundPlace();
    const before = {
      victim,
      isImport,
      afterMs: Math.round(wait),
      sound,
      saved: journal.notes.size,
      lines: journal.lines.length,
    };
    tell(`${round}. Kill`, before);
    // The kill comes while the writer is still at work, so that it can fall into a half-done save.
    // Only then is the writer told to stop, and waited for, so that it doesn't change the journal
    // while `check` compares.
    await kill(victim);
    writer.stop();
    await writer.ended;
    // For a browser the wait for its new window lies inside `kill`, so this time tells something
    // only for 'core' and 'all'.
    const began = performance.now();
    // Only these two take the main process away, so only they need a new start. After 'browser'
    // and 'speech' the same program has to recover by itself.
    if (victim === 'core' || victim === 'all') {
      await program.ended;
      program = await load.start();
      ({ page } = program);
    }
    tell('  There again', { ms: Math.round(performance.now() - began) });
    page.setDefaultTimeout(PATIENCE_MS);
    await check(victim, isImport).catch((error) =>
      complain('a question had no answer', { error: String(error).slice(0, 1000) }),
    );
  }
  // Has to come before the wait: the background work starts a new ingestion every few seconds when
  // none is running, and the state would not stay 'completed'.
  stopWork();
  await settles('the wiki is built', async () => {
    const { state } = await page.evaluate(() => window.api.wiki.getProgress());
    return state === 'completed' || state;
  });
  tell('Quit', { code: await program.quit() });
} catch (error) {
  complain('it went on no further', { error: String(error).slice(0, 3000) });
  await program?.page.screenshot({ path: path.join(folder, 'failure.png'), timeout: 5000 }).catch(() => {});
  await program?.kill();
} finally {
  writeFileSync(path.join(folder, 'program.log'), program?.log() ?? '');
  await load.stop();
}
tell(failures > 0 ? `${failures} things were wrong` : 'All is well');
// Leaves at once, even if an error skipped `stopWork` and its timers are still set.
process.exit(failures > 0 ? 1 : 0);

async function beginRecording(): Promise<void> {
  const status = await page.evaluate(() => window.api.transcription.getRecordingStatus());
  // After a browser or the speech worker was killed the recording should still run. It is then
  // kept, with its note, so one recording can span several rounds.
  if (status.isRecording) return;
  noteId = await load.record(page);
  const row = page.getByRole('treeitem', { name: 'Long lecture', exact: true });
  if (!(await page.getByText('What is typed goes here.').isVisible())) await row.click();
  await page.getByText('What is typed goes here.').waitFor();
}

async function beginImport(): Promise<void> {
  // A recording may be left from an earlier round. The answer isn't looked at, as there may be
  // none to stop.
  await page.evaluate(() => window.api.transcription.stopRecording());
  const answer = await page.evaluate(
    (file) => window.api.transcription.transcribeAudioFile({ ...file, language: 'en' }),
    { filePath: talk, fileName: `Talk ${round}.m4a` },
  );
  if (!answer.success) complain('an import was refused', answer);
}

/** Writes through every door, and notes down each answer. */
function keepWriting() {
  let isOver = false;
  async function save(): Promise<void> {
    for (let number = 0; !isOver; number++) {
      // Round and number make each title unique, such as "Saved 7.0", so `check` can take two
      // equal titles for one note stored twice.
      const title = `Saved ${round}.${number}`;
      const id = await page.evaluate(
        async (title) => (await window.api.lectureNotes.create({ title, lecture_date: '2026-01-05' })).id,
        title,
      );
      journal.notes.set(id, title);
      const name = `mine/${round}-${number}.md`;
      await page.evaluate((name) => window.api.wiki.saveFile(name, `# ${name}\n`), name);
      journal.pages.add(name);
      await sleep(150);
    }
  }
  async function type(): Promise<void> {
    // Without the note in sight, as may be in a round that imports, nothing is typed and only
    // `save` works.
    if (!(await page.getByText('What is typed goes here.').isVisible())) return;
    await page.locator('[data-slate-editor]').first().click();
    await page.keyboard.press('Control+End');
    for (let number = 0; !isOver; number++) {
      // The closing z marks a whole word: of " w7x12z" cut short, "w7x1" doesn't match in
      // `wordsOf` and is not missed later.
      await page.keyboard.type(` w${round}x${number}z`, { delay: 30 });
      // Reads back after words 0, 5, 10 and so on. Only what is read back counts as saved; words
      // typed since then may be lost without complaint.
      if (number % 5 > 0) continue;
      journal.typed = await textOf(noteId);
      journal.lines = await linesOf(noteId);
    }
  }
  const quietly = (work: Promise<void>) => work.catch(() => {});
  return {
    stop: () => {
      isOver = true;
    },
    ended: Promise.race([Promise.all([quietly(save()), quietly(type())]), sleep(30_000)]),
  };
}

async function kill(victim: Victim): Promise<void> {
  const { pid = 0, userData } = program ?? {};
  // Read before anything is killed: once a parent is dead its children get another one, and can't
  // be found from its pid any more.
  const tree = processTree(pid);
  const [browserPid = 0] = browsersBelow(userData ?? '');
  const isSpeech = (one: number) => readFileSync(`/proc/${one}/cmdline`, 'utf8').includes('workers/speech');
  // SIGKILL can't be caught, so the process gets no chance to save or tidy up.
  const end = (pids: readonly number[]) => {
    for (const one of pids) {
      try {
        process.kill(one, 'SIGKILL');
      } catch {
        // It has ended with another one.
      }
    }
  };
  // Ends the main process alone. What its children do afterwards is seen by `forsakenProcesses`.
  if (victim === 'core') end([pid]);
  else if (victim === 'all') end([...new Set([...tree, ...browsersBelow(userData ?? '')])]);
  else if (victim === 'speech') end(tree.filter(isSpeech));
  else {
    const portFile = path.join(userData ?? '', 'browser', 'DevToolsActivePort');
    // The old file would name the port of the dead browser. With it gone before the kill, whatever
    // is read below comes from the new one.
    rmSync(portFile, { force: true });
    end([browserPid]);
    await settles('the window is there again', async () => {
      // Chromium writes the port on the first line and the path of its socket on the second. While
      // the file is missing the read throws, which `settles` takes for "not yet".
      const [port, address] = readFileSync(portFile, 'utf8').split('\n');
      browser = await chromium.connectOverCDP(`ws://127.0.0.1:${port}${address}`, { noDefaults: true });
      // Playwright dismisses dialogs by itself when nobody listens. An empty listener leaves them
      // open.
      for (const context of browser.contexts()) context.on('dialog', () => {});
      const pages = browser.contexts().flatMap((context) => context.pages());
      const main = pages.find((one) => new URL(one.url()).host === 'orvo.localhost');
      if (!main) return pages.map((one) => one.url());
      // The window may exist before it is of use, so `page` is replaced only when the api is there
      // and something is drawn.
      await main.waitForFunction(() => 'api' in window && document.getElementById('root')?.hasChildNodes());
      page = main;
      return true;
    });
  }
}

/** Asks until the answer is true; anything else is what it still waits for. */
async function settles(
  what: string,
  ask: () => Promise<unknown>,
  patienceMs = PATIENCE_MS,
): Promise<boolean> {
  const began = performance.now();
  let answer: unknown;
  while (performance.now() - began < patienceMs) {
    // An error becomes the answer too, so a failing question is asked again and the last error
    // shows in the complaint. Time is looked at only between questions: one that hangs isn't cut
    // off here.
    answer = await ask().catch((error) => String(error).slice(0, 300));
    if (answer === true) return true;
    await sleep(300);
  }
  complain(`after ${patienceMs / 1000} s it still isn't so that ${what}`, { answer });
  // Named after the round, so a second failure in the same round replaces the first picture.
  await page.screenshot({ path: path.join(folder, `${round}.png`), timeout: 5000 }).catch(() => {});
  return false;
}

async function check(victim: Victim, isImport: boolean): Promise<void> {
  const goesOn = victim === 'browser' || victim === 'speech';
  const notes = await page.evaluate(async () =>
    (await window.api.lectureNotes.getAll()).map(({ id, title }) => [id, title]),
  );
  const there = new Map(notes as [string, string][]);
  // Goes through the notes of all rounds, so one lost by a later kill is found as well. A note
  // with another title counts as gone.
  for (const [id, title] of journal.notes)
    if (there.get(id) !== title) complain('a saved note is gone', { id, title });
  const titles = [...there.values()].filter((title) => /^Saved/.test(title));
  if (new Set(titles).size !== titles.length) complain('notes are there twice');
  for (const name of journal.pages) {
    // A failed read becomes its error's text, which can't equal the page, so it is complained of
    // like a wrong one.
    const text = await page.evaluate((name) => window.api.wiki.readFile(name), name).catch(String);
    if (text !== `# ${name}\n`) complain('a saved page is another one', { name, text });
  }
  if (noteId) {
    const text = await textOf(noteId);
    const words = wordsOf(text);
    const lost = wordsOf(journal.typed).filter((word) => !words.includes(word));
    if (lost.length > 0) complain('typed words are gone', { lost });
    if (new Set(words).size !== words.length)
      complain('typed words are there twice', { words: words.length });
    const lines = await linesOf(noteId);
    // A line is its start and its text, so one whose text was changed afterwards counts as missing
    // too. Up to three are let pass; four are complained of.
    const missing = journal.lines.filter((line) => !lines.includes(line));
    if (missing.length > 3)
      complain('lines of the transcript are gone', { missing: missing.slice(0, 5), of: missing.length });
    if (new Set(lines).size !== lines.length) complain('lines of the transcript are there twice');
  }

  if (goesOn && !isImport) {
    const status = await page.evaluate(() => window.api.transcription.getRecordingStatus());
    if (!status.isRecording || status.transcriptionPause) complain('the recording has stopped', status);
    // Being told that it records is not enough: the number of lines must also grow beyond what it
    // is now.
    const before = (await linesOf(noteId)).length;
    await settles(
      'the transcript goes on',
      async () => (await linesOf(noteId)).length > before || `${before} lines`,
    );
  }
  if (!goesOn) {
    const status = await page.evaluate(() => window.api.transcription.getRecordingStatus());
    if (status.phase !== 'idle') complain('it still says that it records', status);
    // Only put in the log; a missing message does not count as a failure.
    if (isImport)
      tell('  Told of the import', {
        isTold: await page
          .getByText(/interrupted/)
          .first()
          .isVisible(),
      });
    // Comes before the gaps are read, as a job still at work could change the transcript
    // meanwhile.
    await settles('no job runs', async () => {
      const job = await page.evaluate(() => window.api.backgroundTranscription.getActive());
      return job === null || !isJobInProgress(job) || job;
    });
    const gaps = await page.evaluate((id) => window.api.transcriptGaps.getState(id), noteId);
    if (gaps.gaps.length > 0 && gaps.progress === null) {
      await page
        .evaluate((id) => window.api.transcriptGaps.fill(id), noteId)
        .catch((error) => complain('the missed part was refused', { error: String(error) }));
      await settles('the missed part is written down', async () => {
        const now = await page.evaluate((id) => window.api.transcriptGaps.getState(id), noteId);
        return now.gaps.length === 0 || now;
      });
    }
    // This is the state from before the filling, so gaps listed here may have been filled since.
    tell('  Missed', gaps);
  }
  const runs = await page.evaluate(() => window.api.automations.listRuns());
  // New runs keep starting during the load, so a running one is only suspect when it began more
  // than 90 s ago.
  const old = runs.filter(
    (run) => run.status === 'running' && Date.parse(run.startedAt) < Date.now() - PATIENCE_MS,
  );
  if (old.length > 0) complain('an automation runs for ever', { old: old.length });
  await settles('all is sent', async () => {
    const { uploadQueue } = await page.evaluate(() => window.api.desktopSync.getStatus());
    // The background work keeps adding to the queue, so it need not be empty: 29 waiting pass, 30
    // don't. No queue counts as none waiting.
    return (uploadQueue?.count ?? 0) < 30 || uploadQueue;
  });
  const wiki = await page.evaluate(() => window.api.wiki.getProgress());
  const forsaken = forsakenProcesses();
  if (forsaken.length > 0) complain('processes are left', { forsaken });
  tell('  Now', {
    wiki: `${wiki.state} ${wiki.processed}/${wiki.total}`,
    temporary: readdirSync(temporary).filter((name) => !/^orvo-tests/.test(name)),
    halfWritten: globSync(path.join(program?.userData ?? '', '**/*{.tmp,.part,.partial,.new}*')).map((file) =>
      path.basename(file),
    ),
  });
}

/** Of this desktop, and no longer Orvo's. */
function forsakenProcesses(): string[] {
  // The tree of this script is known too, so that its own helpers aren't taken for leftovers.
  const known = new Set([...processTree(program?.pid ?? 0), ...processTree(process.pid)]);
  return execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => {
      // The heading and the empty last line give NaN and drop out here.
      const pid = Number.parseInt(line, 10);
      // These two ask for no parent, and go with the desktop.
      if (!pid || known.has(pid) || /crashpad|at-spi/.test(line)) return false;
      try {
        // A process keeps the environment it was started with, and this session's folder in it
        // shows where it belongs. One that has ended or can't be read is left out.
        return readFileSync(`/proc/${pid}/environ`, 'utf8').includes(load.session.folder);
      } catch {
        return false;
      }
    })
    .map((line) => line.slice(0, 150));
}

/** Whole ones: a kill may cut off the last. */
function wordsOf(text: string): readonly string[] {
  return text.match(/w\d+x\d+z/g) ?? [];
}

function textOf(id: string): Promise<string> {
  // Asks the api and not the editor, so text that is merely on the screen doesn't count.
  return page.evaluate(
    async (id) => (await window.api.noteComponents.getByType(id, 'meeting_notes'))[0]?.content_text ?? '',
    id,
  );
}

/** With their places, so that none can be mistaken for another. */
async function linesOf(id: string): Promise<string[]> {
  const text = await page.evaluate(
    async (id) => (await window.api.noteComponents.getByType(id, 'transcript'))[0]?.content_text,
    id,
  );
  const entries = JSON.parse(text ?? '[]') as TranscriptEntry[];
  return entries.flatMap(({ segments = [] }) => segments.map(({ start, text }) => `${start} ${text}`));
}
