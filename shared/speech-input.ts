/** What the window that is spoken into hears. */
export type SpeechInputUpdate =
  /** All that was said so far. */
  | { kind: 'text'; text: string }
  | { kind: 'done'; text: string }
  /** `mic`: there is no microphone to listen to. */
  | { kind: 'error'; reason: 'failed' | 'mic' };
