/** Stands for the system's default microphone in the list of microphones; never stored as the choice. */
export const DEFAULT_MIC_DEVICE_ID = 'orvo:default-microphone';
/** Chosen to record without a microphone. */
export const MUTED_MIC_DEVICE_ID = 'orvo:muted-microphone';

export function isMicMuted(deviceId: string | null | undefined): boolean {
  return deviceId === MUTED_MIC_DEVICE_ID;
}

export interface AudioDeviceInfo {
  /** Stays the same when the device is plugged in again at the same place. */
  id: string;
  /** As the user knows it. */
  name: string;
  isInput: boolean;
  isOutput: boolean;
  isDefault: boolean;
  sampleRate: number;
  channelCount: number;
  /** Empty when the device doesn't say. */
  manufacturer: string;
}

/** The microphone of the recording is gone; the recording goes on with silence until it is back. */
export interface MicDisconnection {
  /** Epoch milliseconds. */
  since: number;
  deviceName: string | null;
}

export type CaptureWarningCode =
  | 'mic-fallback'
  | 'mic-rerouted'
  | 'mic-disconnected'
  | 'mic-reconnected'
  | 'mic-silent'
  | 'system-audio-lost';

/** Something that the user should know about the sound being recorded, while the recording goes on. */
export interface CaptureWarning {
  code: CaptureWarningCode;
  /** For the log, in English. */
  detail: string;
}
