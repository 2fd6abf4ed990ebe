import type { StartCardView } from '#shared/recording/floating-windows.ts';
import type { RecordingLifecyclePhase } from '#shared/recording/recording-status.ts';
import {
  CARD_COUNTDOWN_MS,
  CARD_FOLD_MS,
  CARD_LEAVE_MS,
  CARD_NO_START_MS,
  CARD_PATIENCE_MS,
  CARD_RESUME_MS,
  CARD_STARTED_MS,
} from './constants.ts';

export interface StartCardRequest {
  /** Starts the recording, with the settings as they are stored by then. */
  start(): void;
  /** Absent on the card of the recording shortcut. */
  meeting?: {
    title: string;
    countdownMs: number;
    /** The user doesn't want it to be recorded. */
    onCancel(): void;
    /** The card can't stay until its end: whoever asked for it counts down alone. */
    onHandBack(): void;
  };
}

interface Needs {
  /** It looks different now. */
  onChanged(): void;
  onEnded(): void;
  /** It has folded into the chip. */
  onFolded(): void;
  /** The recording that it was to start doesn't come. */
  onFailed(): void;
}

/** Offers a recording and its settings for a few seconds, starts it, and says so. */
export class StartCard {
  readonly meeting: StartCardRequest['meeting'];
  state: StartCardView['state'] = 'configuring';
  /** Epoch milliseconds; null while nothing counts down. */
  startsAt: number | null = null;
  languageListOpen = false;
  readonly #start: () => void;
  readonly #needs: Needs;
  #isOnScreen = false;
  #isPointedAt = false;
  #hasBegun = false;
  /** It has said long enough that the recording runs. */
  #mayFold = false;
  #timer: NodeJS.Timeout | undefined;

  constructor({ start, meeting }: StartCardRequest, needs: Needs) {
    this.#start = start;
    this.meeting = meeting;
    this.#needs = needs;
    // What waits for a card that nobody will ever see is done without it.
    this.#after(CARD_PATIENCE_MS, () => {
      console.warn('[RecordingChip] The start card did not come on the screen');
      this.handOn();
    });
  }

  comeOnScreen(): void {
    if (this.#isOnScreen) return;
    this.#isOnScreen = true;
    if (this.state === 'configuring') this.#countDown(this.meeting?.countdownMs ?? CARD_COUNTDOWN_MS);
  }

  /** Under the user's pointer it waits. */
  pointAt(isPointedAt: boolean): void {
    if (this.#isPointedAt === isPointedAt) return;
    this.#isPointedAt = isPointedAt;
    if (this.state === 'configuring' && this.#isOnScreen) {
      if (isPointedAt) this.#hold();
      else this.#countDown(CARD_RESUME_MS);
    } else if (this.state === 'started' && this.#mayFold) {
      if (isPointedAt) clearTimeout(this.#timer);
      else this.#after(CARD_LEAVE_MS, () => this.#fold());
    }
  }

  setLanguageListOpen(isOpen: boolean): void {
    if (this.state !== 'configuring' || this.languageListOpen === isOpen) return;
    this.languageListOpen = isOpen;
    this.#needs.onChanged();
  }

  followRecording(phase: RecordingLifecyclePhase): void {
    if (this.state === 'configuring') {
      // Somebody has started one without the card.
      if (phase !== 'idle') this.end();
      return;
    }
    if (phase === 'idle' && this.state === 'starting') {
      if (this.#hasBegun) this.#fail('Shortcut start failed');
      return;
    }
    if (phase === 'idle' || phase === 'stopping') {
      this.end();
      return;
    }
    this.#hasBegun = true;
    if (phase === 'recording' && this.state === 'starting') {
      this.state = 'started';
      this.#after(CARD_STARTED_MS, () => {
        this.#mayFold = true;
        if (!this.#isPointedAt) this.#fold();
      });
    }
    this.#needs.onChanged();
  }

  /** The card has to go before its time: what it was to start goes on without it. */
  handOn(): void {
    const isOpen = this.state === 'configuring';
    this.end();
    if (!isOpen) return;
    if (this.meeting) this.meeting.onHandBack();
    else this.#start();
  }

  end(): void {
    clearTimeout(this.#timer);
    this.#needs.onEnded();
  }

  #countDown(delayMs: number): void {
    this.startsAt = Date.now() + delayMs;
    this.#after(delayMs, () => this.#begin());
    this.#needs.onChanged();
  }

  #hold(): void {
    clearTimeout(this.#timer);
    this.startsAt = null;
    this.#needs.onChanged();
  }

  #begin(): void {
    this.state = 'starting';
    this.startsAt = null;
    this.languageListOpen = false;
    this.#after(CARD_NO_START_MS, () => {
      if (!this.#hasBegun) this.#fail('Shortcut start never began');
    });
    this.#needs.onChanged();
    this.#start();
  }

  #fold(): void {
    this.state = 'folding';
    this.#after(CARD_FOLD_MS, () => this.#needs.onFolded());
    this.#needs.onChanged();
  }

  #fail(what: string): void {
    console.warn(`[RecordingChip] ${what}; opening Orvo`);
    this.end();
    this.#needs.onFailed();
  }

  /** There is one thing at a time that it waits for. */
  #after(delayMs: number, step: () => void): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(step, delayMs);
  }
}
