import type { SpeechRecognitionEvent, SpeechRecognitionSession } from '#platform/audio/audio.ts';
import type { SpeechPipeline, SpeechSession } from '#platform/speech/speech.ts';
import { type AudioChunk, joinChunks } from '#shared/audio-chunk.ts';
import { cleanTokenizedText } from './pipeline/segments.ts';

/** Each stretch of speech comes as a final text once it has ended; a recogniser of its own is closed at the end. */
export class SpeechRecognition implements SpeechRecognitionSession {
  readonly #onEvent: (event: SpeechRecognitionEvent) => void;
  readonly #loading: Promise<SpeechPipeline>;
  readonly #session: Promise<SpeechSession>;
  /** Sound that the recogniser hasn't taken yet, such as all that was said while it was loaded. */
  #waiting: AudioChunk[] = [];
  #pushing: Promise<void> | null = null;
  #hasText = false;
  #isEnding = false;
  #isDone = false;

  constructor(loading: Promise<SpeechPipeline>, onEvent: (event: SpeechRecognitionEvent) => void) {
    this.#onEvent = onEvent;
    this.#loading = loading;
    this.#session = loading.then((pipeline) => {
      const session = pipeline.createSession();
      session.on('segments', (segments) => {
        for (const { text } of segments) this.#tell(cleanTokenizedText(text));
      });
      return session;
    });
    this.#session.catch((error) => this.#fail(error));
  }

  push(samples: AudioChunk): void {
    if (this.#isEnding) return;
    this.#waiting.push(samples);
    this.#pushing ??= this.#pushAll()
      .catch((error) => this.#fail(error))
      .finally(() => {
        this.#pushing = null;
      });
  }

  async #pushAll(): Promise<void> {
    const session = await this.#session;
    while (this.#waiting.length > 0) await session.push(joinChunks(this.#waiting.splice(0)));
  }

  finish(): void {
    if (this.#isEnding) return;
    this.#isEnding = true;
    void this.#finish();
  }

  async #finish(): Promise<void> {
    try {
      await this.#pushing;
      if (!this.#isDone) await (await this.#session).finalize();
      this.#end();
    } catch (error) {
      this.#fail(error);
    }
  }

  cancel(): void {
    this.#end();
  }

  #tell(text: string): void {
    if (text === '' || this.#isDone) return;
    this.#onEvent({ type: 'final', text: this.#hasText ? ` ${text}` : text });
    this.#hasText = true;
  }

  #fail(error: unknown): void {
    if (this.#isDone) return;
    this.#onEvent({ type: 'error', message: error instanceof Error ? error.message : String(error) });
    this.#end();
  }

  #end(): void {
    if (this.#isDone) return;
    this.#isEnding = true;
    this.#isDone = true;
    this.#waiting = [];
    this.#loading.then((pipeline) => pipeline.close()).catch(() => {});
    this.#onEvent({ type: 'done' });
  }
}
