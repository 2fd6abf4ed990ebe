import { jaAgentAppsTour } from './agentAppsTour/ja.ts';
import { jaChat } from './chat/ja.ts';
import { jaCommon } from './common/ja.ts';
import { supportLogMessages } from './common/support-logs.ts';
import { jaEmptyState } from './emptyState/ja.ts';
import { jaHubSpot } from './hubspot/ja.ts';
import { jaLayout } from './layout/ja.ts';
import { jaMemo } from './memo/ja.ts';
import { jaModal } from './modal/ja.ts';
import { jaNotion } from './notion/ja.ts';
import { jaOnboarding } from './onboarding/ja.ts';
import type { LanguageTexts } from './resources.ts';
import { jaShare } from './share/ja.ts';
import { jaSidebar } from './sidebar/ja.ts';
import { jaSlack } from './slack/ja.ts';
import { jaSlideViewer } from './slideViewer/ja.ts';
import { jaStudy } from './study/ja.ts';
import { jaTranscript } from './transcript/ja.ts';
import { jaWiki } from './wiki/ja.ts';

/** Every text in Japanese. */
export const japaneseTexts: LanguageTexts = {
  common: { ...jaCommon, supportLogs: supportLogMessages.ja },
  sidebar: jaSidebar,
  slideViewer: jaSlideViewer,
  memo: jaMemo,
  transcript: jaTranscript,
  modal: jaModal,
  layout: jaLayout,
  emptyState: jaEmptyState,
  onboarding: jaOnboarding,
  share: jaShare,
  chat: jaChat,
  slack: jaSlack,
  notion: jaNotion,
  hubspot: jaHubSpot,
  wiki: jaWiki,
  study: jaStudy,
  agentAppsTour: jaAgentAppsTour,
};
