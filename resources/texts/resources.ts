import type { SupportedUiLanguage } from '#shared/ui-language.ts';
import { enAgentAppsTour } from './agentAppsTour/en.ts';
import { enChat } from './chat/en.ts';
import { enCommon } from './common/en.ts';
import { supportLogMessages } from './common/support-logs.ts';
import { enEmptyState } from './emptyState/en.ts';
import { enHubSpot } from './hubspot/en.ts';
import { enLayout } from './layout/en.ts';
import { enMemo } from './memo/en.ts';
import { enModal } from './modal/en.ts';
import { enNotion } from './notion/en.ts';
import { enOnboarding } from './onboarding/en.ts';
import { enShare } from './share/en.ts';
import { enSidebar } from './sidebar/en.ts';
import { enSlack } from './slack/en.ts';
import { enSlideViewer } from './slideViewer/en.ts';
import { enStudy } from './study/en.ts';
import type { Translation } from './text-table.ts';
import { enTranscript } from './transcript/en.ts';
import { enWiki } from './wiki/en.ts';

/** Every text in English, by namespace and key: what all windows start with, and what stands in for a missing text. */
export const englishTexts = {
  common: { ...enCommon, supportLogs: supportLogMessages.en },
  sidebar: enSidebar,
  slideViewer: enSlideViewer,
  memo: enMemo,
  transcript: enTranscript,
  modal: enModal,
  layout: enLayout,
  emptyState: enEmptyState,
  onboarding: enOnboarding,
  share: enShare,
  chat: enChat,
  slack: enSlack,
  notion: enNotion,
  hubspot: enHubSpot,
  wiki: enWiki,
  study: enStudy,
  agentAppsTour: enAgentAppsTour,
} as const;

/** What every text is looked up by. */
export type EnglishTexts = typeof englishTexts;

/** The sections of the interface that have a table of texts each; `common` serves where none is named. */
export type I18nNamespace = keyof typeof englishTexts;

export const I18N_NAMESPACES = Object.keys(englishTexts) as readonly I18nNamespace[];

/** All texts of a language. */
export type LanguageTexts = { readonly [Namespace in I18nNamespace]: Translation<EnglishTexts[Namespace]> };

/** Loaded when a window first shows them: all languages in every window would slow each start. */
const translations: Record<Exclude<SupportedUiLanguage, 'en'>, () => Promise<LanguageTexts>> = {
  ko: async () => (await import('./ko.ts')).koreanTexts,
  de: async () => (await import('./de.ts')).germanTexts,
  es: async () => (await import('./es.ts')).spanishTexts,
  fr: async () => (await import('./fr.ts')).frenchTexts,
  it: async () => (await import('./it.ts')).italianTexts,
  ja: async () => (await import('./ja.ts')).japaneseTexts,
  'zh-Hans': async () => (await import('./zh-Hans.ts')).simplifiedChineseTexts,
  'zh-Hant': async () => (await import('./zh-Hant.ts')).traditionalChineseTexts,
};

export async function loadTexts(language: SupportedUiLanguage): Promise<LanguageTexts> {
  return language === 'en' ? englishTexts : translations[language]();
}
