/*
 * Builds a recording orchestrator for tests, with scripted sound at one end and scripted text at
 * the other. Sound is emitted by the microphone, and what arrives at the recogniser's session is
 * counted there; text comes back only when the test settles segments or sets the final result.
 * Calls to the rooms above are logged instead of carried out. Settings storage, the audio system
 * and the pipeline service are shared by the process, so recorders made in one process aren't
 * independent of each other.
 */
import { EventEmitter } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';
import { connectAudioSystem } from '#main/audio/capture/audio-system.ts';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import type { AudioRecorder, AudioRecorderEvents, AudioSystem } from '#platform/audio/audio.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import type {
  AlignedSegment,
  PipelineFinalizeResult,
  SpeechPipeline,
  SpeechSession,
} from '#platform/speech/speech.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { defaultTranscriptionSettings } from '#shared/recording/transcription-settings.ts';
import { setPipelineService } from '../pipeline/pipeline-service.ts';
import { createTestPipelineService } from '../pipeline/test-pipeline.ts';
import { PIPELINE_SAFETY } from '../settings.ts';
import type { RecordingNeeds } from './recording-needs.ts';
import { RecordingOrchestrator } from './recording-orchestrator.ts';

/** For tests: a microphone that hears what the test says. */
class ScriptedMicrophone extends EventEmitter<AudioRecorderEvents> implements AudioRecorder {
  isRunning = false;

  /**
   * Emits the format and a first tenth of a second of sound before its promise resolves, so
   * listeners must be attached before the start.
   */
  async start(): Promise<void> {
    this.isRunning = true;
    this.emit('metadata', {
      sampleRate: SAMPLE_RATE,
      channelsPerFrame: 1,
      bitsPerChannel: 32,
      isFloat: true,
      encoding: 'pcm',
    });
    this.hear(0.1);
  }

  hear(seconds: number): void {
    // A constant 0.1 rather than zeros, so the sound isn't digital silence.
    const samples = new Float32Array(Math.round(seconds * SAMPLE_RATE)).fill(0.1);
    // The bytes are a view of the floats, four per sample, as the metadata's 32-bit float format
    // says.
    this.emit('data', { data: new Uint8Array(samples.buffer) });
  }

  async stop(): Promise<void> {
    this.isRunning = false;
  }
}

/** A recogniser that hears what the test lets it hear. */
export class ScriptedRecogniser implements SpeechPipeline {
  readonly whisperModel = 'scripted';
  isClosed = false;
  /**
   * Adds up over all sessions of this recogniser; a new session doesn't reset it.
   */
  heardSamples = 0;
  /**
   * Read when a session is finalized. A test can put a pending or rejected promise here beforehand
   * to play a slow or failing end.
   */
  final: Promise<PipelineFinalizeResult> = Promise.resolve({ segments: [] });
  /** Every push fails with it. */
  failure: Error | null = null;
  #listeners: ((segments: AlignedSegment[]) => void)[] = [];

  /**
   * Calls the listeners at once and in order, so they have run when this returns, though not what
   * they started asynchronously.
   */
  settle(segments: AlignedSegment[]): void {
    for (const listener of this.#listeners) listener(segments);
  }

  createSession(): SpeechSession {
    // Only the newest session hears what is settled; listeners of an earlier one are dropped here.
    this.#listeners = [];
    const session = {
      isClosed: false,
      push: async ({ length }: Float32Array) => {
        // Checked at each push, so a test can make a recording fail midway. Samples of a failed
        // push aren't counted.
        if (this.failure) throw this.failure;
        this.heardSamples += length;
      },
      finalize: () => this.final,
      cancel: () => {},
      close: async () => {
        session.isClosed = true;
      },
      on: (event: string, listener: never) => {
        // Other events are accepted but never fire.
        if (event === 'segments') this.#listeners.push(listener);
        return () => {};
      },
      setWaitForNetwork: () => {},
      getNetworkStatus: () => ({ networkWaitMs: 0, backlogSeconds: 0 }),
    };
    return session;
  }

  setLanguage(): void {}
  setApiAuthToken(): void {}
  cancel(): void {}
  close(): void {
    this.isClosed = true;
  }
}

export interface TestRecorder {
  readonly library: TestLibrary;
  readonly recorder: RecordingOrchestrator;
  readonly recogniser: ScriptedRecogniser;
  readonly microphone: ScriptedMicrophone;
  /** What the rooms above were told, by the name of the function. */
  readonly calls: [name: string, ...args: unknown[]][];
  /** The recogniser isn't loaded before this is fulfilled. */
  loading: Promise<void>;
  /** Null is the device itself. */
  accountId: string | null;
  inAccount<T>(work: () => T): T;
  /** Speaks for so long, ten times faster than anybody can. */
  speak(seconds: number): Promise<void>;
  remove(): Promise<void>;
}

// The mixer is one for the whole process, so its microphone is too.
const microphone = new ScriptedMicrophone();
// Runs on import, before any recorder exists. The cast hides that just these four methods are
// there.
connectAudioSystem({
  listAudioDevices: async () => [],
  getDefaultInputDevice: async () => 'test',
  getMicrophonePermissionStatus: () => 'authorized',
  createMicrophoneRecorder: () => microphone,
} as Partial<AudioSystem> as AudioSystem);

/** A whole recorder on a real library and a real encoder; only the ears are the test's own. */
export async function createTestRecorder(): Promise<TestRecorder> {
  const library = createTestLibrary();
  await library.addNote('note');
  const userData = library.path('../user');
  settingsStorage.open(userData, createSecrets(userData));
  settingsStorage.registerNamespace(PIPELINE_SAFETY);
  // Names Linux instead of asking for the running platform, so the defaults don't depend on the
  // machine that runs the tests.
  settingsStorage.registerNamespace({
    name: 'settings',
    defaults: { transcription: defaultTranscriptionSettings('linux'), cloudTranscriptionEnabled: false },
  } as never);
  settingsStorage.registerNamespace({ name: 'transcriptionContext', defaults: {} } as never);

  const recogniser = new ScriptedRecogniser();
  const calls: TestRecorder['calls'] = [];
  // Any property reads as a function. Those listed here answer with their fixed value, the
  // translator hands segments back unchanged, and neither is logged. Any other call goes into the
  // log with its arguments and resolves to undefined.
  const needs = new Proxy(
    { isOnline: true, isBackgroundJobActive: false, isMeetingNotesAutoFillEnabled: false } as object,
    {
      get:
        (answers, name) =>
        (...args: unknown[]) => {
          if (name === 'createSessionTranslator') return async (segments: unknown) => segments;
          if (Object.hasOwn(answers, name)) return Reflect.get(answers, name);
          calls.push([String(name), ...args]);
          return Promise.resolve();
        },
    },
  ) as RecordingNeeds;

  const account: AccountOperationContext = {
    // A getter, so a test that changes the account id during a recording is seen by the next read.
    get accountId() {
      return test.accountId;
    },
    dataStore: library.store,
    storageRoot: library.path(''),
    auth: null,
    // Logs when the store is released, not when it is retained, so a test can check that the
    // recorder let go of it.
    retainStore: () => () => void calls.push(['releaseStore']),
    runBackground: async (work) => runWithAccountOperation(account, work),
  };
  const test: TestRecorder = {
    library,
    recogniser,
    microphone,
    calls,
    recorder: new RecordingOrchestrator(needs),
    loading: Promise.resolve(),
    accountId: null,
    inAccount: (work) => runWithAccountOperation(account, work),
    async speak(seconds) {
      // Goes in steps of half a second with a 50 ms pause after each: 2 s of speech is four pieces
      // in about 0.2 s. A length between steps is rounded up, so 0.7 s becomes 1 s of sound.
      for (let spoken = 0; spoken < seconds; spoken += 0.5) {
        microphone.hear(0.5);
        await sleep(50);
      }
    },
    async remove() {
      // The recorder must stop first, as it works on the library that is removed next.
      await test.recorder.forceStop();
      library.remove();
    },
  };
  const pipeline = createTestPipelineService(async () => {
    // Read when the pipeline is loaded, so a test must replace the promise before that to hold
    // loading back.
    await test.loading;
    // The same object on every load, so its counts and failure outlive a reload.
    return recogniser;
  });
  setPipelineService(pipeline);
  return test;
}
