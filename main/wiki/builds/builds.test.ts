/*
 * Runs wiki builds from start to end against a scripted Codex server, with a new note library and
 * settings folder for each test. A test puts the agent's part into codex.act, starts or resumes a
 * build, waits with ended() and then checks the progress, the pages and the number of turns. The
 * script has to be in place before the build reaches its turn. The server is shared by all tests,
 * so its record of requests is emptied before each, and builds are ended before their library is
 * removed.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { disposeCodexServer } from '#main/models/codex/app-server.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import { type ScriptedCodex, type ScriptedTurn, startCodex } from '#tests/services/codex.ts';
import { buildNoteSourcePacket } from '../agent/source-packet.ts';
import {
  LONGEST_WAIT_MS,
  NOTE_PART_MAX_CHARS,
  QUIET_PERIOD_MS,
  WIKI_INGESTION_BATCH_MAX_CHARS,
} from '../constants.ts';
import { readWikiFile } from '../pages/wiki-files.ts';
import { WIKI_SETTINGS } from '../settings.ts';
import { buildIfNeeded } from '../upkeep/auto-build.ts';
import {
  endAllBuilds,
  getWikiProgress,
  pauseWikiBuild,
  purgeWiki,
  removeBuildOf,
  resumeLeftWikiBuild,
  resumeWikiBuild,
  startWikiBuild,
  wikiBuilds,
} from './builds.ts';
import { readJob } from './job-store.ts';

// With spy: true the module keeps its real behaviour, so only a test that overrides a function
// changes what a build does. Vitest hoists these calls above the imports, so the builds get the
// spied functions too.
vi.mock('../agent/source-packet.ts', { spy: true });
/** Stands for the disk. */
vi.mock('#main/foundation/files/replace-file.ts', { spy: true });

let codex: ScriptedCodex;
let library: TestLibrary;
const CHOICE = { modelId: 'gpt-large', effort: null, fastMode: false };

// The core asks the login shell for programs only once.
beforeAll(async () => {
  codex = await startCodex();
  vi.stubEnv('SHELL', codex.shell);
  vi.stubEnv('HOME', codex.folder);
});

afterAll(async () => {
  disposeCodexServer();
  await codex.remove();
  vi.unstubAllEnvs();
});

beforeEach(() => {
  // Emptied in place, since turns() counts over this array: page texts such as "About b, 1" rely
  // on the count starting at zero in each test.
  codex.received.length = 0;
  library = createTestLibrary();
  const folder = library.path('../user');
  settingsStorage.open(folder, createSecrets(folder));
  settingsStorage.registerNamespace({ name: 'settings', defaults: { codex: { enabled: true } } } as never);
  settingsStorage.registerNamespace(WIKI_SETTINGS);
});

afterEach(async () => {
  // Has to come first: it waits until no build is at work, and a build still running would
  // otherwise lose its notes and settings underneath it.
  await endAllBuilds();
  wikiBuilds.clear();
  disposeCodexServer();
  library.remove();
});

/**
 * The text lies in a component, not in the note itself. A note made by library.addNote alone has
 * none, and a build skips it.
 */
async function addNote(id: string, text: string): Promise<void> {
  await library.addNote(id);
  await library.store.execute(
    "INSERT INTO note_components (id, note_id, component_type, title, content_text) VALUES (?, ?, 'summary', 'S', ?)",
    [`${id}-text`, id, text],
  );
}

/**
 * Works only because a start or resume stores "running" or "resuming" before it returns. Each
 * other state counts as ended, "idle" and "paused" included, so this returns at once where no
 * build was launched.
 */
const ended = () => vi.waitFor(() => expect(getWikiProgress().state).not.toMatch(/running|resuming/));
const turns = () => codex.received.filter(({ method }) => method === 'turn/start').length;

async function write(turn: ScriptedTurn, page: string, content: string): Promise<unknown> {
  const input = { files: [{ path: page, content }] };
  // Goes through the app's own tool call and waits for its answer, so the page is dealt with
  // before the turn can finish.
  const { result } = await turn.ask('item/tool/call', {
    callId: 'c',
    tool: 'write_wiki_files',
    arguments: input,
  });
  return result;
}

/** Writes a page for each note that it gets. */
async function goodAgent(turn: ScriptedTurn): Promise<void> {
  // The notes are taken from the prompt, so one turn can cover several. The turn's number goes
  // into the page: "About b, 1" shows that b was written in the first turn, together with a.
  for (const [, id = ''] of turn.text.matchAll(/^- Note ID: (.+)$/gm))
    await write(turn, `${id}.md`, `About ${id}, ${turns()}`);
  turn.finish();
}

test('takes in every note once, and again only what has changed', async () => {
  for (const id of ['a', 'b']) await addNote(id, `Text of ${id}`);
  await library.addNote('empty');
  codex.act = goodAgent;
  await startWikiBuild(CHOICE);
  await ended();
  expect(getWikiProgress()).toMatchObject({
    state: 'completed',
    total: 3,
    completed: 2,
    skipped: 1,
    failed: 0,
  });
  expect(await readWikiFile('b.md')).toBe('About b, 1');
  const [thread] = codex.received.filter(({ method }) => method === 'thread/start');
  expect(thread?.params).toMatchObject({
    sandbox: 'read-only',
    config: { web_search: 'disabled', mcp_servers: {}, project_doc_max_bytes: 0, features: { apps: false } },
  });
  // toMatchObject lets further keys pass, so the absence of this one needs a check of its own.
  expect(thread?.params.config.features).not.toHaveProperty('shell_tool');

  await startWikiBuild(CHOICE);
  await ended();
  expect(getWikiProgress()).toMatchObject({ state: 'completed', skipped: 3 });
  // Still the one turn of the first build: with nothing changed, the second build skips all three
  // notes without asking the agent.
  expect(turns()).toBe(1);

  await library.store.execute("UPDATE note_components SET content_text = 'New' WHERE note_id = 'a'");
  await startWikiBuild(CHOICE);
  await ended();
  expect(getWikiProgress()).toMatchObject({ completed: 1, skipped: 2 });

  // Purging also forgets which notes were taken in. That is why the next build completes both a
  // and b, although neither has changed since.
  await purgeWiki();
  expect(getWikiProgress()).toMatchObject({ state: 'idle', total: 0 });
  await expect(readWikiFile('b.md')).rejects.toThrow('ENOENT');
  await startWikiBuild(CHOICE);
  await ended();
  expect(getWikiProgress()).toMatchObject({ completed: 2 });
});

test('sends a long note in parts, and tells of notes that the agent leaves out', async () => {
  // Five characters repeated a quarter of the limit times give 1.25 times the limit, hence two
  // parts.
  await addNote('long', 'word '.repeat(NOTE_PART_MAX_CHARS / 4));
  await addNote('other', 'x'.repeat(WIKI_INGESTION_BATCH_MAX_CHARS / 2));
  codex.act = async (turn) => {
    if (turn.text.includes('Part 2 of 2')) await write(turn, 'long.md', 'Long');
    // The user's own change is no work of the agent's.
    mkdirSync(library.path('wiki'), { recursive: true });
    // The random text makes the file differ after each turn. The note "other" must fail all the
    // same, since only pages written through the agent's tool count for it.
    writeFileSync(library.path('wiki/mine.md'), `${Math.random()}`);
    turn.finish();
  };
  await startWikiBuild(CHOICE);
  await ended();
  expect(getWikiProgress()).toMatchObject({ state: 'completed', completed: 1, failed: 1 });
  expect(getWikiProgress().failures).toEqual([
    { noteId: 'other', title: 'other', error: 'Codex produced no wiki article changes' },
  ]);
  expect(turns()).toBe(4);
});

test('goes past a note that can’t be read, and stops where none can be', async () => {
  for (const id of ['a', 'b', 'c']) await addNote(id, `Text of ${id}`);
  codex.act = goodAgent;
  // Rejects the first call alone, which is for note a; b and c are then read by the real function.
  vi.mocked(buildNoteSourcePacket).mockRejectedValueOnce(new RangeError('Maximum call stack size exceeded'));
  await startWikiBuild(CHOICE);
  await ended();
  expect(getWikiProgress()).toMatchObject({ state: 'completed', completed: 2, failed: 1 });
  expect(getWikiProgress().failures).toEqual([
    { noteId: 'a', title: 'a', error: 'Maximum call stack size exceeded' },
  ]);

  // Now no note's text can be read. The build as a whole fails, and no single note is listed as
  // failed, so none is blamed for it.
  await library.store.execute('ALTER TABLE note_components RENAME TO gone');
  await startWikiBuild(CHOICE);
  await ended();
  expect(getWikiProgress()).toMatchObject({ state: 'failed', completed: 0, failed: 0 });
});

test('goes on where it was ended, and counts what the agent had written by then', async () => {
  await addNote('a', 'Text');
  const written = Promise.withResolvers<void>();
  codex.act = async (turn) => {
    await write(turn, 'a.md', 'About a');
    // The turn is left unfinished on purpose: the build is ended between the written page and the
    // end of the turn.
    written.resolve();
  };
  await startWikiBuild(CHOICE);
  await written.promise;
  await endAllBuilds();
  // An aborted build leaves its stored state at "running", and resumeLeftWikiBuild goes by that
  // state when it decides whether to go on.
  expect(readJob(null)).toMatchObject({ state: 'running', completedNoteIds: [] });

  // This turn writes nothing. The note still counts as completed, because the job's batch
  // remembers that a page was written before the break.
  codex.act = (turn) => turn.finish();
  await resumeLeftWikiBuild();
  await ended();
  expect(getWikiProgress()).toMatchObject({ state: 'completed', completed: 1, failed: 0 });
});

test.each([
  ['stream disconnected before completion', 'failed'],
  ["You've hit your usage limit.", 'failed'],
  ['The model is not supported', 'paused'],
])('keeps all notes for later when Codex says "%s"', async (message, state) => {
  await addNote('a', 'Text');
  codex.act = (turn) => turn.finish('failed', message);
  await startWikiBuild(CHOICE);
  await ended();
  // Processed is the sum of completed, skipped and failed notes. Zero means that the note is in
  // none of these lists and is still to be done after a resume.
  expect(getWikiProgress()).toMatchObject({ state, processed: 0, failed: 0 });
  expect(turns()).toBe(1);
  expect(settingsStorage.get('wiki', 'unavailableModelId')).toBe(state === 'paused' ? 'gpt-large' : null);

  codex.act = goodAgent;
  // The job is kept and only its model is exchanged; resuming also clears the old error, hence
  // error: null at the end.
  await resumeWikiBuild({ ...CHOICE, modelId: 'gpt-other' });
  await ended();
  expect(getWikiProgress()).toMatchObject({ state: 'completed', completed: 1, error: null });
});

test('keeps all notes for later when Codex is switched off meanwhile', async () => {
  await addNote('a', 'Text');
  codex.act = (turn) => {
    // Set before the turn fails, so the build reports the switched-off setting rather than the
    // turn's own message "Gone".
    settingsStorage.set('settings', 'codex.enabled', false);
    turn.finish('failed', 'Gone');
  };
  await startWikiBuild(CHOICE);
  await ended();
  expect(getWikiProgress()).toMatchObject({
    state: 'failed',
    error: 'Codex is disabled in Settings.',
    failed: 0,
  });
});

test('tells how a build has ended although the disk is full', async () => {
  await addNote('a', 'Text');
  codex.act = (turn) => {
    // The disk fills up only during the turn, after the job was first stored. From then on the
    // state "failed" can be kept only in memory, where getWikiProgress finds it.
    vi.mocked(replaceFile).mockImplementation(() => {
      throw Object.assign(new Error('ENOSPC: no space left on device'), { code: 'ENOSPC' });
    });
    return goodAgent(turn);
  };
  const told: string[] = [];
  wikiBuilds.on('progress', ({ progress }) => told.push(progress.state));
  await startWikiBuild(CHOICE);
  await ended();
  expect(getWikiProgress()).toMatchObject({ state: 'failed', error: 'ENOSPC: no space left on device' });
  expect(told.at(-1)).toBe('failed');
  // Nor does a further try end without a word.
  for (const again of [() => resumeWikiBuild(CHOICE), () => startWikiBuild(CHOICE)]) {
    await again();
    await ended();
    expect(getWikiProgress()).toMatchObject({ state: 'failed', error: 'ENOSPC: no space left on device' });
  }
  vi.mocked(replaceFile).mockReset();

  codex.act = goodAgent;
  // Without a choice the job goes on with its own model. A failed job can be resumed; a completed
  // one would be left as it is.
  await resumeWikiBuild();
  await ended();
  expect(getWikiProgress()).toMatchObject({ state: 'completed', completed: 1 });
});

test('builds one wiki at a time, each stopped by its own account alone', async () => {
  await addNote('a', 'Text');
  // Builds are kept by the account of the current operation, so the same calls act on u.1 inside
  // this wrapper and on the signed-out device outside it. Both read the same notes but have
  // different storage roots.
  const inOther = <T>(work: () => T): T =>
    runWithAccountOperation(
      { accountId: 'u.1', dataStore: library.store, storageRoot: library.path('../other'), auth: null },
      work,
    );
  const turn = Promise.withResolvers<ScriptedTurn>();
  // The first turn is caught and left open, which keeps the device's build at the head of the
  // queue.
  codex.act = turn.resolve;
  await startWikiBuild(CHOICE);
  const first = await turn.promise;
  await inOther(() => startWikiBuild(CHOICE));
  // A waiting build leaves the queue as soon as it is aborted. If pausing waited for its turn, it
  // would hang here, as the first build can't end before line-up is released further down.
  await inOther(pauseWikiBuild);
  expect(inOther(getWikiProgress).state).toBe('paused');
  expect(getWikiProgress().state).toBe('running');

  await inOther(() => resumeWikiBuild());
  expect(turns()).toBe(1);
  // Has to be changed before the first turn finishes, since the waiting build starts its own turn
  // right after that.
  codex.act = goodAgent;
  await goodAgent(first);
  await vi.waitFor(() => expect(inOther(getWikiProgress).state).toBe('completed'));
  expect(await inOther(() => readWikiFile('a.md'))).toBe('About a, 2');

  // Forgets the job of u.1 alone, so its progress falls back to "idle" while the device's finished
  // job remains.
  await removeBuildOf('u.1');
  expect(inOther(getWikiProgress).state).toBe('idle');
  expect(getWikiProgress().state).toBe('completed');
});

test('builds by itself once the notes rest, with what has changed since the last build began', async () => {
  await addNote('a', 'Text');
  codex.act = goodAgent;
  // The clock is passed in, so hours of rest can be played without waiting.
  const later = (ms: number) => buildIfNeeded(null, Date.now() + ms);
  await later(2 * QUIET_PERIOD_MS);
  // The note has rested long enough, but no build was ever started by the user, and none begins by
  // itself.
  expect(getWikiProgress().state).toBe('idle');
  await startWikiBuild(CHOICE);
  await ended();
  await later(2 * QUIET_PERIOD_MS);
  await ended();
  expect(turns()).toBe(1);

  const change = (text: string, after: string) =>
    library.store.execute(
      "UPDATE note_components SET content_text = ?, updated_at = datetime('now', ?) WHERE note_id = 'a'",
      [text, after],
    );
  await change('New', '+1 minute');
  // Less than the quiet period has passed since the change, so nothing starts yet.
  await later(QUIET_PERIOD_MS / 2);
  expect(turns()).toBe(1);
  await later(2 * QUIET_PERIOD_MS);
  await ended();
  expect(turns()).toBe(2);
  // The automatic build carries the model that was chosen for the manual one.
  expect(readJob(null)).toMatchObject({ trigger: 'automatic', state: 'completed', modelId: 'gpt-large' });

  // Something writes into a note all the time.
  await change('Newer', '+24 hours');
  // The last change is dated a day ahead of now, yet the build starts one second past the longest
  // wait.
  await later(LONGEST_WAIT_MS + 1000);
  await ended();
  expect(turns()).toBe(3);
});
