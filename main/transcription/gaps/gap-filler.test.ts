import { rmSync } from 'node:fs';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { connectPages } from '#bridge/server/events.ts';
import { findCanonicalRecordingFile } from '#main/audio/files/recording-file.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import {
  listTranscriptGaps,
  recordTranscriptGap,
  updateTranscriptGap,
} from '#main/notes/transcripts/transcript-gaps.ts';
import { getExistingEntries, replaceEntries } from '#main/notes/transcripts/transcript-store.ts';
import { getPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import { parseTranscriptComponentMetadata } from '#shared/transcript/speaker-settings.ts';
import { createImportTest, type ImportTest } from '../test-import.ts';
import { type GapRequest, TranscriptGapFiller } from './gap-filler.ts';
import { forgetSignInWaits } from './gap-requests.ts';

/**
 * Exactly the hole between the two stored lines of 'talk': 'before' ends at 2000 and 'after'
 * starts at 7000.
 */
const GAP_MS = { startMs: 2000, endMs: 7000 };

let notes: ImportTest;
let filler: TranscriptGapFiller;
/**
 * The filler's hooks read these fields at each call, so changing one in the middle of a test takes
 * effect at the filler's next check.
 */
let program: { account: string | null; isRecording: boolean; isOnline: boolean };
let told: string[];
let endings: unknown[];

beforeAll(async () => {
  // Several tests provoke failures, which the filler reports on the console.
  for (const level of ['log', 'debug', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  notes = await createImportTest({ inCloud: true });
  notes.cloud.transcription.hasHighAccuracy = false;
  await notes.addRecordedNote('talk', 8, [[0, 8]]);
});
afterAll(() => notes.remove());
beforeEach(async () => {
  const account = notes.auth.getCurrentUserId();
  program = { account, isRecording: false, isOnline: true };
  filler = new TranscriptGapFiller({
    selectedAccountId: () => program.account,
    runSelected: (work) => notes.inNotes(work),
    isRecording: () => program.isRecording,
    isOnline: () => program.isOnline,
  });
  told = [];
  endings = [];
  notes.recogniser.tellsApart = false;
  // Plays the page: it keeps the event names in order, and an ending only where the payload has
  // one, so plain progress updates leave no trace in endings.
  const send = (event: string, payload: { ending?: unknown }) => {
    told.push(event);
    if (payload.ending) endings.push(payload.ending);
    // Speakers are listened for once the text is there.
    if (event === 'transcription:segmentSaved') notes.recogniser.tellsApart = true;
  };
  const page = { isDestroyed: () => false, send };
  connectPages({ all: () => [page as never], main: () => null });
  notes.recogniser.onSecond = () => {};
  notes.cloud.transcription.secondsLeft = Number.POSITIVE_INFINITY;
  useCloud(true);
  // Clears the gaps an earlier test may have left; otherwise a request for the whole note would
  // fill those too.
  notes.library.database.exec('DROP TABLE IF EXISTS transcript_gaps');
  // Each createdAt is 1,000,000 plus relativeStart. Gaps are left with the same base, so a line
  // filled in at 2000 must get 1,002,000.
  await replaceEntries('talk', [
    { createdAt: 1_000_000, relativeStart: 0, segments: [{ start: 0, end: 2000, text: 'before' }] },
    { createdAt: 1_007_000, relativeStart: 7000, segments: [{ start: 7000, end: 8000, text: 'after' }] },
  ]);
});

const useCloud = (isOn: boolean) => settingsStorage.set('settings', 'cloudTranscriptionEnabled', isOn);
const leaveGap = async (gap: typeof GAP_MS & { language?: string } = GAP_MS) =>
  (await notes.inNotes(() =>
    recordTranscriptGap({ noteId: 'talk', ...gap, sessionId: null, wallClockBaseMs: 1_000_000, wait: null }),
  )) ?? '';
const texts = async () =>
  (await getExistingEntries('talk')).flatMap(({ segments = [] }) => segments.map(({ text }) => text));
const gaps = () => notes.inNotes(() => listTranscriptGaps('talk'));
const metadata = () =>
  parseTranscriptComponentMetadata(
    notes.library.database
      .prepare(`SELECT metadata FROM note_components WHERE component_type = 'transcript'`)
      .get()?.metadata as string,
  );
/**
 * request() marks the filler active before it returns, so this can't see it idle too early. Passes
 * are chained, and it turns idle only after the last one.
 */
const ends = () => vi.waitUntil(() => !filler.isActive, { timeout: 60_000, interval: 20 });
async function fill(wanted: GapRequest): Promise<void> {
  filler.request(program.account, wanted);
  await ends();
}

test('the cloud fills a gap by itself, and the last one makes the note whole', async () => {
  notes.cloud.transcription.write = () => 'missed';
  // Its id isn't in the first request, so it must survive that pass. While it is there the note
  // isn't complete, and no completion time is written.
  const later = await leaveGap({ startMs: 7000, endMs: 8500 });
  await fill({ gapId: await leaveGap() });
  expect(await gaps()).toMatchObject([{ id: later }]);
  expect(await texts()).toEqual(['before', 'missed', 'after']);
  const [, filled] = await getExistingEntries('talk');
  expect(filled).toMatchObject({ createdAt: 1_002_000, relativeStart: 2000, hasSpeakerLabels: false });
  expect(metadata()).not.toHaveProperty('transcriptCompletedAt');
  expect(told).toContain('transcription:segmentSaved');

  await fill({ gapId: later });
  expect(await gaps()).toEqual([]);
  // The gap has no session id, so completing the note falls back to one made from the gap's own
  // id.
  expect(metadata()).toMatchObject({ recordingSessionId: `gap-${later}` });
});

test('a gap is listened to in its own language, where that is known', async () => {
  for (const language of ['fr', undefined]) {
    await fill({ gapId: await leaveGap({ ...GAP_MS, language }) });
    expect(notes.cloud.transcription.heard.at(-1)?.language).toBe(language ?? 'en');
  }
});

test('a long gap is saved as it is written down, each line once', async () => {
  await notes.addRecordedNote('long', 16, [
    [0, 2],
    [5, 8],
    [11, 15],
  ]);
  await replaceEntries('long', []);
  const gap = {
    noteId: 'long',
    startMs: 0,
    endMs: 16_000,
    sessionId: null,
    wallClockBaseMs: null,
    wait: null,
  };
  await notes.inNotes(() => recordTranscriptGap(gap));
  told = [];
  // Only Date is faked. Real timers must go on, since waiting for the filler polls with them.
  vi.useFakeTimers({ toFake: ['Date'] });
  notes.cloud.transcription.write = ({ seconds }) => {
    // Each answer seems to take three seconds, so whatever measures time by Date sees a slow run.
    vi.setSystemTime(Date.now() + 3000);
    // The text is the length of the piece heard: 0–2, 5–8 and 11–15 give '2 s', '3 s' and '4 s'. A
    // piece saved twice or lost would show in the list.
    return `${Math.floor(seconds)} s`;
  };
  await fill({ noteId: 'long' });
  vi.useRealTimers();
  expect(told.filter((event) => event === 'transcription:segmentSaved').length).toBeGreaterThan(1);
  const entries = await getExistingEntries('long');
  expect(entries.flatMap(({ segments = [] }) => segments.map(({ text }) => text))).toEqual([
    '2 s',
    '3 s',
    '4 s',
  ]);
});

test('a gap says what it waits for, and the user may try again', async () => {
  const { transcription } = notes.cloud;
  const gapId = await leaveGap();
  program.isOnline = false;
  await fill({ gapId });
  expect(await gaps()).toMatchObject([{ wait: 'network' }]);
  program.isOnline = true;
  transcription.secondsLeft = 0;
  await fill({ gapId });
  expect(await gaps()).toMatchObject([{ ...GAP_MS, wait: 'quota' }]);
  // Only the user knows that there is more now.
  transcription.secondsLeft = 100;
  // A request by gap id skips a gap that waits for quota, so the seconds left stay untouched.
  // Asking by note id, as below, is the user's own request and isn't held back by a wait.
  await fill({ gapId });
  expect(transcription.secondsLeft).toBe(100);
  // The notes have opened again, so the user has signed in.
  await notes.inNotes(async () => {
    await updateTranscriptGap(gapId, { wait: 'auth' });
    await forgetSignInWaits();
  });
  expect(await gaps()).toMatchObject([{ wait: null }]);
  await fill({ noteId: 'talk' });
  expect(await gaps()).toEqual([]);
});

test('a gap is told as written down only when it was, not when its recording is gone', async () => {
  await leaveGap();
  await fill({ noteId: 'talk' });
  await notes.addRecordedNote('lost', 4, [[0, 4]]);
  const gap = { noteId: 'lost', startMs: 0, endMs: 4000, sessionId: null, wallClockBaseMs: null, wait: null };
  await notes.inNotes(async () => {
    await recordTranscriptGap(gap);
    rmSync((await findCanonicalRecordingFile('lost')) ?? '');
  });
  await fill({ noteId: 'lost' });
  expect(endings).toEqual(['filled', 'dropped']);
});

test('the device fills a gap only when the user asks, and gives its lines the speakers of the note', async () => {
  useCloud(false);
  const gapId = await leaveGap();
  // With the cloud off, a request by gap id is passed over and the gap stays.
  await fill({ gapId });
  expect(await gaps()).toHaveLength(1);

  // The stored lines need a speaker for the new ones to be matched with. Of the first two new
  // lines, one gets the new label SPEAKER_05 and the other is matched to SPEAKER_04.
  await replaceEntries(
    'talk',
    (await getExistingEntries('talk')).map((entry) => ({ ...entry, speaker: 'SPEAKER_04' })),
  );
  await fill({ noteId: 'talk' });
  expect(await gaps()).toEqual([]);
  expect((await texts()).join()).toMatch(/^before,(word \d,){5}after$/);
  const speakers = (await getExistingEntries('talk')).map(({ speaker }) => speaker);
  expect(speakers.slice(1, 3)).toEqual(['SPEAKER_05', 'SPEAKER_04']);
});

test('whoever needs the speech engine, the note or the screen comes first', async () => {
  useCloud(false);
  await leaveGap();
  const before = await texts();
  // Starts a fill and holds it at second 2 with a promise that never settles, so only being made
  // to give way can end it. The handler is then reset, or later fills would hang too.
  const reach = async () => {
    const reached = Promise.withResolvers<void>();
    notes.recogniser.onSecond = (second) => {
      if (second === 2) reached.resolve();
      return second === 2 ? new Promise(() => {}) : undefined;
    };
    filler.request(program.account, { noteId: 'talk' });
    await reached.promise;
    expect(filler.progressFor('talk')).toBeGreaterThan(0);
    notes.recogniser.onSecond = () => {};
  };
  await reach();
  // Another owner loading the pipeline makes the filler give way.
  await getPipelineService().loadPipeline({ ownerId: 'recording' });
  await getPipelineService().closePipeline('recording');
  await ends();

  await reach();
  const { account } = program;
  // The account must change before leaveAccount(), which stops a pass only if it belongs to an
  // account other than the selected one.
  program.account = 'somebody else';
  await filler.leaveAccount();
  await ends();
  program.account = account;

  // A pass that finds a recording running drops its request, so the gap has to be asked for again
  // later.
  program.isRecording = true;
  await fill({ noteId: 'talk' });
  program.isRecording = false;

  // While the note is held for other work, the write fails and the gap is kept.
  const release = acquireNoteWork(account, ['talk'], 'recording');
  await fill({ noteId: 'talk' });
  release();
  expect(await texts()).toEqual(before);
  expect(await gaps()).toMatchObject([{ ...GAP_MS, wait: null }]);

  await fill({ noteId: 'talk' });
  expect(await gaps()).toEqual([]);
});

test('lines and gap are written together or not at all', async () => {
  await leaveGap();
  const before = await texts();
  const { database } = notes.library;
  // Makes deleting the gap fail. That happens in the same transaction as writing the lines, so
  // unchanged text shows that the lines were rolled back with it.
  database.exec(
    `CREATE TRIGGER full_disk BEFORE DELETE ON transcript_gaps BEGIN SELECT RAISE(ABORT, 'full'); END`,
  );
  await fill({ noteId: 'talk' });
  expect(await texts()).toEqual(before);
  database.exec('DROP TRIGGER full_disk');
  await fill({ noteId: 'talk' });
  expect((await texts()).length).toBeGreaterThan(before.length);
});
