/*
 * Answers the bridge's questions about microphones and permissions from the machine's audio
 * system. It keeps no answers, so each request sees the present state. Where system audio has no
 * permission to ask for, its two handlers report it as granted without turning to the audio system
 * for it.
 */
import type { AudioInputs } from '#bridge/contract/audio-devices.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import type { AudioSystem } from '#platform/audio/audio.ts';
import { getAudioSystem } from './audio-system.ts';

export function setupSystemAudioHandlers({ program }: Pick<App, 'program'>): void {
  const audio = getAudioSystem();
  // A function and not a value, so it is worked out at each request. On Windows the audio system
  // isn't even asked.
  const hasSystemAudioPermission = () =>
    program.platform !== 'win32' && audio.isSystemAudioPermissionAvailable();

  createDomainHandlers('audioDevices', { listInputs: () => listInputs(audio) });

  createDomainHandlers('permissions', {
    getMicStatus: () => audio.getMicrophonePermissionStatus(),
    requestMic: () => audio.requestMicrophonePermission(),
    getSystemAudioStatus: () =>
      hasSystemAudioPermission() ? audio.getSystemAudioPermissionStatus() : 'authorized',
    requestSystemAudio: () => !hasSystemAudioPermission() || audio.requestSystemAudioPermission(),
    // No desktop that Orvo runs on asks its user about these two: what is possible is allowed.
    requestNotifications: () => {},
    getAccessibilityStatus: () => 'authorized',
    openSettings: () => audio.openSystemSettings(),
  });
}

async function listInputs(audio: AudioSystem): Promise<AudioInputs> {
  try {
    const devices = (await audio.listAudioDevices()).filter(({ isInput }) => isInput);
    // Outputs are already gone here, so the default is null unless an input is marked as default.
    return { devices, defaultDeviceId: devices.find(({ isDefault }) => isDefault)?.id ?? null };
  } catch (error) {
    // A failure ends as an empty list, so the caller can't tell it from a machine without
    // microphones except by the log.
    console.error('[Audio Devices] Error listing devices:', error instanceof Error ? error.message : error);
    return { devices: [], defaultDeviceId: null };
  }
}
