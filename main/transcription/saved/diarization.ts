/*
 * Finds out who said what in a saved transcript, in one of two ways chosen by the note's
 * diarization mode. Without any speakers, the whole recording is heard for a timeline of turns,
 * the planned stretches are transcribed again, and old and new text are labelled together. With
 * some, windows planned from the stored entries are listened to and the speakerless lines get
 * labels. Both check for a cancel just before the write and work out the new entries from what is
 * stored at that moment. They report by throwing and by filling in the shared `result`, from which
 * `executeNoteDiarization` makes the telemetry.
 */
import { checkTranscriptionStoragePreflight } from '#main/audio/files/storage-preflight.ts';
import { buildDiarizedEntries } from '#main/notes/transcripts/transcript-entries.ts';
import {
  getExistingEntries,
  queryNoteDiarizationMode,
  updateEntries,
  WITH_NEW_SPEAKERS,
} from '#main/notes/transcripts/transcript-store.ts';
import { getPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import {
  currentTranscriptionMode,
  gpuChoice,
  lectureLanguage,
  resolveServerType,
} from '#main/speech/transcription-mode.ts';
import { classifyAnalyticsError } from '#main/telemetry/analytics.ts';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import { groupSegmentsByTurn } from '#shared/transcript/speakers.ts';
import { transcribeAudioFileToEntriesWithCloudAuthRetry } from '../files/file-entries.ts';
import {
  type RangeOptions,
  transcribeRangeWithSoniox,
  transcribeRecordingRangeWithPipeline,
} from '../files/recording-range.ts';
import { labelSegments } from '../files/speaker-labels.ts';
import { type HeardVoices, recognizeImportedSpeakers } from '../imports/write-into-note.ts';
import { isBackgroundJobRunning, updateBackgroundJob } from '../jobs/background-job.ts';
import { type DiarizeJobResult, startDiarizeJobTelemetry } from '../jobs/job-telemetry.ts';
import { assertSaved, assertWanted, endFailedJob } from './retranscription.ts';
import {
  flattenTranscriptSegments,
  planRetranscriptionRegions,
  type RetranscriptionPlan,
  type Span,
} from './speaker-regions.ts';
import {
  baseTimeOf,
  labelSpeakerlessEntries,
  listenForSpeakers,
  planSpeakerWindows,
} from './speakerless-lines.ts';

const NO_SPEAKERS = '화자를 찾지 못했습니다.';
/** The service takes minutes for each; more of them at once would hold up its other users. */
const SONIOX_SPAN_CONCURRENCY = 4;

/**
 * A function, so that the settings are read when a job needs them and not when the module loads.
 */
const rangeOptions = (): RangeOptions => ({ language: lectureLanguage(), gpuDevice: gpuChoice() });

/** Tells in a transcript who said what. Never fails: the job tells. */
export async function executeNoteDiarization(
  jobId: string,
  noteId: string,
  recordingFilePath: string,
): Promise<void> {
  const transcriptionMode = currentTranscriptionMode();
  const telemetry = startDiarizeJobTelemetry(jobId, {
    note_id: noteId,
    transcription_mode: transcriptionMode,
    server_type: resolveServerType(),
    gpu_device: String(gpuChoice()),
  });
  // Begins as a failure and is filled in along the way, so a job that breaks off still reports
  // what it had measured.
  const result: DiarizeJobResult = {
    ...{ outcome: 'failed', errorKind: null, audioSeconds: 0, rtf: null, speakers: 0, retranscribedMs: 0 },
  };
  try {
    await checkTranscriptionStoragePreflight({ transcriptionMode, useDiarization: true });
    const isMixed = (await queryNoteDiarizationMode(noteId)) === 'mixed';
    const label = isMixed ? labelSpeakerlessLines : splitTranscriptBySpeaker;
    await label(jobId, noteId, recordingFilePath, result);
    updateBackgroundJob(jobId, { status: 'completed', progress: 100 });
    result.outcome = 'completed';
  } catch (error) {
    // Sets the job's final status and tells a cancel from an error; a cancel is reported as
    // aborted, with no error kind.
    const ending = endFailedJob(jobId, error as Error, transcriptionMode, 'Note diarization');
    if (ending === 'cancelled') result.outcome = 'aborted';
    else result.errorKind = classifyAnalyticsError(error);
  } finally {
    telemetry.finish(result);
  }
}

/**
 * Called straight after the listening pass, before `retranscribeSpans` may put the pipeline to
 * work again.
 */
function readMetrics(result: DiarizeJobResult): void {
  const { pushedSeconds, rtf } = getPipelineService().getPipelineMetrics();
  result.audioSeconds = pushedSeconds;
  result.rtf = rtf;
}

/** For a transcript in which no line has a speaker. */
async function splitTranscriptBySpeaker(
  jobId: string,
  noteId: string,
  filePath: string,
  result: DiarizeJobResult,
): Promise<void> {
  let voices: HeardVoices | null = null;
  // This pass serves for the turns alone: segments that have a speaker form the timeline, and
  // their text doesn't reach the transcript. `voices` stays null if no profiles are reported.
  const heard = await transcribeAudioFileToEntriesWithCloudAuthRetry({
    ...{ jobId, noteId, filePath, language: lectureLanguage() },
    ...{ useDiarization: true, attachAudio: false, diarizationOnly: true },
    onSpeakerProfiles: (profiles, model) => {
      voices = { profiles, model };
    },
  });
  readMetrics(result);
  const timeline = heard.flatMap(({ segments = [] }) => segments.filter(({ speaker }) => speaker));
  result.speakers = new Set(timeline.map(({ speaker }) => speaker)).size;
  // Ends the job before anything is transcribed again or written.
  if (timeline.length === 0) throw new Error(NO_SPEAKERS);

  // Planned from the text as it is now. The user may edit it until the write, which is why
  // `splitEntries` gets the stored entries once more.
  const plan = planRetranscriptionRegions(
    flattenTranscriptSegments(await getExistingEntries(noteId)),
    timeline,
  );
  // Milliseconds in all chunks together: 5000 to 9000 and 12000 to 13000 make 5000.
  result.retranscribedMs = plan.chunks.reduce((sum, { start, end }) => sum + end - start, 0);
  const fresh = await retranscribeSpans(jobId, filePath, rangeOptions(), plan.chunks);
  assertWanted(jobId);
  updateBackgroundJob(jobId, { status: 'saving', progress: 90 });
  const write = await updateEntries(
    noteId,
    (stored) => splitEntries(stored, timeline, plan, fresh),
    async () => ({ ...WITH_NEW_SPEAKERS, speakersSplitAt: new Date().toISOString() }),
  );
  assertSaved(write);
  await recognizeImportedSpeakers(noteId, voices, 'note diarization');
}

/** `fresh`: the new text of each of the plan's chunks. */
export function splitEntries(
  stored: readonly TranscriptEntry[],
  timeline: readonly TranscriptSegment[],
  plan: RetranscriptionPlan,
  fresh: readonly (readonly TranscriptSegment[])[],
): TranscriptEntry[] {
  const segments = joinFreshText(flattenTranscriptSegments(stored), plan, fresh);
  // Fresh text was appended at the end, so the segments are put in order of time before turns are
  // formed from them.
  const labelled = labelSegments(
    segments.toSorted((one, other) => one.start - other.start),
    timeline,
  );
  if (labelled.length === 0) throw new Error(NO_SPEAKERS);
  // The new entries take their target language and base time from the first old one; both are
  // undefined if there is none.
  const [first] = stored;
  return buildDiarizedEntries(
    groupSegmentsByTurn(labelled),
    first?.targetLanguage,
    first && baseTimeOf(first),
  );
}

/**
 * New text takes the place of the old only where there is some, and where the old still says what it said when the new
 * was made: nobody's corrections are lost.
 */
function joinFreshText(
  segments: readonly TranscriptSegment[],
  { chunks, replaced }: RetranscriptionPlan,
  fresh: readonly (readonly TranscriptSegment[])[],
): TranscriptSegment[] {
  // The text is part of the key, so a corrected segment is no longer found under its old one.
  const keyOf = ({ start, end, text }: TranscriptSegment) => `${start}|${end}|${text}`;
  const held = new Set(segments.map(keyOf));
  const gone = new Set<string>();
  const added: TranscriptSegment[] = [];
  for (const [index, chunk] of chunks.entries()) {
    const heard = (fresh[index] ?? []).filter(({ text }) => text.trim());
    // Each replaced segment counts towards one chunk, the nearest, so no two chunks decide about
    // the same old text.
    const old = replaced.filter((segment) => nearestSpan(segment, chunks) === chunk).map(keyOf);
    // A chunk is taken whole or not at all: one changed segment keeps all its old text. If "mixed"
    // at 0 to 10000 has become "corrected", the key "0|10000|mixed" isn't held and the fresh text
    // is dropped. A chunk with no old text just adds its own.
    if (heard.length === 0 || !old.every((key) => held.has(key))) continue;
    for (const key of old) gone.add(key);
    added.push(...heard);
  }
  return [...segments.filter((segment) => !gone.has(keyOf(segment))), ...added];
}

/**
 * The overlap turns negative where spans don't meet, so the closest still wins. For a segment from
 * 1000 to 4000, a span from 3000 to 9000 scores 1000 and one from 6000 to 9000 scores -2000. The
 * earlier span wins a tie, and no spans give undefined.
 */
function nearestSpan(segment: Span, spans: readonly Span[]): Span | undefined {
  const overlap = ({ start, end }: Span) => Math.min(end, segment.end) - Math.max(start, segment.start);
  return spans.toSorted((one, other) => overlap(other) - overlap(one))[0];
}

/** For a transcript in which only some lines have speakers. */
export async function labelSpeakerlessLines(
  jobId: string,
  noteId: string,
  filePath: string,
  result: DiarizeJobResult,
): Promise<void> {
  updateBackgroundJob(jobId, { progress: 10 });
  const windows = planSpeakerWindows(await getExistingEntries(noteId));
  // A function, since the job may be cancelled while the windows are being listened to.
  const isCancelled = () => !isBackgroundJobRunning(jobId);
  const passes = await listenForSpeakers(jobId, filePath, windows, rangeOptions(), isCancelled);
  readMetrics(result);
  assertWanted(jobId);
  updateBackgroundJob(jobId, { status: 'saving', progress: 90 });
  const write = await updateEntries(noteId, (stored) => {
    // Labels the lines as stored now, which may have changed since the windows were planned.
    const { entries, labeledSegments, matched, added } = labelSpeakerlessEntries(stored, passes);
    result.speakers = matched + added;
    // Thrown inside the updater, before it hands back any entries.
    if (labeledSegments === 0) throw new Error(NO_SPEAKERS);
    return entries;
  });
  assertSaved(write);
}

/** The text of each span. */
export async function retranscribeSpans(
  jobId: string,
  filePath: string,
  options: RangeOptions,
  spans: readonly Span[],
): Promise<TranscriptSegment[][]> {
  const fromCloud: (TranscriptSegment[] | null)[] = [];
  // Shared by the workers. Nothing is awaited between the check and the increment, so no two take
  // the same span, and storing by index keeps the order of the spans however the answers come in.
  let next = 0;
  const work = async () => {
    while (next < spans.length) {
      const index = next++;
      fromCloud[index] = await transcribeRangeWithSoniox(filePath, options, spans[index] as Span);
    }
  };
  // Two spans get two workers. No spans get none, and the result is an empty list.
  await Promise.all(Array.from({ length: Math.min(SONIOX_SPAN_CONCURRENCY, spans.length) }, work));

  const texts: TranscriptSegment[][] = [];
  // A span for which the cloud gave null goes through the pipeline instead, one at a time, with a
  // check for a cancel before each.
  for (const [index, span] of spans.entries()) {
    assertWanted(jobId);
    // Runs from 80 up to less than 89, below the 90 set for saving: three spans show 80, 83 and
    // 86.
    updateBackgroundJob(jobId, { progress: Math.round(80 + (index / spans.length) * 9) });
    texts.push(
      fromCloud[index] ?? (await transcribeRecordingRangeWithPipeline(jobId, filePath, options, span)),
    );
  }
  return texts;
}
