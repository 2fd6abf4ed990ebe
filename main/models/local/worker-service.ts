import path from 'node:path';
import { spareThreads } from '#platform/machine/spare-threads.ts';
import { LOCAL_MODEL, supportsLocalLlm } from '#shared/models/model-catalog.ts';
import { ModelManager } from '../downloads/model-manager.ts';
import { createAbortError } from '../failures/abort-error.ts';
import type { LlamaCompletionOptions } from './worker-messages.ts';
import { type LlamaCompletionCallbacks, LlamaWorker } from './worker-process.ts';

/** The id says Q8_0: it has kept its name while the model became a smaller one. */
const MODEL_FILE = 'gemma-3n-E2B-it-Q4_K_S.gguf';
const DEFAULT_CONTEXT_SIZE = 32_768;
const MAX_INIT_TIMEOUT_MS = 5 * 60_000;
const INACTIVITY_TIMEOUT_MS = 3 * 60_000;
const INACTIVITY_CHECK_INTERVAL_MS = 30_000;

export interface LlamaServiceOptions {
  initTimeoutMs: number;
  inactivityMs: number;
  inactivityCheckMs: number;
  /** Of the processor; by default as many as it can spare. */
  threads?: number;
}

const DEFAULTS: LlamaServiceOptions = {
  initTimeoutMs: MAX_INIT_TIMEOUT_MS,
  inactivityMs: INACTIVITY_TIMEOUT_MS,
  inactivityCheckMs: INACTIVITY_CHECK_INTERVAL_MS,
};

/** The model on this device: loaded when somebody asks it, asked by one at a time, and gone when nobody needs it. */
export class LlamaWorkerService {
  readonly #options: LlamaServiceOptions;
  #worker: LlamaWorker | null = null;
  #loading: Promise<void> | null = null;
  /** Settles when everybody who has asked so far has had their turn. */
  #lastTurn: Promise<unknown> = Promise.resolve();
  #waiting = new AbortController();
  #lastRequest = 0;
  #inactivityTimer: NodeJS.Timeout | undefined;

  constructor(options: Partial<LlamaServiceOptions> = {}) {
    this.#options = { ...DEFAULTS, ...options };
  }

  /** Of the process that holds the model. */
  get pid(): number | undefined {
    return this.#worker?.pid;
  }

  /** The text comes through `callbacks`. A caller who aborts gets no further word, and no failure. */
  async streamLlamaCompletion(
    options: LlamaCompletionOptions,
    callbacks: LlamaCompletionCallbacks,
    signal?: AbortSignal,
  ): Promise<void> {
    const previous = this.#lastTurn;
    const turn = Promise.withResolvers<void>();
    this.#lastTurn = Promise.all([previous, turn.promise]);
    try {
      await untilAborted(previous, this.#waiting.signal, signal);
      if (signal?.aborted) return;
      const { success, error } = await this.ensureLlamaRunning((status) => callbacks.onStatus?.(status));
      if (!success) throw new Error(error || 'Failed to start local LLM');
      const worker = this.#worker;
      if (!worker) throw new Error('Llama worker not initialized');
      this.#lastRequest = Date.now();
      const text = await worker.complete(options, callbacks, signal);
      // A file that is damaged in its middle loads, and has nothing to say.
      if (text === '' && !signal?.aborted) await this.#refuseDamagedModel();
    } finally {
      // An aborted text is still being written for a moment.
      void (this.#worker?.whenFree() ?? Promise.resolve()).then(turn.resolve);
    }
  }

  async ensureLlamaRunning(
    onStatus?: (status: 'loading') => void,
  ): Promise<{ success: boolean; error?: string }> {
    try {
      if (!this.#isActive()) {
        onStatus?.('loading');
        await this.initLlamaContext();
      }
      return { success: true };
    } catch (error) {
      console.error('[LlamaWorkerService] ensureLlamaRunning error:', error);
      return { success: false, error: error instanceof Error ? error.message : String(error) };
    }
  }

  async initLlamaContext(contextSize = DEFAULT_CONTEXT_SIZE): Promise<void> {
    if (!supportsLocalLlm(process.platform, process.arch)) {
      throw new Error('Local LLM is not supported on Intel Macs.');
    }
    if (this.#isActive()) return console.log('[LlamaWorkerService] Context already initialized');
    if (this.#loading) console.log('[LlamaWorkerService] Model already loading, waiting...');
    this.#loading ??= this.#load(contextSize).finally(() => {
      this.#loading = null;
    });
    return this.#loading;
  }

  async #load(contextSize: number): Promise<void> {
    const modelPath = await this.getLlamaModelPath();
    const { initTimeoutMs, threads = spareThreads() } = this.#options;
    const worker = new LlamaWorker({ modelPath, contextSize, threads }, () => {
      if (this.#worker === worker) this.#forgetWorker();
    });
    this.#worker = worker;
    const timeout = setTimeout(() => worker.stop('Model loading timed out after 5 minutes'), initTimeoutMs);
    try {
      await worker.whenLoaded();
    } catch (error) {
      worker.stop('Failed to initialize model');
      await this.#refuseDamagedModel();
      throw error;
    } finally {
      clearTimeout(timeout);
    }
    this.#startInactivityTimer();
  }

  /** The user can download it again, once it no longer counts as installed. */
  async #refuseDamagedModel(): Promise<void> {
    if (!(await ModelManager.getInstance().removeIfDamaged(LOCAL_MODEL.id))) return;
    this.#worker?.stop('The model is damaged');
    throw new Error('LLM model is damaged. Please download the model from settings.');
  }

  async getLlamaModelPath(): Promise<string> {
    try {
      const manager = ModelManager.getInstance();
      await manager.initializeModelsDir();
      return path.join(await manager.getModelPath(LOCAL_MODEL.id), MODEL_FILE);
    } catch (error) {
      throw new Error(`LLM model not found. Please download the model from settings: ${error}`);
    }
  }

  /** At once. The text that is being written fails, and so does whoever waits for a turn. */
  stopLlamaWorker(): void {
    if (!this.#worker) return;
    console.log('[LlamaWorkerService] Stopping worker');
    this.#waiting.abort(createAbortError());
    this.#waiting = new AbortController();
    this.#worker.stop('Llama worker stopped');
  }

  checkLlamaHealth(): { running: boolean; healthy: boolean } {
    return { running: this.#worker !== null, healthy: this.#worker?.status === 'ready' };
  }

  #isActive(): boolean {
    return this.#worker?.status === 'ready' || this.#worker?.status === 'generating';
  }

  #startInactivityTimer(): void {
    const { inactivityMs, inactivityCheckMs } = this.#options;
    this.#lastRequest = Date.now();
    clearInterval(this.#inactivityTimer);
    this.#inactivityTimer = setInterval(() => {
      const idleMs = Date.now() - this.#lastRequest;
      if (this.#worker?.status !== 'ready' || idleMs < inactivityMs) return;
      console.log(`[LlamaWorkerService] No requests for ${Math.round(idleMs / 1000)}s, shutting down...`);
      this.stopLlamaWorker();
    }, inactivityCheckMs);
    this.#inactivityTimer.unref();
  }

  #forgetWorker(): void {
    this.#worker = null;
    clearInterval(this.#inactivityTimer);
  }
}

/** Waits for `work`, unless the wait is over before: by a failure when `dropped` aborts, without one when `left` does. */
async function untilAborted(
  work: Promise<unknown>,
  dropped: AbortSignal,
  left: AbortSignal | undefined,
): Promise<void> {
  const wait = Promise.withResolvers<unknown>();
  const drop = () => wait.reject(dropped.reason);
  const leave = () => wait.resolve(undefined);
  dropped.addEventListener('abort', drop);
  left?.addEventListener('abort', leave);
  if (left?.aborted) leave();
  try {
    await Promise.race([work, wait.promise]);
  } finally {
    dropped.removeEventListener('abort', drop);
    left?.removeEventListener('abort', leave);
  }
}

export const llamaWorkerService = new LlamaWorkerService();
