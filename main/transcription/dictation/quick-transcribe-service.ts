/*
 * Turns speech into text in the program that has the keyboard. A press of the shortcut opens the
 * microphone, whose chunks go into the dictation pipeline; the release closes it, asks the
 * pipeline for the text and pastes it. `#state` guards this: `#begin` starts from 'idle' and
 * `#end` from 'recording', so one utterance runs at a time and the first of release, cancel, time
 * limit or error decides how it ends. Changes to the settings or the pause restart the shortcut
 * listener through `#settle`, which queues them.
 */
import { MicCaptureService } from '#main/audio/capture/mic-capture.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { ShortcutPause } from '#main/foundation/shortcut-pause.ts';
import { listenForShortcut } from '#main/foundation/shortcut-trouble.ts';
import type { PipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import type { AudioSystem } from '#platform/audio/audio.ts';
import type { Desktop } from '#platform/desktop/desktop.ts';
import type { DictationStage } from '#resources/texts/dictation.ts';
import { errorCodeOf } from '#shared/coded-error.ts';
import type { Stop } from '#shared/emitter.ts';
import { isMicMuted } from '#shared/recording/microphone.ts';
import {
  MAX_HOLD_MS,
  MIN_UTTERANCE_SAMPLES,
  OVERLAY_DONE_MS,
  OVERLAY_FAILED_MS,
  OVERLAY_REFUSED_MS,
} from './constants.ts';
import { DictationPipeline } from './dictation-pipeline.ts';
import { pasteText } from './paste-text.ts';
import type { QuickTranscribeOverlay } from './quick-transcribe-overlay.ts';

export interface DictationNeeds {
  readonly desktop: Pick<Desktop, 'shortcuts' | 'clipboard' | 'input'>;
  readonly overlay: Pick<QuickTranscribeOverlay, 'show' | 'hide' | 'destroy'>;
  readonly audio: AudioSystem;
  readonly speech: PipelineService;
  readonly pause: Pick<ShortcutPause, 'isPaused' | 'onChanged'>;
  /** A recording or a transcription job runs: dictation keeps out of its way. */
  readonly isSpeechTaken: () => boolean;
  /** Hears when one of them may have ended. */
  readonly onSpeechGivenBack: (listener: () => void) => Stop;
}

/**
 * A normal utterance goes through these in order and back to 'idle'. One that is cancelled or
 * fails also passes through 'transcribing' while it is cleared away, so a new press has no effect
 * until that is over.
 */
type DictationState = 'idle' | 'recording' | 'transcribing' | 'pasting';

/** Writes what the user says into whatever program has the keyboard, for as long as a shortcut is held. */
export class QuickTranscribeService {
  readonly #needs: DictationNeeds;
  readonly #pipeline: DictationPipeline;
  /** Its own: a recording keeps its device and its sound. */
  readonly #microphone: MicCaptureService;
  #state: DictationState = 'idle';
  #heardSamples = 0;
  #microphoneStart: Promise<void> | null = null;
  /** Settles when its text is written, or given up. */
  #utterance: PromiseWithResolvers<void> | null = null;
  /** What follows the release of the keys. */
  #ending: Promise<void> | null = null;
  #holdTimer: NodeJS.Timeout | undefined;
  #stopListening: Stop | null = null;
  #settling: Promise<void> = Promise.resolve();
  #stops: Stop[] = [];
  #isStopped = false;

  constructor(needs: DictationNeeds) {
    this.#needs = needs;
    this.#microphone = new MicCaptureService(needs.audio);
    this.#microphone.on('data', (chunk) => {
      // Counted here because `#finish` compares the total with MIN_UTTERANCE_SAMPLES to tell
      // speech from a short tap.
      this.#heardSamples += chunk.length;
      this.#pipeline.hear(chunk);
    });
    this.#microphone.on('error', (error) => {
      console.error('[QuickTranscribe] Audio capture error:', error);
      this.#fail();
    });
    this.#pipeline = new DictationPipeline({
      speech: needs.speech,
      // Read from the settings at the time of asking, so the pipeline needn't be built anew when
      // dictation is switched on or off.
      isEnabled: () => !this.#isStopped && settingsStorage.get('settings', 'quickTranscribe').enabled,
      isFree: () => this.#state === 'idle' && !needs.isSpeechTaken(),
      owner: {
        // Ends a running recording as a release would, so its text is still written, then waits.
        // With nothing running, `#finish` does nothing and `#ending` is null, so this returns at
        // once.
        giveWay: async () => {
          this.#finish();
          await this.#ending;
        },
        whenDone: async () => this.#utterance?.promise,
      },
    });
  }

  /** From the keys going down until the text is written. */
  isBusy(): boolean {
    return this.#state !== 'idle';
  }

  start(): void {
    const settle = () => this.#settle();
    this.#stops = [
      settingsStorage.watch('settings', ['quickTranscribe'], settle),
      settingsStorage.watch('settings', ['transcription', 'codex'], () => this.#pipeline.scheduleWarmUp()),
      this.#needs.pause.onChanged(settle),
      this.#needs.onSpeechGivenBack(() => this.#pipeline.warmUpIfOwed()),
    ];
    // The first listener comes from the same path as later changes.
    settle();
  }

  /**
   * The order matters. The flag comes first so that the queued restart removes the old listener
   * and sets up no new one. The utterance is then cancelled and awaited before the pipeline and
   * the overlay go, because `#drop` still uses both.
   */
  async stop(): Promise<void> {
    this.#isStopped = true;
    for (const stop of this.#stops) stop();
    this.#settle();
    await this.#settling;
    this.#cancel();
    await this.#ending;
    await this.#pipeline.close();
    await this.#needs.overlay.destroy();
  }

  // ── The shortcut ─────────────────────────────────────────────────────────────────────────────────────────

  /** One change after the other: two listeners at once would hear one press twice. */
  #settle(): void {
    this.#settling = this.#settling
      .then(() => this.#restartListener())
      .catch((error) => console.error('[QuickTranscribe] Not brought up to date:', error));
  }

  async #restartListener(): Promise<void> {
    this.#stopListening?.();
    this.#stopListening = null;
    // The release of keys that are held now won't be heard.
    this.#cancel();
    const { enabled, shortcut } = settingsStorage.get('settings', 'quickTranscribe');
    if (this.#isStopped || !enabled || this.#needs.pause.isPaused) return;
    try {
      this.#stopListening = await listenForShortcut(
        this.#needs.desktop.shortcuts,
        shortcut,
        { keys: shortcut },
        {
          onPress: () => this.#begin(),
          onRelease: () => this.#finish(),
          onCancel: () => this.#cancel(),
        },
      );
    } catch (error) {
      console.error('[QuickTranscribe] Failed to start native listener:', error);
      // `start` watches this setting too; a restart that follows finds `enabled` false and returns
      // before it listens.
      settingsStorage.set('settings', 'quickTranscribe.enabled', false);
      return;
    }
    console.log(`[QuickTranscribe] Listening for ${shortcut}`);
    this.#pipeline.scheduleWarmUp();
  }

  // ── One utterance ────────────────────────────────────────────────────────────────────────────────────────

  #begin(): void {
    if (this.#state !== 'idle') return;
    if (this.#needs.isSpeechTaken()) {
      this.#show('error');
      void this.#needs.overlay.hide(OVERLAY_REFUSED_MS);
      return;
    }
    // Set before anything is awaited, so a release that comes while the microphone is still
    // opening already finds an utterance to end.
    this.#state = 'recording';
    this.#utterance = Promise.withResolvers();
    this.#heardSamples = 0;
    this.#pipeline.prepare();
    const chosen = settingsStorage.get('settings', 'transcription.selectedMicrophoneId');
    this.#microphoneStart = this.#microphone.start(isMicMuted(chosen) ? null : chosen);
    // Both handlers check the state because the keys may be up before the microphone has opened.
    // If opening fails after such a release, `#finish` meets the same rejection and `#end` shows
    // the error, so it isn't reported twice.
    this.#microphoneStart.then(
      () => {
        if (this.#state !== 'recording') return;
        this.#show('recording');
        // Counts from the open microphone, not from the press. Reaching the limit acts like a
        // release: what was said is transcribed.
        this.#holdTimer = setTimeout(() => this.#finish(), MAX_HOLD_MS);
      },
      (error) => {
        if (this.#state !== 'recording') return;
        console.warn('[QuickTranscribe] Failed to start recording:', error);
        this.#fail();
      },
    );
  }

  /** The keys were released. */
  #finish(): void {
    this.#end(async () => {
      // After a quick tap the start may still be under way; stopping before it has settled could
      // miss a microphone that opens a moment later.
      await this.#microphoneStart;
      await this.#stopMicrophone();
      if (this.#heardSamples < MIN_UTTERANCE_SAMPLES) return this.#drop();
      this.#show('transcribing');
      const text = await this.#pipeline.write();
      if (text === '') return this.#drop();
      this.#state = 'pasting';
      this.#show('pasting');
      await pasteText(this.#needs.desktop, text);
      this.#show('copied');
      // Not awaited, so the state returns to 'idle' and the next press counts while the overlay is
      // still up.
      void this.#needs.overlay.hide(OVERLAY_DONE_MS);
    });
  }

  /** What was heard was not meant to be written. */
  #cancel(): void {
    this.#end(async () => {
      // A microphone that failed to open is no error to show here, since the utterance is thrown
      // away anyway.
      await this.#microphoneStart?.catch(() => {});
      await this.#drop();
    });
  }

  #fail(): void {
    this.#end(() => this.#dropWithError());
  }

  /** Everything that ends an utterance goes through here, so that only one thing does. */
  #end(work: () => Promise<void>): void {
    // If the time limit has already called `#finish`, the later release finds 'transcribing' and
    // stops here. A stray release while idle does too.
    if (this.#state !== 'recording') return;
    this.#state = 'transcribing';
    clearTimeout(this.#holdTimer);
    this.#ending = work()
      .catch((error) => {
        const isOfCloud = errorCodeOf(error)?.startsWith('CLOUD_TRANSCRIPTION_');
        console[isOfCloud ? 'warn' : 'error']('[QuickTranscribe] Failed:', error);
        return this.#dropWithError();
      })
      .finally(() => {
        // The state is 'idle' before the waiting owners are told and before the warm-up is tried,
        // because `isFree` says no in any other state.
        this.#ending = null;
        this.#state = 'idle';
        this.#utterance?.resolve();
        this.#pipeline.warmUpIfOwed();
      });
  }

  async #drop(): Promise<void> {
    void this.#needs.overlay.hide();
    await this.#stopMicrophone();
    await this.#pipeline.release();
  }

  async #dropWithError(): Promise<void> {
    this.#show('error');
    void this.#needs.overlay.hide(OVERLAY_FAILED_MS);
    await this.#stopMicrophone();
    await this.#pipeline.release();
  }

  async #stopMicrophone(): Promise<void> {
    // `#finish` may stop the microphone and then reach `#drop`, which comes here again; the check
    // makes the second call do nothing.
    if (this.#microphone.isCapturing()) await this.#microphone.stop();
  }

  #show(stage: DictationStage): void {
    void this.#needs.overlay.show(stage, settingsStorage.get('settings', 'language'));
  }
}

let running: QuickTranscribeService | null = null;

/** `startDictation` makes the one of the process. */
export function setQuickTranscribeService(service: QuickTranscribeService): void {
  running = service;
}

/** Null until it has started. */
export function getQuickTranscribeService(): QuickTranscribeService | null {
  return running;
}
