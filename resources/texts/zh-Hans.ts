import { zhHansAgentAppsTour } from './agentAppsTour/zh-Hans.ts';
import { zhHansChat } from './chat/zh-Hans.ts';
import { supportLogMessages } from './common/support-logs.ts';
import { zhHansCommon } from './common/zh-Hans.ts';
import { zhHansEmptyState } from './emptyState/zh-Hans.ts';
import { zhHansHubSpot } from './hubspot/zh-Hans.ts';
import { zhHansLayout } from './layout/zh-Hans.ts';
import { zhHansMemo } from './memo/zh-Hans.ts';
import { zhHansModal } from './modal/zh-Hans.ts';
import { zhHansNotion } from './notion/zh-Hans.ts';
import { zhHansOnboarding } from './onboarding/zh-Hans.ts';
import type { LanguageTexts } from './resources.ts';
import { zhHansShare } from './share/zh-Hans.ts';
import { zhHansSidebar } from './sidebar/zh-Hans.ts';
import { zhHansSlack } from './slack/zh-Hans.ts';
import { zhHansSlideViewer } from './slideViewer/zh-Hans.ts';
import { zhHansStudy } from './study/zh-Hans.ts';
import { zhHansTranscript } from './transcript/zh-Hans.ts';
import { zhHansWiki } from './wiki/zh-Hans.ts';

/** Every text in Simplified Chinese. */
export const simplifiedChineseTexts: LanguageTexts = {
  common: { ...zhHansCommon, supportLogs: supportLogMessages['zh-Hans'] },
  sidebar: zhHansSidebar,
  slideViewer: zhHansSlideViewer,
  memo: zhHansMemo,
  transcript: zhHansTranscript,
  modal: zhHansModal,
  layout: zhHansLayout,
  emptyState: zhHansEmptyState,
  onboarding: zhHansOnboarding,
  share: zhHansShare,
  chat: zhHansChat,
  slack: zhHansSlack,
  notion: zhHansNotion,
  hubspot: zhHansHubSpot,
  wiki: zhHansWiki,
  study: zhHansStudy,
  agentAppsTour: zhHansAgentAppsTour,
};
