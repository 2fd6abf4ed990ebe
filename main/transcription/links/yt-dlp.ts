import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { terminateProcessTree } from '#main/foundation/process/process-tree.ts';

/** Runs yt-dlp. */

const MAX_OUTPUT_BYTES = 16 * 1024 * 1024;

/** The site hides its videos behind scripts, which yt-dlp has run by the Node that runs Orvo. */
export const scriptRuntimeArgs = (): string[] => ['--js-runtimes', `node:${process.execPath}`];

/** For the site's moods. */
export const RESILIENCE_ARGS = [
  ...['--retries', '5'],
  ...['--extractor-retries', '3'],
  ...['--retry-sleep', '2'],
  ...['--sleep-requests', '1'],
];

export interface YtDlpOutput {
  readonly stdout: string;
  readonly stderr: string;
}

export interface YtDlpRunOptions {
  readonly signal?: AbortSignal;
  readonly onOutput?: (text: string) => void;
}

/** Its failure has all that it complained of in the message. When `signal` fires it is stopped, its helpers included. */
export async function runYtDlp(
  program: string,
  args: readonly string[],
  { signal, onOutput }: YtDlpRunOptions,
): Promise<YtDlpOutput> {
  signal?.throwIfAborted();
  const running = promisify(execFile)(program, args, { maxBuffer: MAX_OUTPUT_BYTES, windowsHide: true });
  const { child } = running;
  const stop = () => terminateProcessTree(child);
  signal?.addEventListener('abort', stop);
  // It would go on without Orvo.
  process.on('exit', stop);
  if (onOutput) for (const stream of [child.stdout, child.stderr]) stream?.on('data', onOutput);
  try {
    const output = await running;
    signal?.throwIfAborted();
    return output;
  } finally {
    signal?.removeEventListener('abort', stop);
    process.off('exit', stop);
  }
}
