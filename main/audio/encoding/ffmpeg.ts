import { type ChildProcess, spawn } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { constants as osConstants, setPriority } from 'node:os';
import { delimiter, join } from 'node:path';
import { syncToDisk } from '#platform/machine/disk.ts';
import { FFMPEG_MISSING } from '#shared/recording/recording-error.ts';

export function hasFFmpeg(): boolean {
  try {
    return Boolean(getFFmpegPath());
  } catch {
    return false;
  }
}

/** The program that encodes, cuts and decodes. Fails with "FFmpeg binary not found". */
export function getFFmpegPath(): string {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    const path = join(folder, 'ffmpeg');
    try {
      accessSync(path, constants.X_OK);
      return path;
    } catch {
      // It may lie in the next folder.
    }
  }
  throw new Error(FFMPEG_MISSING);
}

export interface FFmpegOptions {
  readonly signal?: AbortSignal;
  /** For long work beside a recording or a meeting. */
  readonly inBackground?: boolean;
  /** Put before the exit code when the program fails. */
  readonly failure?: string;
}

/** A damaged file may have something to say about each of its packets. */
const KEPT_DIAGNOSTICS = 2000;

/** How an ffmpeg ends that was just started, and the last that it said. Fails when it can't be run. */
export async function endOfFFmpeg(program: ChildProcess): Promise<{ code: number | null; said: string }> {
  let diagnostics = '';
  program.stderr?.setEncoding('utf8').on('data', (text: string) => {
    diagnostics = (diagnostics + text).slice(-KEPT_DIAGNOSTICS);
  });
  const code = await new Promise<number | null>((resolve, reject) => {
    program.once('error', reject);
    program.once('close', resolve);
  });
  return { code, said: diagnostics.trim() };
}

/**
 * Runs ffmpeg until the file that it writes, its last argument, is on the disk: what that was made from may go then. Fails
 * with its exit code and the last that it said.
 */
export async function runFFmpeg(args: readonly string[], options: FFmpegOptions = {}): Promise<void> {
  const { signal, inBackground = false, failure = 'FFmpeg exited' } = options;
  const program = spawn(getFFmpegPath(), args, {
    stdio: ['ignore', 'ignore', 'pipe'],
    ...(signal && { signal, killSignal: 'SIGKILL' }),
  });
  if (inBackground && program.pid !== undefined) {
    try {
      setPriority(program.pid, osConstants.priority.PRIORITY_BELOW_NORMAL);
    } catch {
      // It only runs faster than it needs to.
    }
  }
  const { code, said } = await endOfFFmpeg(program);
  if (code === 0) return syncToDisk(args.at(-1) as string);
  throw new Error(`${failure} with code ${code ?? 'unknown'}${said ? `: ${said}` : ''}`);
}
