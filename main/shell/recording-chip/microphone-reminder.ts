import type { MicDisconnection } from '#shared/recording/microphone.ts';
import { MICROPHONE_REMINDER_MS } from './constants.ts';

/** Reminds the user once of each microphone that the recording has lost and doesn't get back. */
export class MicrophoneReminder {
  readonly #remind: () => void;
  #lostSince: number | null = null;
  #timer: NodeJS.Timeout | undefined;

  constructor(remind: () => void) {
    this.#remind = remind;
  }

  follow(disconnection: MicDisconnection | null): void {
    const since = disconnection?.since ?? null;
    if (since === this.#lostSince) return;
    this.#lostSince = since;
    clearTimeout(this.#timer);
    if (since !== null) this.#timer = setTimeout(this.#remind, MICROPHONE_REMINDER_MS);
  }
}
