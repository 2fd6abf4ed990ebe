/*
 * Drives the pipeline service with a fake recogniser, so that ownership, reuse, retries and
 * cancelling can be tested without a model. Each load adds an EchoPipeline to a shared list, whose
 * length and closed flags show whether a pipeline was reused, replaced or shut down. Sound goes in
 * through the service, and the recogniser answers with the lengths it was pushed, which reveals
 * how pieces were joined, repeated or dropped. Tests steer it by queuing failures, holding back a
 * load or letting a session hang on closing. The last test goes through the engines, which sit on
 * top of the service.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import {
  type AlignedSegment,
  operationCancelled,
  type SpeechPipeline,
  type SpeechSession,
} from '#platform/speech/speech.ts';
import { DiarizationEngine, StandardEngine } from './engines.ts';
import type { PipelineLoadConfig } from './pipeline-load.ts';
import type { PipelineService } from './pipeline-service.ts';
import { createTestPipelineService } from './test-pipeline.ts';

/** A recogniser that repeats the lengths of what it is pushed; the rules of who may use it are what counts here. */
class EchoPipeline implements SpeechPipeline {
  readonly whisperModel = 'echo';
  isClosed = false;
  languages: string[] = [];
  pushed: number[] = [];
  /**
   * Each push takes one error from the front, so two entries make two attempts fail, whichever
   * sound they carry.
   */
  failures: Error[] = [];
  closesSession = true;

  createSession(): SpeechSession {
    const listeners: ((segments: AlignedSegment[]) => void)[] = [];
    const cancelled = Promise.withResolvers<never>();
    // Cancelling while no push is waiting would otherwise leave a rejection that nobody handles,
    // and the test run would report it.
    cancelled.promise.catch(() => {});
    const session = {
      isClosed: false,
      push: async (samples: Float32Array) => {
        // The short wait gives a cancel the chance to win the race. What was cancelled or failed
        // never gets into the pushed list.
        await Promise.race([cancelled.promise, new Promise((resolve) => setTimeout(resolve, 1))]);
        const failure = this.failures.shift();
        if (failure) throw failure;
        this.pushed.push(samples.length);
        for (const listener of listeners) listener([{ start: 1.2345, duration: 0.5, text: 'Hello , world' }]);
      },
      finalize: async () => ({
        segments: this.pushed.map((length) => ({ start: 0, duration: length, text: String(length) })),
        speakerProfiles: [],
        speakerEmbeddingModel: 'echo',
      }),
      cancel: () => cancelled.reject(operationCancelled()),
      close: async () => {
        if (!this.closesSession) await new Promise(() => {});
        session.isClosed = true;
      },
      on: (event: string, listener: never) => {
        if (event === 'segments') listeners.push(listener);
        return () => {};
      },
      setWaitForNetwork: () => {},
      getNetworkStatus: () => ({ networkWaitMs: 0, backlogSeconds: 0 }),
    };
    return session;
  }

  setLanguage(language: string): void {
    this.languages.push(language);
  }
  setApiAuthToken(): void {}
  cancel(): void {}
  close(): void {
    this.isClosed = true;
  }
}

let loaded: EchoPipeline[];
let loading: Promise<void>;
let service: PipelineService;

beforeEach(() => {
  loaded = [];
  loading = Promise.resolve();
  service = createTestPipelineService(async () => {
    // Resolved by default. A test that puts its own promise here decides when the load comes to an
    // end.
    await loading;
    const pipeline = new EchoPipeline();
    loaded.push(pipeline);
    return pipeline;
  });
});

const load = (ownerId: string, config: Partial<PipelineLoadConfig> = {}) =>
  service.loadPipeline({ ownerId, ...config });
const sound = (length: number) => new Float32Array(length);

it('belongs to one owner at a time, and is loaded once for equal wishes', async () => {
  const states: string[] = [];
  service.onPipelineStateChange((state) => states.push(state));
  // The second owner asks only after the first has its pipeline, and is turned away even though no
  // session is open yet.
  const other = load('one').then(() => load('two'));
  await Promise.all([load('one'), load('one')]);
  await expect(other).rejects.toThrow('Pipeline is busy');
  expect(loaded).toHaveLength(1);
  expect(() => service.createSession('two')).toThrow('Pipeline owner mismatch');

  service.createSession('one');
  // An open session bars a new load even for the owner itself.
  await expect(load('one')).rejects.toThrow('Pipeline is busy');
  // Whoever owns nothing ends nothing.
  await service.closePipeline('two');
  // 700 and 1700 samples arrive as one push of 2400, while the 9999 of someone who isn't the owner
  // are dropped without an error.
  service.pushAudio(sound(700), 'one');
  service.pushAudio(sound(1700), 'one');
  service.pushAudio(sound(9999), 'two');
  const [result, same] = await Promise.all([service.finalizeSession('one'), service.finalizeSession('one')]);
  expect(result).toBe(same);
  expect(loaded[0]?.pushed).toEqual([2400]);
  // Closing only releases this pipeline: it stays loaded, which the next load relies on.
  await service.closePipeline('one');

  // Released, it serves the next owner, whose language it takes; another prompt needs a new one.
  await load('two', { language: 'de-AT' });
  // Still one pipeline. The language is changed in place and cut down from "de-AT" to "de".
  expect(loaded.map(({ languages }) => languages)).toEqual([['de']]);
  expect(service.getLoadedPipelineInfo().reusedAfterIdleMs).toBeGreaterThanOrEqual(0);
  await load('two', { prompt: 'thylakoid' });
  expect(loaded.map(({ isClosed }) => isClosed)).toEqual([true, false]);
  await service.closePipeline('two');
  expect(loaded[1]?.isClosed).toBe(true);
  // After the first "idle" comes "ready" with no "loading" before it: that is the reuse. The new
  // prompt then brings a full load.
  expect(states).toEqual([
    'loading',
    'ready',
    'recording',
    'finalizing',
    'idle',
    'ready',
    'loading',
    'ready',
    'idle',
  ]);

  // What is loaded is no longer what is installed.
  await load('two');
  // The next load with equal wishes has to build a new pipeline; the one after that shares it,
  // which leaves four in all and only the last one open.
  service.replaceModels();
  await load('two');
  await load('two');
  expect(loaded.map(({ isClosed }) => isClosed)).toEqual([true, true, true, false]);
});

it('makes those give way who said how, and lets a warm-up go first', async () => {
  await load('gaps');
  const giveWay = async () => void (await service.closePipeline('gaps'));
  // Without this registration the load below would be refused as busy. The owner gives way by
  // closing its own pipeline.
  const remove = service.registerYieldingPipelineOwner('gaps', { giveWay });
  await load('recording');
  await service.closePipeline('recording');
  remove();

  // Not awaited on purpose, so that the load meets a warm-up under way and has to get along with
  // it.
  const warming = service.warmPipeline({});
  await load('dictation');
  await warming;
  expect(loaded).toHaveLength(3);
  expect(() => service.createSession('dictation')).not.toThrow();
});

it('pushes sound again that failed, and gives up with one word to whoever listens', async () => {
  await load('one');
  service.createSession('one');
  const errors: string[] = [];
  service.onPipelineError((message) => errors.push(message));
  const [pipeline] = loaded;
  // Both errors hit the first piece. It is repeated until it goes through, and the second piece
  // stays behind it, so the order of the sound is kept.
  pipeline?.failures.push(new Error('busy'), new Error('busy'));
  service.pushAudio(sound(1600), 'one');
  service.pushAudio(sound(1601), 'one');
  await vi.waitFor(() => expect(pipeline?.pushed).toEqual([1600, 1601]));
  expect(errors).toEqual([]);
  // Failed attempts don't count: 1600 and 1601 samples make 3201, at 16000 a second.
  expect(service.getPipelineMetrics()).toMatchObject({ pushedSeconds: 3201 / 16000, queuedSeconds: 0 });

  // More errors than there are attempts, so that no retry can succeed. The listener still hears of
  // it once, and the service closes the pipeline by itself.
  pipeline?.failures.push(...Array.from({ length: 9 }, () => new Error('gone')));
  service.pushAudio(sound(1600), 'one');
  await vi.waitFor(() => expect(errors).toEqual(['Transcription failed after 5 attempts: gone']));
  await vi.waitFor(() => expect(service.getPipelineState()).toBe('idle'));
  expect(pipeline?.isClosed).toBe(true);
});

it('cancels at any moment; after a session that hangs, nothing is loaded any more', async () => {
  await load('one');
  service.createSession('one');
  // Five pieces of 1000 samples, cancelled before the first is through. The stranger's cancel
  // comes first and must not throw.
  const pushing = service.pushAudioSequentially(sound(5000), 1000, 'one');
  service.cancelPipelineProcessing('two');
  service.cancelPipelineProcessing('one');
  await expect(pushing).rejects.toThrow('Operation cancelled');

  // The clock is replaced before closing starts, so that the time limit in there runs on the fake
  // one and 5000 ms pass at once.
  vi.useFakeTimers();
  (loaded[0] as EchoPipeline).closesSession = false;
  const closing = service.closePipeline('one');
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  expect(await closing).toEqual({ restartRequired: true });
  // A session that never closed may still hold the native side, so every later load is refused
  // until the program is restarted.
  await expect(load('one')).rejects.toThrow('Native pipeline restart is required');
});

it('gives up a load that never ends, and closes what it brings too late', async () => {
  const late = Promise.withResolvers<void>();
  loading = late.promise;
  const abandoned = load('one');
  // The rejection may come before the check further down listens for it; this keeps it from
  // counting as unhandled.
  abandoned.catch(() => {});
  // The load has to be under way before closing begins, or there would be nothing to abandon.
  await vi.waitFor(() => expect(service.getPipelineState()).toBe('loading'));
  vi.useFakeTimers();
  const closing = service.closePipeline('one');
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  await closing;
  // Only now does the recogniser arrive, after its owner has gone. It must be closed, or nobody
  // would ever free it.
  late.resolve();
  await expect(abandoned).rejects.toThrow('Pipeline was closed while loading');
  expect(loaded[0]?.isClosed).toBe(true);
});

it('serves recordings through engines of two kinds', async () => {
  for (const [Engine, hasSpeakerLabels] of [
    [StandardEngine, false],
    [DiarizationEngine, true],
  ] as const) {
    const engine = new Engine(service, 'session-1');
    const heard: unknown[] = [];
    engine.onSegments((segments) => heard.push(...segments));
    await engine.load({ language: 'en' });
    engine.createSession();
    engine.pushAudio(sound(10));
    const result = await engine.finalize();
    expect(result).toMatchObject({ hasSpeakerLabels, segments: [{ text: '10' }] });
    // Asks for the key itself: the standard engine leaves it out rather than setting it to
    // undefined.
    expect('speakerProfiles' in result).toBe(hasSpeakerLabels);
    // Engines speak in milliseconds: 1.2345 s becomes 1235, and the end, 1.2345 + 0.5 = 1.7345 s,
    // becomes 1735. The space before the comma is removed as well.
    expect(heard).toEqual([{ start: 1235, end: 1735, text: 'Hello, world' }]);
    await engine.closePipeline();
    // Called without an owner, so that nothing of this round is left for the next engine.
    service.closePipeline();
  }
});
