import type { AudioDeviceInfo } from '#shared/recording/microphone.ts';
import { operation, programDomain } from './operation.ts';

export interface AudioInputs {
  devices: AudioDeviceInfo[];
  defaultDeviceId: string | null;
}

export const audioDevices = programDomain().operations({
  /** Never fails: without a sound server there are none. */
  listInputs: operation([]).answers<AudioInputs>({ windowOnly: true }),
});

/** "authorized", "denied", "unknown" (the user was not asked yet), or another word of the system's. */
type PermissionStatus = string;

/** What the system lets Orvo do. Requests may show a question of the system's and answer whether it was granted. */
export const permissions = programDomain().operations({
  getMicStatus: operation([]).answers<PermissionStatus>({ windowOnly: true }),
  requestMic: operation([]).answers<boolean>({ windowOnly: true }),
  getSystemAudioStatus: operation([]).answers<PermissionStatus>({ windowOnly: true }),
  requestSystemAudio: operation([]).answers<boolean>({ windowOnly: true }),
  requestNotifications: operation([]).answers<void>({ windowOnly: true }),
  /** Whether Orvo may watch global keys. */
  getAccessibilityStatus: operation([]).answers<PermissionStatus>({ windowOnly: true }),
  /** The system's own settings for sound and privacy; false when none could be opened. */
  openSettings: operation([]).answers<boolean>({ windowOnly: true }),
});
