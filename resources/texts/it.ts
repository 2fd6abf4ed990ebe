import { itAgentAppsTour } from './agentAppsTour/it.ts';
import { itChat } from './chat/it.ts';
import { itCommon } from './common/it.ts';
import { supportLogMessages } from './common/support-logs.ts';
import { itEmptyState } from './emptyState/it.ts';
import { itHubSpot } from './hubspot/it.ts';
import { itLayout } from './layout/it.ts';
import { itMemo } from './memo/it.ts';
import { itModal } from './modal/it.ts';
import { itNotion } from './notion/it.ts';
import { itOnboarding } from './onboarding/it.ts';
import type { LanguageTexts } from './resources.ts';
import { itShare } from './share/it.ts';
import { itSidebar } from './sidebar/it.ts';
import { itSlack } from './slack/it.ts';
import { itSlideViewer } from './slideViewer/it.ts';
import { itStudy } from './study/it.ts';
import { itTranscript } from './transcript/it.ts';
import { itWiki } from './wiki/it.ts';

/** Every text in Italian. */
export const italianTexts: LanguageTexts = {
  common: { ...itCommon, supportLogs: supportLogMessages.it },
  sidebar: itSidebar,
  slideViewer: itSlideViewer,
  memo: itMemo,
  transcript: itTranscript,
  modal: itModal,
  layout: itLayout,
  emptyState: itEmptyState,
  onboarding: itOnboarding,
  share: itShare,
  chat: itChat,
  slack: itSlack,
  notion: itNotion,
  hubspot: itHubSpot,
  wiki: itWiki,
  study: itStudy,
  agentAppsTour: itAgentAppsTour,
};
