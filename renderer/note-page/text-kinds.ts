import i18next from 'i18next';
import { findDisplayComponentByType } from '#shared/notes/component-order.ts';
import { parseSummaryContent } from '#shared/rich-text/markdown.ts';
import type { TextKind } from './written-text.ts';

/** What a language model has made of the note, and the user's changes to it. */
export const SUMMARY: TextKind = {
  name: 'summary',
  types: ['summary'],
  find: (components) => findDisplayComponentByType(components, 'summary'),
  create: () => ({ component_type: 'summary', title: i18next.t('summaryTab', { ns: 'transcript' }) }),
  parse: parseSummaryContent,
  savePauseMs: 1000,
  saveAtLeastMs: 1000,
};

export const TEXT_KINDS: readonly TextKind[] = [SUMMARY];
