import type { SupportedUiLanguage } from '#shared/ui-language.ts';
import { enAgentAppsTour } from './agentAppsTour/en.ts';
import { koAgentAppsTour } from './agentAppsTour/ko.ts';
import { enChat } from './chat/en.ts';
import { koChat } from './chat/ko.ts';
import { enCommon } from './common/en.ts';
import { koCommon } from './common/ko.ts';
import { supportLogMessages } from './common/support-logs.ts';
import { enEmptyState } from './emptyState/en.ts';
import { koEmptyState } from './emptyState/ko.ts';
import { enHubSpot } from './hubspot/en.ts';
import { koHubSpot } from './hubspot/ko.ts';
import { enLayout } from './layout/en.ts';
import { koLayout } from './layout/ko.ts';
import { enMemo } from './memo/en.ts';
import { koMemo } from './memo/ko.ts';
import { enModal } from './modal/en.ts';
import { koModal } from './modal/ko.ts';
import { enNotion } from './notion/en.ts';
import { koNotion } from './notion/ko.ts';
import { enOnboarding } from './onboarding/en.ts';
import { koOnboarding } from './onboarding/ko.ts';
import { enShare } from './share/en.ts';
import { koShare } from './share/ko.ts';
import { enSidebar } from './sidebar/en.ts';
import { koSidebar } from './sidebar/ko.ts';
import { enSlack } from './slack/en.ts';
import { koSlack } from './slack/ko.ts';
import { enSlideViewer } from './slideViewer/en.ts';
import { koSlideViewer } from './slideViewer/ko.ts';
import { enStudy } from './study/en.ts';
import { koStudy } from './study/ko.ts';
import type { Translation } from './text-table.ts';
import { enTranscript } from './transcript/en.ts';
import { koTranscript } from './transcript/ko.ts';
import { enWiki } from './wiki/en.ts';
import { koWiki } from './wiki/ko.ts';

const en = {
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
export type EnglishTexts = typeof en;

/** The sections of the interface that have a table of texts each; `common` serves where none is named. */
export type I18nNamespace = keyof typeof en;

export const I18N_NAMESPACES = Object.keys(en) as readonly I18nNamespace[];

/** What a language has so far. Every text that it lacks is shown in English. */
type LanguageTexts = { readonly [Namespace in I18nNamespace]?: Translation<(typeof en)[Namespace]> };

const ko: Required<LanguageTexts> = {
  common: { ...koCommon, supportLogs: supportLogMessages.ko },
  sidebar: koSidebar,
  slideViewer: koSlideViewer,
  memo: koMemo,
  transcript: koTranscript,
  modal: koModal,
  layout: koLayout,
  emptyState: koEmptyState,
  onboarding: koOnboarding,
  share: koShare,
  chat: koChat,
  slack: koSlack,
  notion: koNotion,
  hubspot: koHubSpot,
  wiki: koWiki,
  study: koStudy,
  agentAppsTour: koAgentAppsTour,
};

/** Every text of the windows: language, namespace, key. */
export const resources: Readonly<Record<SupportedUiLanguage, LanguageTexts>> = {
  ko,
  en,
  de: {},
  es: {},
  fr: {},
  it: {},
  ja: {},
  'zh-Hans': {},
  'zh-Hant': {},
};
