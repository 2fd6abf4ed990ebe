import { safeBroadcast } from '#bridge/server/events.ts';
import { findCanonicalRecordingFile } from '#main/audio/files/recording-file.ts';
import { readMergedKeywordPrompt } from '#main/notes/keywords/keyword-prompt.ts';
import {
  buildDiarizedEntries,
  chunkSegmentsIntoEntries,
} from '#main/notes/transcripts/transcript-entries.ts';
import { recordTranscriptGap, type TranscriptGapWait } from '#main/notes/transcripts/transcript-gaps.ts';
import { getPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import {
  applySpeakerOffset,
  applyTimestampOffset,
  convertAlignedSegments,
} from '#main/speech/pipeline/segments.ts';
import { describePipelineEngine, GAP_WAITS } from '#main/speech/recording/recorder-state.ts';
import { getRecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import {
  currentTranscriptionMode,
  gpuChoice,
  refreshCloudTranscriptionSession,
} from '#main/speech/transcription-mode.ts';
import type { SessionSpeakerProfile } from '#platform/speech/speech.ts';
import { type AudioChunk, SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { CodedError } from '#shared/coded-error.ts';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import { groupSegmentsByTurn } from '#shared/transcript/speakers.ts';
import { isBackgroundJobRunning, updateBackgroundJob } from '../jobs/background-job.ts';
import {
  classifyCloudTranscriptionFailure,
  InterruptedFileTranscriptionError,
  isCancellationErrorMessage,
} from '../jobs/job-errors.ts';
import { AttachedRecording, assertDistinctAudioImportTarget } from './attached-recording.ts';
import { cancelAudioImport, type DecodeProgress, streamAudioFileToFloat32 } from './audio-decoder.ts';
import { openFileSession } from './file-session.ts';
import { isSonioxFileTranscriptionEnabled, transcribeFileWithSoniox } from './soniox-file.ts';
import { labelSegments } from './speaker-labels.ts';
import type { SpeechPiece } from './speech-pieces.ts';
import { isWhisperFileTranscriptionEnabled, transcribeFileWithWhisper } from './whisper-file.ts';

/** Makes one audio or video file the entries of a note's transcript, within the background job. */

export interface FileTranscriptionParams {
  /** Of the running job; its decoders and its hold on the speech engine go by it. */
  jobId: string;
  filePath: string;
  language: string;
  /** The entries name who speaks. */
  useDiarization: boolean;
  noteId: string;
  /** Where the file begins on the note's audio timeline. */
  initialOffsetMs?: number;
  /** The file's sound becomes the note's recording, or goes on in it. */
  attachAudio?: boolean;
  /** Only who speaks when; no text. */
  diarizationOnly?: boolean;
  onSpeakerProfiles?: (profiles: SessionSpeakerProfile[], embeddingModel: string | undefined) => void;
  onEngine?: (label: string) => void;
  /** 0 to 1. With it, the job itself isn't told. */
  onProgress?: (share: number) => void;
  /** How much sound the note got, where a cloud wrote the text. */
  onAudioSeconds?: (seconds: number) => void;
}

interface CloudText {
  segments: TranscriptSegment[];
  engine: string;
  error?: Error;
  missing?: SpeechPiece[];
}

const TRANSCRIPT_IS_EMPTY = '음성 기록이 비어있습니다.';
/** Windows know it for a conflict and say so in their own words. */
const RECORDING_IS_RUNNING = 'Pipeline is busy with a recording';

/** With speakers there is more to do after the text. */
const progressScale = (useDiarization: boolean) => (useDiarization ? 80 : 85);
const joinTexts = (segments: readonly TranscriptSegment[]) =>
  segments
    .map(({ text }) => text)
    .join(' ')
    .trim();

/** Tries a second time with a fresh session where the cloud refused the old one. */
export async function transcribeAudioFileToEntriesWithCloudAuthRetry(
  params: FileTranscriptionParams,
): Promise<TranscriptEntry[]> {
  try {
    return await transcribeAudioFileToEntries(params);
  } catch (error) {
    if (error instanceof InterruptedFileTranscriptionError || !isRetrySafe(error)) throw error;
    if (!(await refreshCloudTranscriptionSession().catch(() => false))) throw error;
    console.log(
      '[Transcription IPC] Cloud transcription failed; refreshed the session and retrying the file once',
    );
    return transcribeAudioFileToEntries(params);
  }
}

function isRetrySafe(error: unknown): boolean {
  const { message } = error as Error;
  return classifyCloudTranscriptionFailure(message, currentTranscriptionMode()).shouldRefreshSession;
}

export async function transcribeAudioFileToEntries(
  params: FileTranscriptionParams,
): Promise<TranscriptEntry[]> {
  const conflict = getRecordingLifecycleBlockedError();
  if (conflict) throw new Error(conflict);
  const { attachAudio = true, filePath, noteId } = params;
  if (attachAudio) await assertDistinctAudioImportTarget(filePath, await findCanonicalRecordingFile(noteId));
  return new FileTranscription({ ...params, attachAudio }).run();
}

/** Null while nothing is being recorded. */
export function getRecordingLifecycleBlockedError(): string | null {
  return getRecordingOrchestrator().isLifecycleActive ? RECORDING_IS_RUNNING : null;
}

/** Who speaks when, found out on the device; nobody where it hears none of what the cloud has heard. */
async function splitSpeakersOnDevice(
  { jobId, filePath, language, noteId, onSpeakerProfiles }: FileTranscriptionParams,
  onShare: (share: number) => void,
): Promise<TranscriptSegment[]> {
  const entries = await transcribeAudioFileToEntries({
    jobId,
    filePath,
    language,
    noteId,
    ...(onSpeakerProfiles && { onSpeakerProfiles }),
    useDiarization: true,
    attachAudio: false,
    diarizationOnly: true,
    onProgress: onShare,
  }).catch((error: Error) => {
    if (error.message !== TRANSCRIPT_IS_EMPTY) throw error;
    return [];
  });
  return entries.flatMap(({ segments }) => segments ?? []);
}

class FileTranscription {
  readonly #params: FileTranscriptionParams;
  readonly #scale: number;
  /** The note's recording, while the file's sound is written into it. */
  #recording: AttachedRecording | null = null;
  /** Of what the recording or the speech engine was given. */
  #capturedSamples = 0;
  /** What is known of the text by now. */
  #checkpoint: TranscriptSegment[] = [];
  #streamingText = '';
  #progress = 0;
  #textShare = 0;
  #speakerShare = 0;
  #speakers: Promise<TranscriptSegment[]> | null = null;
  #timeline: TranscriptSegment[] | null = null;
  /** Speech that nobody could write down, though it may go well another time. */
  #gaps: SpeechPiece[] = [];
  /** All that can be made of the sound is in the checkpoint. */
  #isHeard = false;

  constructor(params: FileTranscriptionParams) {
    this.#params = params;
    this.#scale = progressScale(params.useDiarization);
  }

  async run(): Promise<TranscriptEntry[]> {
    const { noteId, useDiarization, attachAudio, initialOffsetMs = 0 } = this.#params;
    const prompt = await readMergedKeywordPrompt(noteId);
    try {
      const cloudText = await this.#transcribeInCloud(prompt);
      // Nothing has been written yet that a second try would find.
      if (cloudText?.error && cloudText.segments.length === 0 && isRetrySafe(cloudText.error)) {
        throw cloudText.error;
      }
      if (attachAudio) this.#recording = await AttachedRecording.start(noteId, initialOffsetMs);
      const segments = cloudText
        ? await this.#completeCloudText(cloudText)
        : await this.#listenOnDevice(prompt);
      // From here on everything is written, whole.
      this.#assertWanted();
      await this.#recording?.finish();
      await this.#recordGaps();
      return buildFileTranscriptEntries(segments, useDiarization, initialOffsetMs, this.#gaps);
    } catch (error) {
      throw await this.#fail(error as Error);
    }
  }

  get #isWanted(): boolean {
    return isBackgroundJobRunning(this.#params.jobId);
  }

  #assertWanted(): void {
    if (this.#isWanted) return;
    console.log('[Transcription IPC] Job was cancelled, discarding results');
    throw new CodedError('BACKGROUND_JOB_CANCELLED');
  }

  // ── Text of a cloud ──────────────────────────────────────────────────────────────────────────────────────────

  /** Null where no cloud writes; the device does then. */
  async #transcribeInCloud(prompt: string | null): Promise<CloudText | null> {
    const { jobId, filePath, language, useDiarization, diarizationOnly } = this.#params;
    if (diarizationOnly) return null;
    const canUseSoniox = await isSonioxFileTranscriptionEnabled(language);
    const canUseWhisper = isWhisperFileTranscriptionEnabled();
    if (canUseWhisper && useDiarization) this.#startSpeakerPass();

    const options = {
      filePath,
      language,
      isCancelled: () => !this.#isWanted,
      onProgress: (share: number) => {
        this.#textShare = share;
        this.#reportFileProgress();
      },
    };
    const accurate = canUseSoniox
      ? await transcribeFileWithSoniox({ ...options, ...(prompt && { context: prompt }) })
      : null;
    if (accurate || !canUseWhisper) return accurate;
    const result = await transcribeFileWithWhisper({
      ...options,
      ownerId: jobId,
      ...(prompt && { prompt }),
      onText: (segments) => updateBackgroundJob(jobId, { streamingText: joinTexts(segments) }),
    });
    return { ...result, engine: describePipelineEngine('cloud') };
  }

  async #completeCloudText({
    segments,
    engine,
    error,
    missing = [],
  }: CloudText): Promise<TranscriptSegment[]> {
    const { jobId, useDiarization, onEngine, onAudioSeconds } = this.#params;
    onEngine?.(engine);
    this.#checkpoint = segments;
    this.#gaps = missing;
    this.#isHeard = !error;
    const streamingText = joinTexts(segments);
    updateBackgroundJob(jobId, { streamingText });
    if (this.#recording) {
      await this.#decode((samples) => this.#capture(samples));
      onAudioSeconds?.(this.#capturedSamples / SAMPLE_RATE);
    }
    if (error) {
      if (this.#timeline) this.#checkpoint = labelWithSpeakers(segments, this.#timeline);
      throw error;
    }
    if (segments.length === 0) throw new Error(TRANSCRIPT_IS_EMPTY);
    const labelled = useDiarization
      ? labelWithSpeakers(segments, await (this.#speakers ?? this.#startSpeakerPass()))
      : segments;
    this.#checkpoint = labelled;
    updateBackgroundJob(jobId, { progress: this.#scale, streamingText });
    return labelled;
  }

  #startSpeakerPass(): Promise<TranscriptSegment[]> {
    this.#speakers = splitSpeakersOnDevice(this.#params, (share) => {
      this.#speakerShare = share;
      this.#reportFileProgress();
    });
    this.#speakers.then(
      (timeline) => {
        this.#timeline = timeline;
      },
      // Told where the speakers are waited for.
      () => {},
    );
    return this.#speakers;
  }

  async #stopSpeakerPass(): Promise<void> {
    if (!this.#speakers) return;
    cancelAudioImport(this.#params.jobId);
    getPipelineService().cancelPipelineProcessing(this.#params.jobId);
    await this.#speakers.catch(() => {});
  }

  #reportFileProgress(): void {
    const { jobId, useDiarization } = this.#params;
    const speakersAlongside = isWhisperFileTranscriptionEnabled();
    const share = !useDiarization
      ? this.#textShare
      : speakersAlongside
        ? Math.min(this.#textShare, this.#speakerShare)
        : (this.#textShare + this.#speakerShare) / 2;
    const progress = Math.round(share * this.#scale);
    if (progress <= this.#progress) return;
    this.#progress = progress;
    updateBackgroundJob(jobId, { progress });
  }

  // ── Text of the device ───────────────────────────────────────────────────────────────────────────────────────

  async #listenOnDevice(prompt: string | null): Promise<TranscriptSegment[]> {
    const { jobId, language, useDiarization, diarizationOnly, onEngine, onProgress, onSpeakerProfiles } =
      this.#params;
    const pipeline = getPipelineService();
    await pipeline.loadPipeline({
      ownerId: jobId,
      language,
      gpuDevice: gpuChoice(),
      transcriptionOnly: !useDiarization,
      canWait: true,
      ...(prompt && { prompt }),
      // No cloud is asked who speaks.
      ...(diarizationOnly && { diarizationOnly, transcriptionBackend: 'onDevice' }),
    });
    onEngine?.(describePipelineEngine(currentTranscriptionMode()));
    const stopListening = pipeline.onPipelineSegments((segments) => this.#hear(segments));
    let stopWatching = () => {};
    try {
      stopWatching = openFileSession(jobId);
      await this.#decode(
        async (samples) => {
          await this.#capture(samples);
          await pipeline.pushAudioSequentially(samples, SAMPLE_RATE, jobId);
        },
        (progress) => this.#reportDecoded(progress),
      );
      const { segments, gaps, speakerProfiles, speakerEmbeddingModel } =
        await pipeline.finalizeSession(jobId);
      if (speakerProfiles) onSpeakerProfiles?.(speakerProfiles, speakerEmbeddingModel);
      this.#checkpoint = convertAlignedSegments(segments);
      this.#isHeard = true;
      this.#gaps = (gaps ?? []).map(({ start, duration }) => ({
        startMs: start * 1000,
        endMs: (start + duration) * 1000,
      }));
      this.#assertWanted();
      if (segments.length === 0) throw new Error(TRANSCRIPT_IS_EMPTY);
      if (onProgress) onProgress(1);
      else updateBackgroundJob(jobId, { progress: this.#scale, streamingText: this.#streamingText });
      return this.#checkpoint;
    } finally {
      stopWatching();
      stopListening();
    }
  }

  /** With speakers each batch is all that was said so far. */
  #hear(segments: TranscriptSegment[]): void {
    if (segments.length === 0) return;
    const { jobId, useDiarization, onProgress } = this.#params;
    if (useDiarization) {
      this.#checkpoint = segments;
      this.#streamingText = joinTexts(segments);
    } else {
      this.#checkpoint.push(...segments);
      this.#streamingText = `${this.#streamingText} ${joinTexts(segments)}`.trimStart();
    }
    if (!onProgress) updateBackgroundJob(jobId, { streamingText: this.#streamingText });
  }

  #reportDecoded({ decodedSamples, durationMs }: DecodeProgress): void {
    if (!durationMs) return;
    const share = Math.min(1, ((decodedSamples / SAMPLE_RATE) * 1000) / durationMs);
    const { jobId, onProgress } = this.#params;
    if (onProgress) onProgress(share);
    const progress = Math.round(share * 80);
    if (onProgress || progress <= this.#progress) return;
    this.#progress = progress;
    updateBackgroundJob(jobId, { progress, streamingText: this.#streamingText });
  }

  // ── The note's recording ─────────────────────────────────────────────────────────────────────────────────────

  #decode(
    onChunk: (samples: AudioChunk) => Promise<void>,
    onProgress?: (progress: DecodeProgress) => void,
  ): Promise<void> {
    const { jobId, filePath } = this.#params;
    return streamAudioFileToFloat32({ ownerId: jobId, filePath, onChunk, onProgress });
  }

  /** A failed write is told at the end: the text is worth having even so. */
  async #capture(samples: AudioChunk): Promise<void> {
    this.#capturedSamples += samples.length;
    await this.#recording?.add(samples);
  }

  /** What is missing can still be written down later. */
  async #recordGaps(wait: TranscriptGapWait | null = null): Promise<void> {
    const { noteId, language, initialOffsetMs = 0, diarizationOnly } = this.#params;
    if (diarizationOnly || this.#gaps.length === 0) return;
    for (const { startMs, endMs } of this.#gaps) {
      await recordTranscriptGap({
        noteId,
        startMs: startMs + initialOffsetMs,
        endMs: endMs + initialOffsetMs,
        sessionId: null,
        wallClockBaseMs: null,
        wait,
        language,
      });
    }
    safeBroadcast('transcriptGaps:changed', { noteId });
  }

  /** After a failure: the sound that the note has got without text. */
  async #recordRest({ message }: Error): Promise<void> {
    if (!this.#recording) return;
    if (!this.#isHeard && this.#gaps.length === 0) {
      const startMs = Math.max(0, ...this.#checkpoint.map(({ end }) => end));
      this.#gaps = [{ startMs, endMs: (this.#capturedSamples / SAMPLE_RATE) * 1000 }];
    }
    try {
      await this.#recordGaps(GAP_WAITS[message]);
    } catch (error) {
      console.error('[Transcription IPC] The rest can only be transcribed with the whole recording:', error);
    }
  }

  // ── Failure ──────────────────────────────────────────────────────────────────────────────────────────────────

  /** Puts away what was begun, and answers the error to fail with. */
  async #fail(error: Error): Promise<Error> {
    const { jobId, useDiarization, initialOffsetMs = 0 } = this.#params;
    const ranSpeakerPass = this.#speakers !== null;
    await this.#stopSpeakerPass();
    // The speech engine has words of its own for what a cancel does to it.
    const isCancelled = isCancellationErrorMessage(error.message) || !this.#isWanted;
    const isFresh = this.#checkpoint.length === 0 && isRetrySafe(error);
    const keepsAudio = !isCancelled && !isFresh && this.#capturedSamples > 0;
    if (keepsAudio) {
      await this.#recording?.keep();
      await this.#recordRest(error);
    } else await this.#recording?.undo();

    const pipeline = getPipelineService();
    const closed = await pipeline.closePipeline(jobId).catch(() => ({ restartRequired: false }));
    const isWedged = closed.restartRequired || (ranSpeakerPass && pipeline.isPipelineRestartRequired());
    const final = isWedged
      ? new Error('Native pipeline load is wedged', { cause: error })
      : isCancelled
        ? new CodedError('BACKGROUND_JOB_CANCELLED', undefined, { cause: error })
        : error;
    if (isCancelled || isFresh) return final;
    const partialEntries = buildFileTranscriptEntries(
      this.#checkpoint,
      useDiarization,
      initialOffsetMs,
      this.#gaps,
    );
    if (this.#capturedSamples === 0 && partialEntries.length === 0) return final;
    return new InterruptedFileTranscriptionError(final.message, partialEntries, error);
  }
}

/** Text without a speaker near it stays without. */
function labelWithSpeakers(
  segments: TranscriptSegment[],
  timeline: readonly TranscriptSegment[],
): TranscriptSegment[] {
  const labelled = labelSegments(segments, timeline);
  return labelled.length > 0 ? labelled : segments;
}

export function buildFileTranscriptEntries(
  segments: readonly TranscriptSegment[],
  useDiarization: boolean,
  initialOffsetMs: number,
  gaps: readonly SpeechPiece[] = [],
): TranscriptEntry[] {
  // Before anybody was told apart, all would be one turn, however long.
  const hasTurns = useDiarization && segments.some(({ speaker }) => speaker);
  // No line goes on behind a gap: the text that is still missing has its place between two.
  const parts = Object.groupBy(segments, ({ start }) => gaps.filter((gap) => gap.startMs <= start).length);
  return Object.values(parts).flatMap((part = []) => {
    const placed = initialOffsetMs > 0 ? applyTimestampOffset(part, initialOffsetMs) : part;
    return hasTurns ? buildDiarizedEntries(groupSegmentsByTurn(placed)) : chunkSegmentsIntoEntries(placed);
  });
}

/** Numbers the speakers of a file after those that the note has. */
export function applySpeakerOffsetToTranscriptEntries(
  entries: TranscriptEntry[],
  speakerOffset: number,
): TranscriptEntry[] {
  if (speakerOffset <= 0) return entries;
  return applySpeakerOffset(entries, speakerOffset).map((entry) => ({
    ...entry,
    ...(entry.segments && { segments: applySpeakerOffset(entry.segments, speakerOffset) }),
  }));
}
