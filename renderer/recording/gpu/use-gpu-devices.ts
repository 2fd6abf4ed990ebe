import { useQuery } from '@tanstack/react-query';
import { api, bootstrap } from '#bridge/client/window.ts';
import type { GpuDevice } from '#shared/recording/gpu-device.ts';

const NO_DEVICES: GpuDevice[] = [];

/** The graphics cards that speech recognition can be told to run on; only Windows has that choice. */
export function useGpuDevices(): { devices: GpuDevice[]; isLoading: boolean } {
  const { data = NO_DEVICES, isLoading } = useQuery({
    queryKey: ['gpu-devices'],
    queryFn: () => api.transcription.getGpuDevices(),
    enabled: bootstrap.platform === 'win32',
  });
  return { devices: data, isLoading };
}
