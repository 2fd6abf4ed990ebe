/*
 * Turns a stretch of a recording file into segments, either with text or with speakers only. For
 * text, up to three engines are asked one after the other, and a null from one hands the stretch
 * to the next; the last is the speech pipeline, which also tells speakers apart. The pipeline runs
 * share one routine that loads, opens a session, streams the sound, finalizes, and shifts the
 * times back to the file's. The owner id ties these steps together, so it has to be the same from
 * loading to closing.
 */
import type { GpuChoice, PipelineLoadConfig } from '#main/speech/pipeline/pipeline-load.ts';
import { getPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import { applyTimestampOffset, convertAlignedSegments } from '#main/speech/pipeline/segments.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import { streamAudioFileToFloat32 } from './audio-decoder.ts';
import { openFileSession } from './file-session.ts';
import { isSonioxFileTranscriptionEnabled, transcribeFileWithSoniox } from './soniox-file.ts';
import { isWhisperFileTranscriptionEnabled, transcribeFileWithWhisper } from './whisper-file.ts';

/** Writes down a stretch of a note's recording, or tells who speaks in it. Times are those of the file. */

export interface RecordingRange {
  /**
   * Milliseconds from the beginning of the file. The end has to lie behind the start: their
   * difference is the length to decode and the divisor of the pipeline's progress.
   */
  start: number;
  end: number;
}

export interface RangeOptions {
  language: string;
  /** Keywords. */
  prompt?: string | undefined;
  /**
   * Read by the pipeline alone; the two cloud paths don't pass it on.
   */
  gpuDevice?: GpuChoice | undefined;
}

/** Only text within it is wanted. */
export interface KeepWindow {
  /**
   * Handed to Soniox only. The other two engines write down the whole range, so text outside the
   * window can come back from them.
   */
  startMs: number;
  /** May be endless. */
  endMs: number;
}

export interface RangeProgress {
  /**
   * Asked by the cloud paths only: the pipeline is given nothing but the progress callback.
   */
  isCancelled: () => boolean;
  /** 0 to 1. */
  onProgress: (fraction: number) => void;
  /**
   * Called on the Whisper path only.
   */
  onText: (segments: TranscriptSegment[]) => void;
}

/** Sound before the text that is wanted, so that the recogniser knows what it is about. */
export const SEAM_CONTEXT_MS = 3000;

const audioRange = ({ start, end }: RecordingRange) => ({ startMs: start, durationMs: end - start });

/** With the best engine that there is. */
export async function transcribeRecordingRange(
  ownerId: string,
  filePath: string,
  options: RangeOptions,
  range: RecordingRange,
  keepMs?: KeepWindow,
  progress?: RangeProgress,
): Promise<TranscriptSegment[]> {
  // An empty list counts as an answer and ends the chain; only null moves on. An error thrown by
  // Whisper ends it too, without a try on the device.
  return (
    (await transcribeRangeWithSoniox(filePath, options, range, keepMs, progress)) ??
    (await transcribeRangeWithWhisper(ownerId, filePath, options, range, progress)) ??
    (await transcribeRecordingRangeWithPipeline(ownerId, filePath, options, range, progress?.onProgress))
  );
}

/** Null where the service is off, refuses, or writes down only a part. */
export async function transcribeRangeWithSoniox(
  filePath: string,
  { language, prompt }: RangeOptions,
  range: RecordingRange,
  keepMs?: KeepWindow,
  progress?: RangeProgress,
): Promise<TranscriptSegment[] | null> {
  if (!(await isSonioxFileTranscriptionEnabled(language))) return null;
  // Moves the start back for context, never forward. With a range from 60000 and a window from
  // 61000 it becomes 58000; with a window from 70000 it stays 60000. A window from 2000 would give
  // -1000, hence the floor at 0.
  const start = keepMs ? Math.max(0, Math.min(range.start, keepMs.startMs - SEAM_CONTEXT_MS)) : range.start;
  const result = await transcribeFileWithSoniox({
    filePath,
    language,
    context: prompt,
    rangeMs: audioRange({ start, end: range.end }),
    keepMs,
    isCancelled: progress?.isCancelled,
    onProgress: progress?.onProgress,
  });
  // Text that came with an error is dropped whole, so the next engine starts the range afresh and
  // nothing is written twice.
  return result && !result.error ? result.segments : null;
}

/** Null where the service is off. */
export async function transcribeRangeWithWhisper(
  ownerId: string,
  filePath: string,
  { language, prompt }: RangeOptions,
  range: RecordingRange,
  progress?: RangeProgress,
): Promise<TranscriptSegment[] | null> {
  if (!isWhisperFileTranscriptionEnabled()) return null;
  const { segments, error } = await transcribeFileWithWhisper({
    ownerId,
    filePath,
    language,
    prompt,
    rangeMs: audioRange(range),
    isCancelled: progress?.isCancelled ?? (() => false),
    onProgress: progress?.onProgress,
    onText: progress?.onText,
  });
  // Segments that arrived before the error are given up here; the caller gets all or an exception.
  if (error) throw error;
  return segments;
}

export function transcribeRecordingRangeWithPipeline(
  ownerId: string,
  filePath: string,
  { language, gpuDevice, prompt }: RangeOptions,
  range: RecordingRange,
  onProgress?: RangeProgress['onProgress'],
): Promise<TranscriptSegment[]> {
  const config = { ownerId, language, gpuDevice, ...(prompt && { prompt }), transcriptionOnly: true };
  return runPipelineOverRange(config, filePath, range, onProgress);
}

/** Segments without text that name their speakers. */
export function diarizeRecordingRange(
  ownerId: string,
  filePath: string,
  { language, gpuDevice }: RangeOptions,
  range: RecordingRange,
): Promise<TranscriptSegment[]> {
  // No cloud is asked who speaks.
  const config = { ownerId, language, gpuDevice, diarizationOnly: true, transcriptionBackend: 'onDevice' };
  return runPipelineOverRange(config, filePath, range);
}

/** The pipeline stays loaded for the next range. */
async function runPipelineOverRange(
  config: PipelineLoadConfig,
  filePath: string,
  range: RecordingRange,
  onProgress?: RangeProgress['onProgress'],
): Promise<TranscriptSegment[]> {
  const { ownerId } = config;
  const pipeline = getPipelineService();
  // The range's length in samples, to measure decoded sound against: 30000 ms make 30 times the
  // sample rate.
  const samplesInRange = ((range.end - range.start) / 1000) * SAMPLE_RATE;
  // Does nothing until a session is open, so that the finally block can call it even when loading
  // fails.
  let stopWatching = () => {};
  try {
    await pipeline.loadPipeline({ ...config, canWait: true });
    // The session has to exist before the first samples are pushed. Its segments are collected
    // once, from finalizeSession.
    stopWatching = openFileSession(ownerId, { emitSegments: false });
    await streamAudioFileToFloat32({
      ownerId,
      filePath,
      rangeMs: audioRange(range),
      onChunk: (samples) => pipeline.pushAudioSequentially(samples, SAMPLE_RATE, ownerId),
      onProgress: ({ decodedSamples }) => onProgress?.(Math.min(1, decodedSamples / samplesInRange)),
    });
    const { segments } = await pipeline.finalizeSession(ownerId);
    // The engine heard only the range and counts from its beginning: a word at 4000 in a range
    // from 60000 belongs at 64000 in the file.
    return applyTimestampOffset(convertAlignedSegments(segments), range.start);
  } catch (error) {
    // Only a failure closes the pipeline. An error while closing is swallowed, so that the caller
    // sees the first one.
    await pipeline.closePipeline(ownerId).catch(() => {});
    throw error;
  } finally {
    // Without this the network check would go on ticking after the range is done.
    stopWatching();
  }
}
