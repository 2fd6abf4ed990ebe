import { availableParallelism } from 'node:os';
import { MessageChannel, type MessagePort, receiveMessageOnPort, Worker } from 'node:worker_threads';

interface Converter {
  readonly worker: Worker;
  readonly port: MessagePort;
  /** 1 while a result waits at the port. */
  readonly finished: Int32Array;
}

/** More would take memory for little: each one holds the parser. */
const MOST_WORKERS = 4;

/** In characters. The tree of a longer text might not fit into a worker's memory. */
const LONGEST_TEXT = 200_000;

/** Far above what a batch takes. A worker that died can't say so, since its messages wait for this thread. */
const LONGEST_BATCH_MS = 60_000;

/**
 * Converts texts on several cores. Years of notes take minutes on one, and the program can't open until then. A
 * migration may not give way to other work, so this thread sleeps until the results are there.
 */
export class MarkdownWorkers {
  readonly #convertHere: (text: string | null) => string;
  #converters = Array.from({ length: Math.min(MOST_WORKERS, availableParallelism()) }, startConverter);

  constructor(convertHere: (text: string | null) => string) {
    this.#convertHere = convertHere;
  }

  convert(texts: readonly (string | null)[]): string[] {
    if (texts.some((text) => text && text.length > LONGEST_TEXT)) return texts.map(this.#convertHere);

    const share = Math.ceil(texts.length / this.#converters.length);
    const shares = this.#converters.map((_, index) => texts.slice(index * share, (index + 1) * share));
    for (const [index, { port, finished }] of this.#converters.entries()) {
      Atomics.store(finished, 0, 0);
      port.postMessage(shares[index]);
    }
    const results = this.#converters.map(({ port, finished }): string[] | undefined => {
      Atomics.wait(finished, 0, 0, LONGEST_BATCH_MS);
      return receiveMessageOnPort(port)?.message;
    });
    if (results.length > 0 && results.every((result) => result !== undefined)) return results.flat();

    // Slower, but the notes open.
    void this.stop();
    return texts.map(this.#convertHere);
  }

  /** Settles once their memory is free again. */
  async stop(): Promise<void> {
    const stopping = this.#converters.map(({ worker }) => worker.terminate());
    this.#converters = [];
    await Promise.all(stopping);
  }
}

function startConverter(): Converter {
  const { port1, port2 } = new MessageChannel();
  const finished = new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT));
  const worker = new Worker(new URL('./markdown-worker.ts', import.meta.url), {
    workerData: { port: port2, finished },
    transferList: [port2],
    // Syntax trees die young. With less room for them it takes twice as long, with more the memory only grows.
    resourceLimits: { maxYoungGenerationSizeMb: 48, maxOldGenerationSizeMb: 256 },
  });
  // Without a listener a worker that died would take the whole core with it.
  worker.on('error', (error) => console.warn('[Database] A worker that reads markdown failed:', error));
  return { worker, port: port1, finished };
}
