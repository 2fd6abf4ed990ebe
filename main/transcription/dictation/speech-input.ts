/*
 * Fills a text field by voice, for one page at a time. `SpeechInput` holds the current `Listening`
 * and lets finish and cancel through for its own page. A `Listening` feeds microphone chunks to a
 * recognition session and sends the growing text to the page. Closing the microphone and ending
 * the recognition are separate steps: results may still arrive after the first, and the session's
 * 'done' event ends the whole and frees the place.
 */
import type { Sender } from '#bridge/server/caller.ts';
import { safeSend } from '#bridge/server/events.ts';
import { MicCaptureService } from '#main/audio/capture/mic-capture.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { AudioSystem, SpeechRecognitionEvent, SpeechRecognitionSession } from '#platform/audio/audio.ts';
import { isMicMuted } from '#shared/recording/microphone.ts';
import type { SpeechInputUpdate } from '#shared/speech-input.ts';
import { DICTATION_LANGUAGE, SPEECH_INPUT_MAX_MS, SPEECH_INPUT_QUIET_MS } from './constants.ts';

/** One text field at a time that is filled by voice. */
export class SpeechInput {
  readonly #audio: AudioSystem;
  #listening: Listening | null = null;

  constructor(audio: AudioSystem) {
    this.#audio = audio;
  }

  isAvailable(): boolean {
    return this.#audio.isSpeechRecognitionAvailable();
  }

  /** `receiver` hears what is said, or that it can't be heard now because another page is spoken into. */
  start(receiver: Sender): void {
    const send = (update: SpeechInputUpdate) => void safeSend(receiver, 'speechInput:update', update);
    // A page that was loaded anew comes back sooner than the next sound.
    if (this.#listening?.receiver.isDestroyed()) this.#listening.cancel();
    if (this.#listening) {
      // A second start from the page that is already speaking is ignored without an error; its
      // first one goes on.
      if (this.#listening.receiver.id !== receiver.id) send({ kind: 'error', reason: 'failed' });
      return;
    }
    const listening = new Listening(this.#audio, receiver, send, () => {
      // Compared first, so that a session ending late can't clear a newer one that has taken its
      // place.
      if (this.#listening === listening) this.#listening = null;
    });
    if (listening.start()) this.#listening = listening;
    else send({ kind: 'error', reason: 'failed' });
  }

  finish(receiver: Sender): void {
    this.#listeningFor(receiver)?.finish();
  }

  cancel(receiver: Sender): void {
    this.#listeningFor(receiver)?.cancel();
  }

  #listeningFor({ id }: Sender): Listening | null {
    return this.#listening?.receiver.id === id ? this.#listening : null;
  }
}

class Listening {
  readonly #audio: AudioSystem;
  readonly receiver: Sender;
  readonly #send: (update: SpeechInputUpdate) => void;
  readonly #onEnded: () => void;
  /** Its own: a recording or a dictation goes on beside it. */
  readonly #microphone: MicCaptureService;
  #recognition: SpeechRecognitionSession | null = null;
  /**
   * Text of final results, added up. Interim text isn't kept: after the final "Hello ", the
   * interim "wor" shows "Hello wor" and a following "world" shows "Hello world".
   */
  #settled = '';
  #shown = '';
  #isCancelled = false;
  #hasFailed = false;
  /**
   * True once the microphone was told to stop; the recogniser may still deliver text after that.
   */
  #isDeaf = false;
  #quietTimer: NodeJS.Timeout | undefined;
  #maxTimer: NodeJS.Timeout | undefined;

  constructor(
    audio: AudioSystem,
    receiver: Sender,
    send: (update: SpeechInputUpdate) => void,
    onEnded: () => void,
  ) {
    this.#audio = audio;
    this.receiver = receiver;
    this.#send = send;
    this.#onEnded = onEnded;
    this.#microphone = new MicCaptureService(audio);
  }

  /** False where nobody can recognise speech. */
  start(): boolean {
    // Asked for before the microphone, so that none is opened where there is no recogniser.
    this.#recognition = this.#audio.startSpeechRecognition(DICTATION_LANGUAGE, (event) => this.#hear(event));
    if (!this.#recognition) return false;
    this.#maxTimer = setTimeout(() => this.finish(), SPEECH_INPUT_MAX_MS);
    this.#waitForQuiet();
    void this.#openMicrophone();
    return true;
  }

  async #openMicrophone(): Promise<void> {
    this.#microphone.on('data', (chunk) => {
      // Nobody would end it any more.
      if (this.receiver.isDestroyed()) this.cancel();
      else this.#recognition?.push(chunk);
    });
    this.#microphone.on('error', (error) => this.#failMicrophone(error));
    const chosen = settingsStorage.get('settings', 'transcription.selectedMicrophoneId');
    try {
      await this.#microphone.start(isMicMuted(chosen) ? null : chosen);
    } catch (error) {
      this.#failMicrophone(error);
    }
  }

  #failMicrophone(error: unknown): void {
    // Whoever stops listening ends a start that is under way.
    if (this.#isDeaf) return;
    console.error('[SpeechInput] Mic did not start:', error);
    // Cancelling first silences the session: `#end` then sends nothing, and the page hears just
    // the microphone error.
    this.cancel();
    this.#send({ kind: 'error', reason: 'mic' });
  }

  #hear(event: SpeechRecognitionEvent): void {
    if (event.type === 'done') this.#end();
    else if (event.type === 'error') {
      // Only noted here. What the page is told is decided at 'done', when it is known whether any
      // text was settled.
      this.#hasFailed = true;
      console.error('[SpeechInput] Recognition failed:', event.message);
    } else {
      if (event.type === 'final') this.#settled += event.text;
      this.#show(event.type === 'final' ? this.#settled : this.#settled + event.text);
    }
  }

  #show(text: string): void {
    const shown = text.trim();
    // A result that changes nothing returns before the quiet timer is set again, so repeats of the
    // same text don't keep the microphone open.
    if (this.#isCancelled || shown === this.#shown) return;
    this.#shown = shown;
    this.#send({ kind: 'text', text: shown });
    if (!this.#isDeaf) this.#waitForQuiet();
  }

  #waitForQuiet(): void {
    clearTimeout(this.#quietTimer);
    this.#quietTimer = setTimeout(() => this.finish(), SPEECH_INPUT_QUIET_MS);
  }

  /** What was heard is still written down. */
  finish(): void {
    this.#stopListening();
    this.#recognition?.finish();
  }

  cancel(): void {
    // Set before the recogniser is told, because it may answer with 'done' during the call and
    // `#end` must already see it.
    this.#isCancelled = true;
    this.#stopListening();
    this.#recognition?.cancel();
  }

  #stopListening(): void {
    // `finish`, `cancel` and `#end` all come through here, and one session often takes two of
    // them.
    if (this.#isDeaf) return;
    this.#isDeaf = true;
    clearTimeout(this.#quietTimer);
    clearTimeout(this.#maxTimer);
    this.#microphone.clear();
    this.#microphone.stop().catch((error) => console.error('[SpeechInput] Could not stop the mic:', error));
  }

  #end(): void {
    this.#stopListening();
    this.#onEnded();
    if (this.#isCancelled) return;
    const text = this.#settled.trim();
    // A failure with settled text still counts as done: "Buy milk" followed by an error gives
    // 'done' with "Buy milk". With no settled text the same error gives 'failed'.
    this.#send(this.#hasFailed && text === '' ? { kind: 'error', reason: 'failed' } : { kind: 'done', text });
  }
}
