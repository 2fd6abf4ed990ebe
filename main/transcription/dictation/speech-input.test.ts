/*
 * Checks who owns voice input when two pages want it, using a fake recogniser and fake pages that
 * record what they are sent.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { Sender } from '#bridge/server/caller.ts';
import { createTestAudioSystem } from '#main/audio/capture/test-audio-system.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { defaultTranscriptionSettings } from '#shared/recording/transcription-settings.ts';
import type { SpeechInputUpdate } from '#shared/speech-input.ts';
import { SpeechInput } from './speech-input.ts';

let program: TestProgram;
beforeEach(() => {
  program = createTestProgram();
  const defaults = { transcription: defaultTranscriptionSettings('linux') };
  settingsStorage.registerNamespace({ name: 'settings', defaults } as never);
});
afterEach(() => program.remove());

class Page implements Sender {
  readonly id: number;
  readonly heard: SpeechInputUpdate[] = [];
  isGone = false;
  constructor(id: number) {
    this.id = id;
  }
  isDestroyed() {
    return this.isGone;
  }
  send(_event: string, update: unknown) {
    this.heard.push(update as SpeechInputUpdate);
  }
}

it('belongs to the page that speaks until it ends or is gone; others hear that they must wait', () => {
  const { system } = createTestAudioSystem();
  const input = new SpeechInput({
    ...system,
    // Both endings report 'done' synchronously, so the test can look at the result right after the
    // call without waiting.
    startSpeechRecognition: (_language, onEvent) => ({
      push() {},
      finish: () => onEvent({ type: 'done' }),
      cancel: () => onEvent({ type: 'done' }),
    }),
  });
  const [first, other] = [new Page(1), new Page(2)];
  input.start(first);
  input.start(other);
  expect(other.heard).toEqual([{ kind: 'error', reason: 'failed' }]);
  // A cancel from a page that isn't being listened to must change nothing; the first page still
  // gets its 'done' below.
  input.cancel(other);
  input.finish(first);
  expect(first.heard).toEqual([{ kind: 'done', text: '' }]);

  input.start(first);
  // The first page never ends its second turn. The next start finds it destroyed and cancels it,
  // which frees the place.
  first.isGone = true;
  input.start(other);
  input.finish(other);
  // Only the last update counts, as this page still holds the refusal from before.
  expect(other.heard.at(-1)).toEqual({ kind: 'done', text: '' });
});
