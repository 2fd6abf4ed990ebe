/*
 * Gives each panel tab its translation key; a tab key without an entry fails the type check.
 */
import type { PanelComponentKey } from '#renderer/slides/slide-panel-layout.ts';

export const TAB_LABEL_KEYS = {
  transcript: 'transcriptTab',
  summary: 'summaryTab',
  chat: 'chatTab',
  memo: 'memoTab',
  slideMemo: 'slideMemoTab',
  slideComment: 'slideCommentTab',
  study: 'studyTab',
} as const satisfies Record<PanelComponentKey, string>;
