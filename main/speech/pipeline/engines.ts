/*
 * Gives a recording its own access to the shared PipelineService: calls go on under the
 * recording's owner id, and the service's events come back through an emitter of the engine. The
 * order is load, createSession, pushAudio, finalize, closePipeline. The two concrete engines
 * differ in whether they ask for transcription only and in what finalize hands over. Finalizing
 * leaves the subscriptions in place; dispose or closePipeline ends them.
 */
import type { SessionSpeakerProfile } from '#platform/speech/speech.ts';
import type { AudioChunk } from '#shared/audio-chunk.ts';
import { Emitter } from '#shared/emitter.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import type { PipelineLoadConfig } from './pipeline-load.ts';
import type { PipelineService } from './pipeline-service.ts';
import type { FinalizedSession, PipelineState } from './pipeline-sessions.ts';
import { convertAlignedSegments } from './segments.ts';

export type EngineLoadConfig = Pick<PipelineLoadConfig, 'language' | 'gpuDevice' | 'prompt' | 'highAccuracy'>;

export interface EngineResult {
  segments: TranscriptSegment[];
  hasSpeakerLabels: boolean;
  speakerProfiles?: SessionSpeakerProfile[];
  speakerEmbeddingModel?: string;
  /** Stretches that could not be heard, in milliseconds; absent where there are none. */
  gaps?: { start: number; end: number }[];
}

interface EngineEvents {
  segments: TranscriptSegment[];
  audio: AudioChunk;
  state: { state: PipelineState; previous: PipelineState };
}

/** The speech pipeline as one recording sees it: made, loaded, fed, finalized and closed once. */
export abstract class PipelineEngine {
  protected readonly service: PipelineService;
  protected readonly ownerId: string;
  readonly #events = new Emitter<EngineEvents>();
  /**
   * Ends the subscriptions that load() has made at the service.
   */
  #stops: (() => void)[] = [];

  constructor(service: PipelineService, ownerId: string) {
    this.service = service;
    this.ownerId = ownerId;
  }

  /**
   * Set by a field of the subclass, which has no value yet while the constructor here runs; so it
   * is read only in load().
   */
  protected abstract readonly transcriptionOnly: boolean;

  abstract finalize(): Promise<EngineResult>;

  get state(): PipelineState {
    // The state of the service as a whole, not kept per recording.
    return this.service.getPipelineState();
  }

  /** The standard engine tells only what is new, the diarizing one the whole list so far. */
  onSegments(listener: (segments: TranscriptSegment[]) => void): () => void {
    return this.#events.on('segments', listener);
  }

  /** Speech that was kept. */
  onAudioChunk(listener: (chunk: AudioChunk) => void): () => void {
    return this.#events.on('audio', listener);
  }

  onStateChange(listener: (state: PipelineState, previous: PipelineState) => void): () => void {
    // The emitter carries one value per event, so the two states travel as one object and are
    // taken apart here.
    return this.#events.on('state', ({ state, previous }) => listener(state, previous));
  }

  /** Stays until its own stop is called. */
  onError(listener: (message: string) => void): () => void {
    // Goes straight to the service and not through the emitter, so dispose() doesn't end it.
    return this.service.onPipelineError(listener);
  }

  async load({ language, gpuDevice, prompt, highAccuracy }: EngineLoadConfig): Promise<void> {
    // Subscribed before the load starts, so that state changes during it are heard. If the load
    // fails, the subscriptions remain until dispose(). A second load without dispose() between
    // them would lose the old stops and deliver events twice.
    this.#stops = [
      this.service.onPipelineSegments((segments) => {
        if (segments.length > 0) this.#events.emit('segments', segments);
      }),
      this.service.onPipelineAudioChunk((chunk) => this.#events.emit('audio', chunk)),
      this.service.onPipelineStateChange((state, previous) =>
        this.#events.emit('state', { state, previous }),
      ),
    ];
    const { ownerId, transcriptionOnly } = this;
    await this.service.loadPipeline({
      language,
      gpuDevice,
      prompt,
      highAccuracy,
      transcriptionOnly,
      ownerId,
    });
  }

  createSession(): void {
    this.service.createSession(this.ownerId, { waitForNetwork: true });
  }

  pushAudio(chunk: AudioChunk): void {
    this.service.pushAudio(chunk, this.ownerId);
  }

  async closePipeline(): Promise<void> {
    // Comes first, so listeners on the emitter hear nothing of the closing itself.
    this.dispose();
    await this.service.closePipeline(this.ownerId);
  }

  abort(): Promise<void> {
    return this.closePipeline();
  }

  /** Leaves the pipeline as it is. */
  dispose(): void {
    for (const stop of this.#stops) stop();
    this.#stops = [];
    // Drops the listeners as well: whoever wants events after this has to subscribe again.
    this.#events.clear();
  }
}

/** Writes down what is said. */
export class StandardEngine extends PipelineEngine {
  protected readonly transcriptionOnly = true;

  async finalize(): Promise<EngineResult> {
    const { segments, gaps } = await this.service.finalizeSession(this.ownerId);
    return { segments: convertAlignedSegments(segments), hasSpeakerLabels: false, ...inMilliseconds(gaps) };
  }
}

/** Writes down what is said, and by whom. */
export class DiarizationEngine extends PipelineEngine {
  protected readonly transcriptionOnly = false;

  async finalize(): Promise<EngineResult> {
    const { segments, speakerProfiles, speakerEmbeddingModel, gaps } = await this.service.finalizeSession(
      this.ownerId,
    );
    return {
      segments: convertAlignedSegments(segments),
      hasSpeakerLabels: true,
      speakerProfiles,
      speakerEmbeddingModel,
      ...inMilliseconds(gaps),
    };
  }
}

/**
 * Turns start and duration in seconds into start and end in milliseconds: 12.5 and 0.75 become
 * 12500 and 13250. The end is rounded from the sum, so two rounding errors don't add up.
 */
function inMilliseconds(gaps: FinalizedSession['gaps']): Pick<EngineResult, 'gaps'> {
  // Spreading an empty object leaves the key out altogether, as EngineResult promises.
  if (!gaps) return {};
  return {
    gaps: gaps.map(({ start, duration }) => ({
      start: Math.round(start * 1000),
      end: Math.round((start + duration) * 1000),
    })),
  };
}
