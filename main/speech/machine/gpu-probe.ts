/**
 * Lists the graphics cards, in a helper process: a driver may crash or hang over it. Only Windows can choose between
 * them.
 */
import { fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { trackDiagnosticEvent } from '#main/telemetry/analytics.ts';
import type { GpuProbeMessage } from '#platform/speech/gpu-probe-messages.ts';
import type { SpeechPipelineModule, VulkanDiagnostics } from '#platform/speech/speech.ts';
import type { GpuDevice } from '#shared/recording/gpu-device.ts';
import { PROBE_TIMEOUT_MS } from '../constants.ts';
import { blockVulkan, isVulkanBlocked, type VulkanBlockReason } from '../pipeline/pipeline-safety.ts';

/**
 * Resolved from this module's own URL, so the working directory doesn't matter.
 */
const PROGRAM = fileURLToPath(new URL('../../../workers/gpu-probe.ts', import.meta.url));

export interface GpuProbeNeeds {
  platform: NodeJS.Platform;
  module: SpeechPipelineModule;
  isAppQuitting: () => boolean;
  /** Vendor, device and driver of each card, for reports. */
  describeGpus: () => Promise<string>;
  program?: string;
}

export class GpuProbe {
  readonly #needs: GpuProbeNeeds;
  /**
   * Null until the first request. It holds the promise rather than the finished list, so requests
   * that come while the helper is at work share that one helper.
   */
  #listing: Promise<GpuDevice[]> | null = null;

  constructor(needs: GpuProbeNeeds) {
    this.#needs = needs;
  }

  /** Asked once; the answer stands until Orvo ends. */
  getGpuDevices(): Promise<GpuDevice[]> {
    // Checked at each call, ahead of the kept promise: once Vulkan is blocked the answer is empty,
    // even if cards were listed before.
    if (this.#needs.platform !== 'win32' || isVulkanBlocked()) return Promise.resolve([]);
    this.#listing ??= this.#probeInHelper();
    return this.#listing;
  }

  /**
   * The helper's "ready" message divides the work in two. If the helper dies or stays silent
   * before it, the cards are listed in this process instead; after it, the same blocks Vulkan and
   * yields no cards.
   */
  #probeInHelper(): Promise<GpuDevice[]> {
    const { program = PROGRAM, isAppQuitting } = this.#needs;
    const started = performance.now();
    const { promise, resolve } = Promise.withResolvers<GpuDevice[]>();
    let isSettled = false;
    let isListing = false;
    let timer: NodeJS.Timeout;

    const settle = (devices: GpuDevice[]) => {
      // Set before the kill, because the helper's "exit" event follows later and would otherwise
      // count as a crash.
      isSettled = true;
      clearTimeout(timer);
      helper.kill('SIGKILL');
      resolve(devices);
    };
    const fallBack = (message: string) => {
      console.warn(`[GpuProbe] Helper failed (${message}), listing in-process`);
      void this.#reportFailure('helper_error', message, null, started);
      settle(this.#listInProcess());
    };
    const giveUp = (reason: VulkanBlockReason, exitCode: number | null) => {
      blockVulkan(reason);
      void this.#reportFailure(reason, null, exitCode, started);
      settle([]);
    };
    const helper = fork(program, [], {
      serialization: 'advanced',
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    });
    // Covers only the time up to "ready", where it is started afresh: with 60 s for each step, an
    // answer may take 120 s in all.
    timer = setTimeout(() => fallBack('no answer before the addon loaded'), PROBE_TIMEOUT_MS);
    helper.on('error', (error) => {
      if (!isSettled) fallBack(error.message);
    });
    helper.on('message', (message: GpuProbeMessage) => {
      if (isSettled) return;
      if (message.type === 'ready') {
        // From here on, an unexpected exit is held against the driver and no longer against the
        // helper.
        isListing = true;
        clearTimeout(timer);
        timer = setTimeout(() => giveUp('timeout', null), PROBE_TIMEOUT_MS);
      } else if (message.type === 'failed') fallBack(message.message);
      else {
        void this.#reportIncompleteList(message.vulkan);
        settle(message.devices);
      }
    });
    helper.on('exit', (code) => {
      if (isSettled) return;
      // Must come before the check for a crash: a helper that goes down while Orvo quits would
      // otherwise block Vulkan.
      if (isAppQuitting()) settle([]);
      else if (isListing) giveUp('crash', code);
      else fallBack(`exited with code ${code} before the addon loaded`);
    });
    return promise;
  }

  #listInProcess(): GpuDevice[] {
    try {
      return this.#needs.module.getGpuDevices();
    } catch {
      return [];
    }
  }

  async #reportFailure(
    reason: VulkanBlockReason | 'helper_error',
    message: string | null,
    exitCode: number | null,
    started: number,
  ): Promise<void> {
    // Measured before the cards are described, so that this wait isn't counted.
    const elapsed = Math.round(performance.now() - started);
    const gpus = await this.#describeGpus();
    trackDiagnosticEvent('gpu_probe_failed', {
      reason,
      message,
      exit_code: exitCode,
      elapsed_ms: elapsed,
      gpus,
    });
  }

  async #reportIncompleteList(vulkan: VulkanDiagnostics | undefined): Promise<void> {
    if (!vulkan || vulkan.incompleteCount === 0) return;
    trackDiagnosticEvent('vulkan_device_list_incomplete', {
      incomplete_count: vulkan.incompleteCount,
      device_count: vulkan.deviceCount,
      layers: vulkan.layers.join(', '),
      gpus: await this.#describeGpus(),
    });
  }

  #describeGpus(): Promise<string> {
    // A failed description becomes an empty one, so the report is still sent.
    return this.#needs.describeGpus().catch(() => '');
  }
}
