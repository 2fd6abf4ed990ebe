import path from 'node:path';
import { Emitter } from '#shared/emitter.ts';
import { SpeechHelper } from './helper-process.ts';
import { DAMAGED_MODEL, type FromHelper } from './messages.ts';
import { HelperSession } from './session.ts';
import type {
  NativePipelineConfig,
  ReplaceDamaged,
  SpeechPipeline,
  SpeechSession,
  SpeechSessionOptions,
} from './speech.ts';

/** Whether this processor follows a model live; measured once, and so never in the middle of a recording. */
const canFollow = new Map<string, boolean>();

/** Models that nobody uses would keep half a gigabyte; loading them again takes about a second. */
const IDLE_MS = 5 * 60_000;

export type HelperEvent = Extract<FromHelper, { event: string }>;

/** The models in a helper process, which is started anew when it dies. */
export class HelperPipeline implements SpeechPipeline {
  readonly #events = new Emitter<{ message: HelperEvent }>();
  readonly #replaceDamaged: ReplaceDamaged;
  #config: NativePipelineConfig;
  #helper: Promise<SpeechHelper>;
  #current: SpeechHelper | null = null;
  #session: HelperSession | null = null;
  #idle: NodeJS.Timeout | undefined;
  #isClosed = false;

  static async load(
    config: NativePipelineConfig,
    signal?: AbortSignal,
    replace: ReplaceDamaged = async () => null,
  ): Promise<HelperPipeline> {
    signal?.throwIfAborted();
    const pipeline = new HelperPipeline(config, replace);
    const close = () => pipeline.close();
    signal?.addEventListener('abort', close, { once: true });
    try {
      await pipeline.#helper;
      pipeline.rest();
    } catch (error) {
      pipeline.close();
      throw error;
    } finally {
      signal?.removeEventListener('abort', close);
    }
    return pipeline;
  }

  private constructor(config: NativePipelineConfig, replace: ReplaceDamaged) {
    this.#replaceDamaged = replace;
    this.#config = withFittingModel(config);
    this.#helper = this.#start();
  }

  get isClosed(): boolean {
    return this.#isClosed;
  }

  get whisperModel(): string | null {
    const { whisperModelPath } = this.#config;
    return whisperModelPath ? path.basename(whisperModelPath) : null;
  }

  /** Of the process that does the work now. */
  get pid(): number | undefined {
    return this.#current?.pid;
  }

  async #start(): Promise<SpeechHelper> {
    if (this.#isClosed) throw new Error('The speech pipeline is closed');
    const helper = new SpeechHelper((message) => this.#events.emit('message', message));
    this.#current = helper;
    const { isTooSlow } = await this.#loadInto(helper);
    const { whisperModelPath, quickWhisperModelPath } = this.#config;
    if (!whisperModelPath || !quickWhisperModelPath) return helper;
    canFollow.set(whisperModelPath, !isTooSlow);
    if (!isTooSlow) {
      this.#config = withFittingModel(this.#config);
      return helper;
    }
    console.log(`[Speech] ${whisperModelPath} is too slow for this processor; a smaller model serves`);
    // Only the end of the process gives back what the large model took.
    helper.stop();
    this.#config = withFittingModel(this.#config);
    return this.#start();
  }

  async #loadInto(helper: SpeechHelper): Promise<{ isTooSlow: boolean }> {
    try {
      return await helper.ask('load', this.#config);
    } catch (error) {
      const { message } = error as Error;
      if (!message.startsWith(DAMAGED_MODEL)) throw error;
      const config = await this.#replaceDamaged(this.#config, message.slice(DAMAGED_MODEL.length));
      if (!config) throw error;
      this.#config = withFittingModel(config);
      return this.#loadInto(helper);
    }
  }

  /** One that lives: started and loaded anew where the last one died. */
  async helper(): Promise<SpeechHelper> {
    const asked = this.#helper;
    const helper = await asked.catch(() => null);
    if (helper && !helper.hasEnded) return helper;
    if (this.#isClosed) throw new Error('The speech pipeline is closed');
    // Somebody else may have asked for a new one meanwhile.
    if (this.#helper === asked) this.#helper = this.#start();
    return this.#helper;
  }

  onMessage(listener: (message: HelperEvent) => void): () => void {
    return this.#events.on('message', listener);
  }

  createSession(options: SpeechSessionOptions = {}): SpeechSession {
    if (this.#isClosed) throw new Error('The speech pipeline is closed');
    if (this.#session && !this.#session.isClosed) throw new Error('A speech session runs already');
    clearTimeout(this.#idle);
    this.#session = new HelperSession(this, options);
    return this.#session;
  }

  /** Nobody needs the process now; the next session starts one when it has been ended meanwhile. */
  rest(): void {
    clearTimeout(this.#idle);
    this.#idle = setTimeout(() => this.#current?.stop(), IDLE_MS);
    this.#idle.unref();
  }

  setLanguage(language: string): void {
    this.#config = { ...this.#config, language };
    this.#current?.tell({ tell: 'language', value: language });
  }

  setApiAuthToken(token: string): void {
    this.#config = { ...this.#config, backend: { ...this.#config.backend, apiAuthToken: token } };
    this.#current?.tell({ tell: 'token', value: token });
  }

  cancel(): void {
    this.#session?.cancel();
  }

  close(): void {
    this.#isClosed = true;
    clearTimeout(this.#idle);
    this.#session?.cancel();
    this.#current?.stop();
    this.#events.clear();
  }
}

function withFittingModel(config: NativePipelineConfig): NativePipelineConfig {
  const { whisperModelPath = '', quickWhisperModelPath } = config;
  const verdict = canFollow.get(whisperModelPath);
  if (!quickWhisperModelPath || verdict === undefined) return config;
  return {
    ...config,
    whisperModelPath: verdict ? whisperModelPath : quickWhisperModelPath,
    quickWhisperModelPath: undefined,
  };
}
