import { zhHantAgentAppsTour } from './agentAppsTour/zh-Hant.ts';
import { zhHantChat } from './chat/zh-Hant.ts';
import { supportLogMessages } from './common/support-logs.ts';
import { zhHantCommon } from './common/zh-Hant.ts';
import { zhHantEmptyState } from './emptyState/zh-Hant.ts';
import { zhHantHubSpot } from './hubspot/zh-Hant.ts';
import { zhHantLayout } from './layout/zh-Hant.ts';
import { zhHantMemo } from './memo/zh-Hant.ts';
import { zhHantModal } from './modal/zh-Hant.ts';
import { zhHantNotion } from './notion/zh-Hant.ts';
import { zhHantOnboarding } from './onboarding/zh-Hant.ts';
import type { LanguageTexts } from './resources.ts';
import { zhHantShare } from './share/zh-Hant.ts';
import { zhHantSidebar } from './sidebar/zh-Hant.ts';
import { zhHantSlack } from './slack/zh-Hant.ts';
import { zhHantSlideViewer } from './slideViewer/zh-Hant.ts';
import { zhHantStudy } from './study/zh-Hant.ts';
import { zhHantTranscript } from './transcript/zh-Hant.ts';
import { zhHantWiki } from './wiki/zh-Hant.ts';

/** Every text in Traditional Chinese. */
export const traditionalChineseTexts: LanguageTexts = {
  common: { ...zhHantCommon, supportLogs: supportLogMessages['zh-Hant'] },
  sidebar: zhHantSidebar,
  slideViewer: zhHantSlideViewer,
  memo: zhHantMemo,
  transcript: zhHantTranscript,
  modal: zhHantModal,
  layout: zhHantLayout,
  emptyState: zhHantEmptyState,
  onboarding: zhHantOnboarding,
  share: zhHantShare,
  chat: zhHantChat,
  slack: zhHantSlack,
  notion: zhHantNotion,
  hubspot: zhHantHubSpot,
  wiki: zhHantWiki,
  study: zhHantStudy,
  agentAppsTour: zhHantAgentAppsTour,
};
