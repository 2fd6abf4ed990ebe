/** What a pipeline runs on, by system, graphics card and whether a cloud service writes. */
import path from 'node:path';
import type { NativePipelineConfig, PipelineBackend, SpeechPipeline } from '#platform/speech/speech.ts';
import type { GpuDevice } from '#shared/recording/gpu-device.ts';
import type { TranscriptionApiTarget, WhisperServerType } from '../transcription-mode.ts';
import type { BasePipelineConfig, GpuChoice } from './pipeline-load.ts';
import { isOpenvinoBlacklisted } from './pipeline-safety.ts';
import type { LoadedPipeline } from './pipeline-service.ts';

export interface BackendNeeds {
  platform: NodeJS.Platform;
  getGpuDevices(): Promise<GpuDevice[]>;
  /** The encoder for Intel's engine; "" where it isn't installed. */
  resolveOpenvinoEncoderPath(): Promise<string>;
  /** Through the safety net. */
  load(config: NativePipelineConfig, signal?: AbortSignal): Promise<SpeechPipeline>;
}

export interface BackendRequest {
  modelDir: string;
  serverType: WhisperServerType;
  gpuDevice: GpuChoice | undefined;
  /** Of the cloud service that writes; null for the device. */
  target: TranscriptionApiTarget | null;
  whisperEncoderPath: string;
  signal?: AbortSignal;
}

/**
 * Only the index is certain. A number that no list confirms can still be passed on as a card, and
 * its missing description then counts as not Intel.
 */
type Card = Pick<GpuDevice, 'index'> & Partial<GpuDevice>;

export class PipelineBackends {
  readonly #needs: BackendNeeds;

  constructor(needs: BackendNeeds) {
    this.#needs = needs;
  }

  /**
   * A Mac never looks at gpuDevice. Windows selects by itself for "auto" and for a numbered card
   * that has gone; whatever remains takes the manual way with exactly one attempt, whose error
   * reaches the caller unchanged.
   */
  async load(config: BasePipelineConfig, request: BackendRequest): Promise<LoadedPipeline> {
    const { platform } = this.#needs;
    const { gpuDevice, modelDir, target, signal } = request;
    if (platform === 'darwin') return this.#loadOn(config, buildDarwinBackend(request), signal);
    if (platform === 'win32' && (await this.shouldAutoSelectGpu(gpuDevice))) {
      return this.loadWithGpuAutoSelection(config, modelDir, target, signal);
    }
    // Both undefined and "auto" on a system other than Windows become null here, which leaves
    // gpuDevice out of the backend altogether.
    const index = typeof gpuDevice === 'number' ? gpuDevice : null;
    return this.#loadOn(config, await this.buildManualGpuBackend(index, modelDir, target), signal);
  }

  async #loadOn(
    config: BasePipelineConfig,
    backend: PipelineBackend,
    signal?: AbortSignal,
  ): Promise<LoadedPipeline> {
    return { pipeline: await this.#needs.load({ ...config, backend }, signal), backend: backend.type };
  }

  /**
   * Undefined answers false: without a choice there is a single load that names no card. The list
   * is asked for only when a number has to be checked against it.
   */
  async shouldAutoSelectGpu(choice: GpuChoice | undefined): Promise<boolean> {
    if (typeof choice !== 'number') return choice === 'auto';
    const devices = await this.#needs.getGpuDevices();
    if (devices.some(({ index }) => index === choice)) return false;
    console.log(`[PipelineBackend] GPU ${choice} is no longer listed, selecting automatically`);
    return true;
  }

  /** Tries the cards one after another: the discrete ones first, those with more memory before others. */
  async loadWithGpuAutoSelection(
    config: BasePipelineConfig,
    modelDir: string,
    target: TranscriptionApiTarget | null,
    signal?: AbortSignal,
  ): Promise<LoadedPipeline> {
    const rank = ({ type }: GpuDevice) => (type === 'gpu' ? 0 : 1);
    // Sorted as a copy, because sort works in place and the list belongs to whoever handed it out.
    // An integrated card with 8 of memory and discrete ones with 2 and 4 come out as 4, 2, 8: the
    // type outweighs the memory.
    const devices = [...(await this.#needs.getGpuDevices())].sort(
      (a, b) => rank(a) - rank(b) || b.memory_total - a.memory_total,
    );
    for (const device of devices) {
      const { description, type } = device;
      try {
        // The backend is built inside the try as well, so a failure there also moves on to the
        // next card.
        const loaded = await this.#loadOn(
          config,
          await this.buildGpuBackend(device, modelDir, target),
          signal,
        );
        console.log(`[PipelineBackend] Loaded with GPU: ${description} (${type})`);
        return loaded;
      } catch (error) {
        console.warn(`[PipelineBackend] GPU ${description} failed, trying next...`, error);
      }
    }
    try {
      // With an empty list this is the first and only attempt. A null card names no device and
      // can't count as Intel, so the backend is a Vulkan one.
      const loaded = await this.#loadOn(config, await this.buildGpuBackend(null, modelDir, target), signal);
      console.log(`[PipelineBackend] Loaded with deviceless fallback (${loaded.backend})`);
      return loaded;
    } catch (error) {
      console.error('[PipelineBackend] Deviceless fallback failed:', error);
      // The cause stays in the log; callers get this one message, whichever cards were tried.
      throw new Error('No suitable GPU found');
    }
  }

  async buildManualGpuBackend(
    index: number | null,
    modelDir: string,
    target: TranscriptionApiTarget | null,
  ): Promise<PipelineBackend> {
    const devices = await this.#needs.getGpuDevices();
    // A number that isn't listed is kept as a bare index instead of being dropped. Without a
    // description it ends up on Vulkan with that same index.
    const card = index === null ? null : (devices.find((device) => device.index === index) ?? { index });
    return this.buildGpuBackend(card, modelDir, target);
  }

  async buildGpuBackend(
    card: Card | null,
    modelDir: string,
    target: TranscriptionApiTarget | null,
  ): Promise<PipelineBackend> {
    // The card is tested, not its index: index 0 is a valid card and would be lost in a truth
    // test.
    const gpu = card ? { gpuDevice: card.index } : {};
    const embPath = path.join(modelDir, 'embedding-openvino.xml');
    let isIntel = card !== null && isIntelGpu(card);
    // Asked only for Intel cards. Clearing isIntel before the branches below makes the block hold
    // for cloud and local writing alike.
    if (isIntel && isOpenvinoBlacklisted()) {
      console.warn(
        `[PipelineBackend] OpenVINO is blocked by pipeline safety, using Vulkan for ${card?.description}`,
      );
      isIntel = false;
    }
    // The cloud service does the writing, so no encoder is looked up here and a missing one can't
    // push an Intel card to Vulkan.
    if (target) {
      if (!isIntel) return { type: 'vulkan-api', ...gpu, ...cloudFields(target) };
      console.log('[PipelineBackend] Intel GPU detected, using openvino-hybrid-api backend');
      return { type: 'openvino-hybrid-api', ...gpu, embPath, ...cloudFields(target) };
    }
    // An empty path and a thrown error end the same way: control falls through to plain Vulkan on
    // the same card, and the load still goes ahead.
    if (isIntel) {
      try {
        const whisperEncoderPath = await this.#needs.resolveOpenvinoEncoderPath();
        if (whisperEncoderPath) {
          console.log('[PipelineBackend] Intel GPU detected, using openvino-hybrid backend');
          return { type: 'openvino-hybrid', ...gpu, whisperEncoderPath, embPath };
        }
      } catch (error) {
        console.warn('[PipelineBackend] OpenVINO encoder not available, falling back to Vulkan:', error);
      }
    }
    return { type: 'vulkan', ...gpu };
  }
}

export function buildDarwinBackend({
  modelDir,
  whisperEncoderPath,
  serverType,
  target,
}: Omit<BackendRequest, 'gpuDevice'>): PipelineBackend {
  const paths = {
    segPath: path.join(modelDir, 'segmentation.mlpackage'),
    embPath: path.join(modelDir, 'embedding.mlpackage'),
  };
  // A cloud target wins over serverType, which only decides between the two local kinds.
  if (target) return { type: 'coreml-api', ...paths, ...cloudFields(target) };
  return serverType === 'coreml'
    ? { type: 'coreml', ...paths, whisperEncoderPath }
    : { type: 'metal', ...paths };
}

export function isIntelGpu({ description }: Partial<GpuDevice>): boolean {
  return description?.toLowerCase().includes('intel') ?? false;
}

/**
 * Headers and field name are left out when not set, so the backend has no such keys rather than
 * undefined ones.
 */
function cloudFields({ endpoint, authToken, headers, fileFieldName }: TranscriptionApiTarget) {
  return {
    apiEndpoint: endpoint,
    apiAuthToken: authToken,
    ...(headers && { apiHeaders: headers }),
    ...(fileFieldName && { apiFileFieldName: fileFieldName }),
  };
}
