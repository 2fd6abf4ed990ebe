/**
 * Three computers write into the same notes, at random: in all texts at once, offline and back, taken out of the channel and
 * invited again, while notes are moved, deleted and restored and recordings run. Every word has a number. Whenever all have
 * come to rest, each must be somewhere: on a screen, in the trash, in a text's history or among the unsynced changes.
 *
 * `node scripts/load/together.ts [minutes] [seed]`; what happened stands in /tmp/orvo-together.
 */
import { randomUUID } from 'node:crypto';
import { appendFileSync, cpSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import { type DesktopSession, startDesktopSession } from '../../tests/desktop-session.ts';
import { type Program, startProgram, writeServices } from '../../tests/program.ts';
import { startCloud } from '../../tests/services/cloud.ts';
import { startSoundServer } from '../../tests/services/sound-server.ts';
import { buildInterface } from '../interface.ts';
import { cuttableLine, type Line } from './cuttable-line.ts';
import { speakLecture } from './full-load.ts';
import { type Findings, NumberedWords } from './numbered-words.ts';
import { WRITTEN_KINDS, writeIntoNote } from './write-into-note.ts';

/**
 * Both go by position, so a seed can only be given after the minutes. The seed in use is logged at
 * the start, which lets a run be repeated with the same choices.
 */
const [minutes = 5, seed = Date.now() % 100_000] = process.argv.slice(2).map(Number);
const ROUND_MS = 60_000;
const PATIENCE_MS = 240_000;
/**
 * Each computer counts only the notes that it sees itself, so together they may come to more than
 * this.
 */
const MOST_NOTES = 10;

const folder = path.resolve(process.env.ORVO_LOAD_RECORDS ?? '/tmp/orvo-together');
// Whatever folder ORVO_LOAD_RECORDS names is emptied here, with all that lies in it. It must hold
// nothing but the records of an earlier run.
rmSync(folder, { recursive: true, force: true });
mkdirSync(folder, { recursive: true });
let failures = 0;
/**
 * With isShown false a line goes to log.txt alone. Single steps are told like that, so that the
 * console keeps to rounds and complaints.
 */
function tell(what: string, values: object = {}, isShown = true): void {
  const line = `${new Date().toISOString().slice(11, 23)} ${what} ${JSON.stringify(values)}`;
  if (isShown) console.log(line);
  appendFileSync(path.join(folder, 'log.txt'), `${line}\n`);
}
/**
 * Doesn't throw, so the run goes on and can find more; the count decides the exit code at the end.
 */
function complain(what: string, values: object = {}): void {
  failures++;
  tell(`  WRONG: ${what}`, values);
}

/** The same choices for the same seed, though not at the same moments. */
function dice(start: number) {
  let state = start;
  const next = () => {
    // The sum is kept to 32 bits, and the last shift makes the mixed value unsigned before the
    // division, so next() gives 0 or more but less than 1. Hence below(3) is 0, 1 or 2, and pick
    // answers undefined for an empty list.
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
  return {
    below: (count: number) => Math.floor(next() * count),
    pick: <T>(list: readonly T[]) => list[Math.floor(next() * list.length)],
  };
}

interface Computer {
  readonly number: number;
  readonly email: string;
  readonly session: DesktopSession;
  readonly line: Line;
  /**
   * Changes with a restart, which is why page is read through it.
   */
  program: Program;
  readonly page: Page;
  readonly dice: ReturnType<typeof dice>;
  /**
   * Isn't set back by a restart or a new round, since nextWord would then give out a word for the
   * second time.
   */
  words: number;
  recordsInto: string | null;
}

const words = new NumberedWords();
/** Texts that were told of. */
const doubled = new Set<string>();

const ANN = 'ann@example.com';
const BEN = 'ben@example.com';
/** With an even seed Ann has two of the computers. */
const PEOPLE = [ANN, BEN, seed % 2 === 0 ? ANN : 'cleo@example.com'];

/**
 * Null means that there was nothing to do, and live logs nothing then. An object goes into the log
 * as what was done.
 */
type Step = (computer: Computer) => Promise<object | null | undefined>;
/** By how often they come. */
const STEPS: readonly (readonly [number, string, Step])[] = [
  [24, 'write', write],
  [12, 'type', type],
  [3, 'erase', erase],
  [3, 'note', addNote],
  [2, 'move', move],
  [2, 'delete', remove],
  [3, 'restore', restore],
  [3, 'line', changeLine],
  [2, 'member', changeMember],
  [2, 'record', record],
  [1, 'restart', restart],
];

await buildInterface();
const cloud = await startCloud();
// What was sent comes back down as late as from the real one.
cloud.sync.delay(200);
const sound = await startSoundServer();
await sound.addMicrophone('desk-mic', 'Desk microphone');
const computers: Computer[] = [];
const workspace = randomUUID();
let channel = '';
/**
 * Plain numbers, to be handed into the page as an argument; addNote makes bytes of them there.
 */
const pdf = [...makePdf(['Gravity', 'Inertia'])];

tell('Seed', { seed, minutes });
// The functions below can be called from here, but constants that they use must stand above: this
// block runs to its end, and the process exits, before the module would get to anything further
// down.
try {
  for (const [index, email] of PEOPLE.entries()) computers.push(await startComputer(index + 1, email));
  await openChannel();
  for (const computer of computers.slice(0, 2)) await addFirstNote(computer);
  const end = Date.now() + minutes * 60_000;
  for (let round = 1; Date.now() < end; round++) {
    // Looked at only between two steps, so a step that has begun is finished first. The end of the
    // whole run is likewise looked at only between rounds, so a last round may go past it.
    const isOver = Date.now() + ROUND_MS;
    await Promise.all(computers.map((computer) => live(computer, isOver)));
    await rest();
    await check(round);
  }
} catch (error) {
  complain('it went on no further', { error: String((error as Error).stack).slice(0, 3000) });
} finally {
  for (const { number, program, line, session } of computers) {
    // Appended, because restart has already put the logs of this computer's earlier programs into
    // the same file.
    appendFileSync(path.join(folder, `program-${number}.log`), program.log());
    await program.kill();
    await line.stop();
    await session.stop();
  }
  await Promise.all([sound.stop(), cloud.stop()]);
}
tell(failures > 0 ? `${failures} things were wrong` : 'All is well', { words: words.count });
process.exit(failures > 0 ? 1 : 0);

async function startComputer(number: number, email: string): Promise<Computer> {
  const session = await startDesktopSession({ isSecond: true });
  const line = await cuttableLine(cloud.port);
  speakLecture(session, 1);
  // Has to be set before the program starts, as a process takes its environment along. The
  // recogniser file is loaded by other Node processes too, but changes something only in the
  // speech helper.
  Object.assign(session.env, sound.env, {
    NODE_OPTIONS: `--import=${path.join(import.meta.dirname, 'quick-recogniser.ts')}`,
  });
  // Sends this computer's traffic through its own line: if the cloud listens on 4100 and the line
  // on 5200, each ":4100" in the settings becomes ":5200". Cutting the line then takes only this
  // computer offline.
  const services = JSON.stringify(cloud.settings).replaceAll(`:${cloud.port}`, `:${line.port}`);
  writeServices(session, JSON.parse(services));
  const program = await start(session);
  const { page } = program;
  await page.evaluate((to) => window.api.auth.sendCode(to), email);
  const code = cloud.accounts.codeFor(email) ?? '';
  await page.evaluate(([to, sent]) => window.api.auth.verifyCode(to, sent), [email, code] as const);
  await page.getByRole('button', { name: `Personal notes ${email}` }).waitFor({ timeout: 60_000 });
  const { ok, error } = await page.evaluate(() => window.api.desktopSync.claimLocalData());
  if (!ok) throw new Error(error);
  // Seed 7 gives 71, 72 and 73: the computers choose differently, and no two seeds share a start
  // while the numbers stay below ten.
  const own = dice(seed * 10 + number);
  const computer: Computer = {
    ...{ number, email, session, line, program, dice: own, words: 0, recordsInto: null },
    // A getter outside the spread above, which would copy its value once. After a restart this
    // leads to the new program's page instead of the closed one.
    get page() {
      return computer.program.page;
    },
  };
  return computer;
}

async function start(session: DesktopSession): Promise<Program> {
  const program = await startProgram(session);
  // A step that waits for something on the page fails after five seconds, and live goes on with
  // the next. Waits that may take longer name their own timeout.
  program.page.setDefaultTimeout(5000);
  return program;
}

async function openChannel(): Promise<void> {
  const { act, all } = cloud.workspaces;
  act(ANN, workspace, 'create', { name: 'Lab' });
  channel = [...(all.get(workspace)?.channels.keys() ?? [])][0] ?? '';
  for (const email of new Set(PEOPLE.slice(1))) {
    // She made the workspace, so she needs no invitation, not even for a second computer.
    if (email === ANN) continue;
    const { id } = act(ANN, workspace, 'invite', { email });
    act(email, workspace, 'accept_invite', { invite_id: String(id) });
  }
  for (const { page } of computers) {
    await page.evaluate(() => window.api.teamspaces.ensureSync());
    // Steps move notes into the channel and create them there, so each computer must know of it
    // before the first round.
    await page.waitForFunction(
      async (id) => (await window.api.teamspaces.list()).some((one) => one.id === id),
      channel,
      { timeout: 60_000 },
    );
  }
}

// ── What they do ──────────────────────────────────────────────────────────────────────────────────────────────

async function live(computer: Computer, until: number): Promise<void> {
  // Each step stands in the list as often as its weight says. The weights add up to 57, so a pick
  // is "write" in 24 of 57 cases and "restart" in one.
  const all = STEPS.flatMap((step) => Array<typeof step>(step[0]).fill(step));
  while (Date.now() < until) {
    const [, name, step] = computer.dice.pick(all) ?? [0, '', write];
    // Steps get in each other's way, as when a note is deleted while another computer writes into
    // it. A failed step is therefore only logged, with the first line of its error, and isn't
    // counted as wrong.
    const done = await step(computer).catch((error) => ({ failed: String(error).split('\n', 1)[0] }));
    if (done) tell(`${computer.number} ${name}`, done, false);
    await sleep(100 + computer.dice.below(1000));
  }
}

async function anyNote({ page, dice }: Computer): Promise<{ id: string; title: string } | undefined> {
  const notes = await page.evaluate(async () =>
    (await window.api.lectureNotes.getAll()).map(({ id, title }) => ({ id, title: title ?? '' })),
  );
  // Sorted by title, so that the choice depends on the dice and not on the order in which the
  // notes are listed. Undefined when there are none.
  return dice.pick(notes.sort((one, other) => one.title.localeCompare(other.title)));
}

function nextWord(computer: Computer): string {
  computer.words++;
  // The computer's number keeps words of different computers apart, and the closing z keeps 2x1z
  // from being found inside 2x15z. WORD in numbered-words.ts must match this form.
  return `${computer.number}x${computer.words}z`;
}

function noteDown(word: string, { number }: Computer, kind: string, noteId: string): void {
  words.add(word, { by: number, kind, noteId, at: new Date().toISOString().slice(11, 23) });
}

async function addNote(computer: Computer): Promise<object | null> {
  const { page, dice } = computer;
  const count = await page.evaluate(async () => (await window.api.lectureNotes.getAll()).length);
  if (count >= MOST_NOTES) return null;
  const isShared = dice.below(4) > 0;
  // The word makes the title unique, and type finds the note by it. It isn't noted down, since
  // lookFor reads the texts of notes and not their titles.
  const title = `Note ${nextWord(computer)}`;
  const id = await page.evaluate(
    async ({ title, channel_id, pdf }) => {
      const { lectureNotes, noteComponents } = window.api;
      const note = await lectureNotes.create({ title, lecture_date: '2026-03-02', channel_id });
      const fileData = new Uint8Array(pdf);
      await noteComponents.saveSlidesFile({ noteId: note.id, fileName: 'Forces.pdf', fileData });
      return note.id;
    },
    { title, channel_id: isShared ? channel : null, pdf },
  );
  return { id, title, isShared };
}

/** A channel is listed a moment before notes can be made in it. */
async function addFirstNote(computer: Computer): Promise<void> {
  const latest = Date.now() + 60_000;
  for (;;) {
    try {
      await addNote(computer);
      return;
    } catch (error) {
      if (Date.now() > latest) throw error;
      await sleep(500);
    }
  }
}

async function write(computer: Computer, erases = false): Promise<object | null> {
  const { page, dice } = computer;
  const note = await anyNote(computer);
  if (!note) return null;
  const kind = dice.pick(['meeting_notes' as const, ...WRITTEN_KINDS]) ?? 'meeting_notes';
  const word = nextWord(computer);
  // The slide index is 1 or 2, as the PDF has two pages. The wait is 0 in at least a third of the
  // cases and at most 2 × 1499 = 2998 ms.
  const request = {
    ...{ noteId: note.id, kind, word, erases },
    ...{ place: dice.below(1000), isNewLine: dice.below(3) === 0, slideIndex: 1 + dice.below(2) },
    waitMs: dice.below(3) * dice.below(1500),
  };
  const done = await writeIntoNote(page, request);
  if (!done) return { refused: word, kind, note };
  // A word that was taken out on purpose must be marked, or the next check would report it as
  // lost. One that was refused above was not noted down, so nobody looks for it.
  if (done.gone) words.erase(done.gone);
  if (!erases) noteDown(word, computer, kind, note.id);
  return { ...(erases ? done : { word }), kind, note, waitMs: request.waitMs };
}

function erase(computer: Computer): Promise<object | null> {
  return write(computer, true);
}

/** With the keyboard, in the note that is open, or in another one. */
async function type(computer: Computer): Promise<object | null> {
  const { page, dice } = computer;
  const editor = page.locator('[data-slate-editor]').first();
  // Goes to another note one time in three, and also when no editor is open.
  if (dice.below(3) === 0 || !(await editor.isVisible())) {
    const note = await anyNote(computer);
    if (!note) return null;
    await page.keyboard.press('Escape');
    await page.keyboard.press('Control+k');
    await page.keyboard.type(note.title);
    await page.getByRole('option', { name: note.title }).first().click();
    await editor.waitFor();
  }
  await editor.click({ position: { x: 20, y: 5 } });
  await page.keyboard.press(dice.below(2) ? 'Control+End' : 'End');
  if (dice.below(3) === 0) await page.keyboard.press('Enter');
  const typed = Array.from({ length: 1 + dice.below(4) }, () => nextWord(computer));
  const seen: string[] = [];
  for (const word of typed) {
    // The spaces keep digits beside the word from joining it: a 3 right before 1x5z would read as
    // 31x5z.
    await page.keyboard.type(` ${word} `, { delay: 20 + dice.below(40) });
    // The note may be taken away while keys are pressed. Only a word that has been seen in the
    // editor is noted down and must be found later; the others are just logged as unseen.
    if (!(await editor.innerText({ timeout: 500 }).catch(() => '')).includes(word)) continue;
    seen.push(word);
    noteDown(word, computer, 'typed', '');
  }
  return { seen, unseen: typed.filter((word) => !seen.includes(word)) };
}

async function move(computer: Computer): Promise<object | null> {
  const note = await anyNote(computer);
  const target = computer.dice.below(3) === 0 ? null : channel;
  if (!note) return null;
  await computer.page.evaluate(([id, to]) => window.api.teamspaces.moveNote(id, to), [
    note.id,
    target,
  ] as const);
  return { note, target };
}

async function remove(computer: Computer): Promise<object | null> {
  const note = await anyNote(computer);
  if (!note) return null;
  const isDone = await computer.page.evaluate((id) => window.api.lectureNotes.delete(id), note.id);
  return { note, isDone };
}

async function restore({ page, dice }: Computer): Promise<object | null> {
  const entry = dice.pick(await page.evaluate(() => window.api.noteTrash.list()));
  if (!entry) return null;
  return { entry: entry.id, ...(await page.evaluate((id) => window.api.noteTrash.restore(id), entry.id)) };
}

async function changeLine({ line }: Computer): Promise<object> {
  // A cut line stays cut over the following steps, until this step comes again or rest mends it,
  // so changes pile up offline.
  if (line.isCut) line.mend();
  else line.cut();
  return { isCut: line.isCut };
}

/** By Ann, in the cloud: she may be offline herself. */
async function changeMember({ dice }: Computer): Promise<object> {
  const email = dice.pick(PEOPLE.filter((one) => one !== ANN)) ?? BEN;
  const { id: user_id } = cloud.accounts.addUser(email);
  const members = cloud.workspaces.all.get(workspace)?.channels.get(channel)?.members;
  // Takes out whoever is in and puts back whoever is out. Nobody is put back for a check: lookFor
  // joins what the computers show, so a word counts as shown if one of them has it.
  const action = members?.has(user_id) ? 'remove_team_member' : 'assign_team';
  cloud.workspaces.act(ANN, workspace, action, { channel_id: channel, user_id });
  return { action, email };
}

async function record(computer: Computer): Promise<object | null> {
  if (computer.recordsInto) return stopRecording(computer);
  const note = await anyNote(computer);
  if (!note) return null;
  const { success, error } = await computer.page.evaluate(
    (noteId) => window.api.transcription.startRecording({ noteId, lectureLanguage: 'en' }),
    note.id,
  );
  if (success) computer.recordsInto = note.id;
  return { note, success, error };
}

async function stopRecording(computer: Computer): Promise<object> {
  const noteId = computer.recordsInto ?? '';
  // Cleared before the call, so that a stop that fails isn't tried again and the next "record"
  // starts a new one.
  computer.recordsInto = null;
  const { success, error } = await computer.page.evaluate(() => window.api.transcription.stopRecording());
  return { noteId, stopped: success, error };
}

async function restart(computer: Computer): Promise<object> {
  const { number, program, session } = computer;
  // The recording doesn't outlast the program, so the next "record" must start one rather than
  // stop one.
  computer.recordsInto = null;
  const code = await program.quit();
  appendFileSync(path.join(folder, `program-${number}.log`), program.log());
  computer.program = await start(session);
  return { code };
}

// ── What is left of it ────────────────────────────────────────────────────────────────────────────────────────

/** All are online, and nothing waits any more. */
async function rest(): Promise<void> {
  for (const computer of computers) {
    computer.line.mend();
    if (computer.recordsInto) tell(`${computer.number} record`, await stopRecording(computer), false);
  }
  const began = Date.now();
  let statuses: object[] = [];
  // Four calm looks in a row are needed, 1.5 seconds apart. A busy one sets the counter to -1,
  // which the loop raises to 0: after calm, calm, busy it takes four more.
  for (let calm = 0; calm < 4; calm++) {
    // Counts as wrong but doesn't end the round; check still looks for the words.
    if (Date.now() - began > PATIENCE_MS) return complain('they find no rest', { statuses });
    await sleep(1500);
    statuses = await Promise.all(
      computers.map(({ page }) =>
        page.evaluate(async () => {
          const { connected, uploadQueue, dataFlowError, lastError } =
            await window.api.desktopSync.getStatus();
          return { connected, count: uploadQueue?.count, dataFlowError, lastError };
        }),
      ),
    );
    const isCalm = statuses.every((one) => 'connected' in one && one.connected && !(one as Waiting).count);
    if (!isCalm) calm = -1;
  }
  tell('At rest', { afterMs: Date.now() - began }, false);
}

interface Waiting {
  count?: number;
}

async function check(round: number): Promise<void> {
  let found = await words.lookFor(computers.map(({ program }) => program));
  // What has just come down may still be joined.
  for (let tries = 1; tries < 10 && wrongIn(found).length > 0; tries++) {
    await sleep(2000);
    found = await words.lookFor(computers.map(({ program }) => program));
  }
  tell(`${round}. At rest`, { words: words.count });
  // giveUp tells where the word came from and drops it, so that later rounds don't report it
  // again. This case is told of but isn't counted as a failure.
  for (const word of found.inHistory) tell('  Only in a history', { word, ...words.giveUp(word) });
  for (const word of found.lost) complain('a word is gone', { word, ...words.giveUp(word) });
  for (const text of found.unlike) complain('a text differs', { text });
  for (const text of found.twice) if (!doubled.has(text)) complain('something stands there twice', { text });
  // Must come before the doubled texts are remembered below: wrongIn passes over those already
  // known, so a new one would otherwise leave no copy of the data.
  if (wrongIn(found).length + found.inHistory.length === 0) return;
  for (const text of found.twice) doubled.add(text);
  for (const { number, program } of computers) {
    const copy = path.join(folder, `round-${round}`, String(number));
    cpSync(path.join(program.userData, 'data'), copy, { recursive: true });
    writeFileSync(path.join(copy, 'program.log'), program.log());
  }
}

function wrongIn({ lost, unlike, twice }: Findings): readonly string[] {
  return [...lost, ...unlike, ...twice.filter((text) => !doubled.has(text))];
}
