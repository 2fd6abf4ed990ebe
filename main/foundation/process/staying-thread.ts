import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

/** Starting a thread takes longer than most answers; one that nobody asks any more only takes memory. */
const IDLE_MS = 30_000;

/**
 * Has a program work in a thread of its own and keeps that for the next questions, which it gets one after the other, as
 * messages, and answers with one message each. Where an answer takes too long the thread ends; the next question starts
 * another.
 */
export class StayingThread<Question, Answer> {
  readonly #program: URL;
  #thread: Worker | undefined;
  #idle: NodeJS.Timeout | undefined;
  #last: Promise<unknown> = Promise.resolve();

  constructor(program: URL) {
    this.#program = program;
  }

  /** Rejects with an `AbortError` when the time has run out. */
  ask(question: Question, milliseconds: number): Promise<Answer> {
    const answer = this.#last.then(() => this.#ask(question, milliseconds));
    this.#last = answer.catch(() => {});
    return answer;
  }

  async #ask(question: Question, milliseconds: number): Promise<Answer> {
    clearTimeout(this.#idle);
    this.#thread ??= this.#start();
    const thread = this.#thread;
    try {
      const answered = once(thread, 'message', { signal: AbortSignal.timeout(milliseconds) });
      thread.postMessage(question);
      return (await answered)[0];
    } catch (error) {
      this.#end(thread);
      throw error;
    } finally {
      this.#idle = setTimeout(() => this.#end(thread), IDLE_MS).unref();
    }
  }

  #start(): Worker {
    const thread = new Worker(this.#program);
    // Also between two questions.
    thread.on('error', () => this.#end(thread));
    // Must not keep a program that wants to end.
    thread.unref();
    return thread;
  }

  #end(thread: Worker): void {
    if (this.#thread === thread) this.#thread = undefined;
    void thread.terminate();
  }
}
