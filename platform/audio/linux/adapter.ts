import type { AudioSystem } from '../audio.ts';
import { onSoundChange } from './changes.ts';
import { getDefaultInputDevice, listAudioDevices } from './devices.ts';
import { LinuxMicrophoneActivityMonitor } from './microphone-activity.ts';
import { MicrophoneRecorder } from './microphone-recorder.ts';
import { openSoundSettings } from './settings.ts';
import { SystemAudioRecorder } from './system-audio-recorder.ts';

/**
 * Sound by way of PulseAudio, or of PipeWire, which speaks its language. No desktop recognises speech here: whoever has
 * a recogniser brings it along.
 */
export function createAudioSystem(
  startSpeechRecognition?: AudioSystem['startSpeechRecognition'],
): AudioSystem {
  return {
    listAudioDevices,
    getDefaultInputDevice,
    onDevicesChanged: onSoundChange,
    // The desktop lets every program of the user listen.
    getMicrophonePermissionStatus: () => 'authorized',
    requestMicrophonePermission: async () => true,
    isSystemAudioPermissionAvailable: () => false,
    getSystemAudioPermissionStatus: () => 'authorized',
    requestSystemAudioPermission: async () => true,
    openSystemSettings: openSoundSettings,
    createMicrophoneRecorder: (options) => new MicrophoneRecorder(options),
    createSystemAudioRecorder: (options) => new SystemAudioRecorder(options),
    createMicrophoneActivityMonitor: () => new LinuxMicrophoneActivityMonitor(),
    isSpeechRecognitionAvailable: () => startSpeechRecognition !== undefined,
    startSpeechRecognition: startSpeechRecognition ?? (() => null),
  };
}
