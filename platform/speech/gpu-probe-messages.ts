import type { GpuDevice } from '#shared/recording/gpu-device.ts';
import type { VulkanDiagnostics } from './speech.ts';

/** From the helper that lists the graphics cards. */
export type GpuProbeMessage =
  /** The speech module is loaded; what follows is up to the driver. */
  | { type: 'ready' }
  | { type: 'devices'; devices: GpuDevice[]; vulkan: VulkanDiagnostics }
  | { type: 'failed'; message: string };
