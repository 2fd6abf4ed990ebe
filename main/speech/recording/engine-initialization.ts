import { settleWithTimeout } from '#main/foundation/time-limit.ts';
import { readMergedKeywordPrompt } from '#main/notes/keywords/keyword-prompt.ts';
import { getPipelineService } from '../pipeline/pipeline-service.ts';
import { gpuChoice } from '../transcription-mode.ts';
import { RECOVERY_STEP_TIMEOUT_MS } from './bounded-steps.ts';
import { describePipelineEngine, languageOf, type RecorderState } from './recorder-state.ts';
import { type RecordingSession, RecordingStartCancelledError } from './recording-session.ts';
import type { SoundFeed } from './sound-feed.ts';

/** A gigabyte from a slow disk, then a trial whether the processor can follow it. */
const MODEL_LOAD_PATIENCE_MS = 60_000;

/** Loads the recogniser and gives it all that was said meanwhile. */
export async function initializeEngine(
  recorder: RecorderState,
  session: RecordingSession,
  feed: SoundFeed,
): Promise<void> {
  const { engine, health } = session;
  if (!engine) throw new RecordingStartCancelledError();
  const assertWanted = () => {
    if (session.isCancelled || session.isOver) throw new RecordingStartCancelledError();
  };
  const prompt = await readMergedKeywordPrompt(session.noteId);
  assertWanted();
  await engine.load({
    language: languageOf(session),
    gpuDevice: gpuChoice(),
    highAccuracy: session.isHighAccuracy,
    ...(prompt && { prompt }),
  });
  // The clean-up that ended the recording may have come before there was anything to close.
  if (session.isCancelled) await engine.abort();
  assertWanted();

  health?.markLoaded(Date.now());
  session.engineLabel = describePipelineEngine(session.transcriptionMode, session.isHighAccuracy);
  const pipeline = getPipelineService();
  health?.setWhisperModel(pipeline.getLoadedWhisperModel());
  health?.setLoadedPipeline(pipeline.getLoadedPipelineInfo());
  recorder.persistSttSentinel(session, Date.now());

  engine.createSession();
  session.hasTranscriberStarted = true;
  feed.connect((chunk) => engine.pushAudio(chunk));
}

/** For a stop: what was said while the recogniser loads is still to be written down. */
export async function waitForEngineInitialization(session: RecordingSession): Promise<void> {
  const initialization = session.engineInitialization;
  if (!initialization) return;
  let loadingMs = 0;
  while ((await settleWithTimeout(initialization, RECOVERY_STEP_TIMEOUT_MS)) === 'timed-out') {
    if (getPipelineService().getPipelineState() !== 'loading') {
      // A cloud that is slow to answer gives up by itself.
      console.log('[Orchestrator] Stop is waiting for an engine load still on the network');
      continue;
    }
    loadingMs += RECOVERY_STEP_TIMEOUT_MS;
    if (loadingMs < MODEL_LOAD_PATIENCE_MS) continue;
    session.blockers.push({ operation: initialization, restartPolicy: 'on_timeout' });
    throw new Error(`Engine initialization timed out after ${loadingMs}ms`);
  }
}
