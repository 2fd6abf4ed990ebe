/*
 * Keeps one speech pipeline loaded and decides who may hold it. A caller goes through
 * loadPipeline, which reuses the loaded pipeline, replaces it or refuses, then creates a session,
 * pushes sound and finalizes; those session calls are passed on to PipelineSessions, which reports
 * back through the functions given to it in the constructor. State, owner and the load in flight
 * are shared between these paths, so they are looked at again after a wait. A teardown that times
 * out marks the service as needing a restart, and later loads then fail.
 */
import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { settleWithTimeout } from '#main/foundation/time-limit.ts';
import type {
  PipelineBackend,
  SpeechPipeline,
  SpeechSession,
  SpeechSessionOptions,
} from '#platform/speech/speech.ts';
import type { AudioChunk } from '#shared/audio-chunk.ts';
import { Emitter } from '#shared/emitter.ts';
import { NATIVE_TEARDOWN_TIMEOUT_MS, WARM_PIPELINE_OWNER_ID } from '../constants.ts';
import type {
  CloudTranscriptionProvider,
  RequestedTranscription,
  TranscriptionApiTarget,
  WhisperServerType,
} from '../transcription-mode.ts';
import { ApiTokenWatch } from './api-token-watch.ts';
import {
  type BasePipelineConfig,
  canServe,
  type PipelineLoadConfig,
  type PipelineLoadRequest,
  resolvePipelineLanguage,
  sameLoadRequest,
} from './pipeline-load.ts';
import {
  type FinalizedSession,
  type PipelineMetrics,
  type PipelineSessionEvents,
  type PipelineSessionOptions,
  PipelineSessions,
  type PipelineState,
} from './pipeline-sessions.ts';

/** How an owner lets go of the pipeline when somebody else wants it. */
export interface YieldingOwner {
  /**
   * The newcomer's load waits for this and fails if it rejects. The pipeline has to be released or
   * closed by then, or loadPipeline still throws "Pipeline is busy".
   */
  giveWay(): Promise<void>;
  /** For work that can wait: done when the owner needs the pipeline no more. */
  whenDone?(): Promise<void>;
}

export interface LoadedPipelineInfo {
  backend: PipelineBackend['type'] | null;
  /** How long the pipeline lay idle before it was taken again; null after a fresh load. */
  reusedAfterIdleMs: number | null;
}

export interface LoadedPipeline {
  pipeline: SpeechPipeline;
  backend: PipelineBackend['type'];
}

/** What the service is made of. */
export interface PipelineServiceParts {
  resolveServerType(): WhisperServerType;
  resolveRequestedTranscription(config: PipelineLoadConfig): RequestedTranscription;
  /** The account whose work is running; null where nobody is signed in. */
  currentAccount(): AuthService | null;
  resolveTranscriptionApi(
    provider: CloudTranscriptionProvider,
    account: AuthService | null,
  ): Promise<TranscriptionApiTarget>;
  /** Everything but the backend; fails when a model is missing. */
  buildConfig(request: PipelineLoadRequest, language: string | undefined): Promise<BasePipelineConfig>;
  load(
    config: BasePipelineConfig,
    request: PipelineLoadRequest,
    target: TranscriptionApiTarget | null,
    /** Ends the load at once. */
    signal: AbortSignal,
  ): Promise<LoadedPipeline>;
  openSession(pipeline: SpeechPipeline, options: SpeechSessionOptions): SpeechSession;
  /** Some backend writes nonsense; answers whether another one shall serve from now on. */
  reportExclamationOnlyOutput(backend: PipelineBackend['type'] | null, count: number): boolean;
}

interface ServiceEvents extends PipelineSessionEvents {
  state: { state: PipelineState; previous: PipelineState };
}

/**
 * The same message serves a load that rejects after its abort and one that still succeeds too
 * late, so a waiting caller sees one kind of failure.
 */
const CLOSED_WHILE_LOADING = 'Pipeline was closed while loading';

/**
 * Owns the one speech pipeline of the process and the one session that may run on it. Whoever wants it names itself
 * by an owner id; a second owner is refused, unless the first has said how it gives way.
 */
export class PipelineService {
  readonly #parts: PipelineServiceParts;
  readonly #events = new Emitter<Pick<ServiceEvents, 'state'>>();
  readonly #sessions: PipelineSessions;
  readonly #tokens = new ApiTokenWatch(() => this.#openPipeline());
  readonly #yielding = new Map<string, YieldingOwner>();
  #state: PipelineState = 'idle';
  #pipeline: SpeechPipeline | null = null;
  /**
   * Null while nobody holds the pipeline, and then the next caller may take it. During a load it
   * is set only once the configuration has been built, so #loading has the earlier answer.
   */
  #owner: string | null = null;
  /** Of the loaded or loading pipeline. */
  #loaded: PipelineLoadRequest | null = null;
  #backend: PipelineBackend['type'] | null = null;
  #whisperModel: string | null = null;
  /**
   * Also serves as the identity of a load: code that resumes after a wait compares objects to
   * learn whether its load is still the current one.
   */
  #loading: { promise: Promise<void>; request: PipelineLoadRequest; abort: AbortController } | null = null;
  /** A load whose number is no longer this one was given up, and closes what it brings. */
  #epoch = 0;
  /**
   * Nothing sets this back to false, so one wedged teardown ends loading for the life of this
   * object.
   */
  #isRestartRequired = false;
  #isReloadPending = false;
  #idleSince: number | null = null;
  #reusedAfterIdleMs: number | null = null;

  constructor(parts: PipelineServiceParts) {
    this.#parts = parts;
    this.#sessions = new PipelineSessions({
      getState: () => this.#state,
      setState: (state) => this.#setState(state),
      getPipeline: () => {
        const pipeline = this.#openPipeline();
        return pipeline && { pipeline, owner: this.#owner };
      },
      // Pipeline and #loaded stay as they are, so the next request can be compared with them. The
      // owner is cleared before the state changes, so a listener that answers to "idle" finds the
      // pipeline free.
      releasePipeline: () => {
        this.#owner = null;
        this.#idleSince = Date.now();
        this.#setState('idle');
      },
      openSession: (pipeline, options) => parts.openSession(pipeline, options),
      closePipeline: (ownerId) => this.closePipeline(ownerId),
      replaceRefusedToken: () => this.#tokens.replaceRefused(),
      describeBackend: () => this.#backend,
      handleExclamationOnlyOutput: (count) => {
        if (parts.reportExclamationOnlyOutput(this.#backend, count)) this.#isReloadPending = true;
      },
    });
  }

  // ── Loading ──────────────────────────────────────────────────────────────────────────────────────────────

  /** Done once the caller owns a pipeline in the state "ready". */
  async loadPipeline(config: PipelineLoadConfig): Promise<void> {
    if (this.#isRestartRequired) throw new Error('Native pipeline restart is required');
    // The request is built after this wait, so server type and transcription mode are those in
    // force once the holder has gone.
    await this.#yieldFor(config);
    const request = this.#normalize(config);
    const { useTranscriptionApi, cloudProvider } = request;
    const isOnAccount = useTranscriptionApi && cloudProvider !== 'chatgpt';
    const account = isOnAccount ? this.#parts.currentAccount() : null;
    const target = useTranscriptionApi
      ? await this.#parts.resolveTranscriptionApi(cloudProvider, account)
      : null;
    // The cloud may have taken long enough for somebody else to come.
    await this.#yieldFor(config);

    if (this.#loading) {
      console.log('[PipelineService] Already loading, waiting');
      const { promise, request: inFlight } = this.#loading;
      // A warm load belongs to no real owner, so its failure is swallowed and the call starts
      // over. If the warm pipeline fits, the second pass reuses it; if the load failed, the second
      // pass loads anew.
      if (inFlight.ownerId === WARM_PIPELINE_OWNER_ID && config.ownerId !== WARM_PIPELINE_OWNER_ID) {
        await promise.catch(() => {});
        // warmPipeline clears this too, but which of the two resumes first is not to matter: with
        // the warm owner still set, the second pass would count the pipeline as taken.
        if (this.#owner === WARM_PIPELINE_OWNER_ID) this.#owner = null;
        return this.loadPipeline(config);
      }
      // For other loads the caller shares the outcome: a failure rejects here as well, a matching
      // request is served, and a different one is refused instead of queued.
      await promise;
      if (sameLoadRequest(inFlight, request)) return;
      throw new Error('Pipeline is busy');
    }

    // Nothing is awaited from here until #loadAnew has set #loading, so no other waiting call can
    // resume between the check and the takeover.
    const pipeline = this.#openPipeline();
    if (pipeline) {
      const isTaken = this.#owner !== null && this.#owner !== config.ownerId;
      if (this.#sessions.session || this.#isAtWork || isTaken) throw new Error('Pipeline is busy');
      if (!this.#isReloadPending && this.#loaded && canServe(this.#loaded, request)) {
        this.#reuse(pipeline, request, target);
        this.#tokens.follow(account, target);
        return;
      }
      this.#logReload(request);
      pipeline.close();
      this.#pipeline = null;
      this.#owner = null;
    }
    // The watch stops before the load and follows again only after success, so a failed load
    // leaves no token watch running.
    this.#tokens.stop();
    await this.#loadAnew(request, target);
    this.#tokens.follow(account, target);
  }

  /** Other models are installed now, and those that are loaded may be gone from the disk. */
  replaceModels(): void {
    this.#isReloadPending = true;
  }

  /** Gives the loaded pipeline the newest token of the account, if it works for this one. */
  syncApiToken(account: AuthService): Promise<void> {
    return this.#tokens.sync(account);
  }

  /**
   * A missing flag becomes false and an empty prompt becomes undefined, so requests that mean the
   * same carry the same values. canWait is left out, since #yieldFor reads it from the config.
   */
  #normalize(config: PipelineLoadConfig): PipelineLoadRequest {
    return {
      prompt: config.prompt || undefined,
      language: config.language,
      transcriptionOnly: config.transcriptionOnly ?? false,
      diarizationOnly: config.diarizationOnly ?? false,
      isUrgent: config.isUrgent ?? false,
      serverType: this.#parts.resolveServerType(),
      ...this.#parts.resolveRequestedTranscription(config),
      gpuDevice: config.gpuDevice,
      ownerId: config.ownerId,
    };
  }

  #logReload(request: PipelineLoadRequest): void {
    const describe = (one: PipelineLoadRequest | null) => ({
      serverType: one?.serverType,
      transcriptionOnly: one?.transcriptionOnly,
      diarizationOnly: one?.diarizationOnly,
      useTranscriptionApi: one?.useTranscriptionApi,
      cloudProvider: one?.cloudProvider,
      gpuDevice: one?.gpuDevice,
    });
    console.log('[PipelineService] Reloading pipeline:', {
      from: describe(this.#loaded),
      to: describe(request),
      isReloadPending: this.#isReloadPending,
    });
  }

  #reuse(
    pipeline: SpeechPipeline,
    request: PipelineLoadRequest,
    target: TranscriptionApiTarget | null,
  ): void {
    this.#owner = request.ownerId;
    const language = resolvePipelineLanguage(request.language, request.useTranscriptionApi);
    if (language !== undefined) pipeline.setLanguage(language);
    else if (request.useTranscriptionApi && request.language === 'auto') pipeline.setLanguage('');
    if (target) pipeline.setApiAuthToken(target.authToken);
    this.#loaded = request;
    this.#setState('ready');
    // A pipeline released at 1,000 ms and taken at 61,000 ms reports 60,000.
    this.#reusedAfterIdleMs = this.#idleSince === null ? null : Date.now() - this.#idleSince;
    console.log('[PipelineService] Pipeline already loaded');
  }

  async #loadAnew(request: PipelineLoadRequest, target: TranscriptionApiTarget | null): Promise<void> {
    // Cleared before the load rather than after it, so a replaceModels call that arrives meanwhile
    // still forces the next reload.
    this.#isReloadPending = false;
    this.#reusedAfterIdleMs = null;
    this.#setState('loading');
    const abort = new AbortController();
    const loading = { promise: this.#load(request, target, abort.signal), request, abort };
    this.#loading = loading;
    try {
      await loading.promise;
    } catch (error) {
      // A load that closePipeline has given up is no longer the one in #loading. Its late failure
      // then leaves the fields to that close.
      if (this.#loading === loading) {
        this.#pipeline = null;
        this.#owner = null;
        this.#loaded = null;
        this.#setState('idle');
      }
      console.error('[PipelineService] Failed to load pipeline:', error);
      throw error;
    } finally {
      if (this.#loading === loading) this.#loading = null;
    }
  }

  async #load(
    request: PipelineLoadRequest,
    target: TranscriptionApiTarget | null,
    signal: AbortSignal,
  ): Promise<void> {
    const epoch = this.#epoch;
    const { language, transcriptionOnly, diarizationOnly, useTranscriptionApi, serverType } = request;
    const config = await this.#parts.buildConfig(
      request,
      resolvePipelineLanguage(language, useTranscriptionApi),
    );
    this.#loaded = request;
    // Set before the native load, so that an owner who closes a wedged load is still recognised in
    // closePipeline and the fields are cleared.
    this.#owner = request.ownerId;
    console.debug('[PipelineService] Loading pipeline:', {
      platform: process.platform,
      serverType,
      useTranscriptionApi,
      transcriptionOnly,
      diarizationOnly,
      language: language ?? 'en',
      gpuDevice: request.gpuDevice ?? 'default',
    });
    const { pipeline, backend } = await this.#parts.load(config, request, target, signal).catch((error) => {
      throw signal.aborted ? new Error(CLOSED_WHILE_LOADING) : error;
    });
    // The load came through although it was aborted or abandoned. Nobody will use this pipeline,
    // so it is closed here instead of stored.
    if (epoch !== this.#epoch || signal.aborted) {
      pipeline.close();
      throw new Error(CLOSED_WHILE_LOADING);
    }
    this.#pipeline = pipeline;
    this.#backend = backend;
    this.#whisperModel = pipeline.whisperModel;
    this.#idleSince = Date.now();
    this.#setState('ready');
    console.log('[PipelineService] Pipeline loaded successfully', { transcriptionOnly, diarizationOnly });
  }

  /** Loads ahead of use; the next owner whose request matches finds the pipeline ready. */
  async warmPipeline(config: Omit<PipelineLoadConfig, 'ownerId'>): Promise<void> {
    // The warm owner makes nobody give way: if the pipeline is in someone's hands, this fails with
    // "Pipeline is busy".
    await this.loadPipeline({ ...config, ownerId: WARM_PIPELINE_OWNER_ID });
    // A caller that waited for this load may have taken the pipeline by now, so only the warm
    // owner is cleared. The state is left as it is.
    if (this.#owner === WARM_PIPELINE_OWNER_ID) this.#owner = null;
  }

  // ── Giving way ───────────────────────────────────────────────────────────────────────────────────────────

  /** For work that others may interrupt. */
  registerYieldingPipelineOwner(ownerId: string, owner: YieldingOwner): () => void {
    this.#yielding.set(ownerId, owner);
    return () => {
      // An unregister that comes late must not remove a newer owner registered under the same id.
      if (this.#yielding.get(ownerId) === owner) this.#yielding.delete(ownerId);
    };
  }

  async #yieldFor(config: Pick<PipelineLoadConfig, 'ownerId' | 'canWait'>): Promise<void> {
    const { ownerId, canWait } = config;
    if (ownerId === WARM_PIPELINE_OWNER_ID) return;
    // A load in flight comes first, as #owner may not be set yet; the owner of a session comes
    // before that of the pipeline.
    const holder = this.#loading?.request.ownerId ?? this.#sessions.owner ?? this.#owner;
    const owner = holder === null || holder === ownerId ? undefined : this.#yielding.get(holder);
    if (!owner) return;
    // The holder is asked only after its load has ended, and a failure of that load is not the
    // newcomer's.
    await this.#loading?.promise.catch(() => {});
    if (!canWait || !owner.whenDone) return owner.giveWay();
    await owner.whenDone();
    // Somebody else may have come meanwhile.
    return this.#yieldFor(config);
  }

  // ── Ending ───────────────────────────────────────────────────────────────────────────────────────────────

  /** Work that runs fails with "Operation cancelled". */
  cancelPipelineProcessing(ownerId?: string): void {
    const { session, owner } = this.#sessions;
    // While a session is set its owner decides, otherwise the one of the pipeline. Without an id
    // the check is skipped and the work is cancelled whoever holds it.
    if (ownerId !== undefined && ownerId !== (session ? owner : this.#owner)) return;
    // Waiting sound goes first, so that it is not pushed into a session that is being cancelled.
    this.#sessions.clearSound();
    if (session) session.cancel();
    else this.#openPipeline()?.cancel();
  }

  /** Ends what the owner still holds; a pipeline that it has released stays loaded for the next one. */
  async closePipeline(ownerId?: string): Promise<{ restartRequired: boolean }> {
    const isForeign = ownerId !== undefined && this.#loading && this.#loading.request.ownerId !== ownerId;
    if (isForeign) return { restartRequired: this.#isRestartRequired };
    this.cancelPipelineProcessing(ownerId);
    let isWedged = this.#isRestartRequired;
    if (await this.#isLoadWedged()) isWedged = true;

    const { session } = this.#sessions;
    const isSessionOwner = ownerId === undefined || ownerId === this.#sessions.owner;
    if (session && !isSessionOwner) return { restartRequired: isWedged };
    if (session && (await this.#isSessionWedged(session))) isWedged = true;
    if (isSessionOwner) this.#sessions.forget();
    // Finalizing clears #owner, so when "a" closes after its session has finished, "a" differs
    // from null and the pipeline stays loaded for the next caller.
    if (ownerId !== undefined && ownerId !== this.#owner) return { restartRequired: isWedged };

    const pipeline = this.#openPipeline();
    // Closing a pipeline whose native part still hangs could hang as well, so the reference is
    // just dropped.
    if (pipeline && isWedged) {
      console.warn('[PipelineService] Skipping native pipeline close after wedged teardown');
    } else pipeline?.close();
    this.#tokens.stop();
    this.#pipeline = null;
    this.#owner = null;
    this.#sessions.clearSound();
    this.#loaded = null;
    this.#setState('idle');
    console.log('[PipelineService] Pipeline closed');
    return { restartRequired: isWedged };
  }

  async #isLoadWedged(): Promise<boolean> {
    const loading = this.#loading;
    if (!loading) return false;
    loading.abort.abort();
    if ((await settleWithTimeout(loading.promise, NATIVE_TEARDOWN_TIMEOUT_MS)) === 'settled') return false;
    console.error('[PipelineService] Native pipeline load is wedged; abandoning it');
    this.#isRestartRequired = true;
    // From now on the abandoned load is disowned: if it still ends, #load closes what it brought,
    // and #loadAnew leaves the fields alone.
    this.#epoch++;
    if (this.#loading === loading) this.#loading = null;
    return true;
  }

  async #isSessionWedged(session: SpeechSession): Promise<boolean> {
    let failure: unknown;
    const closing = session.close().catch((error) => {
      // A rejection without a value would look like success below, so it is given an error of its
      // own.
      failure = error ?? new Error('Unknown');
    });
    const outcome = await settleWithTimeout(closing, NATIVE_TEARDOWN_TIMEOUT_MS);
    // A close that fails counts like one that hangs: either way the native session may still
    // exist, and a restart is asked for.
    if (outcome === 'settled' && failure === undefined) return false;
    if (outcome === 'settled') console.error('[PipelineService] Native session close failed:', failure);
    else console.error('[PipelineService] Native session close is wedged; abandoning it');
    this.#isRestartRequired = true;
    return true;
  }

  // ── The session ──────────────────────────────────────────────────────────────────────────────────────────

  createSession(ownerId: string, options?: PipelineSessionOptions): void {
    this.#sessions.create(ownerId, options);
  }

  /** Never waits and never fails. */
  pushAudio(chunk: AudioChunk, ownerId: string): void {
    this.#sessions.push(chunk, ownerId);
  }

  /** For sound that is there already: waits until the recogniser has taken each slice. */
  pushAudioSequentially(audio: AudioChunk, sliceSamples: number, ownerId: string): Promise<void> {
    return this.#sessions.pushSequentially(audio, sliceSamples, ownerId);
  }

  /** Everything that was pushed is written down first. */
  finalizeSession(ownerId: string): Promise<FinalizedSession> {
    return this.#sessions.finalize(ownerId);
  }

  stopWaitingForNetwork(ownerId: string): void {
    this.#sessions.stopWaitingForNetwork(ownerId);
  }

  // ── What others see ──────────────────────────────────────────────────────────────────────────────────────

  getPipelineState(): PipelineState {
    return this.#state;
  }

  /** Of the session that runs, else of the last one. */
  getPipelineMetrics(): PipelineMetrics {
    return this.#sessions.getMetrics();
  }

  getLoadedWhisperModel(): string | null {
    return this.#whisperModel;
  }

  getLoadedPipelineInfo(): LoadedPipelineInfo {
    return { backend: this.#backend, reusedAfterIdleMs: this.#reusedAfterIdleMs };
  }

  isPipelineRestartRequired(): boolean {
    return this.#isRestartRequired;
  }

  onPipelineStateChange(listener: (state: PipelineState, previous: PipelineState) => void): () => void {
    return this.#events.on('state', ({ state, previous }) => listener(state, previous));
  }

  /**
   * The emitter belongs to PipelineSessions, which lives as long as the service, so one
   * subscription covers later sessions too.
   */
  onPipelineSegments(listener: (segments: PipelineSessionEvents['segments']) => void): () => void {
    return this.#sessions.events.on('segments', listener);
  }

  onPipelineAudioChunk(listener: (chunk: AudioChunk) => void): () => void {
    return this.#sessions.events.on('audio', listener);
  }

  onPipelineError(listener: (message: string) => void): () => void {
    return this.#sessions.events.on('error', listener);
  }

  onPipelineStall(listener: (drainMs: number) => void): () => void {
    return this.#sessions.events.on('stall', listener);
  }

  get #isAtWork(): boolean {
    return this.#state === 'recording' || this.#state === 'finalizing';
  }

  /**
   * A closed pipeline can still be in the field; here it reads as null, so #tokens, the sessions
   * and a reload treat it as gone.
   */
  #openPipeline(): SpeechPipeline | null {
    return this.#pipeline && !this.#pipeline.isClosed ? this.#pipeline : null;
  }

  /**
   * Setting the present state again emits nothing, for example when a "ready" pipeline is reused.
   * The field changes before the event, so a listener that asks for the state gets the new one.
   */
  #setState(state: PipelineState): void {
    if (state === this.#state) return;
    const previous = this.#state;
    this.#state = state;
    this.#events.emit('state', { state, previous });
  }
}

let running: PipelineService | null = null;

/** `startSpeech` makes the one of the process. */
export function setPipelineService(service: PipelineService): void {
  running = service;
}

export function getPipelineService(): PipelineService {
  if (!running) throw new Error('Speech recognition has not started yet');
  return running;
}
