/*
 * Runs a forced stop against a mixer, a recogniser and a file that end at once, late, with an
 * error or not at all, and checks what the windows and the reports get to hear. One table drives a
 * single test body: a row gives the promises of the three steps and the expected outcome. Time is
 * faked, so the seconds in the rows are exact; a step is given up after 5 of them. At the end the
 * recorder is either idle with its locks released or still stopping.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { safeBroadcast } from '#bridge/server/events.ts';
import { connectAudioSystem } from '#main/audio/capture/audio-system.ts';
import type { RecordingSaveOutcome } from '#main/audio/files/recording-artifacts.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import type { AudioSystem } from '#platform/audio/audio.ts';
import { RecorderState } from './recorder-state.ts';
import type { RecordingNeeds } from './recording-needs.ts';
import { RecordingSession } from './recording-session.ts';
import { SessionCleanup } from './session-cleanup.ts';

vi.mock('#bridge/server/events.ts', () => ({ safeBroadcast: vi.fn() }));
vi.mock('#main/telemetry/analytics.ts', () => ({ trackEvent: vi.fn(), classifyAnalyticsError: () => 'x' }));

// Nobody listens to a microphone here.
connectAudioSystem({} as AudioSystem);

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  // The mocks are shared by the rows: without clearing, the reports of one would be counted in the
  // next.
  vi.clearAllMocks();
});

const after = (seconds: number, error?: Error) =>
  new Promise<void>((resolve, reject) => {
    setTimeout(() => (error ? reject(error) : resolve()), seconds * 1000);
  });
const never = () => new Promise<void>(() => {});
const done = async () => {};

interface Case {
  mixerStops?: () => Promise<void>;
  engineEnds?: () => Promise<void>;
  fileCloses?: () => Promise<void>;
  /** What the windows hear, each with the second in which they do. */
  told: string[];
  /**
   * Only the fields named here are compared, but a report too many or too few fails the row.
   */
  reported: object[];
  /** Where it ends; for ever where only a new start of Orvo helps. */
  phase: 'idle' | 'stopping';
}

const RESTART = 'PIPELINE_RESTART_REQUIRED';
const recovered = { outcome: 'recovered', audio_persistence_outcome: 'succeeded' };

test.each<[string, Case]>([
  ['all goes well', { told: ['0 idle'], reported: [recovered], phase: 'idle' }],
  [
    'the mixer never stops',
    {
      mixerStops: never,
      told: [`5 ${RESTART}`],
      reported: [{ outcome: 'restart_required', timed_out_operation_count: 1 }],
      phase: 'stopping',
    },
  ],
  [
    'the mixer stops late',
    {
      // Past the 5 seconds, but within the 30 that the test lets go by: the restart is asked for
      // at 5, then the late end frees the recorder at 7, without a second report.
      mixerStops: () => after(7),
      told: [`5 ${RESTART}`, '7 idle'],
      reported: [{ outcome: 'restart_required' }],
      phase: 'idle',
    },
  ],
  [
    'the recogniser fails late',
    {
      // A late rejection, unlike a late success, keeps the recorder from ever becoming idle.
      engineEnds: () => after(7, new Error('gone')),
      told: [`5 ${RESTART}`],
      reported: [{ outcome: 'restart_required' }],
      phase: 'stopping',
    },
  ],
  [
    'the recogniser can’t be ended',
    {
      engineEnds: () => Promise.reject(new Error('gone')),
      told: [`0 ${RESTART}`],
      reported: [{ outcome: 'restart_required' }],
      phase: 'stopping',
    },
  ],
  [
    'the file closes late',
    { fileCloses: () => after(8), told: ['8 idle'], reported: [recovered], phase: 'idle' },
  ],
  [
    'the file can’t be saved',
    {
      // A failed save is told and holds nothing up: the recorder is idle within the same second.
      fileCloses: () => Promise.reject(new Error('ENOSPC')),
      told: ['0 RECORDING_PERSISTENCE_FAILED', '0 idle'],
      reported: [{ outcome: 'recovered', audio_persistence_outcome: 'failed', timed_out_operation_count: 0 }],
      phase: 'idle',
    },
  ],
  [
    'mixer and file are late',
    {
      mixerStops: never,
      // The file is closed only after the mixer was given up at 5, so it is done at 5 + 8 = 13,
      // and the restart is asked for then.
      fileCloses: () => after(8),
      told: [`13 ${RESTART}`],
      reported: [{ outcome: 'restart_required', audio_persistence_outcome: 'succeeded' }],
      phase: 'stopping',
    },
  ],
])('a recording is ended by force, and %s', async (_, expected) => {
  const { mixerStops = done, engineEnds = done, fileCloses = done } = expected;
  // Answers every need with a function that gives a settled promise, enough for calls whose result
  // is only waited for.
  const silent = new Proxy({}, { get: () => () => Promise.resolve() }) as RecordingNeeds;
  const recorder = new RecorderState(silent);
  const session = new RecordingSession({ noteId: 'note' }, undefined, 'on_device');
  session.mixer = { clear() {}, stop: mixerStops } as never;
  session.engine = { abort: engineEnds } as never;
  const closeFile = async (): Promise<RecordingSaveOutcome> => {
    await fileCloses();
    // Carries no recording, so the steps for its sound and its gap are skipped.
    return { status: 'not_recording' };
  };
  vi.spyOn(recorder.artifacts, 'stopRecording').mockImplementation(closeFile);
  const freed = vi.fn();
  recorder.begin(session, [freed]);
  const cleanup = new SessionCleanup(recorder);

  const startedAt = Date.now();
  const told: string[] = [];
  vi.mocked(safeBroadcast).mockImplementation((event, payload) => {
    const seconds = Math.round((Date.now() - startedAt) / 1000);
    if (event === 'diarization:diarizationError') told.push(`${seconds} ${payload}`);
    const isStatus = event === 'transcription:recordingStatusChanged';
    // The payload isn't looked at: the phase is read from the recorder at the moment of the
    // broadcast.
    if (isStatus && recorder.getStatus().phase === 'idle') told.push(`${seconds} idle`);
  });
  const recovery = { trigger: 'mixer_error', errorCode: 'X' } as const;
  const stopping = cleanup.forceStop({ preserveAudio: true, recovery });
  // Longer than the slowest row, 13 seconds, so what ends in the background has ended too.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await stopping).toMatchObject({ success: true });

  expect(told).toEqual(expected.told);
  const reports = vi.mocked(trackEvent).mock.calls.filter(([name]) => name.startsWith('audio_pipeline'));
  expect(reports.map(([, fields]) => fields)).toEqual(
    expected.reported.map((one) => expect.objectContaining(one)),
  );
  expect(recorder.phase).toBe(expected.phase);
  expect(freed).toHaveBeenCalledTimes(expected.phase === 'idle' ? 1 : 0);
  // Asking again changes nothing.
  expect(await cleanup.forceStop()).toMatchObject({ success: true, status: { phase: expected.phase } });
});
