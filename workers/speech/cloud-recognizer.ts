import { setTimeout as sleep } from 'node:timers/promises';
import type { PipelineBackend } from '#platform/speech/speech.ts';
import { cloudTranscriptionFailure } from '#shared/recording/cloud-transcription-reply.ts';
import { encodeWav } from '#shared/wave-file.ts';

/** A stretch of 24 s is answered within it on a slow line. */
const REQUEST_TIMEOUT_MS = 60_000;
/** A network that is back is noticed within seconds, and one that is gone costs little. */
const RETRY_PAUSE_MS = 2_000;

class CloudTranscriptionError extends Error {
  override readonly name = 'CloudTranscriptionError';
}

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
  waitsForNetwork = false;
  #waitingSince: number | null = null;

  constructor(options: CloudRecognizerOptions) {
    this.#options = options;
    this.language = options.language;
    this.authToken = options.backend.apiAuthToken ?? '';
  }

  async write(samples: Float32Array, signal: AbortSignal): Promise<string> {
    try {
      for (;;) {
        try {
          return await this.#ask(samples, signal);
        } catch (error) {
          signal.throwIfAborted();
          const isOffline = (error as Error).message === 'CLOUD_TRANSCRIPTION_NETWORK_ERROR';
          if (!isOffline || !this.waitsForNetwork) throw error;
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
        signal: AbortSignal.any([signal, AbortSignal.timeout(REQUEST_TIMEOUT_MS)]),
      });
      body = await reply.text();
    } catch (cause) {
      throw new CloudTranscriptionError('CLOUD_TRANSCRIPTION_NETWORK_ERROR', { cause });
    }
    const failure = cloudTranscriptionFailure(reply);
    if (failure) throw new CloudTranscriptionError(failure);
    try {
      const { text } = JSON.parse(body);
      if (typeof text === 'string') return text.trim();
    } catch {
      // Told below.
    }
    throw new CloudTranscriptionError('CLOUD_TRANSCRIPTION_INVALID_RESPONSE');
  }
}
