/*
 * Drives dictation from the key press to the pasted text, over a fake desktop, microphone and
 * recogniser. The fakes read and write the variables of this module at the moment they are called,
 * so a test can change the world in the middle of an utterance; `beforeEach` sets them back. Most
 * tests speak with `hold`, let go through `keys`, wait with `ended`, and then look at `typed`,
 * `clipboard` and `stages`.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import {
  createTestAudioSystem,
  type TestAudioSystem,
  type TestRecorder,
} from '#main/audio/capture/test-audio-system.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { ShortcutPause } from '#main/foundation/shortcut-pause.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import type { PipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import { createTestPipelineService } from '#main/speech/pipeline/test-pipeline.ts';
import type { ClipboardContent, Desktop, DesktopWindow, Shortcuts } from '#platform/desktop/desktop.ts';
import type { SpeechPipeline, SpeechSession } from '#platform/speech/speech.ts';
import { defaultTranscriptionSettings } from '#shared/recording/transcription-settings.ts';
import { QuickTranscribeService } from './quick-transcribe-service.ts';

/** Hears "word" for each half second. */
class WordPipeline implements SpeechPipeline {
  readonly whisperModel = 'words';
  isClosed = false;
  failure: Error | null = null;
  isOffline = false;

  createSession(): SpeechSession {
    let samples = 0;
    let waits = false;
    return {
      isClosed: false,
      async push(sound) {
        samples += sound.length;
      },
      // The flags are read here, at the end, so a test may set them after the speech. A session
      // that was told to wait gets its text if the connection returns within the default second of
      // `vi.waitUntil`; one that wasn't fails at once.
      finalize: async () => {
        if (this.failure) throw this.failure;
        if (this.isOffline && waits) await vi.waitUntil(() => !this.isOffline);
        if (this.isOffline) throw new Error('CLOUD_TRANSCRIPTION_NETWORK_ERROR');
        // 8000 samples are half a second, and a rest is dropped: 1120 ms are 17,920 samples, which
        // make two words.
        const count = Math.floor(samples / 8000);
        return { segments: Array.from({ length: count }, () => ({ start: 0, duration: 0.5, text: 'word' })) };
      },
      cancel() {},
      async close() {},
      on: () => () => {},
      setWaitForNetwork(wait) {
        waits = wait;
      },
      getNetworkStatus: () => ({ networkWaitMs: 0, backlogSeconds: 0 }),
    };
  }
  setLanguage() {}
  setApiAuthToken() {}
  cancel() {}
  close() {
    this.isClosed = true;
  }
}

let program: TestProgram;
let audio: TestAudioSystem;
let recogniser: WordPipeline;
let service: QuickTranscribeService;
let pause: ShortcutPause;
let speech: PipelineService;
/**
 * The handlers of the registered shortcut; null while none is registered.
 */
let keys: Parameters<Shortcuts['register']>[1] | null;
let isTaken: boolean;
let isRecording: boolean;
let endRecording: () => void;
let canPaste: boolean;
let clipboard: string;
let typed: string;
let stages: string[];

const textOf = ({ formats }: ClipboardContent) => Buffer.from(formats.get('text') ?? []).toString();
const soon = (check: () => void) => vi.waitFor(check, { timeout: 10_000, interval: 10 });

beforeEach(async () => {
  program = createTestProgram();
  settingsStorage.registerNamespace({
    name: 'settings',
    defaults: {
      language: 'en',
      transcription: defaultTranscriptionSettings('linux'),
      quickTranscribe: { enabled: false, shortcut: 'F9' },
    },
  } as never);
  audio = createTestAudioSystem();
  [keys, isTaken, isRecording, canPaste, clipboard, typed, stages] = [
    null,
    false,
    false,
    true,
    'mine',
    '',
    [],
  ];
  const shortcuts: Shortcuts = {
    isAvailable: () => true,
    async register(_shortcut, handlers) {
      // Null is how a registration tells that the keys belong to somebody else.
      if (isTaken) return null;
      keys = handlers;
      return () => {
        keys = null;
      };
    },
    async pause() {},
    async resume() {},
  };
  const desktop = {
    shortcuts,
    clipboard: {
      readText: async () => clipboard,
      async writeText(text) {
        clipboard = text;
      },
      // Copies the bytes now, so that a later `writeText` doesn't change what will be restored.
      snapshot: async () => ({ formats: new Map([['text', Buffer.from(clipboard)]]) }),
      async restore(content) {
        clipboard = textOf(content);
      },
    },
    input: {
      press: async () => false,
      async paste() {
        // Takes what the clipboard holds when the keys arrive, so the text must be there by then.
        // It appends: a second dictation follows the first without a space.
        if (canPaste) typed += clipboard;
        return canPaste;
      },
    },
  } satisfies Partial<Desktop>;
  pause = new ShortcutPause(shortcuts);
  speech = createTestPipelineService(async () => {
    // Each load builds a new one, and the variable follows the latest.
    recogniser = new WordPipeline();
    return recogniser;
  });
  service = new QuickTranscribeService({
    desktop,
    pause,
    audio: audio.system,
    speech,
    isSpeechTaken: () => isRecording,
    onSpeechGivenBack(listener) {
      endRecording = () => {
        // Falls before the listener runs, so that a listener asking `isSpeechTaken` hears that
        // speech is free.
        isRecording = false;
        listener();
      };
      return () => {};
    },
    overlay: {
      show: async (stage) => void stages.push(stage),
      hide: async (ms) => void stages.push(`hide ${ms ?? 0}`),
      destroy: async () => {},
    },
  });
  service.start();
  // Switched on only after the start, so every test also relies on the service following the
  // settings. The keys are registered some time later, hence the wait.
  settingsStorage.set('settings', 'quickTranscribe', { enabled: true, shortcut: 'F9', onDevice: true });
  await soon(() => expect(keys).not.toBeNull());
});
afterEach(async () => {
  await service.stop();
  program.remove();
});

/** Holds the keys and speaks. */
async function hold(milliseconds: number): Promise<void> {
  // Forgets the recorder of an earlier press, which the wait below could otherwise take for the
  // new one.
  audio.microphone = undefined;
  keys?.onPress?.();
  await soon(() => expect(audio.microphone?.listenerCount('data')).toBeGreaterThan(0));
  // The microphone counts as started with its first sound.
  const microphone = audio.microphone as TestRecorder | undefined;
  // Speaks 20 ms per round until the overlay tells of the recording. These sounds count as speech
  // too, so lengths in the tests keep clear of the next half second.
  await soon(() => {
    microphone?.say(20);
    expect(stages).toContain('recording');
  });
  microphone?.say(milliseconds);
}

const ended = () => soon(() => expect(service.isBusy()).toBe(false));

it('pastes what was said, and leaves the clipboard as it was or as the user has changed it', async () => {
  await hold(1100);
  keys?.onRelease?.();
  await ended();
  expect([typed, clipboard]).toEqual(['word word', 'mine']);
  expect(stages).toEqual(['recording', 'transcribing', 'pasting', 'copied', 'hide 700']);

  stages = [];
  await hold(600);
  keys?.onRelease?.();
  // Waits for the paste and not for the end: the copy has to fall into the 600 ms before the
  // clipboard is restored.
  await soon(() => expect(typed).toBe('word wordword'));
  clipboard = 'newer';
  await ended();
  expect(clipboard).toBe('newer');
});

it('listens on this device while nobody is signed in, whatever the user chose before', async () => {
  settingsStorage.set('settings', 'quickTranscribe', { enabled: true, shortcut: 'F9', onDevice: false });
  await soon(() => expect(keys).not.toBeNull());
  await hold(600);
  keys?.onRelease?.();
  await ended();
  expect(typed).toBe('word');
});

it('writes nothing after a slip of the finger, silence, or keys that meant something else', async () => {
  // 50 ms stay below the shortest utterance of 300 ms. 400 ms pass it but hold no full half
  // second, so the text is empty. 2000 ms would give four words, had the keys not been cancelled.
  for (const [milliseconds, end] of [
    [50, 'onRelease'],
    [400, 'onRelease'],
    [2000, 'onCancel'],
  ] as const) {
    stages = [];
    await hold(milliseconds);
    keys?.[end]?.();
    await ended();
    expect(stages.at(-1)).toBe('hide 0');
  }
  expect([typed, clipboard]).toEqual(['', 'mine']);
});

it('waits for a connection that drops for a moment', async () => {
  await hold(600);
  recogniser.isOffline = true;
  keys?.onRelease?.();
  // The connection may return only once writing down has begun, or nothing would have had to wait.
  await soon(() => expect(stages).toContain('transcribing'));
  recogniser.isOffline = false;
  await ended();
  expect(typed).toBe('word');
});

it('shows what went wrong, and works again the next time', async () => {
  isRecording = true;
  keys?.onPress?.();
  // Checked without waiting: a press during a recording is refused at once, before a microphone is
  // opened.
  expect(service.isBusy()).toBe(false);
  expect(stages).toEqual(['error', 'hide 900']);
  expect(audio.microphone).toBeUndefined();
  isRecording = false;

  audio.broken.add('desk');
  keys?.onPress?.();
  // The first two stages belong to the refusal above.
  await soon(() => expect(stages.slice(2)).toEqual(['error', 'hide 1200']));
  await ended();
  audio.broken.clear();

  stages = [];
  await hold(600);
  recogniser.failure = new Error('The helper is gone');
  keys?.onRelease?.();
  await ended();
  expect(stages.slice(-2)).toEqual(['error', 'hide 1200']);
  recogniser.failure = null;

  // The text isn't lost: the user can still paste it.
  canPaste = false;
  // A failed paste throws before the clipboard is restored, which is why the dictated word is
  // still there.
  await hold(600);
  keys?.onRelease?.();
  await ended();
  expect([typed, clipboard]).toEqual(['', 'word']);

  canPaste = true;
  await hold(600);
  keys?.onRelease?.();
  await ended();
  expect(typed).toBe('word');
});

it('ends with what was said so far when a recording begins, and is ready again after it', async () => {
  await hold(600);
  isRecording = true;
  // Nobody lets go of the keys here. Loading for another owner is what ends the utterance, and its
  // text is still pasted.
  await speech.loadPipeline({ ownerId: 'recording', language: 'en' });
  speech.createSession('recording');
  await ended();
  expect(typed).toBe('word');
  await speech.closePipeline('recording');
  // Closing leaves a warm-up owed, but the recording still counts as running, so nothing is loaded
  // until `endRecording`.
  expect(speech.getPipelineState()).toBe('idle');
  endRecording();
  await soon(() => expect(speech.getPipelineState()).toBe('ready'));
});

it('is cut off by nothing that can wait', async () => {
  await hold(600);
  // Not awaited, because it gets its turn only after the dictation.
  const filling = speech.loadPipeline({ ownerId: 'gaps', language: 'en', canWait: true });
  // Time for a wrong interruption to happen; the words spoken after it would then be missing from
  // `typed`.
  await new Promise((resolve) => setTimeout(resolve, 100));
  (audio.microphone as TestRecorder | undefined)?.say(600);
  keys?.onRelease?.();
  await ended();
  expect(typed).toBe('word word');
  await filling;
  // A session can be created only by whoever has the pipeline, so this shows that the waiting load
  // got it.
  expect(() => speech.createSession('gaps')).not.toThrow();
});

it('listens only while it is on, its keys are free, and no window records new ones', async () => {
  // Keeps the listeners, so that the test can close the window by hand.
  const listeners = new Map<string, () => void>();
  const window = {
    on(event: string, listener: () => void) {
      listeners.set(event, listener);
      return () => listeners.delete(event);
    },
  } as unknown as DesktopWindow;
  await hold(600);
  await pause.setPausedBy(window);
  await soon(() => expect(keys).toBeNull());
  await ended();
  // Pausing throws away the utterance under way, unlike a recording that begins.
  expect(typed).toBe('');
  listeners.get('closed')?.();
  await soon(() => expect(keys).not.toBeNull());

  // Counts from the next registration, which the new shortcut brings about. Its refusal switches
  // the setting itself off.
  isTaken = true;
  settingsStorage.set('settings', 'quickTranscribe.shortcut', 'F10');
  await soon(() => expect(settingsStorage.get('settings', 'quickTranscribe.enabled')).toBe(false));
  expect(keys).toBeNull();
});
