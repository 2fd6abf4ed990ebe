import { safeBroadcast } from '#bridge/server/events.ts';
import { joinRecordings } from '#main/audio/files/joined-recordings.ts';
import { saveLater } from '#main/database/save-later.ts';
import { settleWithTimeout } from '#main/foundation/time-limit.ts';
import { listTranscriptGaps } from '#main/notes/transcripts/transcript-gaps.ts';
import { updateTranscriptMetadata } from '#main/notes/transcripts/transcript-store.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import type { RecordingSessionResult } from '#shared/recording/recording-status.ts';
import { parseTranscriptComponentMetadata } from '#shared/transcript/speaker-settings.ts';
import type { EngineResult, PipelineEngine } from '../pipeline/engines.ts';
import { clearSttSessionSentinel } from '../pipeline/pipeline-safety.ts';
import { getPipelineService } from '../pipeline/pipeline-service.ts';
import { isExclamationOnly } from '../pipeline/segments.ts';
import { findKnownSpeakers } from '../speakers/known-speakers.ts';
import { processFinalizedRecording } from '../speakers/speaker-recognition.ts';
import { waitForOptionalStopStep, waitForStopStep } from './bounded-steps.ts';
import { waitForEngineInitialization } from './engine-initialization.ts';
import { leaveLostNote, takeSoundAlong } from './lost-note.ts';
import type { RecorderState, UntranscribedGap } from './recorder-state.ts';
import type { RecordingSession } from './recording-session.ts';
import { STT_HEALTH_SAMPLE_INTERVAL_MS } from './stt-health-monitor.ts';

/** How often it is looked at what a stop still waits for. */
const PROGRESS_CHECK_MS = 500;
/** The longest stretch of speech is half as long, and a machine that needs more than twice its time for it hangs. */
const FINALIZE_PATIENCE_MS = 60_000;
/** Nobody who has ended a recording waits for the network: the rest is written down when it is back. */
const NETWORK_PATIENCE_MS = 10_000;

/**
 * Ends a recording well: first the file is closed, then everything that was said is written down, however long that
 * takes as long as it goes on. What can't be written down now is kept as a gap of the transcript.
 */
export class SessionStop {
  readonly #recorder: RecorderState;
  readonly #session: RecordingSession;
  #gaps: UntranscribedGap[] = [];
  /** What the note lacks at the end, to be written down from its sound. */
  #rest: UntranscribedGap | null = null;
  /** Null without a recording of the sound. */
  #soundEndMs: number | null = null;
  /** All that was said is known, whether or not it could be saved. */
  #hasLastWord = false;
  /** The last lines, while a full disk doesn't take them. */
  #savingRest: Promise<boolean> | null = null;
  /** Speakers of earlier recordings who were heard again. */
  readonly #known = new Set<string>();

  constructor(recorder: RecorderState, session: RecordingSession) {
    this.#recorder = recorder;
    this.#session = session;
  }

  /** When it fails, the recording is still there, for a forced clean-up to end. */
  async run(): Promise<RecordingSessionResult> {
    const recorder = this.#recorder;
    const session = this.#session;
    recorder.phase = 'stopping';
    recorder.broadcastStatus();
    try {
      await this.#stopSound();
      session.savedFile ??= recorder.artifacts.stopRecording();
      await leaveLostNote(session);
      const result = await this.#finishTranscript();
      await this.#saveFile(result);
      await this.#saveRest();
      this.#assertNotCancelled();
      if (result) await this.#recogniseSpeakers(result);
      await this.#complete(result);
      return recorder.succeed();
    } catch (error) {
      console.error('[Orchestrator] Stop failed:', error);
      return recorder.refuse(error, 'Failed to stop recording');
    }
  }

  /** Somebody may lose patience and force the end meanwhile. */
  #assertNotCancelled(): void {
    if (this.#session.isCancelled || this.#session.isOver) throw new Error('Recording was force-stopped');
  }

  async #stopSound(): Promise<void> {
    const { mixer, blockers } = this.#session;
    if (!mixer) return;
    await waitForStopStep(blockers, 'Mixer stop', mixer.stop(), 'on_timeout_or_rejection');
    mixer.clear();
    this.#session.mixer = null;
  }

  /** Null when the recogniser could not say its last word. */
  async #finishTranscript(): Promise<EngineResult | null> {
    const session = this.#session;
    const { transcript, engine } = session;
    if (!session.pause) await waitForEngineInitialization(session);
    this.#assertNotCancelled();
    const result =
      engine && !session.pause && session.hasTranscriberStarted ? await this.#finalize(engine) : null;
    this.#hasLastWord = result !== null;
    this.#assertNotCancelled();
    await transcript?.flush();
    const known = result ? await this.#findKnown(result) : new Map<string, string>();
    const final = result && (await transcript?.finish(result.segments, known));
    session.isFinalTranscriptSaved = Boolean(final);
    if (engine && result) engine.dispose();
    else if (engine) {
      await waitForStopStep(session.blockers, 'Engine stop', engine.abort(), 'on_timeout_or_rejection');
    }
    session.engine = null;
    if (!result || !final) return null;
    for (const [speaker, id] of known) if (final.speakers.get(speaker) === id) this.#known.add(id);
    return {
      ...result,
      speakerProfiles: result.speakerProfiles?.map((profile) => ({
        ...profile,
        speaker: final.speakers.get(profile.speaker) ?? profile.speaker,
      })),
    };
  }

  async #findKnown({ speakerProfiles, speakerEmbeddingModel }: EngineResult): Promise<Map<string, string>> {
    try {
      return await findKnownSpeakers(this.#session.noteId, speakerProfiles, speakerEmbeddingModel);
    } catch (error) {
      console.error('[Orchestrator] The speakers of earlier recordings can’t be read:', error);
      return new Map();
    }
  }

  async #finalize(engine: PipelineEngine): Promise<EngineResult | null> {
    const session = this.#session;
    const recorder = this.#recorder;
    session.health?.markFinalizeStarted();
    session.every(STT_HEALTH_SAMPLE_INTERVAL_MS, () => {
      session.health?.sampleResources();
      recorder.persistSttSentinel(session, Date.now());
    });
    try {
      return await this.#whileItGoesOn(engine.finalize());
    } catch (error) {
      if (!session.isCancelled) {
        console.error('[Orchestrator] The rest of the recording could not be written down:', error);
        recorder.reportTranscriptionFailure(session, 'stream', error);
      }
      return null;
    }
  }

  async #whileItGoesOn<T>(finalizing: Promise<T>): Promise<T> {
    const pipeline = getPipelineService();
    let latest = '';
    let movedAt = Date.now();
    while ((await settleWithTimeout(finalizing, PROGRESS_CHECK_MS)) === 'timed-out') {
      const { queuedSeconds, nativeBacklogSeconds, speechSeconds, networkWaitMs } =
        pipeline.getPipelineMetrics();
      const id = this.#session.identity?.id;
      if (networkWaitMs >= NETWORK_PATIENCE_MS && id) pipeline.stopWaitingForNetwork(id);
      const state = `${queuedSeconds} ${nativeBacklogSeconds} ${speechSeconds}`;
      if (state !== latest) movedAt = Date.now();
      latest = state;
      if (Date.now() - movedAt >= FINALIZE_PATIENCE_MS) throw new Error('Speech recognition does not go on');
    }
    return finalizing;
  }

  async #saveFile(result: EngineResult | null): Promise<void> {
    const session = this.#session;
    const recorder = this.#recorder;
    if (!session.savedFile) return;
    while (recorder.artifacts.isPreparing && !session.isCancelled) {
      await settleWithTimeout(session.savedFile, PROGRESS_CHECK_MS);
    }
    const outcome = await waitForStopStep(session.blockers, 'Recording file', session.savedFile);
    if (outcome.status === 'failed') recorder.tellPersistenceFailed(session, outcome.error);
    // A full disk has cut it short: what was said until then can be written down.
    const recording = outcome.status === 'not_recording' ? undefined : outcome.recording;
    if (!recording) return;
    await takeSoundAlong(session, recording).catch((error) => recorder.tellPersistenceFailed(session, error));
    if (outcome.status === 'saved' && session.hasReportedRecordingFailure) {
      safeBroadcast('diarization:diarizationError', null);
    }
    const unheard = (result?.gaps ?? []).map(({ start, end }) =>
      recorder.recordGap(session, start + session.appendOffsetMs, end + session.appendOffsetMs),
    );
    this.#soundEndMs = Math.round(recording.duration * 1000);
    this.#rest = await recorder.recordUntranscribedGap(session, recording);
    const gaps = [this.#rest, ...(await Promise.all(unheard))];
    this.#gaps = gaps.filter((gap) => gap !== null);
  }

  /** A full disk may have taken nothing of the last lines, though perhaps the place where they are missing. */
  async #saveRest(): Promise<void> {
    const session = this.#session;
    const { transcript, isFinalTranscriptSaved } = session;
    const rest = this.#rest;
    if (!transcript || isFinalTranscriptSaved || (rest && !this.#hasLastWord)) return;
    const save = async () => {
      await transcript.saveRest(rest);
      if (rest) safeBroadcast('transcriptGaps:changed', { noteId: transcript.noteId });
      if (this.#hasLastWord || this.#soundEndMs === null) return;
      const missing = await this.#recorder.writeRestGap(this.#session, this.#soundEndMs);
      if (missing) this.#gaps = [missing];
    };
    const isSaved = () => {
      session.hasWordsLeft = false;
    };
    await save().then(isSaved, () => {
      session.hasWordsLeft = true;
      this.#savingRest = saveLater('The end of a transcript', save);
    });
    // Nobody has to hear it once more.
    if (rest) this.#gaps = this.#gaps.filter((gap) => gap !== rest);
  }

  async #recogniseSpeakers({ speakerProfiles, speakerEmbeddingModel }: EngineResult): Promise<void> {
    if (!speakerProfiles?.length || !speakerEmbeddingModel) return;
    const { noteId } = this.#session;
    await waitForOptionalStopStep(
      'Speaker recognition',
      processFinalizedRecording(noteId, speakerProfiles, speakerEmbeddingModel, { known: this.#known }),
    );
  }

  async #complete(result: EngineResult | null): Promise<void> {
    const recorder = this.#recorder;
    const session = this.#session;
    const { noteId, transcriptionMode, identity } = session;
    const isComplete = !this.#savingRest && (await this.#isAllWritten());
    if (isComplete && result) await this.#markComplete();
    await waitForOptionalStopStep('Meeting notes stop', recorder.needs.stopMeetingNotesAutoFill(noteId));
    // Its earlier sound may have come from another device meanwhile.
    if (session.savesAudio) await joinRecordings(noteId, { isHeld: true });
    this.#assertNotCancelled();
    const segments = result?.segments ?? [];
    const addedText = session.transcript?.hasText ?? false;
    const seconds = identity ? Math.round((Date.now() - identity.startedAt) / 1000) : 0;
    recorder.reset({
      segments: segments.length,
      exclamationOnlySegments: segments.filter(({ text }) => isExclamationOnly(text)).length,
      gapS: this.#gaps.length > 0 ? this.#gaps.reduce((sum, gap) => sum + gap.seconds, 0) : null,
    });
    recorder.broadcastStatus();
    const properties = { note_id: noteId, transcription_mode: transcriptionMode };
    trackEvent('recording_completed', { ...properties, duration_s: seconds });
    if (isComplete && result) trackEvent('transcription_completed', { ...properties, context: 'live' });
    if (session.hasLostNote) recorder.needs.onNoteLost();
    for (const gap of this.#gaps) recorder.needs.fillTranscriptGapAtStop(gap.id);
    // The meeting goes on, and so does its recording.
    if (session.gaveWay) {
      recorder.needs.onGaveWay();
      return;
    }
    recorder.needs.onRecordingEnded(noteId, { isComplete, addedText });
    void this.#savingRest?.then((isSaved) => (isSaved ? this.#endLater() : undefined));
  }

  /** Summaries and automations would else never come, or know only the first half. */
  async #endLater(): Promise<void> {
    const { noteId, transcript, identity } = this.#session;
    if (identity) clearSttSessionSentinel(identity.id);
    if (!this.#hasLastWord)
      for (const gap of this.#gaps) this.#recorder.needs.fillTranscriptGapAtStop(gap.id);
    // A recording that goes on in the note tells at its own end.
    if (this.#recorder.session?.noteId === noteId || !(await this.#isAllWritten())) return;
    const addedText = transcript?.hasText ?? false;
    this.#recorder.needs.onRecordingEnded(noteId, { isComplete: true, addedText });
  }

  /** Also when something was missed: what has left no gap, can't be written down any more. */
  async #isAllWritten(): Promise<boolean> {
    try {
      return (await listTranscriptGaps(this.#session.noteId)).length === 0;
    } catch (error) {
      console.error('[Orchestrator] The gaps of the transcript can’t be read:', error);
      return false;
    }
  }

  async #markComplete(): Promise<void> {
    const { noteId, identity } = this.#session;
    const completion = {
      recordingSessionId: identity?.id,
      transcriptCompletedAt: new Date().toISOString(),
    };
    try {
      await updateTranscriptMetadata(noteId, (metadata) =>
        JSON.stringify({ ...parseTranscriptComponentMetadata(metadata), ...completion }),
      );
    } catch (error) {
      console.error('[Orchestrator] The transcript could not be marked as complete:', error);
    }
  }
}
