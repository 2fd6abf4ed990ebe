import { frAgentAppsTour } from './agentAppsTour/fr.ts';
import { frChat } from './chat/fr.ts';
import { frCommon } from './common/fr.ts';
import { supportLogMessages } from './common/support-logs.ts';
import { frEmptyState } from './emptyState/fr.ts';
import { frHubSpot } from './hubspot/fr.ts';
import { frLayout } from './layout/fr.ts';
import { frMemo } from './memo/fr.ts';
import { frModal } from './modal/fr.ts';
import { frNotion } from './notion/fr.ts';
import { frOnboarding } from './onboarding/fr.ts';
import type { LanguageTexts } from './resources.ts';
import { frShare } from './share/fr.ts';
import { frSidebar } from './sidebar/fr.ts';
import { frSlack } from './slack/fr.ts';
import { frSlideViewer } from './slideViewer/fr.ts';
import { frStudy } from './study/fr.ts';
import { frTranscript } from './transcript/fr.ts';
import { frWiki } from './wiki/fr.ts';

/** Every text in French. */
export const frenchTexts: LanguageTexts = {
  common: { ...frCommon, supportLogs: supportLogMessages.fr },
  sidebar: frSidebar,
  slideViewer: frSlideViewer,
  memo: frMemo,
  transcript: frTranscript,
  modal: frModal,
  layout: frLayout,
  emptyState: frEmptyState,
  onboarding: frOnboarding,
  share: frShare,
  chat: frChat,
  slack: frSlack,
  notion: frNotion,
  hubspot: frHubSpot,
  wiki: frWiki,
  study: frStudy,
  agentAppsTour: frAgentAppsTour,
};
