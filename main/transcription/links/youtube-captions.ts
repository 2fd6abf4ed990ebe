/*
 * Turns a video's captions into a note within a single call, without a background job. yt-dlp
 * writes the captions into a temporary folder, they are parsed into timed segments, and the folder
 * is removed before the note is made. The segments are then grouped into entries and stored under
 * the new note.
 */
import { readdir, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import type { CaptionImportRequest } from '#bridge/contract/media-links.ts';
import { makeTemporaryFolder } from '#main/foundation/files/temporary-folder.ts';
import { LectureNotesRepository } from '#main/notes/library/lecture-notes-repository.ts';
import { chunkSegmentsIntoEntries } from '#main/notes/transcripts/transcript-entries.ts';
import { replaceEntries } from '#main/notes/transcripts/transcript-store.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import {
  classifyYtDlpFailure,
  isBotCheck,
  isYoutubeTranscriptError,
  YoutubeTranscriptError,
} from './youtube-error.ts';
import { buildYoutubeWatchUrl, parseYoutubeVideoId } from './youtube-video.ts';
import { RESILIENCE_ARGS, runYtDlp, scriptRuntimeArgs } from './yt-dlp.ts';
import { getYtDlpBinary } from './yt-dlp-binary.ts';

/** Makes a note of a video's captions. */

const CAPTION_TIMEOUT_MS = 90_000;
const UNTITLED = 'YouTube';

export async function extractYoutubeTranscript({ url, lang, isAuto, title }: CaptionImportRequest) {
  const watchUrl = buildYoutubeWatchUrl(parseYoutubeVideoId(url));
  // Comes before the note is created, so a video without captions leaves no empty note behind.
  const segments = await fetchCaptions(watchUrl, lang, isAuto);

  const noteTitle = title.trim() || UNTITLED;
  const note = { title: noteTitle, lecture_date: getLocalDateString(new Date()) };
  const { id: noteId } = await new LectureNotesRepository().createLectureNote(note);
  if (!noteId) throw new YoutubeTranscriptError('extraction_failed');
  await replaceEntries(noteId, chunkSegmentsIntoEntries(segments));
  return { noteId, title: noteTitle, segmentCount: segments.length };
}

async function fetchCaptions(watchUrl: string, lang: string, isAuto: boolean): Promise<TranscriptSegment[]> {
  const workDir = await makeTemporaryFolder('youtube-captions');
  try {
    const { path: program } = await getYtDlpBinary();
    const segments = await downloadCaption(watchUrl, program, lang, isAuto, workDir);
    // Captions that hold no text count as none. The catch below lets this error through with its
    // code unchanged.
    if (segments.length === 0) throw new YoutubeTranscriptError('no_transcript');
    return segments;
  } catch (error) {
    if (isYoutubeTranscriptError(error)) throw error;
    console.warn('[YoutubeTranscript] yt-dlp failed:', error);
    // Covers a failed or timed-out run as well as a caption file that is not valid JSON.
    throw classifyYtDlpFailure((error as Error).message, 'extraction_failed');
  } finally {
    // The segments are in memory by now, so the folder can go after a success as well as after a
    // failure.
    await rm(workDir, { recursive: true, force: true });
  }
}

export async function downloadCaption(
  watchUrl: string,
  ytDlpPath: string,
  lang: string,
  isAuto: boolean,
  workDir: string,
): Promise<TranscriptSegment[]> {
  // Uploaded captions and automatic ones are asked for by different options, so `isAuto` has to
  // match the track that was chosen; `json3` is the format parseJson3 reads.
  const args = [
    ...scriptRuntimeArgs(),
    '--skip-download',
    isAuto ? '--write-auto-subs' : '--write-subs',
    ...['--sub-langs', lang],
    ...['--sub-format', 'json3'],
    ...RESILIENCE_ARGS,
    ...['-o', path.join(workDir, '%(id)s.%(ext)s')],
    watchUrl,
  ];
  const { stderr } = await runYtDlp(ytDlpPath, args, { signal: AbortSignal.timeout(CAPTION_TIMEOUT_MS) });
  // Looked up by its ending, because yt-dlp puts the language into the name as well.
  const file = (await readdir(workDir)).find((name) => name.endsWith('.json3'));
  if (file) return parseJson3(await readFile(path.join(workDir, file), 'utf8'));
  // The program can end without an error and still have written no captions. Its complaints then
  // tell a bot check from a video that has none in this language.
  throw isBotCheck(stderr)
    ? new YoutubeTranscriptError('rate_limited', 'bot_check')
    : new YoutubeTranscriptError('no_transcript');
}

interface CaptionEvent {
  tStartMs?: number;
  dDurationMs?: number;
  /** Absent where the event only places the captions. */
  segs?: { utf8?: string }[];
}

/**
 * Makes one segment of each event with text, in milliseconds. A start of 1000, a duration of 500
 * and the pieces `Hel` and `lo` give a segment from 1000 to 1500 with the text `Hello`. Missing
 * times count as 0.
 */
export function parseJson3(content: string): TranscriptSegment[] {
  const { events = [] }: { events?: CaptionEvent[] } = JSON.parse(content);
  return events.flatMap(({ tStartMs: start = 0, dDurationMs: duration = 0, segs }) => {
    if (!Array.isArray(segs)) return [];
    const text = segs
      .map(({ utf8 = '' }) => utf8)
      .join('')
      .trim();
    // Events with only whitespace, such as a lone line break, would make blank segments, so they
    // are left out.
    return text ? [{ start, end: start + duration, text }] : [];
  });
}
