/*
 * Downloads the sound of a video with yt-dlp and hands it to the shared link import. Each download
 * gets its own folder, a watch that stops a silent program, and a reading of the output for both
 * the progress and the title. A refusal with HTTP 403 leads to an update of yt-dlp and one more
 * try. Errors are turned into YoutubeTranscriptError on the way out, except after a cancel, when
 * the raw error passes through.
 */
import { readdir } from 'node:fs/promises';
import path from 'node:path';
import type { LinkAudioRequest } from '#bridge/contract/media-links.ts';
import { getFFmpegPath } from '#main/audio/encoding/ffmpeg.ts';
import { makeTemporaryFolder } from '#main/foundation/files/temporary-folder.ts';
import { AUDIO_FAILED_TEXT, type DownloadedAudio, removeWorkDir, runLinkImport } from './link-import.ts';
import { classifyYtDlpFailure, isYoutubeTranscriptError, YoutubeTranscriptError } from './youtube-error.ts';
import { buildYoutubeWatchUrl, parseYoutubeVideoId } from './youtube-video.ts';
import { RESILIENCE_ARGS, runYtDlp, scriptRuntimeArgs, type YtDlpOutput } from './yt-dlp.ts';
import { getYtDlpBinary, updateYtDlp } from './yt-dlp-binary.ts';

/** Makes a note of what is said in a video. */

const PROGRESS_MARKER = 'orvo-progress';
/**
 * Matches what the progress template in buildAudioDownloadArgs prints and captures the number:
 * `orvo-progress  42.3%` gives `42.3`. The two must change together.
 */
const PROGRESS_LINE = new RegExp(`${PROGRESS_MARKER}\\s+([\\d.]+)%`);
/** Its own retries are over by then, and it says something each second while it downloads. */
const STALL_TIMEOUT_MS = 2 * 60_000;
const STALL_CHECK_MS = 5_000;
/** Not finished, or no sound. */
const OTHER_FILE = /\.(part|ytdl|temp|json|vtt)$|\.part-Frag\d+$/i;
const UNTITLED = 'YouTube';

export const YOUTUBE_AUDIO_FAILURE = { error: AUDIO_FAILED_TEXT, errorCode: 'YOUTUBE_AUDIO_FAILED' } as const;
const RATE_LIMITED = {
  error: 'YouTube 요청이 일시적으로 제한되었습니다.',
  errorCode: 'YOUTUBE_RATE_LIMITED',
} as const;

export function buildAudioDownloadArgs(
  watchUrl: string,
  outputTemplate: string,
  ffmpegPath: string,
): string[] {
  // `bestaudio/best` falls back to a file with picture where no sound stands alone. `--print` by
  // itself makes yt-dlp only simulate, so `--no-simulate` has to go with it.
  return [
    ...scriptRuntimeArgs(),
    ...['-f', 'bestaudio/best'],
    '--no-playlist',
    // They never end.
    ...['--match-filters', '!is_live'],
    ...RESILIENCE_ARGS,
    ...['--ffmpeg-location', ffmpegPath],
    ...['--no-simulate', '--print', '%(title)s'],
    // Printing the title would silence them.
    ...['--progress', '--newline', '--progress-delta', '1'],
    ...['--progress-template', `download:${PROGRESS_MARKER} %(progress._percent_str)s`],
    ...['-o', outputTemplate],
    watchUrl,
  ];
}

export interface AudioDownloadOptions {
  readonly onProgress: (percent: number) => void;
  readonly signal: AbortSignal;
}

export async function downloadYoutubeAudio(
  url: string,
  { onProgress, signal }: AudioDownloadOptions,
): Promise<DownloadedAudio> {
  // Done before the folder is made, so a bad link leaves nothing to remove.
  const watchUrl = buildYoutubeWatchUrl(parseYoutubeVideoId(url));
  const workDir = await makeTemporaryFolder('youtube-audio');
  try {
    const { path: program } = await getYtDlpBinary();
    const args = buildAudioDownloadArgs(watchUrl, path.join(workDir, '%(id)s.%(ext)s'), getFFmpegPath());
    const { stdout } = await runUnlessStalled(program, args, signal, (text) => {
      const percent = lastPercent(text);
      if (percent !== undefined) onProgress(percent);
    });
    // The template leaves the extension to yt-dlp, so the name is known only by looking. That
    // works because the folder is new and holds this download alone.
    const file = (await readdir(workDir)).find((name) => !OTHER_FILE.test(name));
    // A live stream was refused, for one.
    if (!file) throw new YoutubeTranscriptError('audio_extraction_failed', 'other');
    return { filePath: path.join(workDir, file), title: printedTitle(stdout) || UNTITLED, workDir };
  } catch (error) {
    await removeWorkDir(workDir);
    // After a cancel there is nothing to classify: runLinkImport drops the error of a job that no
    // longer runs.
    if (isYoutubeTranscriptError(error) || signal.aborted) throw error;
    console.warn('[YoutubeTranscript] yt-dlp audio download failed:', error);
    throw classifyYtDlpFailure((error as Error).message, 'audio_extraction_failed');
  }
}

/** However long it takes, as long as it says something. */
async function runUnlessStalled(
  program: string,
  args: readonly string[],
  signal: AbortSignal,
  onOutput: (text: string) => void,
): Promise<YtDlpOutput> {
  const stalling = new AbortController();
  // Not by the clock: a computer that has slept gets its chance to go on.
  let silentMs = 0;
  // Adds up ticks, and 24 of them without output make the two minutes. While the computer sleeps
  // no ticks run, so the sleep hardly counts as silence.
  const check = setInterval(() => {
    silentMs += STALL_CHECK_MS;
    if (silentMs >= STALL_TIMEOUT_MS) stalling.abort();
  }, STALL_CHECK_MS);
  try {
    return await runYtDlp(program, args, {
      signal: AbortSignal.any([signal, stalling.signal]),
      onOutput(text) {
        // Any output counts as a sign of life, not just progress lines.
        silentMs = 0;
        onOutput(text);
      },
    });
  } catch (error) {
    // Only a stall gets its own error. The program's own failure passes unchanged, and so does a
    // cancel, even when the stall watch has fired as well.
    if (!stalling.signal.aborted || signal.aborted) throw error;
    throw new YoutubeTranscriptError('audio_extraction_failed', 'stalled');
  } finally {
    clearInterval(check);
  }
}

/** The program writes a line at once, so none comes in two pieces. */
function lastPercent(text: string): number | undefined {
  // One piece of output may hold several lines, and the last percentage in it is the newest. The
  // matches are still strings here, so `0.0` is not dropped by Boolean.
  const percent = text
    .split('\n')
    .map((line) => PROGRESS_LINE.exec(line)?.[1])
    .findLast(Boolean);
  return percent === undefined ? undefined : Number(percent);
}

/**
 * Progress may share this output with the title, so the first line that is neither empty nor
 * progress is taken.
 */
function printedTitle(stdout: string): string | undefined {
  return stdout
    .split('\n')
    .map((line) => line.trim())
    .find((line) => line !== '' && !line.includes(PROGRESS_MARKER));
}

/** A site that refuses has often changed: the newest yt-dlp may know how. */
export async function downloadWithSelfUpdate(
  url: string,
  options: AudioDownloadOptions,
): Promise<DownloadedAudio> {
  try {
    return await downloadYoutubeAudio(url, options);
  } catch (error) {
    const isRefused = isYoutubeTranscriptError(error) && error.reason === 'http_403';
    // The order matters: the update is asked for only after a 403 and only while the job is still
    // wanted.
    const isUpdated = isRefused && !options.signal.aborted && (await updateYtDlp({ force: true }));
    // The signal is read again because the update takes time. Without a new version a second try
    // would repeat the first, so the original error stands.
    if (!isUpdated || options.signal.aborted) throw error;
    // Starts over with a folder of its own, since the first try removed its folder. A second
    // refusal goes straight to the caller, so there is no loop.
    return downloadYoutubeAudio(url, options);
  }
}

export function runYoutubeAudioTranscription(jobId: string, request: LinkAudioRequest): Promise<void> {
  return runLinkImport(jobId, request, {
    source: 'youtube',
    log: '[YoutubeAudio]',
    download: (onProgress, signal) => downloadWithSelfUpdate(request.url, { onProgress, signal }),
    describeFailure(error) {
      // Any other error is read as an empty object, which leaves both fields undefined.
      const { code, reason } = isYoutubeTranscriptError(error) ? error : {};
      // A rate limit has its own text. Its `error_kind` also replaces the one runLinkImport worked
      // out, because the event is spread last there.
      const isLimited = code === 'rate_limited';
      return {
        job: isLimited ? RATE_LIMITED : YOUTUBE_AUDIO_FAILURE,
        event: { ...(isLimited && { error_kind: 'rate_limit' }), ...(reason && { reason }) },
      };
    },
  });
}
