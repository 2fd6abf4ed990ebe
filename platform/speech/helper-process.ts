import { type ChildProcess, fork } from 'node:child_process';
import module from 'node:module';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { CodedError, type FailureDetails } from '#shared/coded-error.ts';
import type { FromHelper, HelperRequests, RequestName, ToHelper } from './messages.ts';

const program = fileURLToPath(new URL('../../workers/speech/helper.ts', import.meta.url));

/** Where the core keeps what is compiled. Without it every helper would begin with loading a compiler. */
const compileCache = module.getCompileCacheDir();

/** The helper died, by a fault of its own or by ours; whoever asked may ask a new one. */
export class HelperEndedError extends Error {
  override readonly name = 'HelperEndedError';
}

/**
 * Loading a large model keeps a helper silent for seconds, a disk under load for more. Turns are counted and not time:
 * a computer that slept has missed only one of them.
 */
const PING_MS = 30_000;
const MOST_UNANSWERED_PINGS = 4;

type HelperEvent = Extract<FromHelper, { event: string }>;

/** One helper process, from its start to its end. */
export class SpeechHelper {
  readonly #child: ChildProcess;
  readonly #answers = new Map<number, PromiseWithResolvers<unknown>>();
  #lastId = 0;
  #end: HelperEndedError | null = null;
  #unansweredPings = 0;
  readonly #pinging = setInterval(() => this.#ping(), PING_MS).unref();

  constructor(onEvent: (event: HelperEvent) => void) {
    this.#child = fork(program, [], {
      serialization: 'advanced',
      stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
      execArgv: ['--disable-warning=ExperimentalWarning'],
      env: {
        ...process.env,
        OPENBLAS_NUM_THREADS: process.env.OPENBLAS_NUM_THREADS ?? '1',
        // Each thread that ever recognised something keeps what it needed for it.
        UV_THREADPOOL_SIZE: '1',
        ...(compileCache && { NODE_COMPILE_CACHE: path.dirname(compileCache) }),
      },
    });
    let complaints = '';
    this.#child.stderr?.on('data', (data) => {
      complaints = (complaints + data).slice(-2000);
    });
    this.#child.on('message', (message: FromHelper) => {
      if ('event' in message) onEvent(message);
      else this.#settle(message);
    });
    this.#child.on('error', (error) => this.#fail(error.message));
    this.#child.on('exit', (code, signal) => {
      if (!this.#end && complaints) console.error('[Speech] The helper process ended:', complaints);
      this.#fail(`The speech helper ended (${signal ?? code})`);
    });
  }

  get pid(): number | undefined {
    return this.#child.pid;
  }

  get hasEnded(): boolean {
    return this.#end !== null;
  }

  ask<N extends RequestName>(
    request: N,
    argument: HelperRequests[N]['argument'],
  ): Promise<HelperRequests[N]['result']> {
    if (this.#end) return Promise.reject(this.#end);
    const answer = Promise.withResolvers<unknown>();
    const id = ++this.#lastId;
    this.#answers.set(id, answer);
    this.#send({ request, id, argument } as ToHelper);
    return answer.promise as Promise<HelperRequests[N]['result']>;
  }

  tell(message: Extract<ToHelper, { tell: string }>): void {
    if (!this.#end) this.#send(message);
  }

  /** At once: the helper keeps nothing that must be saved. */
  stop(): void {
    this.#fail('The speech helper was stopped');
    this.#child.kill('SIGKILL');
  }

  /** A helper that hangs would keep whoever waits for it waiting for ever. */
  #ping(): void {
    if (this.#unansweredPings >= MOST_UNANSWERED_PINGS) {
      console.error('[Speech] The helper process hangs and is ended');
      this.stop();
      return;
    }
    this.#unansweredPings++;
    const hear = () => {
      this.#unansweredPings = 0;
    };
    this.ask('ping', undefined).then(hear, () => {});
  }

  #send(message: ToHelper): void {
    // A failure to send is followed by the end of the process, which fails what was asked.
    this.#child.send(message, () => {});
  }

  #settle(message: Extract<FromHelper, { answer: number }>): void {
    const answer = this.#answers.get(message.answer);
    this.#answers.delete(message.answer);
    if ('error' in message) answer?.reject(errorFrom(message));
    else answer?.resolve(message.result);
  }

  #fail(reason: string): void {
    if (this.#end) return;
    this.#end = new HelperEndedError(reason);
    clearInterval(this.#pinging);
    for (const { reject } of this.#answers.values()) reject(this.#end);
    this.#answers.clear();
  }
}

/** As it was thrown there. */
function errorFrom({ error, errorCode }: FailureDetails): Error {
  return errorCode ? new CodedError(errorCode, error) : new Error(error);
}
