import type { TranscriptionSettings } from '../settings.ts';
import type { SupportedUiLanguage } from '../ui-language.ts';

/** Who writes down what is said. */
export type TranscriptionMode = 'cloud' | 'on_device';

/** For a recording of which nobody said what is spoken in it. */
export const DEFAULT_TRANSCRIPTION_LANGUAGE = 'en';

/** What is spoken in recordings: the language of the interface until the user has chosen one. */
export function spokenLanguage(
  chosen: string | undefined,
  interfaceLanguage: SupportedUiLanguage = DEFAULT_TRANSCRIPTION_LANGUAGE,
): string {
  if (chosen) return chosen;
  // Writing has two Chinese, speech has one.
  return interfaceLanguage.startsWith('zh') ? 'zh' : interfaceLanguage;
}

export function getDefaultWhisperServerType(platform: string): TranscriptionSettings['whisperServerType'] {
  return platform === 'win32' ? 'vulkan' : 'metal';
}

export const defaultTranscriptionSettings = (platform: string): TranscriptionSettings => ({
  whisperServerType: getDefaultWhisperServerType(platform),
  selectedGpuDevice: 'auto',
  selectedMicrophoneId: null,
  lectureLanguage: '',
  targetTranslationLanguage: null,
  includeSystemAudio: false,
  saveAudioRecording: true,
  saveVideoRecording: false,
  videoSourceId: null,
  videoSourceName: null,
  diarizationEnabled: true,
  useTranscriptionApi: false,
});
