/*
 * Holds the tray menu's labels in each supported interface language and hands out the set for one
 * of them. The table is checked twice: once for having every language, and once, through the
 * return type of the lookup, for having every label that English has. The lookup keeps no state
 * and builds nothing, so callers get the same object each time they ask for a language.
 */
import type { SupportedUiLanguage } from '#shared/ui-language.ts';

/** Labels of the tray's menu. */
const translations = {
  ko: {
    startRecording: '녹음 시작',
    stopRecording: '녹음 중지',
    newNote: '새 노트',
    today: '오늘',
    tomorrow: '내일',
    untitledMeeting: '제목 없는 회의',
    openOrvo: 'Orvo 열기',
    quit: 'Orvo 종료',
  },
  en: {
    startRecording: 'Start recording',
    stopRecording: 'Stop recording',
    newNote: 'New note',
    today: 'Today',
    tomorrow: 'Tomorrow',
    untitledMeeting: 'Untitled meeting',
    openOrvo: 'Open Orvo',
    quit: 'Quit Orvo',
  },
  de: {
    startRecording: 'Aufnahme starten',
    stopRecording: 'Aufnahme beenden',
    newNote: 'Neue Notiz',
    today: 'Heute',
    tomorrow: 'Morgen',
    untitledMeeting: 'Meeting ohne Titel',
    openOrvo: 'Orvo öffnen',
    quit: 'Orvo beenden',
  },
  es: {
    startRecording: 'Empezar a grabar',
    stopRecording: 'Detener la grabación',
    newNote: 'Nueva nota',
    today: 'Hoy',
    tomorrow: 'Mañana',
    untitledMeeting: 'Reunión sin título',
    openOrvo: 'Abrir Orvo',
    quit: 'Salir de Orvo',
  },
  fr: {
    startRecording: 'Démarrer l’enregistrement',
    stopRecording: 'Arrêter l’enregistrement',
    newNote: 'Nouvelle note',
    today: 'Aujourd’hui',
    tomorrow: 'Demain',
    untitledMeeting: 'Réunion sans titre',
    openOrvo: 'Ouvrir Orvo',
    quit: 'Quitter Orvo',
  },
  it: {
    startRecording: 'Avvia la registrazione',
    stopRecording: 'Ferma la registrazione',
    newNote: 'Nuova nota',
    today: 'Oggi',
    tomorrow: 'Domani',
    untitledMeeting: 'Riunione senza titolo',
    openOrvo: 'Apri Orvo',
    quit: 'Esci da Orvo',
  },
  ja: {
    startRecording: '録音を開始',
    stopRecording: '録音を停止',
    newNote: '新しいノート',
    today: '今日',
    tomorrow: '明日',
    untitledMeeting: '無題の会議',
    openOrvo: 'Orvoを開く',
    quit: 'Orvoを終了',
  },
  'zh-Hans': {
    startRecording: '开始录音',
    stopRecording: '停止录音',
    newNote: '新建笔记',
    today: '今天',
    tomorrow: '明天',
    untitledMeeting: '无标题会议',
    openOrvo: '打开 Orvo',
    quit: '退出 Orvo',
  },
  'zh-Hant': {
    startRecording: '開始錄音',
    stopRecording: '停止錄音',
    newNote: '新增筆記',
    today: '今天',
    tomorrow: '明天',
    untitledMeeting: '未命名會議',
    openOrvo: '開啟 Orvo',
    quit: '結束 Orvo',
  },
} as const satisfies Record<SupportedUiLanguage, Record<string, string>>;

/**
 * English decides which labels exist. The values are widened to string because the table is
 * declared as const, and without that a German label could not stand where the literal 'Quit Orvo'
 * is expected.
 */
export type TrayMenuLabels = Readonly<Record<keyof (typeof translations)['en'], string>>;

/**
 * There is no fallback language: the parameter's type is what guarantees a hit, so a raw locale
 * string has to be narrowed to a supported language before the call. For example, 'de' gives a set
 * whose quit label is 'Orvo beenden'.
 */
export function trayMenuLabels(language: SupportedUiLanguage): TrayMenuLabels {
  // This return also checks the translations. The indexed value is a union of all the language
  // sets, so if one of them lacks a label that English has, the union no longer fits
  // TrayMenuLabels and compiling fails here. An extra label in another language goes unnoticed.
  return translations[language];
}
