/*
 * Lets pages use voice input through one shared `SpeechInput`. The calling page's `sender` goes
 * along, which ties finish and cancel to whoever started.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { getAudioSystem } from '#main/audio/capture/audio-system.ts';
import { SpeechInput } from './speech-input.ts';

export function setupSpeechInputHandlers(): void {
  const input = new SpeechInput(getAudioSystem());
  createDomainHandlers('speechInput', {
    isAvailable: () => input.isAvailable(),
    start: ({ sender }) => input.start(sender),
    finish: ({ sender }) => input.finish(sender),
    cancel: ({ sender }) => input.cancel(sender),
  });
}
