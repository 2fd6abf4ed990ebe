import type { TranscriptionSettings } from '../settings.ts';

/** Who writes down what is said. */
export type TranscriptionMode = 'cloud' | 'on_device';

/** The language of a lecture until the user chooses another. */
export const DEFAULT_TRANSCRIPTION_LANGUAGE = 'en';

export function getDefaultWhisperServerType(platform: string): TranscriptionSettings['whisperServerType'] {
  return platform === 'win32' ? 'vulkan' : 'metal';
}

export const defaultTranscriptionSettings = (platform: string): TranscriptionSettings => ({
  whisperServerType: getDefaultWhisperServerType(platform),
  selectedGpuDevice: 'auto',
  selectedMicrophoneId: null,
  lectureLanguage: DEFAULT_TRANSCRIPTION_LANGUAGE,
  targetTranslationLanguage: null,
  includeSystemAudio: false,
  saveAudioRecording: true,
  saveVideoRecording: false,
  videoSourceId: null,
  videoSourceName: null,
  diarizationEnabled: true,
  useTranscriptionApi: false,
});
