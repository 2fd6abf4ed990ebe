import { setTimeout as sleep } from 'node:timers/promises';
import type { PipelineBackend } from '#platform/speech/speech.ts';
import { CodedError, hasCode } from '#shared/coded-error.ts';
import { cloudTranscriptionFailure } from '#shared/recording/cloud-transcription-reply.ts';
import { encodeWav } from '#shared/wave-file.ts';

/** A stretch of 24 s is answered within it on a slow line. */
const REQUEST_TIMEOUT_MS = 60_000;
/** Without an answer for this long the user learns what the transcript waits for: some networks just fall silent. */
const SILENCE_TOLD_AFTER_MS = 10_000;
/** Once nobody waits for the network any more: what it misses is written down from the saved sound. */
const LAST_CHANCE_MS = 4_000;
/** A network that is back is noticed within seconds, and one that is gone costs little. */
const RETRY_PAUSE_MS = 2_000;

export interface CloudRecognizerOptions {
  backend: PipelineBackend;
  language: string | undefined;
  prompt: string | undefined;
  /** Null once the network answers again. */
  onWaiting: (since: number | null) => void;
}

/** Has a service write down what the device found to be speech. */
export class CloudRecognizer {
  readonly #options: CloudRecognizerOptions;
  language: string | undefined;
  authToken: string;
  #waitsForNetwork = false;
  #attempt = new AbortController();
  #timeoutMs = REQUEST_TIMEOUT_MS;
  #waitingSince: number | null = null;

  constructor(options: CloudRecognizerOptions) {
    this.#options = options;
    this.language = options.language;
    this.authToken = options.backend.apiAuthToken ?? '';
  }

  /** Whoever no longer waits doesn't wait for a network either that has only fallen silent. */
  set waitsForNetwork(wait: boolean) {
    // Some say it again and again until the work has ended.
    if (wait !== this.#waitsForNetwork) this.#timeoutMs = wait ? REQUEST_TIMEOUT_MS : LAST_CHANCE_MS;
    this.#waitsForNetwork = wait;
    if (!wait && this.#waitingSince !== null) this.#attempt.abort();
  }

  async write(samples: Float32Array, signal: AbortSignal): Promise<string> {
    try {
      for (;;) {
        const askedAt = Date.now();
        const silence = setTimeout(
          () => this.#setWaiting(this.#waitingSince ?? askedAt),
          SILENCE_TOLD_AFTER_MS,
        );
        try {
          return await this.#ask(samples, signal);
        } catch (error) {
          signal.throwIfAborted();
          const isOffline = hasCode(error, 'CLOUD_TRANSCRIPTION_NETWORK_ERROR');
          if (!isOffline || !this.#waitsForNetwork) throw error;
        } finally {
          clearTimeout(silence);
        }
        this.#setWaiting(this.#waitingSince ?? Date.now());
        await sleep(RETRY_PAUSE_MS, undefined, { signal });
      }
    } finally {
      this.#setWaiting(null);
    }
  }

  #setWaiting(since: number | null): void {
    if (since === this.#waitingSince) return;
    this.#waitingSince = since;
    this.#options.onWaiting(since);
  }

  async #ask(samples: Float32Array, signal: AbortSignal): Promise<string> {
    const { backend, prompt } = this.#options;
    this.#attempt = new AbortController();
    const form = new FormData();
    form.append(
      backend.apiFileFieldName ?? 'audio',
      new Blob([encodeWav(samples)], { type: 'audio/wav' }),
      'speech.wav',
    );
    if (this.language) form.append('language', this.language);
    if (prompt) form.append('prompt', prompt);
    let reply: Response;
    let body: string;
    try {
      reply = await fetch(backend.apiEndpoint ?? '', {
        method: 'POST',
        headers: { ...backend.apiHeaders, Authorization: `Bearer ${this.authToken}` },
        body: form,
        credentials: 'omit',
        signal: AbortSignal.any([signal, this.#attempt.signal, AbortSignal.timeout(this.#timeoutMs)]),
      });
      body = await reply.text();
    } catch (cause) {
      throw new CodedError('CLOUD_TRANSCRIPTION_NETWORK_ERROR', undefined, { cause });
    }
    const failure = cloudTranscriptionFailure(reply);
    if (failure) throw new CodedError(failure);
    try {
      const { text } = JSON.parse(body);
      if (typeof text === 'string') return text.trim();
    } catch {
      // Told below.
    }
    throw new CodedError('CLOUD_TRANSCRIPTION_INVALID_RESPONSE');
  }
}
