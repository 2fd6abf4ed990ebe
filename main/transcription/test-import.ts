/*
 * Builds a working import environment for tests: a test cloud, a temporary library, settings, a
 * signed-in user and a scripted recogniser, all returned as one ImportTest. Audio is made with
 * ffmpeg, goes through startAudioImport like a user's file, and reaches SecondsRecogniser, which
 * turns sound into predictable words. The settings storage, pipeline service and recording
 * orchestrator it sets up are shared by the whole process, so two such environments can't run side
 * by side. A test ends its use with remove.
 */
import { execFileSync } from 'node:child_process';
import { type AuthService, setAccountAuthServices } from '#main/accounts/sign-in/auth-service.ts';
import { signInForTest } from '#main/accounts/sign-in/test-sign-in.ts';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { SERVICES_NAMESPACE } from '#main/foundation/settings/services.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { setPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import { createTestPipelineService } from '#main/speech/pipeline/test-pipeline.ts';
import { setRecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import { ScriptedRecogniser } from '#main/speech/recording/test-recorder.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import type { AlignedSegment, SpeechSession } from '#platform/speech/speech.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import type { BackgroundTranscriptionJob } from '#shared/recording/background-job.ts';
import { defaultTranscriptionSettings } from '#shared/recording/transcription-settings.ts';
import { type Cloud, startCloud } from '#tests/services/cloud.ts';
import { startAudioImport } from './imports/audio-import.ts';
import { getActiveBackgroundJob, isBackgroundJobActive } from './jobs/background-job.ts';

/** Hears "word N" in each second that has sound; two speakers take turns. */
class SecondsRecogniser extends ScriptedRecogniser {
  /**
   * Read at each push, so a test may switch it while a session is running.
   */
  tellsApart = false;
  /** Runs when a second begins. */
  onSecond: (second: number) => unknown = () => {};

  /**
   * Time is counted in samples received, not by the clock: a push belongs to the second in which
   * its first sample falls. After 2.5 * SAMPLE_RATE samples the next push is in second 2. The
   * arrow functions read failure, onSecond and tellsApart from the recogniser, so they apply to
   * sessions that are already open.
   */
  override createSession(): SpeechSession {
    const session = super.createSession();
    const segments: AlignedSegment[] = [];
    let samples = 0;
    let latest = -1;
    const cancelled = Promise.withResolvers<never>();
    // Cancelling may happen while no push is racing against this promise. Without a handler of its
    // own, that would be reported as an unhandled rejection.
    cancelled.promise.catch(() => {});
    return Object.assign(session, {
      push: async (sound: Float32Array) => {
        if (this.failure) throw this.failure;
        const second = Math.floor(samples / SAMPLE_RATE);
        samples += sound.length;
        // A test can hold the session here by returning a pending promise from onSecond; cancel
        // then makes the waiting push fail. Further pushes in the same second don't call it again.
        if (second > latest) await Promise.race([this.onSecond(second), cancelled.promise]);
        latest = second;
        // At most one word for each second, however many pushes it takes. The limit of 0.05 lies
        // between the tones of makeSound (0.3) and its room noise (at most 0.00025).
        if (segments.at(-1)?.start === second || !sound.some((sample) => Math.abs(sample) > 0.05)) return;
        const said = { start: second, duration: 1, text: `word ${second}` };
        // With tellsApart, second 4 gives "word 4" by SPEAKER_00 and second 5 gives "word 5" by
        // SPEAKER_01. Without it, the segment has no speaker field at all.
        segments.push({ ...said, ...(this.tellsApart && { speaker: `SPEAKER_0${second % 2}` }) });
      },
      finalize: async () => ({ segments }),
      cancel: () => cancelled.reject(new Error('Operation cancelled')),
    });
  }
}

export interface ImportTest {
  readonly cloud: Cloud;
  readonly library: TestLibrary;
  readonly recogniser: SecondsRecogniser;
  readonly auth: AuthService;
  /** Work in the notes of the signed-in user. */
  inNotes<T>(work: () => T): T;
  /** A file with a tone for each of the stretches, in seconds, and a quiet room around them. */
  makeSound(name: string, seconds: number, tones: [from: number, to: number][]): string;
  /** A note with such a sound for its recording, written down already. */
  addRecordedNote(noteId: string, seconds: number, tones: [from: number, to: number][]): Promise<void>;
  /** How the running job has ended, once nothing of it is left. */
  jobEnds(): Promise<BackgroundTranscriptionJob>;
  remove(): Promise<void>;
}

/** For tests of imports: real files, notes and cloud; only the ears are the test's own. */
export async function createImportTest({ inCloud = false } = {}): Promise<ImportTest> {
  const cloud = await startCloud();
  const library = createTestLibrary();
  const folder = library.path('../user');
  settingsStorage.open(folder, createSecrets(folder));
  settingsStorage.registerNamespace(SERVICES_NAMESPACE);
  settingsStorage.setAll('services', cloud.settings);
  settingsStorage.registerNamespace({
    name: 'settings',
    defaults: {
      transcription: { ...defaultTranscriptionSettings('linux'), useTranscriptionApi: true },
      cloudTranscriptionEnabled: inCloud,
      codex: { enabled: false },
    },
  } as never);
  settingsStorage.registerNamespace({ name: 'transcriptionContext', defaults: {} } as never);
  const auth = signInForTest(cloud, folder);
  const recogniser = new SecondsRecogniser();
  setPipelineService(
    createTestPipelineService(async () => {
      // The same recogniser is handed out each time, so one that was closed after an earlier job
      // has to count as open again.
      recogniser.isClosed = false;
      return recogniser;
    }),
  );
  setRecordingOrchestrator({ isLifecycleActive: false } as never);

  const account: AccountOperationContext = {
    accountId: auth.getCurrentUserId(),
    dataStore: library.store,
    storageRoot: library.path(''),
    auth,
    runBackground: async (work) => runWithAccountOperation(account, work),
  };
  const test: ImportTest = {
    cloud,
    library,
    recogniser,
    auth,
    inNotes: (work) => runWithAccountOperation(account, work),
    makeSound(name, seconds, tones) {
      const file = library.path(`../${name}`);
      // Tones [[1, 3], [5, 6]] become "between(t,1,3)+between(t,5,6)", which is nonzero inside
      // either stretch. With no tones the condition is "0", and the whole file is quiet noise.
      const isTone = tones.map(([from, to]) => `between(t,${from},${to})`).join('+') || '0';
      const sound = `if(${isTone},0.3*sin(2764*t),0.0005*(random(0)-0.5))`;
      const source = `aevalsrc='${sound}':s=${SAMPLE_RATE}:d=${seconds}`;
      execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, '-y', file]);
      return file;
    },
    // The note has to exist first, since the import targets an existing one. Waiting for the job
    // leaves it free for the import that the test itself starts.
    async addRecordedNote(noteId, seconds, tones) {
      await library.addNote(noteId);
      const fileName = `${noteId}.wav`;
      const files = [{ fileName, filePath: test.makeSound(fileName, seconds, tones) }];
      const target = { kind: 'existing-note', noteId };
      await test.inNotes(() => startAudioImport({ files, target, language: 'en' }));
      await test.jobEnds();
    },
    async jobEnds() {
      const { vi } = await import('vitest');
      // Asks every 20 ms and throws after a minute. The job is read only afterwards, so that its
      // final state is returned.
      await vi.waitUntil(() => !isBackgroundJobActive(), { timeout: 60_000, interval: 20 });
      return getActiveBackgroundJob() as BackgroundTranscriptionJob;
    },
    async remove() {
      setAccountAuthServices(null);
      library.remove();
      await cloud.stop();
    },
  };
  return test;
}
