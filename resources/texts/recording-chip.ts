import type { SupportedUiLanguage } from '#shared/ui-language.ts';

const hide: Record<SupportedUiLanguage, string> = {
  ko: '이 버튼 숨기기',
  en: 'Hide this control',
  de: 'Dieses Bedienelement ausblenden',
  es: 'Ocultar este control',
  fr: 'Masquer cette commande',
  it: 'Nascondi questo controllo',
  ja: 'このボタンを非表示にする',
  'zh-Hans': '隐藏此控件',
  'zh-Hant': '隱藏此控制項',
};

/** The one item in the menu of the recording chip. It stays hidden until it is turned on in the settings. */
export const hideRecordingChipLabel = (language: SupportedUiLanguage): string => hide[language];
