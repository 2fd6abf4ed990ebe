import { deAgentAppsTour } from './agentAppsTour/de.ts';
import { deChat } from './chat/de.ts';
import { deCommon } from './common/de.ts';
import { supportLogMessages } from './common/support-logs.ts';
import { deEmptyState } from './emptyState/de.ts';
import { deHubSpot } from './hubspot/de.ts';
import { deLayout } from './layout/de.ts';
import { deMemo } from './memo/de.ts';
import { deModal } from './modal/de.ts';
import { deNotion } from './notion/de.ts';
import { deOnboarding } from './onboarding/de.ts';
import type { LanguageTexts } from './resources.ts';
import { deShare } from './share/de.ts';
import { deSidebar } from './sidebar/de.ts';
import { deSlack } from './slack/de.ts';
import { deSlideViewer } from './slideViewer/de.ts';
import { deStudy } from './study/de.ts';
import { deTranscript } from './transcript/de.ts';
import { deWiki } from './wiki/de.ts';

/** Every text in German. */
export const germanTexts: LanguageTexts = {
  common: { ...deCommon, supportLogs: supportLogMessages.de },
  sidebar: deSidebar,
  slideViewer: deSlideViewer,
  memo: deMemo,
  transcript: deTranscript,
  modal: deModal,
  layout: deLayout,
  emptyState: deEmptyState,
  onboarding: deOnboarding,
  share: deShare,
  chat: deChat,
  slack: deSlack,
  notion: deNotion,
  hubspot: deHubSpot,
  wiki: deWiki,
  study: deStudy,
  agentAppsTour: deAgentAppsTour,
};
