import type { SpeechInputUpdate } from '#shared/speech-input.ts';
import { operation, programDomain } from './operation.ts';

/** A text field that is filled by voice. One window at a time; what is heard comes as `onUpdate`. */
export const speechInput = programDomain<SpeechInputEvents>().operations({
  isAvailable: operation([]).answers<boolean>({ windowOnly: true }),
  start: operation([]).answers<void>({ windowOnly: true }),
  /** What was said last is still written down; then "done" comes. */
  finish: operation([]).answers<void>({ windowOnly: true }),
  /** Nothing comes any more. */
  cancel: operation([]).answers<void>({ windowOnly: true }),
});

export interface SpeechInputEvents {
  update: SpeechInputUpdate;
}
