import type { SupportedUiLanguage } from '#shared/ui-language.ts';

/** Why a recording stopped while the user looked at something else. */
export type RecordingStopCause = 'shortcut';

const recordingStopped: Record<RecordingStopCause, Record<SupportedUiLanguage, string>> = {
  shortcut: {
    ko: '녹음을 중지했습니다',
    en: 'Recording stopped',
    de: 'Aufnahme beendet',
    es: 'Grabación detenida',
    fr: 'Enregistrement arrêté',
    it: 'Registrazione interrotta',
    ja: '録音を停止しました',
    'zh-Hans': '录音已停止',
    'zh-Hant': '錄音已停止',
  },
};

/** Title of the system notification; its body is the note's title. */
export function recordingStoppedTitle(cause: RecordingStopCause, language: SupportedUiLanguage): string {
  return recordingStopped[cause][language];
}
