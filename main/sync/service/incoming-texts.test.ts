import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { connectPages } from '#bridge/server/events.ts';
import { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { signInForTest } from '#main/accounts/sign-in/test-sign-in.ts';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { openDocuments } from '#main/documents/open-documents.ts';
import { closeAccountMeetingNotes } from '#main/documents/registry.ts';
import { serveTestWindows, TestWindow } from '#main/documents/test-window.ts';
import { setupNoteOperations } from '#main/notes/operations.ts';
import { notesAlone } from '#main/notes/test-library.ts';
import { getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import { LiveTranscript } from '#main/speech/recording/live-transcript.ts';
import { keepRecordedLines } from '#main/speech/recording/shared-recordings.ts';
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
let runAsBob: SyncServiceOptions['run'];
/** Ann's and Bob's, with the note of their team open. */
let windows: [TestWindow, TestWindow];

beforeAll(() => {
  serveTestWindows();
  setupNoteOperations({ ...notesAlone, openDocuments });
});
beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  const joinWith = (run: SyncServiceOptions['run']): Partial<SyncServiceOptions> => ({
    onTextsReplaced: (texts) => void run(() => joinIncomingTexts(texts)),
    onFetched: joinFetchedTextsInTime(run),
  });
  device = await createTestDevice(joinWith((work) => device.run(work)));
  const { cloud, storePath } = device;
  cloud.sync.addTeamSpace({ id: 'team', name: 'Team', members: [ANN, BOB] });

  const folder = path.join(path.dirname(storePath), 'bob');
  mkdirSync(folder);
  const auth = signInForTest(cloud, folder, BOB);
  const accountId = auth.getCurrentUserId() as string;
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
  await bob.initializeStore();

  const text: RichTextValue = ['Ann: ', 'Bob: '].map((line) => ({
    type: 'p',
    id: line,
    children: [{ text: line }],
  }));
  cloud.sync.write(ANN, 'lecture_notes', 'n', { space_id: 'team', title: 'n', lecture_date: '2026-03-02' });
  cloud.sync.write(ANN, 'note_components', 'c', {
    space_id: 'team',
    note_id: 'n',
    component_type: 'meeting_notes',
    title: '',
    content_text: serializeStoredRichText(text),
  });
  for (const service of [device.service, bob]) {
    expect(await service.claimLocalData()).toMatchObject({ ok: true });
    await soon(async () =>
      expect(await service.getDataStore()?.getAll('SELECT id FROM note_components')).toHaveLength(1),
    );
  }
  windows = [await device.run(() => TestWindow.join('n')), await runAsBob(() => TestWindow.join('n'))];
});
afterEach(async () => {
  for (const { accountId } of [device, bob]) await closeAccountMeetingNotes(accountId as string);
  TestWindow.open.clear();
  connectPages(null);
  await bob.close();
  await device.remove();
  vi.restoreAllMocks();
});

const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 15_000, interval: 20 });

/** As far as the cloud is from most people. */
function slowDownUploads(): void {
  const fetch = AuthService.prototype.authenticatedFetch;
  vi.spyOn(AuthService.prototype, 'authenticatedFetch').mockImplementation(async function (
    this: AuthService,
    ...request
  ) {
    await sleep(200);
    const response = await fetch.apply(this, request);
    await sleep(100);
    return response;
  });
}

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
  await soon(() => expect(ann.text[1]).toBe('Bob: hello'));
  isTyping = false;
  await typing;
});

test('what one has written and the other corrects at once stays corrected', async () => {
  const [ann, other] = windows;
  ann.type('teh end');
  await soon(() => expect(other.text[0]).toBe('Ann: teh end'));
  other.editor.tf.delete({
    at: { anchor: { path: [0, 0], offset: 5 }, focus: { path: [0, 0], offset: 12 } },
  });
  await soon(() => expect(ann.text[0]).toBe('Ann: '));
  ann.type('the end');
  await soon(() => expect(other.text[0]).toBe('Ann: the end'));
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
  const now = Date.now;
  vi.spyOn(Date, 'now').mockImplementation(() => now() + 3_600_000);
  other.type(' and later', 1);
  await other.sent();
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

test('what was written before a crash without a network joins what others wrote later', async () => {
  const [ann, other] = windows;
  device.cloud.disturb('/sync/upload-data', 'drop', 1000);
  ann.type('offline');
  await soon(async () => {
    const row = await device.store.getOptional<{ text: string }>(
      'SELECT content_text AS text FROM note_components',
    );
    expect(row?.text).toContain('offline');
  });
  await closeAccountMeetingNotes(device.accountId);
  await device.service.disconnect();
  device.cloud.calm('/sync/upload-data');
  other.type('later', 1);
  await soon(() => expect(device.cloud.sync.rows('note_components')[0]?.content_text).toContain('later'));

  await device.restart();
  const again = await device.run(() => TestWindow.join('n'));
  await device.service.autoReconnect();
  for (const window of [again, other])
    await soon(() => expect(window.text).toEqual(['Ann: offline', 'Bob: later']));
});

test.each(['diarization', 'standard'] as const)(
  'two people who record into one note at the same time both keep their lines (%s)',
  async (mode) => {
    slowDownUploads();
    const accounts = [device.run, <T>(work: () => T | Promise<T>) => runAsBob(async () => work())] as const;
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
        keepRecordedLines(started);
        return started;
      });
      for (let count = 1; count <= 20; count++) {
        const lines = said(who, count);
        await run(() => transcript.take(mode === 'diarization' ? lines : lines.slice(-1)));
        await sleep(150);
      }
      await run(() => transcript.finish(said(who, 20)));
    };
    await Promise.all([record('Ann', accounts[0]), record('Robert', accounts[1])]);

    const all = [...said('Ann', 20), ...said('Robert', 20)].map(({ text }) => text).sort();
    for (const run of accounts) {
      await soon(async () => {
        const entries = await run(() => getExistingEntries('n'));
        expect(entries.flatMap(({ segments = [] }) => segments.map(({ text }) => text)).sort()).toEqual(all);
      });
    }
    const active = device.cloud.sync
      .rows('note_components')
      .filter((row) => row.component_type === 'transcript' && !row.deleted_at);
    expect(active).toHaveLength(1);
    for (const service of [device.service, bob])
      await soon(async () => expect((await service.listUnappliedWrites()).items).toEqual([]));
  },
);
