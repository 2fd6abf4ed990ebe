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

const microphoneLost: Record<SupportedUiLanguage, { title: string; body: string }> = {
  ko: {
    title: '마이크 연결이 끊겼습니다',
    body: '녹음이 계속되지만 소리가 들리지 않아요. 마이크를 다시 연결해 주세요.',
  },
  en: {
    title: 'Microphone disconnected',
    body: 'The recording goes on, but hears nothing. Connect the microphone again.',
  },
  de: {
    title: 'Mikrofon getrennt',
    body: 'Die Aufnahme läuft weiter, hört aber nichts. Verbinde das Mikrofon wieder.',
  },
  es: {
    title: 'Micrófono desconectado',
    body: 'La grabación continúa, pero no oye nada. Vuelve a conectar el micrófono.',
  },
  fr: {
    title: 'Micro déconnecté',
    body: 'L’enregistrement continue, mais n’entend rien. Reconnectez le micro.',
  },
  it: {
    title: 'Microfono scollegato',
    body: 'La registrazione continua, ma non sente nulla. Ricollega il microfono.',
  },
  ja: {
    title: 'マイクの接続が切れました',
    body: '録音は続いていますが、音声が入っていません。マイクをもう一度接続してください。',
  },
  'zh-Hans': { title: '麦克风已断开', body: '录音仍在继续，但没有声音。请重新连接麦克风。' },
  'zh-Hant': { title: '麥克風已中斷連線', body: '錄音仍在繼續，但沒有聲音。請重新連接麥克風。' },
};

/** For the user who looks at another program while a recording has lost its microphone. */
export const microphoneLostNotice = (language: SupportedUiLanguage) => microphoneLost[language];
