/*
 * Transcribes sent sound in one pass through the shared speech pipeline, and gives way when the
 * pipeline is needed elsewhere. Each call enters itself in a set of running work, loads the
 * pipeline under an owner name of its own, pushes the sound, and turns the finished segments into
 * text. A beginning recording, a caller who hangs up and an account being left all stop it through
 * the same end function. Whoever has to wait for it waits for the ended promise, which settles
 * only after the clean-up.
 */
import { getPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import { convertAlignedSegments } from '#main/speech/pipeline/segments.ts';
import { liveRecording } from '#main/speech/recording/recording-orchestrator.ts';
import { openFileSession } from '#main/transcription/files/file-session.ts';
import { isBackgroundJobActive } from '#main/transcription/jobs/background-job.ts';
import { type AudioChunk, SAMPLE_RATE } from '#shared/audio-chunk.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';

/** Writes down sound that a program outside has sent. Runs in the account that the request is for. */

interface Running {
  readonly accountId: string | null;
  /**
   * Settles when the clean-up is done, not when the stop is asked for.
   */
  readonly ended: Promise<void>;
  readonly end: () => Promise<unknown>;
}

const running = new Set<Running>();

/** The account is being left, which waits for its work. */
export async function endSoundTranscriptions(accountId: string | null): Promise<void> {
  const own = [...running].filter((one) => one.accountId === accountId);
  // Closing the pipeline only makes the work fail; it still has to run through its finally block,
  // so ended is awaited after end.
  await Promise.all(own.map(({ end, ended }) => end().then(() => ended)));
}

export async function transcribeSound(
  audio: AudioChunk,
  language: string | undefined,
  accountId: string | null,
  hungUp: AbortSignal,
): Promise<{ text: string; segments: TranscriptSegment[] }> {
  if (liveRecording.isRecordingActive()) throw new Error('Recording lifecycle is active');
  if (isBackgroundJobActive()) throw new Error('Background transcription is running');
  // A body without the field arrives as an empty array, and so does sound of fewer than four
  // bytes, which makes no whole sample.
  if (audio.length === 0) throw new Error('Missing "audio" field (base64-encoded Float32Array)');

  const speech = getPipelineService();
  const ownerId = `http-transcribe-${Date.now()}`;
  const { promise: ended, resolve: tellEnded } = Promise.withResolvers<void>();
  let isStopped = false;
  const end = () => {
    // Set before the pipeline closes, so that the errors this causes further down are known to
    // come from the stop.
    isStopped = true;
    return speech.closePipeline(ownerId);
  };
  const work: Running = { accountId, ended, end };
  running.add(work);
  // A recording that begins doesn't wait; what others have sent does.
  const stopYielding = speech.registerYieldingPipelineOwner(ownerId, {
    giveWay: async () => void (await end()),
    whenDone: () => ended,
  });
  // Nobody waits for this promise, so a failed close is caught here and would otherwise be an
  // unhandled rejection.
  const hangUp = () => void end().catch(() => {});
  hungUp.addEventListener('abort', hangUp);
  let stopWatching = () => {};
  try {
    // Somebody may be dictating.
    await speech.loadPipeline({
      ownerId,
      transcriptionOnly: true,
      canWait: true,
      ...(language && { language }),
    });
    // The stop may have come while the pipeline was loading. The signal is looked at as well,
    // because one aborted before the listener was added never fires it.
    if (isStopped || hungUp.aborted) throw new Error('Stopped');
    stopWatching = openFileSession(ownerId, { emitSegments: false });
    // The session must be open before the sound goes in, and all of it must be in before
    // finalizeSession asks for the result.
    await speech.pushAudioSequentially(audio, SAMPLE_RATE, ownerId);
    const finished = await speech.finalizeSession(ownerId);
    const segments = convertAlignedSegments(finished.segments);
    return {
      text: segments
        .map(({ text }) => text)
        .join(' ')
        .trim(),
      segments,
    };
  } catch (error) {
    // After a stop, the pipeline's own error would tell the caller little, so it is kept as the
    // cause. Other errors pass unchanged.
    if (!isStopped) throw error;
    throw new Error('Orvo needed its speech recognition for something else: try again later', {
      cause: error,
    });
  } finally {
    stopWatching();
    hungUp.removeEventListener('abort', hangUp);
    // A pipeline that somebody still holds would be missing to the next recording.
    await speech
      .closePipeline(ownerId)
      .catch((error) => console.error('[HttpServer] The speech pipeline could not be closed:', error));
    // The order matters: those waiting for ended may take the pipeline at once, so it is closed
    // first. The catch above keeps a failed close from skipping these lines, which would leave
    // them waiting forever.
    stopYielding();
    running.delete(work);
    tellEnded();
  }
}
