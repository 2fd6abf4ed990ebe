/*
 * Runs two sync services, Ann's on a test device and Bob's in a folder beside it, against one test
 * cloud with a shared team space, and checks that what both write ends up whole on either side.
 * Typed letters go from a window into the account's store, up to the cloud and down to the other
 * service, whose hooks join them into the text there. Each test starts with the same note fetched
 * and open for both. Checks on what arrives poll, as uploads, downloads and joining end at no
 * fixed moment.
 */
import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { connectPages } from '#bridge/server/events.ts';
import { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { signInForTest } from '#main/accounts/sign-in/test-sign-in.ts';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { onStoreChange } from '#main/database/store/store-changes.ts';
import { saveComponentText } from '#main/documents/component-texts.ts';
import { openDocuments } from '#main/documents/open-documents.ts';
import { closeAccountMeetingNotes, getMeetingNotesService } from '#main/documents/registry.ts';
import { serveTestWindows, TestWindow } from '#main/documents/test-window.ts';
import { readNoteContentHistory } from '#main/notes/components/content-history.ts';
import { joinDoubledSlideMemos } from '#main/notes/components/doubled-slide-memos.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { setupNoteOperations } from '#main/notes/operations.ts';
import { notesAlone } from '#main/notes/test-library.ts';
import { getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import { LiveTranscript } from '#main/speech/recording/live-transcript.ts';
import { keepRecordedLines } from '#main/speech/recording/shared-recordings.ts';
import { buildNewSlideMemo } from '#shared/notes/slide-annotations.ts';
import { parseStoredRichText, serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { lettersOf, type RichTextValue } from '#shared/rich-text/value.ts';
import { DesktopSyncService } from './desktop-sync-service.ts';
import { joinFetchedTextsInTime } from './fetched-texts.ts';
import { joinIncomingTexts } from './incoming-texts.ts';
import type { SyncServiceOptions } from './profile.ts';
import { ANN, createTestDevice, type TestDevice } from './test-device.ts';

const BOB = 'bob@example.com';

let device: TestDevice;
let bob: DesktopSyncService;
/**
 * Assigned before `bob` exists and handed to his service, so it may look up `bob` only when it is
 * called.
 */
let runAsBob: SyncServiceOptions['run'];
/** Ann's and Bob's, with the note of their team open. */
let windows: [TestWindow, TestWindow];

beforeAll(() => {
  serveTestWindows();
  setupNoteOperations({ ...notesAlone, openDocuments });
});
beforeEach(async () => {
  // Undone by `restoreAllMocks` after each test, like the other spies.
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  // Wires both ways by which foreign text comes in. Each goes through `run`, because the joining
  // finds its store in the account's operation context; for fetched texts, no context means that
  // nothing is joined at all.
  const joinWith = (run: SyncServiceOptions['run']): Partial<SyncServiceOptions> => ({
    onTextsReplaced: (texts) => run(() => joinIncomingTexts(texts)),
    onFetched: joinFetchedTextsInTime(run),
  });
  // Wrapped in a function because `device` is still unset while `createTestDevice` runs; passing
  // `device.run` itself would read it too early.
  device = await createTestDevice(joinWith((work) => device.run(work)));
  const { cloud, storePath } = device;
  cloud.sync.addTeamSpace({ id: 'team', name: 'Team', members: [ANN, BOB] });

  const folder = path.join(path.dirname(storePath), 'bob');
  mkdirSync(folder);
  const auth = signInForTest(cloud, folder, BOB);
  const accountId = auth.getCurrentUserId() as string;
  // Asks for the store at each call, since `getDataStore` answers null until `initializeStore` is
  // through and again after `close`.
  runAsBob = async (work) => {
    const dataStore = bob.getDataStore() as DataStore;
    return runWithAccountOperation({ accountId, dataStore, storageRoot: folder, auth }, work);
  };
  bob = new DesktopSyncService({
    accountId,
    auth,
    storePath: path.join(folder, 'notes.db'),
    storageRoot: folder,
    appVersion: '1.0.0',
    run: runAsBob,
    ...joinWith(runAsBob),
  });
  // Has to come before the claim below: without open notes there is no store to fetch into.
  await bob.initializeStore();

  // The blocks have ids from the start, so both devices know the same two paragraphs. Ann's line
  // is index 0 and Bob's is 1, the same order as in `windows`, which lets tests use one number for
  // the person and the line.
  const text: RichTextValue = ['Ann: ', 'Bob: '].map((line) => ({
    type: 'p',
    id: line,
    children: [{ text: line }],
  }));
  // Written straight into the cloud, so that both devices get the note by download and neither
  // begins with a write of its own waiting.
  cloud.sync.write(ANN, 'lecture_notes', 'n', { space_id: 'team', title: 'n', lecture_date: '2026-03-02' });
  cloud.sync.write(ANN, 'note_components', 'c', {
    space_id: 'team',
    note_id: 'n',
    component_type: 'meeting_notes',
    title: '',
    content_text: serializeStoredRichText(text),
  });
  // A successful claim doesn't mean that the rows have come down, hence the wait for the one
  // component in each store before any window opens.
  for (const service of [device.service, bob]) {
    expect(await service.claimLocalData()).toMatchObject({ ok: true });
    await soon(async () =>
      expect(await service.getDataStore()?.getAll('SELECT id FROM note_components')).toHaveLength(1),
    );
  }
  // Each window joins in the context of its own account. Index 0 is Ann and 1 is Bob, and tests
  // take them apart in this order.
  windows = [await device.run(() => TestWindow.join('n')), await runAsBob(() => TestWindow.join('n'))];
});
// Documents are closed first, while both stores are still open beneath them. The spies go last, so
// the console stays quiet during the closing as well.
afterEach(async () => {
  for (const { accountId } of [device, bob]) await closeAccountMeetingNotes(accountId as string);
  TestWindow.open.clear();
  connectPages(null);
  await bob.close();
  await device.remove();
  vi.restoreAllMocks();
});

/**
 * Repeats the check every 20 ms until it no longer throws, for 15 seconds at most. A check that
 * merely returns false counts as passed, so it has to contain an `expect`.
 */
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 15_000, interval: 20 });

/** As far as the cloud is from most people. */
function slowDownUploads(): void {
  // Taken before the spy is set: looked up inside the replacement, the method would be the
  // replacement itself and call itself without end. Spying on the prototype reaches the sign-ins
  // of both accounts, including those that exist already.
  const fetch = AuthService.prototype.authenticatedFetch;
  vi.spyOn(AuthService.prototype, 'authenticatedFetch').mockImplementation(async function (
    this: AuthService,
    ...request
  ) {
    // Each request takes at least 300 ms, in which a person typing every 25 ms adds about 12
    // letters. The wait after the answer leaves a span of 100 ms in which the cloud has the write
    // and the sender doesn't know it yet.
    await sleep(200);
    const response = await fetch.apply(this, request);
    await sleep(100);
    return response;
  });
}

// Each types 120 letters into their own line, with a pause of 400 ms after every 30th, so that
// saves fall both between letters and into pauses. `lines` grows along with the typing and is
// compared exactly: a lost, doubled or misplaced letter fails.
test('two people write in one note at the same time, and no letter is lost', async () => {
  slowDownUploads();
  const lines = ['Ann: ', 'Bob: '];
  const typing = windows.map(async (window, who) => {
    for (let count = 0; count < 120; count++) {
      const letter = String.fromCharCode(97 + (count % 26));
      lines[who] += letter;
      window.type(letter, who);
      // Saved in pauses, too.
      await sleep(count % 30 === 29 ? 400 : 25);
    }
    await window.sent();
  });
  await Promise.all(typing);
  await soon(() => expect(windows.map(({ text }) => text)).toEqual([lines, lines]));
  // What the cloud refused meanwhile stands in the note.
  for (const service of [device.service, bob])
    await soon(async () => expect((await service.listUnappliedWrites()).items).toEqual([]));
});

// While Ann types, something of hers is waiting to be sent, and the engine holds back what it has
// fetched. Bob's words can then reach her only through `joinFetchedTextsInTime`.
test('who types without a pause over a slow line sees what others write', async () => {
  slowDownUploads();
  const [ann, other] = windows;
  let isTyping = true;
  const typing = (async () => {
    while (isTyping) {
      ann.type('a');
      await sleep(25);
    }
  })();
  await soon(() => expect(other.text[0]).toContain('aaa'));
  other.type('hello', 1);
  // Must come true while the typing loop still runs. Were `isTyping` cleared before this, the
  // queue could empty and the ordinary download would bring the word, which proves nothing here.
  await soon(() => expect(ann.text[1]).toBe('Bob: hello'));
  isTyping = false;
  // Waits for the loop's last round, so that no letter is typed into a document that is being
  // closed.
  await typing;
});

test('what one has written and the other corrects at once stays corrected', async () => {
  const [ann, other] = windows;
  ann.type('teh end');
  await soon(() => expect(other.text[0]).toBe('Ann: teh end'));
  // "Ann: " takes offsets 0 to 4 and "teh end" has 7 letters, so 5 to 12 removes exactly what Ann
  // wrote and leaves her name.
  other.editor.tf.delete({
    at: { anchor: { path: [0, 0], offset: 5 }, focus: { path: [0, 0], offset: 12 } },
  });
  await soon(() => expect(ann.text[0]).toBe('Ann: '));
  ann.type('the end');
  await soon(() => expect(other.text[0]).toBe('Ann: the end'));
  // Counted once both windows agree. Two devices that answered each other's joined text with a new
  // upload would go on for ever; up to two late uploads in the 1.5 seconds are allowed.
  const sent = device.cloud.received('POST', '/sync/upload-data').length;
  await sleep(1500);
  expect(device.cloud.received('POST', '/sync/upload-data').length - sent).toBeLessThan(3);
  expect(windows.map(({ text }) => text)).toEqual([
    ['Ann: the end', 'Bob: '],
    ['Ann: the end', 'Bob: '],
  ]);
});

test('what two people write for long without a network is whole, also when neither has the note open then', async () => {
  await Promise.all([device.service.disconnect(), bob.disconnect()]);
  const [ann, other] = windows;
  ann.type('all of this');
  other.type('first', 1);
  await Promise.all([ann.sent(), other.sent()]);
  await sleep(1000);
  // Keeps the real clock for the spy to call, then moves it on by 3,600,000 ms, one hour. Bob's
  // second piece is thus written long after the first, without the test waiting for it.
  const now = Date.now;
  vi.spyOn(Date, 'now').mockImplementation(() => now() + 3_600_000);
  other.type(' and later', 1);
  await other.sent();
  // With both documents closed before the network returns, no open window can do the joining. That
  // is why the result is read from the stores and not from `windows`.
  for (const { accountId } of [device, bob]) await closeAccountMeetingNotes(accountId as string);
  for (const service of [device.service, bob]) await service.autoReconnect();
  for (const service of [device.service, bob]) {
    await soon(async () => {
      const row = await service
        .getDataStore()
        ?.getOptional<{ text: string }>('SELECT content_text AS text FROM note_components');
      expect(parseStoredRichText(row?.text).map(lettersOf)).toEqual([
        'Ann: all of this',
        'Bob: first and later',
      ]);
    });
    await soon(async () => expect((await service.listUnappliedWrites()).items).toEqual([]));
  }
});

test.each(['at the same moment', 'without a network'])(
  'the first words that two people write into a new note %s stand there once, whoever made its text',
  async (when) => {
    const runs = [device.run, runAsBob];
    const services = [device.service, bob];
    // Tells the open documents about each store change in the context of the account it came from.
    // Nobody waits for this call, so its failure is caught here; `stop` ends the listening when
    // the test is through.
    const stop = onStoreChange(({ accountId }) => {
      const run = runs[accountId === device.accountId ? 0 : 1];
      run?.(async () => getMeetingNotesService().onStoredNoteComponentsChanged()).catch(() => {});
    });
    const textsIn = (service: DesktopSyncService) =>
      service.getDataStore()?.getAll("SELECT id FROM note_components WHERE note_id = 'new'");
    const note = { space_id: 'team', title: 'new', lecture_date: '2026-03-02' };
    // Only the note is written, without a text, so whoever opens it first has to make one. Both
    // devices could do so at once.
    device.cloud.sync.write(ANN, 'lecture_notes', 'new', note);
    for (const service of services)
      await soon(async () =>
        expect(await service.getDataStore()?.getAll('SELECT id FROM lecture_notes')).toHaveLength(2),
      );
    const isOffline = when === 'without a network';
    // Only after both have the note; a device cut off earlier could not open it.
    if (isOffline) await Promise.all(services.map((service) => service.disconnect()));
    const open = () => Promise.all(runs.map((run) => run(() => TestWindow.join('new'))));
    let pages = await open();
    for (const [who, page] of pages.entries()) page.type(['Ann’s', 'Bob’s'][who] as string);
    await Promise.all(pages.map((page) => page.sent()));
    if (isOffline) {
      for (const { accountId } of [device, bob]) await closeAccountMeetingNotes(accountId as string);
      for (const service of services) await service.autoReconnect();
      // Each device made a text of its own while offline, so both stores hold two rows once they
      // have synced. The pages are opened again only then, with both texts there to be joined.
      for (const service of services) await soon(async () => expect(await textsIn(service)).toHaveLength(2));
      pages = await open();
    }
    // Picks out whole words and sorts them, so that neither line nor order matters but repetition
    // does: text that was joined twice would give "Ann’s" two times and fail.
    const words = () =>
      pages.map(({ text }) =>
        text
          .join('\n')
          .match(/Ann’s|Bob’s|!/g)
          ?.sort(),
      );
    await soon(() =>
      expect(words()).toEqual([
        ['Ann’s', 'Bob’s'],
        ['Ann’s', 'Bob’s'],
      ]),
    );
    // They go on in one document.
    for (const page of pages) page.type('!');
    await Promise.all(pages.map((page) => page.sent()));
    // Two exclamation marks on both pages, one from each person, show that the pages edit the same
    // text. They sort before the letters.
    await soon(() =>
      expect(words()).toEqual([
        ['!', '!', 'Ann’s', 'Bob’s'],
        ['!', '!', 'Ann’s', 'Bob’s'],
      ]),
    );
    // The sorted words say nothing about order, so the lines themselves are compared as well.
    expect(pages[0]?.text).toEqual(pages[1]?.text);
    stop();
  },
);

test('what two people write at once stands there once also after another program has saved the text without its document', async () => {
  const { cloud } = device;
  const stored = () => parseStoredRichText(String(cloud.sync.rows('note_components')[0]?.content_text));
  const shows = (...lines: string[]) =>
    soon(() => expect(windows.map(({ text }) => text)).toEqual([lines, lines]));
  const [ann, other] = windows;
  ann.type('1');
  // The cloud must have the "1" before `writeElsewhere` reads the text there, or the other program
  // would save a text without it and so take it away.
  await soon(() => expect(stored().map(lettersOf)).toEqual(['Ann: 1', 'Bob: ']));
  await shows('Ann: 1', 'Bob: ');
  // Adds letters to Bob's line in the cloud's copy and hands over `content_text` alone, without
  // the metadata that belongs to it.
  const writeElsewhere = (letters: string) => {
    const text = stored();
    (text[1]?.children[0] as { text: string }).text += letters;
    cloud.sync.write(ANN, 'note_components', 'c', { content_text: serializeStoredRichText(text) });
  };
  writeElsewhere('else');
  await shows('Ann: 1', 'Bob: else');
  // Now both sides move apart: Ann adds "2" offline while the other program turns "else" into
  // "elsewhere". After reconnecting, "12" and "elsewhere" must both stand there.
  await device.service.disconnect();
  ann.type('2');
  await ann.sent();
  await sleep(600);
  writeElsewhere('where');
  await device.service.autoReconnect();
  await shows('Ann: 12', 'Bob: elsewhere');

  slowDownUploads();
  const words: string[] = [];
  for (let round = 0; round < 6; round++) {
    for (const [who, window] of windows.entries()) {
      words.push(`${'ab'[who]}${round}`);
      window.type(` ${words.at(-1)}`);
    }
    // In the midst of the typing Bob's window removes the first two letters, so "Ann:" becomes
    // "n:". This is the first word expected below, and it shows that a deletion isn't brought back
    // by a join.
    if (round === 3)
      other.editor.tf.delete({
        at: { anchor: { path: [0, 0], offset: 0 }, focus: { path: [0, 0], offset: 2 } },
      });
    await sleep(600);
  }
  await soon(() => {
    const [line = '', ...others] = ann.text;
    // Both type into the same line, and whose word comes first depends on timing; hence the
    // sorting. The line must hold "n:", "12" and the twelve words from "a0" to "b5", each once.
    expect([line.split(' ').sort(), others]).toEqual([['n:', '12', ...words].sort(), ['Bob: elsewhere']]);
    expect(other.text).toEqual(ann.text);
  });
});

test('a document goes up with its text, also where that is the same as before', async () => {
  const [ann] = windows;
  const sent: Record<string, unknown>[] = [];
  // Refuses nothing, as it answers false for each write; it serves to listen to what goes up.
  device.cloud.sync.refuseUploads(({ opData }) => {
    sent.push(opData);
    return false;
  });
  ann.type('a');
  await soon(() =>
    expect(sent).toContainEqual(expect.objectContaining({ content_text: expect.any(String) })),
  );
  // Emptied in place, since the callback above keeps adding to this same array.
  sent.length = 0;
  // Changes the metadata and leaves the text as it is. The single upload that follows must carry
  // both, so that the cloud doesn't get a document without the text that goes with it.
  await device.store.execute("UPDATE note_components SET metadata = json_set(metadata, '$.read', 1)");
  await soon(() => expect(sent).toHaveLength(1));
  const [text] = parseStoredRichText(String(sent[0]?.content_text));
  expect([lettersOf(text as RichTextValue[number]), sent[0]?.metadata]).toEqual([
    'Ann: a',
    expect.stringContaining('"read":1'),
  ]);
});

test('what was written before a crash without a network joins what others wrote later', async () => {
  const [ann, other] = windows;
  device.cloud.disturb('/sync/upload-data', 'drop', 1000);
  ann.type('offline');
  // Waits until the store itself holds the word. What is only in the open document would not
  // outlast the restart, and the test is about what was saved.
  await soon(async () => {
    const row = await device.store.getOptional<{ text: string }>(
      'SELECT content_text AS text FROM note_components',
    );
    expect(row?.text).toContain('offline');
  });
  await closeAccountMeetingNotes(device.accountId);
  // Ann is disconnected before the uploads are let through again. The other way round, her text
  // could reach the cloud ahead of Bob's, and there would be nothing later to join.
  await device.service.disconnect();
  device.cloud.calm('/sync/upload-data');
  other.type('later', 1);
  await soon(() => expect(device.cloud.sync.rows('note_components')[0]?.content_text).toContain('later'));

  await device.restart();
  // The window from the setup belongs to the document that was closed, so the note is opened anew
  // to see what Ann gets after the restart.
  const again = await device.run(() => TestWindow.join('n'));
  await device.service.autoReconnect();
  for (const window of [again, other])
    await soon(() => expect(window.text).toEqual(['Ann: offline', 'Bob: later']));
});

test('what was written without a network in a note that is closed joins a text that another program has saved alone', async () => {
  const { cloud, service, accountId } = device;
  const [ann, other] = windows;
  const stored = () => parseStoredRichText(String(cloud.sync.rows('note_components')[0]?.content_text));
  ann.type('both');
  await soon(() => expect(other.text).toEqual(['Ann: both', 'Bob: ']));
  await soon(() => expect(stored().map(lettersOf)).toEqual(['Ann: both', 'Bob: ']));
  await service.disconnect();
  ann.type(' offline');
  await ann.sent();
  await closeAccountMeetingNotes(accountId);
  // The cloud still has "Ann: both", since Ann has been offline. The other program takes out
  // "both" and adds to Bob's line, while her closed note holds "Ann: both offline".
  const text = stored();
  (text[0]?.children[0] as { text: string }).text = 'Ann: ';
  (text[1]?.children[0] as { text: string }).text += 'elsewhere';
  cloud.sync.write(ANN, 'note_components', 'c', { content_text: serializeStoredRichText(text) });
  await service.autoReconnect();
  // The two spaces are right: one follows the colon, and the other is the one Ann typed before
  // "offline". The word between them stays deleted, though her own copy still had it.
  await soon(() => expect(other.text).toEqual(['Ann:  offline', 'Bob: elsewhere']));
  expect((await device.run(() => TestWindow.join('n'))).text).toEqual(other.text);
  await soon(async () => expect((await service.listUnappliedWrites()).items).toEqual([]));
});

const paragraphs = (...lines: string[]) =>
  serializeStoredRichText(lines.map((text) => ({ type: 'p', children: [{ text }] })));
/** As a window shows it: it gives ids of its own to blocks that were stored without. */
const opened = (text: string, who: string) =>
  serializeStoredRichText(parseStoredRichText(text).map((block, at) => ({ id: `${who}${at}`, ...block })));

/** A window in which one person writes a text that is saved whole. */
class OtherText {
  shown: string;
  /**
   * The text as of the last successful save, handed over with the new one so that the save can
   * tell what was written here from what came in meanwhile.
   */
  #base: string;
  readonly #who: string;
  readonly #run: SyncServiceOptions['run'];
  /**
   * Decides the format, too: "comment" stands for plain lines, and any other id for rich text.
   */
  readonly #id: string;

  constructor(who: string, run: SyncServiceOptions['run'], id: string, stored: string) {
    this.#who = who;
    this.#run = run;
    this.#id = id;
    // Blocks stored without ids get some made from the person's name, so two windows on the same
    // text begin with different ids for the same paragraph.
    this.shown = id === 'comment' ? stored : opened(stored, who);
    this.#base = this.shown;
  }

  /**
   * Adds letters to one line and saves the whole text. When the save answers with a joined text,
   * the window shows that from then on, and the next letters build on it. Calls have to follow one
   * another, since each starts from what the last one left.
   */
  async write(line: number, letters: string): Promise<void> {
    if (this.#id === 'comment') {
      const lines = this.shown.split('\n');
      lines[line] += letters;
      this.shown = lines.join('\n');
    } else {
      const value = parseStoredRichText(this.shown);
      (value[line]?.children[0] as { text: string }).text += letters;
      this.shown = serializeStoredRichText(value);
    }
    const { joined } = (await this.#run(() => saveComponentText(this.#id, this.shown, this.#base))) ?? {};
    if (joined !== undefined) this.shown = this.#id === 'comment' ? joined : opened(joined, this.#who);
    // Not reached when the save fails. The letter then stays in `shown` while the base is still
    // the old one, so the next save brings it along once more.
    this.#base = this.shown;
  }
}

/**
 * Rich text is stored as a JSON array and is known by its opening bracket; anything else is split
 * as plain lines. A missing row gives undefined, which makes a polling check try again.
 */
const linesIn = (text: string | null | undefined) =>
  text?.startsWith('[') ? parseStoredRichText(text).map(lettersOf) : text?.split('\n');

test.each(['summary', 'slide_memo', 'slide_comment'])(
  'a %s that two people write in at once holds the words of both, offline and online',
  async (component_type) => {
    // `OtherText` goes by this id, so a slide comment must be called "comment" to be treated as
    // plain text.
    const id = component_type === 'slide_comment' ? 'comment' : 'text';
    const start = id === 'comment' ? 'Ann: \nBob: ' : paragraphs('Ann: ', 'Bob: ');
    device.cloud.sync.write(ANN, 'note_components', id, {
      space_id: 'team',
      note_id: 'n',
      component_type,
      title: '',
      metadata: '{"slidesComponentId":"pdf","slideIndex":1}',
      content_text: start,
    });
    const textOf = async (service: DesktopSyncService) => {
      const row = await service
        .getDataStore()
        ?.getOptional<{ text: string }>('SELECT content_text AS text FROM note_components WHERE id = ?', [
          id,
        ]);
      return linesIn(row?.text);
    };
    const services = [device.service, bob];
    for (const service of services)
      await soon(async () => expect(await textOf(service)).toEqual(['Ann: ', 'Bob: ']));
    slowDownUploads();
    const [ann, other] = [
      new OtherText('a', (work) => device.run(work), id, start),
      new OtherText('b', runAsBob, id, start),
    ];
    // Saves after each letter, as a whole text every time. "heat" makes four saves, which cross
    // with Bob's four for "work".
    const type = async (text: OtherText, line: number, letters: string) => {
      for (const letter of letters) {
        await text.write(line, letter);
        await sleep(40);
      }
    };
    await Promise.all([type(ann, 0, 'heat'), type(other, 1, 'work')]);
    const both = ['Ann: heat', 'Bob: work'];
    for (const service of services) await soon(async () => expect(await textOf(service)).toEqual(both));

    // The one who was quicker is offline for longer.
    await Promise.all(services.map((service) => service.disconnect()));
    await type(ann, 0, ' first');
    await type(other, 1, ' later');
    // Bob's later words are in the cloud before Ann's earlier ones arrive. Keeping just one
    // version, by time of writing or by time of arrival, would lose somebody's line.
    await bob.autoReconnect();
    await sleep(500);
    await device.service.autoReconnect();
    for (const service of services) {
      await soon(async () => expect(await textOf(service)).toEqual(['Ann: heat first', 'Bob: work later']));
      await soon(async () => expect((await service.listUnappliedWrites()).items).toEqual([]));
    }
  },
);

test('two memos that were begun on the same page at the same time become one, with all that either holds', async () => {
  slowDownUploads();
  const accounts = [
    { service: device.service, run: <T>(work: () => Promise<T>) => device.run(work), words: 'Ann’s' },
    { service: bob, run: <T>(work: () => Promise<T>) => runAsBob(work), words: 'Bob’s' },
  ];
  const memos = ({ service }: { service: DesktopSyncService }) =>
    service
      .getDataStore()
      ?.getAll<{ id: string; content_text: string }>(
        "SELECT id, content_text FROM note_components WHERE component_type = 'slide_memo' AND deleted_at IS NULL",
      );
  // Both memos name the same page of the same slides but are separate rows, made before either
  // device knows of the other's.
  const created = await Promise.all(
    accounts.map(({ run, words }) =>
      run(() =>
        DatabaseService.getInstance().noteComponents.createNoteComponent({
          note_id: 'n',
          ...buildNewSlideMemo({ slidesComponentId: 'pdf', slideIndex: 1 }),
          content_text: opened(paragraphs(words), words),
        }),
      ),
    ),
  );
  // Each writes on while the other device makes one of both.
  await Promise.all(
    accounts.map(async ({ run, service, words }, who) => {
      // Opened with the same name as the stored text above, so the block ids match: Ann's first
      // block is "Ann’s0" in both.
      const text = new OtherText(words, run, String(created[who]?.id), paragraphs(words));
      for (const letter of ' own') {
        // The memo may be joined into the other one between two letters, so a failing save doesn't
        // end the typing.
        await text.write(0, letter).catch(() => {});
        await sleep(150);
        await run(() => joinDoubledSlideMemos(service.getDataStore() as DataStore));
      }
    }),
  );
  for (const account of accounts) {
    await soon(async () => {
      // Joined again at each try, because the other device's memo or its last letters may have
      // come down only after the previous one.
      await account.run(() => joinDoubledSlideMemos(account.service.getDataStore() as DataStore));
      const [memo, ...others] = (await memos(account)) ?? [];
      expect(others).toEqual([]);
      // Sorted, as it isn't settled whose line comes first in the joined memo.
      expect(linesIn(memo?.content_text)?.sort()).toEqual(['Ann’s own', 'Bob’s own']);
    });
  }
});

test('what was said and written here can be read back when others overwrite it, each time but once', async () => {
  const transcript = (...lines: string[]) =>
    JSON.stringify([{ segments: lines.map((text, at) => ({ start: at, end: at + 1, text })) }]);
  const write = (content_text: string) =>
    device.cloud.sync.write(BOB, 'note_components', 't', {
      space_id: 'team',
      note_id: 'n',
      component_type: 'transcript',
      title: '',
      content_text,
    });
  const stored = async () =>
    (
      await device.store.getOptional<{ text: string }>(
        "SELECT content_text AS text FROM note_components WHERE id = 't'",
      )
    )?.text;
  // Overwrites the transcript in the cloud as Bob and waits until Ann's store has exactly this
  // text, so that each replacement has arrived before the next step.
  const replaceHere = async (by: string) => {
    write(by);
    await soon(async () => expect(await stored()).toBe(by));
  };
  const kept = async () =>
    (await device.run(() => readNoteContentHistory('t'))).map(({ contentText }) => contentText);
  await replaceHere(transcript('Hello', 'Rodger'));
  const corrected = transcript('Hello', 'Roger');
  await device.store.execute("UPDATE note_components SET content_text = ? WHERE id = 't'", [corrected]);
  // Ann's correction must be in the cloud before Bob writes over it; while it waited to be sent,
  // the download would be held back.
  await soon(() =>
    expect(device.cloud.sync.rows('note_components').find(({ id }) => id === 't')?.content_text).toBe(
      corrected,
    ),
  );
  await replaceHere(transcript('Hello', 'Rodger', 'Bye'));
  // Only "Roger", which was written here, is kept. Bob's own "Rodger" was replaced here as well
  // but doesn't belong in the history.
  await soon(async () => expect(await kept()).toEqual([corrected]));
  // They go on with their own.
  for (const last of ['By', 'Bye now']) await replaceHere(transcript('Hello', last));
  // That nothing is added can't be polled for, as it is true at once; the pause gives a wrong
  // entry time to appear.
  await sleep(200);
  expect(await kept()).toEqual([corrected]);

  // Orvo ends between the download and the joining.
  await closeAccountMeetingNotes(device.accountId);
  // The rejecting hook stands for an app that ends after the download, before the replaced text is
  // put into the history.
  await device.restart({ onTextsReplaced: () => Promise.reject(new Error('The account is being left')) });
  await device.service.autoReconnect();
  const last = transcript('Hello', 'Bye then');
  await device.store.execute("UPDATE note_components SET content_text = ? WHERE id = 't'", [last]);
  await soon(() =>
    expect(device.cloud.sync.rows('note_components').find(({ id }) => id === 't')?.content_text).toBe(last),
  );
  await replaceHere(transcript('Hello'));
  await sleep(200);
  expect(await kept()).toEqual([corrected]);
  // Opening the notes tells once more of the replaced texts that are left over, this time to a
  // hook that works. The older correction isn't added again, and the table of texts still to be
  // told ends up empty.
  await device.restart();
  await soon(async () => expect(await kept()).toEqual([last, corrected]));
  await soon(async () =>
    expect(await device.store.getAll('SELECT 1 FROM desktop_sync_replaced_texts')).toEqual([]),
  );
});

test('what somebody was writing in a note that another device deletes can be read back, if the trash lacks it', async () => {
  const stored = (text: string) => ({ text, metadata: null });
  const text = { componentId: 'late', noteId: 'gone', isOwn: true, after: stored('Text of gone') };
  await device.store.execute(
    "INSERT INTO lecture_notes (id, lecture_date, deleted_at) VALUES ('gone', '2026-03-02', '2026-03-02')",
  );
  await device.store.execute(
    `INSERT INTO note_components (id, note_id, component_type, title, deleted_at)
      VALUES ('late', 'gone', 'summary', '', '2026-03-02')`,
  );
  // The deleted row keeps "Text of gone". The first text, "Text of", is wholly contained in that
  // and needs no entry; the second has ", and more" besides, which would be lost.
  await device.run(() =>
    joinIncomingTexts([
      { ...text, before: stored('Text of') },
      { ...text, before: stored('Text of gone, and more') },
    ]),
  );
  const history = await device.run(() => readNoteContentHistory('late'));
  expect(history.map(({ contentText }) => contentText)).toEqual(['Text of gone, and more']);
});

test.each(['diarization', 'standard'] as const)(
  'two people who record into one note at the same time both keep their lines (%s)',
  async (mode) => {
    slowDownUploads();
    const accounts = [device.run, <T>(work: () => T | Promise<T>) => runAsBob(async () => work())] as const;
    // The length of the name shifts the start, so the second lines begin at 1003 for Ann and 1006
    // for Robert. The two recordings overlap throughout but share no start time.
    const said = (who: string, count: number) =>
      Array.from({ length: count }, (_, index) => ({
        start: index * 1000 + who.length,
        end: index * 1000 + 900,
        text: `${who} ${index + 1}`,
        ...(mode === 'diarization' && { speaker: 'SPEAKER_00' }),
      }));
    const record = async (who: string, run: (typeof accounts)[number]) => {
      const transcript = await run(() => {
        const started = new LiveTranscript({
          noteId: 'n',
          mode,
          startedAt: Date.now(),
          appendOffsetMs: 0,
          speakerOffset: 0,
          targetLanguage: null,
          translate: async (segments) => segments,
          isOver: () => false,
          hasToldSpeakers: () => false,
          onSaved() {},
        });
        // Registered in the same step in which the transcript is made, before it takes its first
        // line.
        keepRecordedLines(started);
        return started;
      });
      for (let count = 1; count <= 20; count++) {
        const lines = said(who, count);
        // With speakers told apart, each round hands over all lines so far; otherwise just the
        // newest. In round 3 that is three lines or one.
        await run(() => transcript.take(mode === 'diarization' ? lines : lines.slice(-1)));
        await sleep(150);
      }
      // Gives all 20 lines again at the end, which must not double those already taken.
      await run(() => transcript.finish(said(who, 20)));
    };
    await Promise.all([record('Ann', accounts[0]), record('Robert', accounts[1])]);

    const all = [...said('Ann', 20), ...said('Robert', 20)].map(({ text }) => text).sort();
    for (const run of accounts) {
      await soon(async () => {
        const entries = await run(() => getExistingEntries('n'));
        // Exactly 40 lines on each device. Sorting leaves their order open, but a missing or
        // repeated line fails.
        expect(entries.flatMap(({ segments = [] }) => segments.map(({ text }) => text)).sort()).toEqual(all);
      });
    }
    const active = device.cloud.sync
      .rows('note_components')
      .filter((row) => row.component_type === 'transcript' && !row.deleted_at);
    // Both recordings must end in one transcript; another that was begun may remain only as a
    // deleted row.
    expect(active).toHaveLength(1);
    for (const service of [device.service, bob])
      await soon(async () => expect((await service.listUnappliedWrites()).items).toEqual([]));
  },
);
