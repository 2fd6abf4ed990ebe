/*
 * Starts a recording: it refuses when another one or a background job is active, locks the note,
 * then sets up the parts one after the other and hangs them on one session. Sound goes from the
 * mixer to the feed, which writes it to the file; the recogniser's segments go into the live
 * transcript. The recogniser is initialised alongside, while sound is already being recorded. The
 * phase moves from idle over starting to recording and is checked after waits, because a stop may
 * come in between. What throws in the steps ends in fail, which cleans up and turns the error into
 * an answer.
 */
import type { RecordingStartConfig } from '#bridge/contract/transcription.ts';
import { safeBroadcast } from '#bridge/server/events.ts';
import { assertNoteWorkNotReserved } from '#main/accounts/stores/transfer-reservations.ts';
import { getAudioMixerService } from '#main/audio/capture/audio-mixer.ts';
import { rememberSession } from '#main/audio/files/recorded-sessions.ts';
import type { RecordingArtifactService } from '#main/audio/files/recording-artifacts.ts';
import { checkTranscriptionStoragePreflight } from '#main/audio/files/storage-preflight.ts';
import { assertNoteAccessible } from '#main/database/access-filters.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { calculateInitialOffset } from '#main/notes/transcripts/transcript-offset.ts';
import {
  getExistingEntries,
  queryNoteDiarizationMode,
  recordTranscriptionEngine,
} from '#main/notes/transcripts/transcript-store.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import type { VadContext } from '#platform/speech/speech.ts';
import { CodedError } from '#shared/coded-error.ts';
import { RECORDING_BLOCKED_BY_BACKGROUND_JOB } from '#shared/recording/background-job.ts';
import type { RecordingMode, RecordingSessionResult } from '#shared/recording/recording-status.ts';
import { fixedSpeakerChoice } from '#shared/recording/speaker-mode.ts';
import { calculateSpeakerOffset } from '#shared/transcript/speakers.ts';
import { DiarizationEngine, StandardEngine } from '../pipeline/engines.ts';
import { getPipelineService } from '../pipeline/pipeline-service.ts';
import { createLiveVadContext } from '../start-speech.ts';
import { currentTranscriptionMode, isSonioxAvailable, resolveServerType } from '../transcription-mode.ts';
import { initializeEngine } from './engine-initialization.ts';
import { LiveTranscript } from './live-transcript.ts';
import { readSharedNote } from './lost-note.ts';
import { NETWORK_CATCH_UP_CHECK_MS } from './network-catch-up.ts';
import { getPipelineRecoveryErrorCode, languageOf, type RecorderState } from './recorder-state.ts';
import { RecordingSession, RecordingStartCancelledError, type SessionIdentity } from './recording-session.ts';
import type { SessionCleanup } from './session-cleanup.ts';
import { keepRecordedLines } from './shared-recordings.ts';
import { SoundFeed } from './sound-feed.ts';
import { SttHealthMonitor } from './stt-health-monitor.ts';
import { TranscriptFeeds } from './transcript-feeds.ts';

/** Refusals and failures are answers; only an account without a store to hold open is an error. */
export async function startSession(
  recorder: RecorderState,
  cleanup: SessionCleanup,
  config: RecordingStartConfig,
): Promise<RecordingSessionResult> {
  // The phase alone isn't enough: a start leaves it at idle through its first checks, while the
  // session is already set.
  if (recorder.phase !== 'idle' || recorder.session)
    return recorder.refuse(new CodedError('already_recording', 'Already recording'));
  if (recorder.needs.isBackgroundJobActive())
    return recorder.refuse(new CodedError('background_job_active', RECORDING_BLOCKED_BY_BACKGROUND_JOB));
  const account = getAccountOperationContext();
  if (account && !account.retainStore) throw new Error('Recording account store retention is unavailable');

  // What to let go of when the recording is over. Until begin takes the list, this function has to
  // release it itself.
  const releases: (() => void)[] = [];
  try {
    releases.push(acquireNoteWork(account?.accountId, [config.noteId], 'recording'));
    if (account?.retainStore) releases.push(account.retainStore());
  } catch (error) {
    // The note may be locked already when the store can't be held; without this it would stay
    // locked.
    for (const release of releases) release();
    return recorder.refuse(error, 'note_work_active');
  }
  const session = new RecordingSession(config, account, currentTranscriptionMode());
  recorder.begin(session, releases);
  // A gap left over from an earlier forced end must not be taken for one of this recording.
  recorder.forceCleanupGap = null;
  const start = new SessionStart(recorder, cleanup, session);
  try {
    // The await keeps a rejection inside this try; returned bare, it would get past fail.
    return await start.run();
  } catch (error) {
    return await start.fail(error);
  }
}

type StartedFile = NonNullable<Awaited<ReturnType<RecordingArtifactService['startRecording']>>>;

class SessionStart {
  readonly #recorder: RecorderState;
  readonly #cleanup: SessionCleanup;
  readonly #session: RecordingSession;
  /**
   * Tells fail whether the file can hold sound worth keeping.
   */
  #hasMixerStarted = false;

  constructor(recorder: RecorderState, cleanup: SessionCleanup, session: RecordingSession) {
    this.#recorder = recorder;
    this.#cleanup = cleanup;
    this.#session = session;
  }

  async run(): Promise<RecordingSessionResult> {
    const session = this.#session;
    const { noteId, config, transcriptionMode } = session;
    this.#recorder.needs.cancelAutoSummary(noteId);
    await assertNoteWorkNotReserved(noteId);
    // In a note that isn't there, nothing of what is said would be kept.
    await assertNoteAccessible(noteId);
    session.sharedNote = await readSharedNote(noteId);
    const mode = await this.#chooseMode();
    // Not awaited here: the answer is needed only when the engine is initialised, so the sound
    // doesn't have to wait for it.
    const highAccuracy = this.#askForHighAccuracy();
    await checkTranscriptionStoragePreflight({ transcriptionMode, useDiarization: mode === 'diarization' });
    this.#assertPhase('idle');

    const startedAt = Date.now();
    // A standard start at 1000 gives the id standard-1000. Transcript, feed and health monitor are
    // given the same start, so their times have one origin.
    const identity = { id: `${mode}-${startedAt}`, mode, startedAt };
    session.identity = identity;
    this.#recorder.phase = 'starting';
    this.#recorder.broadcastStatus();

    const Engine = mode === 'diarization' ? DiarizationEngine : StandardEngine;
    session.engine = new Engine(getPipelineService(), identity.id);
    this.#watchHealth(identity);
    // The lines already in the note decide the offset for new speakers; without diarization it is
    // 0.
    const speakerOffset =
      mode === 'diarization' ? calculateSpeakerOffset(await getExistingEntries(noteId)) : 0;
    // Provisional: when a file is written, #startFile replaces it with the file's own offset.
    session.appendOffsetMs = await calculateInitialOffset(noteId);
    this.#assertPhase('starting');
    const file = await this.#startFile();
    // Has to come after #startFile: the transcript is given the offset as a plain number and would
    // miss a later change, and its lines would no longer fit the sound.
    session.transcript = this.#createTranscript(identity, speakerOffset);
    session.cleanups.push(keepRecordedLines(session.transcript));
    this.#listenToEngine(session.engine);
    const feed = await this.#connectSound(identity);
    await session.mixer?.start({
      includeSystemAudio: config.includeSystemAudio ?? false,
      selectedDeviceId: config.selectedDeviceId ?? null,
    });
    this.#hasMixerStarted = true;
    this.#assertPhase('starting');

    this.#recorder.phase = 'recording';
    // Not awaited, so the start is answered before the recogniser is ready; the promise is kept on
    // the session.
    session.engineInitialization = this.#initializeEngine(feed, highAccuracy);
    this.#recorder.broadcastStatus();
    if (file) await this.#giveFile(file, startedAt);
    this.#assertPhase('recording');
    this.#recorder.persistSttSentinel(session, Date.now());
    this.#trackStart(mode);
    console.log(`[Orchestrator] Session started for note ${noteId}, mode=${mode}`);
    return {
      ...this.#recorder.succeed(),
      sessionId: identity.id,
      recordingOffsetMs: session.appendOffsetMs,
    };
  }

  async fail(error: unknown): Promise<RecordingSessionResult> {
    const session = this.#session;
    // A clean-up may have reset the recorder meanwhile, and another recording may have begun: that
    // one must be left alone.
    const isCurrent = this.#recorder.session === session;
    // Once the session is cancelled, any error counts as the cancellation, since a step may fail
    // just because its parts were taken away.
    if (error instanceof RecordingStartCancelledError || session.isCancelled) {
      console.log('[Orchestrator] Start cancelled');
      // In the phase stopping, whoever stops is cleaning up already. This clean-up asks for no
      // sound to be kept.
      if (isCurrent && this.#recorder.phase !== 'stopping') await this.#cleanup.forceCleanup();
      // What began after the clean-up had come by.
      session.cleanUpListeners();
      return this.#recorder.refuse(new RecordingStartCancelledError());
    }
    console.error('[Orchestrator] Start failed:', error);
    this.#recorder.reportRecordingFailure(session, 'start', error);
    // A microphone that can't be opened leaves a file without sound, which is discarded; an error
    // in #giveFile comes after the mixer has started, so the file is kept.
    await this.#cleanup.forceCleanup({
      preserveAudio: session.savesAudio && this.#hasMixerStarted,
      recovery: { trigger: 'start_failure', errorCode: getPipelineRecoveryErrorCode(error) },
    });
    // When all ends in time, forceCleanup itself tells the windows nothing of the new phase.
    this.#recorder.broadcastStatus();
    const refusal = this.#recorder.refuse(error, 'Failed to start recording');
    safeBroadcast('diarization:diarizationError', refusal.error ?? '');
    return refusal;
  }

  /** After each wait: whoever ends a recording doesn't wait for its start. */
  #assertPhase(phase: 'idle' | 'starting' | 'recording'): void {
    // Example: a stop while the mixer is starting sets the phase to stopping, so the check for
    // starting throws and run goes no further.
    const isCurrent = this.#recorder.session === this.#session && !this.#session.isCancelled;
    if (!isCurrent || this.#recorder.phase !== phase) throw new RecordingStartCancelledError();
  }

  async #chooseMode(): Promise<RecordingMode> {
    const { noteId } = this.#session;
    const noteMode = await queryNoteDiarizationMode(noteId);
    const wanted = settingsStorage.get('settings', 'transcription.diarizationEnabled') ?? true;
    // What the note's transcript is fixed to wins over the setting: a fixed false with the setting
    // on gives standard, and the log says disabled. Where nothing is set, diarization is wanted.
    const diarizes = fixedSpeakerChoice(noteMode) ?? wanted;
    if (diarizes !== wanted) {
      const what = diarizes ? 'forced' : 'disabled';
      console.log(`[Orchestrator] Diarization ${what} for note ${noteId}: its transcript is ${noteMode}`);
    }
    return diarizes ? 'diarization' : 'standard';
  }

  async #askForHighAccuracy(): Promise<void> {
    const session = this.#session;
    // In other modes isHighAccuracy stays false. A query that fails counts as not available, so it
    // can't make the start fail.
    if (session.transcriptionMode === 'cloud') {
      session.isHighAccuracy = await isSonioxAvailable(languageOf(session)).catch(() => false);
    }
  }

  #watchHealth({ mode, startedAt }: SessionIdentity): void {
    const session = this.#session;
    session.health = new SttHealthMonitor(
      {
        note_id: session.noteId,
        transcription_mode: session.transcriptionMode,
        server_type: resolveServerType(),
        gpu_device: String(settingsStorage.get('settings', 'transcription.selectedGpuDevice') ?? 'auto'),
        diarization: mode === 'diarization',
        system_audio: session.config.includeSystemAudio ?? false,
      },
      startedAt,
    );
    // Written before any sound flows, so that a program killed during the start leaves a trace;
    // run and #sampleHealth write it again later.
    this.#recorder.persistSttSentinel(session, startedAt);
  }

  /** Null when nothing is kept: the user wants no file, or there can't be one. */
  async #startFile() {
    const session = this.#session;
    const { artifacts } = this.#recorder;
    // Only an explicit false turns the file off; an unset value keeps it on.
    if (settingsStorage.get('settings', 'transcription.saveAudioRecording') === false) return null;
    const file = await artifacts.startRecording(session.noteId, session.appendOffsetMs);
    this.#assertPhase('starting');
    // The user is told, and the recording goes on with the transcript alone.
    if (!file) {
      this.#recorder.tellPersistenceFailed(session, 'RECORDING_PERSISTENCE_FAILED');
      return null;
    }
    session.savesAudio = true;
    session.appendOffsetMs = file.offsetMs;
    const tellFailure = session.bind((error: Error | null) => {
      if (error) this.#recorder.tellPersistenceFailed(session, error);
      else safeBroadcast('diarization:diarizationError', null);
    });
    session.cleanups.push(artifacts.onPersistenceFailed(tellFailure));
    return file;
  }

  async #giveFile({ startResult, componentId }: StartedFile, startedAt: number): Promise<void> {
    const { noteId, appendOffsetMs: startMs } = this.#session;
    const newId = await this.#recorder.artifacts.ensureComponent(noteId, startResult);
    // A new id goes before the one that came with the file. With null and a component "a", "a" is
    // remembered with isFirst false; with neither, nothing is remembered.
    const id = newId ?? componentId;
    if (id) await rememberSession(id, { startedAt, startMs }, { isFirst: newId !== null });
  }

  #createTranscript({ id, mode, startedAt }: SessionIdentity, speakerOffset: number): LiveTranscript {
    const session = this.#session;
    const { noteId } = session;
    const { needs } = this.#recorder;
    const feeds = new TranscriptFeeds(needs, noteId, id);
    const section = mode === 'diarization' ? 'diarization-live' : 'pipeline-live';
    // The label may still be missing at the first saves, so the engine is noted with the first
    // save that has one, and once per recording.
    let isEngineNoted = false;
    return new LiveTranscript({
      noteId,
      mode,
      startedAt,
      appendOffsetMs: session.appendOffsetMs,
      speakerOffset,
      targetLanguage: session.config.targetTranslationLanguage ?? null,
      translate: needs.createSessionTranslator(),
      isOver: () => session.isOver,
      hasToldSpeakers: () => feeds.hasFedNotetaker,
      onSaved(segments) {
        if (!isEngineNoted && session.engineLabel) {
          // Set before the write: one that fails is logged and not tried again.
          isEngineNoted = true;
          recordTranscriptionEngine(noteId, id, session.engineLabel).catch((error) => {
            console.error('[Orchestrator] The transcript does not tell its engine:', error);
          });
        }
        feeds.pass(segments);
        safeBroadcast('transcription:segmentSaved', { noteId, sectionId: `${section}-${Date.now()}` });
      },
    });
  }

  #listenToEngine(engine: NonNullable<RecordingSession['engine']>): void {
    const session = this.#session;
    const recorder = this.#recorder;
    // Through bind, late calls come to nothing once the session is over; the returned functions
    // unsubscribe during the clean-up or in fail.
    session.cleanups.push(
      engine.onStateChange(session.bind(() => recorder.broadcastStatus())),
      engine.onSegments(
        session.bind((segments) => {
          // An empty batch must not count as the first segment in the health figures.
          if (segments.length === 0) return;
          session.health?.markFirstSegment(Date.now());
          session.transcript?.take(segments);
        }),
      ),
      engine.onError(
        session.bind((message) => {
          console.error('[Orchestrator] Engine error:', message);
          recorder.pauseTranscription(session, 'stream', message);
        }),
      ),
      getPipelineService().onPipelineStall(
        session.bind((drainMs) => {
          // While a network backlog is shown, a slow finish is put down to the network, not to the
          // recogniser.
          if (!session.network.shown) session.health?.markFinalizeStall(Date.now(), drainMs);
        }),
      ),
    );
    session.every(NETWORK_CATCH_UP_CHECK_MS, () => this.#lookAtChanges());
  }

  #lookAtChanges(): void {
    const session = this.#session;
    const pipeline = getPipelineService();
    // Only handed over: the watch decides whether to call it.
    const giveUp = () => session.identity && pipeline.stopWaitingForNetwork(session.identity.id);
    const hasChanged = session.network.update(pipeline.getPipelineMetrics(), session.pause !== null, giveUp);
    if (hasChanged || this.#recorder.hasTimelineMoved()) this.#recorder.broadcastStatus();
  }

  async #connectSound({ startedAt }: SessionIdentity): Promise<SoundFeed> {
    const session = this.#session;
    const recorder = this.#recorder;
    const vad = await this.#openVad();
    // Checked before the mixer is touched: a start cancelled during the wait for the VAD throws
    // here and leaves the mixer alone. The VAD is among the clean-ups by then, and fail runs them
    // once more, so it is freed.
    this.#assertPhase('starting');
    const feed = new SoundFeed({
      startedAt,
      vad,
      isPaused: () => session.pause !== null,
      sampleHealth: (now, bufferedSeconds) => this.#sampleHealth(now, bufferedSeconds),
      tellLevel: (level) => safeBroadcast('transcription:audioLevel', level),
      write: (chunk) => recorder.artifacts.addChunk(chunk),
    });
    const mixer = getAudioMixerService();
    session.mixer = mixer;
    const take = session.bind((chunk: Float32Array) => feed.take(chunk));
    session.cleanups.push(mixer.on('audioChunk', take));
    // Stopping the mixer takes these away.
    mixer.on(
      'error',
      session.bind((error) => this.#endAfter(error)),
    );
    mixer.on(
      'warning',
      session.bind((warning) => {
        console.warn('[Orchestrator] Recording warning:', warning.code, warning.detail);
        safeBroadcast('transcription:recordingWarning', warning);
        if (warning.code === 'mic-disconnected' || warning.code === 'mic-reconnected') {
          recorder.broadcastStatus();
        }
      }),
    );
    return feed;
  }

  async #openVad(): Promise<VadContext | null> {
    try {
      const vad = await createLiveVadContext();
      this.#session.cleanups.push(() => vad.free());
      return vad;
    } catch (error) {
      console.error('[Orchestrator] Live VAD unavailable:', error);
      // The feed is then given null, and the recording goes on without it.
      return null;
    }
  }

  /** No source of sound is left: the recording is over, and kept. */
  #endAfter(error: Error): void {
    console.error('[Orchestrator] Mixer error:', error);
    safeBroadcast('diarization:diarizationError', error.message);
    const recovery = { trigger: 'mixer_error', errorCode: getPipelineRecoveryErrorCode(error) } as const;
    // Not forceCleanup, since nobody here would tell the windows the new phase afterwards.
    this.#cleanup.forceStop({ preserveAudio: true, recovery }).catch((failure) => {
      console.error('[Orchestrator] Failed to force stop after mixer error:', failure);
    });
  }

  #sampleHealth(now: number, bufferedSeconds: number): void {
    const session = this.#session;
    const { pause, health, network } = session;
    const lacksNetwork = pause?.errorCode === 'CLOUD_TRANSCRIPTION_NETWORK_ERROR';
    // Keeps the first time: online at 12000 and again at 17000 leaves 12000. A pause for another
    // reason doesn't set it.
    if (lacksNetwork && this.#recorder.needs.isOnline()) session.networkRestoredAt ??= now;
    // Where the recogniser is sampled, both backlogs add up: 4 seconds queued in the pipeline and
    // 2 still in the feed count as 6.
    const { queuedSeconds, rtf } = getPipelineService().getPipelineMetrics();
    // A backlog of the network is no slow recogniser.
    if (network.shown) health?.sampleResources();
    else health?.sample(now, { backlogSeconds: queuedSeconds + bufferedSeconds, rtf });
    this.#recorder.persistSttSentinel(session, now);
  }

  /** The sound is recorded and held meanwhile. */
  async #initializeEngine(feed: SoundFeed, highAccuracy: Promise<void>): Promise<void> {
    const session = this.#session;
    try {
      // Sets isHighAccuracy on the session, which has to be settled before the engine is
      // initialised with that session.
      await highAccuracy;
      await initializeEngine(this.#recorder, session, feed);
    } catch (error) {
      // Comes before the check below: sound held for a recogniser that won't come is let go, also
      // when the recording is ending.
      feed.forget();
      // While a recording ends, what is missing is found and kept for later anyway.
      if (session.isCancelled || this.#recorder.phase === 'stopping') return;
      console.error('[Orchestrator] Model initialization failed:', error);
      this.#recorder.pauseTranscription(session, 'model_initialization', error);
    }
  }

  #trackStart(mode: RecordingMode): void {
    const { noteId, transcriptionMode, config } = this.#session;
    trackEvent('recording_started', { note_id: noteId, transcription_mode: transcriptionMode });
    // Of a translation only whether one is wanted is reported, not its language.
    trackEvent('recording_session_configured', {
      note_id: noteId,
      lecture_language: config.lectureLanguage,
      has_translation: (config.targetTranslationLanguage ?? null) !== null,
      includes_system_audio: config.includeSystemAudio ?? false,
      mode: mode === 'diarization' ? 'diarization' : 'standard-pipeline',
    });
  }
}
