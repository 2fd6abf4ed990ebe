import { koAgentAppsTour } from './agentAppsTour/ko.ts';
import { koChat } from './chat/ko.ts';
import { koCommon } from './common/ko.ts';
import { supportLogMessages } from './common/support-logs.ts';
import { koEmptyState } from './emptyState/ko.ts';
import { koHubSpot } from './hubspot/ko.ts';
import { koLayout } from './layout/ko.ts';
import { koMemo } from './memo/ko.ts';
import { koModal } from './modal/ko.ts';
import { koNotion } from './notion/ko.ts';
import { koOnboarding } from './onboarding/ko.ts';
import type { LanguageTexts } from './resources.ts';
import { koShare } from './share/ko.ts';
import { koSidebar } from './sidebar/ko.ts';
import { koSlack } from './slack/ko.ts';
import { koSlideViewer } from './slideViewer/ko.ts';
import { koStudy } from './study/ko.ts';
import { koTranscript } from './transcript/ko.ts';
import { koWiki } from './wiki/ko.ts';

/** Every text in Korean. */
export const koreanTexts: LanguageTexts = {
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
