import { mkdirSync, utimesSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { signInForTest } from '#main/accounts/sign-in/test-sign-in.ts';
import { beepChunk, CHUNKS_PER_SECOND, findBeeps } from '#main/audio/encoding/test-sound.ts';
import { deleteRecordingAudioRange } from '#main/audio/files/audio-range-cut.ts';
import { rememberSession } from '#main/audio/files/recorded-sessions.ts';
import { RecordingArtifactService } from '#main/audio/files/recording-artifacts.ts';
import { findCanonicalRecordingFile, readRecordingDurationMs } from '#main/audio/files/recording-file.ts';
import { mp3DurationMs } from '#main/audio/files/recording-format.ts';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { appendEntries, getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import { DesktopSyncService } from '../service/desktop-sync-service.ts';
import type { SyncServiceOptions } from '../service/profile.ts';
import { ANN, addOtherDevice, createTestDevice, type TestDevice } from '../service/test-device.ts';

const BOB = 'bob@example.com';
const HOUR = 3_600_000;

type Run = SyncServiceOptions['run'];

let device: TestDevice;
let bob: DesktopSyncService;
let runAsBob: Run;

/** Two people with a note of their team, each on a computer of their own. */
beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  device = await createTestDevice();
  const { cloud, storePath } = device;
  cloud.sync.addTeamSpace({ id: 'team', name: 'Team', members: [ANN, BOB] });
  const storageRoot = path.join(path.dirname(storePath), 'bob');
  for (const root of [storageRoot, device.storageRoot])
    mkdirSync(path.join(root, 'recordings'), { recursive: true });
  const auth = signInForTest(cloud, storageRoot, BOB);
  const accountId = auth.getCurrentUserId() as string;
  runAsBob = async (work) => {
    const dataStore = bob.getDataStore() as DataStore;
    return runWithAccountOperation({ accountId, dataStore, storageRoot, auth }, work);
  };
  bob = new DesktopSyncService({
    ...{ accountId, auth, storageRoot, appVersion: '1.0.0', run: runAsBob },
    storePath: path.join(storageRoot, 'notes.db'),
  });
  await bob.initializeStore();
  cloud.sync.write(ANN, 'lecture_notes', 'n', { space_id: 'team', title: 'n', lecture_date: '2026-03-02' });
  for (const service of [device.service, bob]) {
    expect(await service.claimLocalData()).toMatchObject({ ok: true });
    await soon(async () =>
      expect(await service.getDataStore()?.getAll('SELECT id FROM lecture_notes')).toHaveLength(1),
    );
  }
});
afterEach(async () => {
  await bob.close();
  await device.remove();
  vi.restoreAllMocks();
});

// A file that is being replaced is asked for again after up to a minute.
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 120_000, interval: 100 });

/** A beep and a line each second, as the recorder writes them. */
function record(run: Run, who: string, seconds: number, startedAt: number, firstChunk = 0): Promise<void> {
  return run(async () => {
    const artifacts = new RecordingArtifactService();
    const started = await artifacts.startRecording('n');
    if (!started) throw new Error('The recording did not start');
    const { startResult, offsetMs, componentId } = started;
    const newId = await artifacts.ensureComponent('n', startResult);
    const session = { startedAt, startMs: offsetMs };
    await rememberSession(String(newId ?? componentId), session, { isFirst: newId !== null });
    for (let index = 0; index < seconds * CHUNKS_PER_SECOND; index++)
      void artifacts.addChunk(beepChunk(firstChunk + index));
    expect(await artifacts.stopRecording()).toMatchObject({ status: 'saved' });
    for (let second = 0; second < seconds; second++) {
      const start = offsetMs + second * 1000;
      const segments = [{ start, end: start + 900, text: `${who} ${second + 1}` }];
      await appendEntries('n', [{ createdAt: startedAt + second * 1000, relativeStart: start, segments }]);
    }
  });
}

/** What is said, with the moment at which one hears it in the note's only recording. */
async function heard(run: Run): Promise<string[]> {
  return run(async () => {
    expect(await new NoteComponentsRepository().getNoteComponentsByType('n', 'recording')).toHaveLength(1);
    const lines = (await getExistingEntries('n')).flatMap(({ segments = [] }) => segments);
    const file = (await findCanonicalRecordingFile('n')) ?? '';
    expect(await readRecordingDurationMs(file)).toBeGreaterThan(lines.at(-1)?.end ?? 0);
    const beeps = findBeeps(file);
    expect(lines).toHaveLength(beeps.length);
    // An encoder's own silence hides the very beginning.
    for (const [index, { start }] of lines.entries())
      expect(Math.abs(Number(beeps[index]) - start)).toBeLessThan(100);
    return lines.map(({ text }) => text);
  });
}

const hasSound = (run: Run, seconds: number) =>
  run(async () => {
    const file = (await findCanonicalRecordingFile('n')) ?? '';
    expect(await readRecordingDurationMs(file)).toBeGreaterThan(seconds * 1000);
    expect(findBeeps(file)).toHaveLength(seconds);
  });

const lineCount = (run: Run) => run(async () => (await getExistingEntries('n')).length);

test('a recording that goes on before its earlier sound is here becomes one with it', async () => {
  const said: string[] = [];
  for (const [round, hours] of [3, 1].entries()) {
    // Only the cloud's rows tell of what Ann has recorded, the first time and when she goes on.
    device.cloud.objects.disturb('PUT', 'stall');
    await record(device.run, `Ann ${round}`, 3, Date.now() - hours * HOUR);
    await soon(async () => expect(await lineCount(runAsBob)).toBe(said.length + 3));
    await record(runAsBob, `Bob ${round}`, 2, Date.now() - (hours - 0.5) * HOUR);
    await device.restart();
    await device.service.autoReconnect();
    said.push(
      ...[1, 2, 3].map((line) => `Ann ${round} ${line}`),
      ...[1, 2].map((line) => `Bob ${round} ${line}`),
    );
    for (const run of [runAsBob, device.run]) await soon(async () => expect(await heard(run)).toEqual(said));
  }
});

test('what two record on in one recording without knowing of each other is all heard', async () => {
  await record(device.run, 'Both', 3, Date.now() - 3 * HOUR);
  await soon(() => hasSound(runAsBob, 3));
  await bob.disconnect();
  await record(device.run, 'Ann', 2, Date.now() - 2 * HOUR);
  const ended = new Date(Date.now() - 2 * HOUR);
  await device.run(async () => utimesSync((await findCanonicalRecordingFile('n')) ?? '', ended, ended));
  // It has Ann's sound as well, but none of its own.
  const other = await addOtherDevice(device);
  mkdirSync(path.join(other.storageRoot, 'recordings'), { recursive: true });
  await other.service.autoReconnect();
  await soon(() => hasSound(other.run, 5));
  // Else both would have the same sound.
  await record(runAsBob, 'Bob', 4, Date.now() - HOUR, CHUNKS_PER_SECOND / 2);
  await soon(async () => {
    const [row] = device.cloud.sync.rows('file_refs');
    expect(mp3DurationMs((await device.cloud.objects.read(String(row?.r2_key))).length)).toBeGreaterThan(
      5000,
    );
  });
  await bob.autoReconnect();
  const all = [device.run, runAsBob, other.run];
  for (const run of all) await soon(() => hasSound(run, 9));
  await sleep(1000);
  for (const run of all) {
    await hasSound(run, 9);
    expect(
      await run(() => new NoteComponentsRepository().getNoteComponentsByType('n', 'recording')),
    ).toHaveLength(1);
  }
  await other.service.close();
});

test.each(['is offline', 'has sent it'])(
  'what is recorded on in a recording that somebody else cuts meanwhile is heard after the cut one (who recorded %s)',
  async (who) => {
    const isSent = who === 'has sent it';
    await record(device.run, 'Both', 3, Date.now() - 3 * HOUR);
    await soon(() => hasSound(runAsBob, 3));
    await (isSent ? bob : device.service).disconnect();
    await record(device.run, 'Ann', 2, Date.now() - HOUR);
    const other = await addOtherDevice(device);
    if (isSent) {
      mkdirSync(path.join(other.storageRoot, 'recordings'), { recursive: true });
      await other.service.autoReconnect();
      await soon(() => hasSound(other.run, 5));
    }
    expect(await runAsBob(() => deleteRecordingAudioRange('n', 0, 900))).toMatchObject({ success: true });
    if (isSent) await bob.autoReconnect();
    else await soon(() => hasSound(runAsBob, 2));
    await soon(() =>
      expect(
        device.cloud.sync
          .rows('file_refs')
          .slice(0, 2)
          .map(({ deleted_at }) => Boolean(deleted_at)),
      ).toEqual([true, false]),
    );
    if (!isSent) await device.service.autoReconnect();
    for (const run of [device.run, runAsBob, ...(isSent ? [other.run] : [])])
      await soon(() => hasSound(run, 4));
    await other.service.close();
  },
);
