import { esAgentAppsTour } from './agentAppsTour/es.ts';
import { esChat } from './chat/es.ts';
import { esCommon } from './common/es.ts';
import { supportLogMessages } from './common/support-logs.ts';
import { esEmptyState } from './emptyState/es.ts';
import { esHubSpot } from './hubspot/es.ts';
import { esLayout } from './layout/es.ts';
import { esMemo } from './memo/es.ts';
import { esModal } from './modal/es.ts';
import { esNotion } from './notion/es.ts';
import { esOnboarding } from './onboarding/es.ts';
import type { LanguageTexts } from './resources.ts';
import { esShare } from './share/es.ts';
import { esSidebar } from './sidebar/es.ts';
import { esSlack } from './slack/es.ts';
import { esSlideViewer } from './slideViewer/es.ts';
import { esStudy } from './study/es.ts';
import { esTranscript } from './transcript/es.ts';
import { esWiki } from './wiki/es.ts';

/** Every text in Spanish. */
export const spanishTexts: LanguageTexts = {
  common: { ...esCommon, supportLogs: supportLogMessages.es },
  sidebar: esSidebar,
  slideViewer: esSlideViewer,
  memo: esMemo,
  transcript: esTranscript,
  modal: esModal,
  layout: esLayout,
  emptyState: esEmptyState,
  onboarding: esOnboarding,
  share: esShare,
  chat: esChat,
  slack: esSlack,
  notion: esNotion,
  hubspot: esHubSpot,
  wiki: esWiki,
  study: esStudy,
  agentAppsTour: esAgentAppsTour,
};
