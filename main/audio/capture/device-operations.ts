/*
 * Answers the bridge's questions about microphones and permissions from the connected audio
 * system. That system must be connected first, because fetching it throws otherwise. One listing
 * serves all callers, so they share its kept answer.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { getAudioSystem } from './audio-system.ts';
import { InputListing } from './input-listing.ts';

export function setupSystemAudioHandlers({ program }: Pick<App, 'program'>): void {
  const audio = getAudioSystem();
  const inputs = new InputListing(audio);
  // Worked out anew for each question. Where it is false, the status reads 'authorized' and a
  // request yields true without asking the system.
  const hasSystemAudioPermission = () =>
    program.platform !== 'win32' && audio.isSystemAudioPermissionAvailable();

  createDomainHandlers('audioDevices', { listInputs: () => inputs.list() });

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
