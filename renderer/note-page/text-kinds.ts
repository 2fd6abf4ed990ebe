import i18next from 'i18next';
import { findDisplayComponentByType } from '#shared/notes/component-order.ts';
import {
  findNoteMemoComponent,
  LEGACY_NOTE_MEMO_TYPE,
  NOTE_MEMO_COMPONENT_TYPE,
  NOTE_MEMO_TITLE,
} from '#shared/notes/note-memo.ts';
import { parseSummaryContent } from '#shared/rich-text/markdown.ts';
import { parseStoredRichText } from '#shared/rich-text/stored.ts';
import type { TextKind } from './written-text.ts';

/** What the user writes in a note. */
export const NOTE_BODY: TextKind = {
  name: 'body',
  types: [LEGACY_NOTE_MEMO_TYPE, NOTE_MEMO_COMPONENT_TYPE],
  find: findNoteMemoComponent,
  create: () => ({ component_type: NOTE_MEMO_COMPONENT_TYPE, title: NOTE_MEMO_TITLE }),
  parse: parseStoredRichText,
  savePauseMs: 300,
  saveAtLeastMs: 500,
};

/** What a language model has made of the note, and the user's changes to it. */
export const SUMMARY: TextKind = {
  name: 'summary',
  types: ['summary'],
  find: (components) => findDisplayComponentByType(components, 'summary'),
  create: () => ({ component_type: 'summary', title: i18next.t('summaryTab', { ns: 'transcript' }) }),
  parse: parseSummaryContent,
  savePauseMs: 1000,
  saveAtLeastMs: 3000,
};

export const TEXT_KINDS: readonly TextKind[] = [NOTE_BODY, SUMMARY];
