/*
 * Drives a real LiveRecording, with a real ScreenRecordingController, against a core that lives in
 * memory. Before each test a new core is made and the recording begins to follow it, so the tests
 * share no state. A test then calls start, stop or forceStop, or has the core push a status or a
 * failure by itself. What counts afterwards is the state the window would show and which calls
 * reached the core. Single answers are replaced by mocks to bring about refusals, hangs and late
 * replies.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { IDLE_RECORDING_STATUS, type RecordingStatus } from '#shared/recording/recording-status.ts';
import { LiveRecording, type LiveRecordingNeeds } from './live-recording.ts';
import { ScreenRecordingController } from './video/screen-recording-controller.ts';

/**
 * The change is spread last and so wins: running({ phase: 'stopping' }) is still isRecording with
 * note "biology". The startedAt of 1000 lies far in the past, which the test of the video's offset
 * relies on.
 */
const running = (change: Partial<RecordingStatus> = {}): RecordingStatus => ({
  ...IDLE_RECORDING_STATUS,
  phase: 'recording',
  isRecording: true,
  noteId: 'biology',
  startedAt: 1000,
  ...change,
});

/** Answers as the core does, with the order and the refusals that a test sets. */
function createCore() {
  // Shared by the functions below: tell replaces it, and the answers read it when they return, so
  // an answer carries the status told last.
  let status = IDLE_RECORDING_STATUS;
  const listeners = {
    status: new Set<(status: RecordingStatus) => void>(),
    error: new Set<(message: string | null) => void>(),
  };
  // The function given back removes the listener, which is what follow() collects to end its
  // subscriptions.
  const listenTo =
    <T>(set: Set<T>) =>
    (listener: T) => {
      set.add(listener);
      return () => set.delete(listener);
    };
  // The status is stored before the listeners hear of it, so one that asks back at once gets the
  // new one.
  const tell = (next: RecordingStatus) => {
    status = next;
    for (const listener of listeners.status) listener(next);
  };
  const transcription = {
    getRecordingStatus: vi.fn(async () => status),
    startRecording: vi.fn(async ({ noteId }: { noteId: string }): Promise<unknown> => {
      // Both statuses are pushed before the answer returns, so LiveRecording meets the same
      // recording twice: by event, then by answer.
      tell(running({ noteId, phase: 'starting' }));
      await sleep(5);
      tell(running({ noteId }));
      return { success: true, status, sessionId: 's', recordingOffsetMs: 90_000 };
    }),
    stopRecording: vi.fn(async (): Promise<unknown> => {
      tell(running({ phase: 'stopping' }));
      await sleep(5);
      tell(IDLE_RECORDING_STATUS);
      return { success: true, status };
    }),
    forceStop: vi.fn(async (): Promise<unknown> => {
      tell(IDLE_RECORDING_STATUS);
      return { success: true, status };
    }),
    onSegmentSaved: () => () => {},
    onRecordingStatusChanged: listenTo(listeners.status),
  };
  const screenRecording = {
    listSources: vi.fn(async () => [
      { id: 'window:7', name: 'Slides', kind: 'window', thumbnailDataUrl: '' },
    ]),
    prepare: vi.fn(async (_request: unknown) => ({ sessionId: 'film' })),
    finish: vi.fn(async () => ({ componentId: 'video', fileName: 'meeting.mp4' })),
    abort: vi.fn(async () => {}),
  };
  return {
    tell,
    // A null says that the earlier failure has passed.
    fail: (message: string | null) => {
      for (const listener of listeners.error) listener(message);
    },
    transcription,
    screenRecording,
    needs: {
      transcription,
      diarization: { onDiarizationError: listenTo(listeners.error) },
      forAccount: vi.fn(() => ({ recording: transcription })),
    } as unknown as LiveRecordingNeeds['core'],
  };
}

const config = { noteId: 'biology', lectureLanguage: 'en' };
/**
 * The id differs from the "window:7" that listSources offers and only the name agrees, so the
 * filming test passes only if the window is found again by its name.
 */
const video = { sourceId: 'window:3', sourceName: 'Slides' };

let core: ReturnType<typeof createCore>;
let recording: LiveRecording;
let videoFailures: string[];

beforeEach(() => {
  core = createCore();
  videoFailures = [];
  recording = new LiveRecording({
    core: core.needs,
    video: new ScreenRecordingController(core.screenRecording as never, () => {}),
    onTranscriptChanged: () => {},
    onVideoFailed: (what) => videoFailures.push(what),
    texts: () => ({ startFailed: 'no start', stopFailed: 'no stop', noMicrophone: 'no microphone' }),
  });
  // Without this the statuses and failures pushed by the core would reach nobody.
  recording.follow();
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
});

test('two quick presses start one recording, which goes on when the window knows no more of it', async () => {
  const first = recording.start({ config });
  // The other note makes a wrong winner visible: the first call marks the start as under way
  // before its first await, so this one returns at once.
  const second = recording.start({ config: { ...config, noteId: 'history' } });
  // Nothing has been awaited yet, so this holds only because start() changes the state
  // synchronously.
  expect(recording.getState()).toMatchObject({ isStarting: true, isRecording: false });
  await Promise.all([first, second]);
  expect(core.transcription.startRecording).toHaveBeenCalledTimes(1);
  expect(recording.getState()).toMatchObject({
    isRecording: true,
    isStarting: false,
    recordingNoteId: 'biology',
  });

  // This window asked for no stop. The first "stopping" status sets the start time of the stop,
  // and later ones must keep it.
  core.tell(running({ phase: 'stopping' }));
  const { stoppingStartTime } = recording.getState();
  // Time has to pass, or a start time taken anew could be the same number by chance.
  await sleep(5);
  core.tell(running({ phase: 'stopping', networkCatchUp: { waiting: true, backlogSeconds: 4 } }));
  expect(recording.getState()).toMatchObject({ isStopping: true, stoppingStartTime });
  core.tell(IDLE_RECORDING_STATUS);
  expect(recording.getState()).toMatchObject({ isRecording: false, isStopping: false, networkCatchUp: null });
});

test('a recording that somebody else began shows in place of a new one', async () => {
  // follow() has already asked and heard "idle", so only the check inside start() meets this
  // recording.
  core.transcription.getRecordingStatus.mockResolvedValue(running({ noteId: 'history' }));
  await recording.start({ config });
  expect(core.transcription.startRecording).not.toHaveBeenCalled();
  expect(recording.getState()).toMatchObject({ isRecording: true, recordingNoteId: 'history', error: null });
});

test('what is left of an earlier recording is ended once; a second refusal is told', async () => {
  // Not limited to one call, so the retry is refused too. The status isn't recording, which marks
  // a leftover and not a recording to show: refusal, forceStop, second refusal, error.
  core.transcription.startRecording.mockResolvedValue({
    success: false,
    error: 'Already recording',
    errorCode: 'already_recording',
    status: { ...IDLE_RECORDING_STATUS, phase: 'stopping' },
  });
  await recording.start({ config });
  expect(core.transcription.startRecording).toHaveBeenCalledTimes(2);
  expect(core.transcription.forceStop).toHaveBeenCalledTimes(1);
  expect(recording.getState()).toMatchObject({
    isStarting: false,
    error: { raw: 'Already recording', during: 'start' },
  });
});

test('a failure tells whether the start, the recording or its stop went wrong', async () => {
  // Holds for one call only, so the third start in this test gets the core's normal answer.
  core.transcription.startRecording.mockResolvedValueOnce({
    success: false,
    error: 'busy',
    status: IDLE_RECORDING_STATUS,
  });
  await recording.start({ config });
  // toEqual passes over the errorCode, which is present but undefined.
  expect(recording.getState().error).toEqual({ raw: 'busy', during: 'start' });

  core.transcription.startRecording.mockResolvedValueOnce({
    success: false,
    error: 'Recording start cancelled',
    errorCode: 'recording_start_cancelled',
    status: IDLE_RECORDING_STATUS,
  });
  await recording.start({ config });
  // The new start cleared "busy", and a cancelled start sets no error of its own.
  expect(recording.getState().error).toBeNull();

  await recording.start({ config });
  core.fail('Microphone stopped');
  // The disk had room again.
  core.fail(null);
  // The null takes away only errors about sound that couldn't be written, so this one stays.
  expect(recording.getState().error).toEqual({ raw: 'Microphone stopped', during: 'recording' });
  core.fail('RECORDING_PERSISTENCE_FAILED');
  core.fail(null);
  expect(recording.getState().error).toBeNull();

  // A rejected stop falls back to forceStop, which is refused as well. Its status still says
  // running, so the window must return from stopping to recording.
  core.transcription.stopRecording.mockRejectedValueOnce(new Error('gone'));
  core.transcription.forceStop.mockResolvedValueOnce({ success: false, error: 'wedged', status: running() });
  await recording.stop();
  expect(recording.getState()).toMatchObject({
    isRecording: true,
    isStopping: false,
    error: { raw: 'wedged', during: 'stop' },
  });
});

test('a stop that hangs can be forced, and is forgotten when the next recording runs', async () => {
  await recording.start({ config });
  // Keeps stop() waiting until the test settles it, after another recording has begun.
  const hanging = Promise.withResolvers<unknown>();
  core.transcription.stopRecording.mockReturnValueOnce(hanging.promise);
  const stop = recording.stop();
  await recording.forceStop();
  await recording.start({ config });
  // If this late answer were applied, its idle status would show the new recording as ended. The
  // forced stop has dropped the mark of the old one, so the answer is ignored and forces nothing
  // again.
  hanging.resolve({ success: false, error: 'force stopped', status: IDLE_RECORDING_STATUS });
  await stop;
  expect(core.transcription.forceStop).toHaveBeenCalledTimes(1);
  expect(recording.getState().isRecording).toBe(true);
  await recording.stop();
  expect(recording.getState().isRecording).toBe(false);
});

test('the window or screen of the user is filmed from where the sound stands until the recording ends', async () => {
  await recording.start({ config, video });
  expect(core.screenRecording.prepare).toHaveBeenCalledWith(
    expect.objectContaining({ sourceId: 'window:7', noteId: 'biology' }),
  );
  const [request] = core.screenRecording.prepare.mock.calls[0] as [{ audioOffsetMs: number }];
  // The offset is the 90000 ms already in the note plus the time since startedAt, hence more than
  // 90000.
  expect(request.audioOffsetMs).toBeGreaterThan(90_000);
  await recording.stop();
  expect(core.screenRecording.finish).toHaveBeenCalledTimes(1);

  // Ended by the tray.
  await recording.start({ config, video });
  // It ends without a stop from this window, so the status listener finishes the video. Nobody
  // awaits that, which is why the next line polls.
  core.tell(IDLE_RECORDING_STATUS);
  await vi.waitFor(() => expect(core.screenRecording.finish).toHaveBeenCalledTimes(2));

  core.screenRecording.listSources.mockResolvedValueOnce([]);
  await recording.start({ config, video });
  expect(recording.getState().isRecording).toBe(true);
  // The only entry, so both earlier films were saved without a failure, and a video that can't
  // start leaves the sound running.
  expect(videoFailures).toEqual(['start']);
  expect(core.screenRecording.abort).not.toHaveBeenCalled();
});

test.each(['a patient', 'a forced'])(
  'nothing films on when %s stop comes while the camera is being set up',
  async (kind) => {
    // Holds the video's start open, so that the stop falls between the request and its session.
    const opening = Promise.withResolvers<{ sessionId: string }>();
    core.screenRecording.prepare.mockReturnValueOnce(opening.promise);
    const start = recording.start({ config, video });
    await vi.waitFor(() => expect(core.screenRecording.prepare).toHaveBeenCalled());
    // The patient stop never answers here, so only the forced one can end the recording. Its
    // promise is then left unawaited, as it would hang.
    if (kind === 'a forced') core.transcription.stopRecording.mockReturnValueOnce(new Promise(() => {}));
    const asked = recording.stop();
    const stop = kind === 'a forced' ? recording.forceStop() : asked;
    // Longer than the 5 ms that the core takes to stop, so the session arrives after the sound has
    // ended.
    await sleep(10);
    opening.resolve({ sessionId: 'late' });
    await Promise.all([start, stop]);
    expect(core.screenRecording.abort).toHaveBeenCalledWith('late');
    expect(core.screenRecording.finish).not.toHaveBeenCalled();
    expect(videoFailures).toEqual([]);
  },
);
