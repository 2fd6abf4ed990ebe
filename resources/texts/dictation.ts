/*
 * Turns a stage of dictation into the short text on its overlay, in the language of the interface.
 * The table must name every stage in every language, so a new stage needs nine texts before the
 * types agree. The texts needn't repeat the stage's name: 'copied' reads "Done" in English and
 * "Fertig" in German.
 */
import type { SupportedUiLanguage } from '#shared/ui-language.ts';

/** What dictation is doing, as its overlay shows it. */
export type DictationStage = 'recording' | 'transcribing' | 'pasting' | 'copied' | 'error';

/** They stand on a small pill: two words at most. */
const stages: Record<SupportedUiLanguage, Record<DictationStage, string>> = {
  ko: {
    recording: '듣는 중',
    transcribing: '받아쓰는 중',
    pasting: '붙여넣는 중',
    copied: '완료',
    error: '받아쓰기 실패',
  },
  en: {
    recording: 'Listening',
    transcribing: 'Writing',
    pasting: 'Pasting',
    copied: 'Done',
    error: 'Dictation failed',
  },
  de: {
    recording: 'Hört zu',
    transcribing: 'Schreibt',
    pasting: 'Fügt ein',
    copied: 'Fertig',
    error: 'Fehlgeschlagen',
  },
  es: {
    recording: 'Escuchando',
    transcribing: 'Escribiendo',
    pasting: 'Pegando',
    copied: 'Listo',
    error: 'Error de dictado',
  },
  fr: {
    recording: 'Écoute',
    transcribing: 'Transcription',
    pasting: 'Collage',
    copied: 'Terminé',
    error: 'Échec de la dictée',
  },
  it: {
    recording: 'In ascolto',
    transcribing: 'Trascrizione',
    pasting: 'Inserimento',
    copied: 'Fatto',
    error: 'Non riuscita',
  },
  ja: {
    recording: '聞き取り中',
    transcribing: '文字起こし中',
    pasting: '貼り付け中',
    copied: '完了',
    error: '音声入力に失敗',
  },
  'zh-Hans': {
    recording: '正在聆听',
    transcribing: '正在转写',
    pasting: '正在粘贴',
    copied: '已完成',
    error: '听写失败',
  },
  'zh-Hant': {
    recording: '正在聆聽',
    transcribing: '正在轉寫',
    pasting: '正在貼上',
    copied: '已完成',
    error: '聽寫失敗',
  },
};

export function dictationStageText(stage: DictationStage, language: SupportedUiLanguage): string {
  // The type rules out an unknown language, but a value that gets past it at run time falls back
  // to the whole English table instead of throwing. The fallback covers a missing language, not a
  // single missing stage.
  return (stages[language] ?? stages.en)[stage];
}
