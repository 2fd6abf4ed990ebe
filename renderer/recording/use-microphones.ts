import { useQuery } from '@tanstack/react-query';
import { api } from '#bridge/client/window.ts';
import type { AudioDeviceInfo } from '#shared/recording/microphone.ts';

const LISTING_MS = 5000;
const NONE: AudioDeviceInfo[] = [];

/** The microphones that are plugged in, looked for as long as anybody shows them. */
export function useMicrophones(isShown = true): { devices: AudioDeviceInfo[]; isPending: boolean } {
  const { data = NONE, isPending } = useQuery({
    queryKey: ['audio-inputs'],
    queryFn: async () => (await api.audioDevices.listInputs()).devices,
    refetchInterval: LISTING_MS,
    staleTime: 0,
    enabled: isShown,
    meta: { failure: '[Recording] Could not list the microphones:' },
  });
  return { devices: data, isPending };
}
