/** Lists the graphics cards for the core (main/speech/machine/gpu-probe.ts), which a broken driver must not end. */
import type { GpuProbeMessage } from '#platform/speech/gpu-probe-messages.ts';

const post = (message: GpuProbeMessage) => process.send?.(message);

process.env.OPENBLAS_NUM_THREADS ??= '1';
try {
  const { speechPipelineModule } = await import('#platform/speech/module.ts');
  post({ type: 'ready' });
  const devices = speechPipelineModule.getGpuDevices();
  post({ type: 'devices', devices, vulkan: speechPipelineModule.getVulkanDiagnostics() });
} catch (error) {
  post({ type: 'failed', message: error instanceof Error ? error.message : String(error) });
}
