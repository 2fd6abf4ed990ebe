/*
 * Runs the model in a child process and turns its messages into promises and callbacks. The child
 * says that it listens, is sent the init message, and then reports by status whether the model has
 * loaded. A completion is registered before its request goes out, and what comes back is matched
 * to it by request id. There is one slot for the current generation, so a caller has to wait until
 * the worker is free before asking again.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { CodedError, errorCodeOf } from '#shared/coded-error.ts';
import type {
  FromLlamaWorker,
  LlamaCompletionOptions,
  LlamaStatus,
  ToLlamaWorker,
} from './worker-messages.ts';

/**
 * Resolved from this module's own place, so the working directory doesn't matter.
 */
const program = fileURLToPath(new URL('../../../workers/local-model.ts', import.meta.url));

export type LlamaLoad = Omit<Extract<ToLlamaWorker, { type: 'init' }>, 'type'>;

/**
 * `onDone` or `onError` comes before the promise of `complete` settles. When the process ends in
 * the middle of a text neither is called, and only that promise rejects.
 */
export interface LlamaCompletionCallbacks {
  onChunk(text: string): void;
  onDone(): void;
  onError(message: string): void;
  onStatus?(status: 'loading' | 'streaming'): void;
}

interface Generation {
  readonly requestId: string;
  readonly callbacks: LlamaCompletionCallbacks;
  readonly answer: PromiseWithResolvers<string>;
  /** The worker is free again, whatever became of the answer. */
  readonly end: PromiseWithResolvers<void>;
}

/** One process with one model, from its start to its end. It writes one text at a time. */
export class LlamaWorker {
  readonly #process: ChildProcess;
  readonly #load = Promise.withResolvers<void>();
  readonly #onExit: () => void;
  #status: LlamaStatus = 'loading';
  #generation: Generation | null = null;
  #hasEnded = false;

  constructor(load: LlamaLoad, onExit: () => void) {
    this.#onExit = onExit;
    // Keeps a failed load from counting as an unhandled rejection while nobody waits; `whenLoaded`
    // still hands out the promise that rejects.
    this.#load.promise.catch(() => {});
    console.log('[LlamaWorkerService] Starting worker from:', program);
    this.#process = fork(program, [], {
      serialization: 'advanced',
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
      execArgv: ['--title=Llama Inference', '--disable-warning=ExperimentalWarning'],
    });
    // Piped output has to be read, or the child could block once the pipe is full.
    this.#process.stdout?.on('data', (lines) => console.log(String(lines).trimEnd()));
    this.#process.stderr?.on('data', (lines) => console.warn(String(lines).trimEnd()));
    this.#process.on('message', (message: FromLlamaWorker) => {
      // `stop` ends the worker before the process is gone, so messages may still arrive.
      if (this.#hasEnded) return;
      if (message.type === 'ready') this.#send({ type: 'init', ...load });
      else if (message.type === 'status') this.#follow(message.status, message.error);
      else this.#handle(message);
    });
    // A process that could not be started may give no exit event. Where both come, the second
    // finds the work done.
    this.#process.on('error', (error) => this.#end(error));
    this.#process.on('exit', (code, signal) => {
      console.log('[LlamaWorkerService] Worker exited with code:', code ?? signal);
      // Mostly the system has ended it, for want of memory.
      this.#end(new CodedError('LOCAL_MODEL_STOPPED'));
    });
  }

  get pid(): number | undefined {
    return this.#process.pid;
  }

  get status(): LlamaStatus {
    return this.#status;
  }

  whenLoaded(): Promise<void> {
    return this.#load.promise;
  }

  /** Of the text that it writes, also of one that its caller has given up. */
  whenFree(): Promise<void> {
    return this.#generation?.end.promise ?? Promise.resolve();
  }

  /** Answers the whole text, or an empty one as soon as `signal` aborts. */
  async complete(
    options: LlamaCompletionOptions,
    callbacks: LlamaCompletionCallbacks,
    signal?: AbortSignal,
  ): Promise<string> {
    if (signal?.aborted) return '';
    if (this.#hasEnded) throw new Error('Llama worker not initialized');
    const requestId = `llm_${Date.now()}_${Math.random().toString(36).slice(2, 9)}`;
    const answer = Promise.withResolvers<string>();
    const generation = { requestId, callbacks, answer, end: Promise.withResolvers<void>() };
    this.#generation = generation;
    // The caller gets '' at once, but request id and `end` are kept, so `whenFree` waits for the
    // worker's last word. A late `done` finds the answer settled, and its text is dropped.
    const abort = () => {
      this.#send({ type: 'abort', requestId });
      answer.resolve('');
      // What still comes is nobody's.
      this.#generation = { ...generation, callbacks: { onChunk() {}, onDone() {}, onError() {} } };
    };
    signal?.addEventListener('abort', abort, { once: true });
    callbacks.onStatus?.('streaming');
    this.#send({ type: 'completion', requestId, options });
    try {
      // The `await` keeps the abort listener in place until the answer settles; without it
      // `finally` would run at once.
      return await answer.promise;
    } finally {
      signal?.removeEventListener('abort', abort);
    }
  }

  /** At once; what it was doing fails with `reason`. */
  stop(reason: string): void {
    // Ended first, so that callers see `reason` and not the LOCAL_MODEL_STOPPED of the exit that
    // follows.
    this.#end(new Error(reason));
    this.#process.kill('SIGKILL');
  }

  #send(message: ToLlamaWorker): void {
    // A failure to send is followed by the end of the process, which fails what was asked.
    this.#process.send(message, () => {});
  }

  #handle(message: Exclude<FromLlamaWorker, { type: 'ready' | 'status' }>): void {
    const generation = this.#generation;
    // An error without a request id matches no generation and is only logged.
    if (!generation || generation.requestId !== message.requestId) {
      if (message.type === 'error') console.error('[LlamaWorkerService] Worker error:', message.error);
      return;
    }
    const { callbacks, answer, end } = generation;
    if (message.type === 'chunk') {
      callbacks.onChunk(message.content);
      return;
    }
    // Cleared before the callbacks, so that code they run finds the worker free.
    this.#generation = null;
    end.resolve();
    if (message.type === 'done') {
      callbacks.onDone();
      answer.resolve(message.fullResponse);
    } else {
      callbacks.onError(message.error);
      const code = errorCodeOf(message.error);
      answer.reject(code ? new CodedError(code) : new Error(message.error));
    }
  }

  #follow(status: LlamaStatus, error = 'Failed to initialize model'): void {
    this.#status = status;
    console.log('[LlamaWorkerService] Status:', status);
    if (status === 'ready') this.#load.resolve();
    else if (status === 'error') this.#load.reject(new Error(error));
  }

  /**
   * Runs once, whichever of `stop`, an error or the exit comes first. `end` resolves even here,
   * since it tells only that nothing is being written any more.
   */
  #end(reason: Error): void {
    if (this.#hasEnded) return;
    this.#hasEnded = true;
    this.#status = 'idle';
    this.#load.reject(reason);
    this.#generation?.answer.reject(reason);
    this.#generation?.end.resolve();
    this.#generation = null;
    this.#onExit();
  }
}
