/*
 * Keeps the labels of the note list's menu in one table by language and looks them up by key.
 * `satisfies` demands an entry for each supported language but leaves the label keys open; these
 * are pinned by the key type taken from English and by the lookup that uses it.
 */
import type { SupportedUiLanguage } from '#shared/ui-language.ts';

/** Labels of the menu that the core opens for the list of notes. */
const translations = {
  ko: {
    flattenFolderNotes: '폴더 내 노트 함께 보기',
    cleanupEmptyNotes: '빈 노트 정리하기',
    sort: '정렬',
    sortAlphabetical: 'A-Z 순',
    sortByDate: '날짜순',
  },
  en: {
    flattenFolderNotes: 'Show notes inside folders',
    cleanupEmptyNotes: 'Clean up empty notes',
    sort: 'Sort',
    sortAlphabetical: 'A-Z',
    sortByDate: 'By Date',
  },
  de: {
    flattenFolderNotes: 'Notizen in Ordnern anzeigen',
    cleanupEmptyNotes: 'Leere Notizen bereinigen',
    sort: 'Sortieren',
    sortAlphabetical: 'A-Z',
    sortByDate: 'Nach Datum',
  },
  es: {
    flattenFolderNotes: 'Mostrar notas dentro de carpetas',
    cleanupEmptyNotes: 'Limpiar notas vacías',
    sort: 'Ordenar',
    sortAlphabetical: 'A-Z',
    sortByDate: 'Por fecha',
  },
  fr: {
    flattenFolderNotes: 'Afficher les notes des dossiers',
    cleanupEmptyNotes: 'Nettoyer les notes vides',
    sort: 'Trier',
    sortAlphabetical: 'A-Z',
    sortByDate: 'Par date',
  },
  it: {
    flattenFolderNotes: 'Mostra le note nelle cartelle',
    cleanupEmptyNotes: 'Pulisci note vuote',
    sort: 'Ordina',
    sortAlphabetical: 'A-Z',
    sortByDate: 'Per data',
  },
  ja: {
    flattenFolderNotes: 'フォルダ内のノートを表示',
    cleanupEmptyNotes: '空のノートを整理',
    sort: '並べ替え',
    sortAlphabetical: 'A-Z順',
    sortByDate: '日付順',
  },
  'zh-Hans': {
    flattenFolderNotes: '显示文件夹内的笔记',
    cleanupEmptyNotes: '清理空笔记',
    sort: '排序',
    sortAlphabetical: 'A-Z',
    sortByDate: '按日期',
  },
  'zh-Hant': {
    flattenFolderNotes: '顯示資料夾內的筆記',
    cleanupEmptyNotes: '清理空白筆記',
    sort: '排序',
    sortAlphabetical: 'A-Z',
    sortByDate: '依日期',
  },
} as const satisfies Record<SupportedUiLanguage, Record<string, string>>;

/**
 * Taken from the English entry, so a new label starts there. Until the other languages have it
 * too, the lookup below doesn't pass the type check.
 */
export type ContextMenuLabel = keyof (typeof translations)['en'];

export function contextMenuLabel(key: ContextMenuLabel, language: SupportedUiLanguage): string {
  // A plain lookup with no fallback to English: 'sort' with 'ja' gives '並べ替え'. A language outside
  // the table would throw here.
  return translations[language][key];
}
