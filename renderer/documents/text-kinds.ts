/*
 * Describes two kinds of text for `WrittenText` to save: a note's summary, and the memo on one
 * page of a PDF. Each `TextKind` says how to find the component, what to create when there is
 * none, how to parse the stored string and how long to wait before saving. `name` and `part` are
 * plain strings, from which `findTextKind` builds the kind again.
 */
import i18next from 'i18next';
import { findDisplayComponentByType, sortNoteComponentsForDisplay } from '#shared/notes/component-order.ts';
import { buildNewSlideMemo, indexSlideMemosByPage } from '#shared/notes/slide-annotations.ts';
import { parseSummaryContent } from '#shared/rich-text/markdown.ts';
import { parseStoredRichText } from '#shared/rich-text/stored.ts';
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

/** What the user writes about one page of a PDF. */
export function slideMemo(slidesComponentId: string, page: number): TextKind {
  return {
    name: 'slide-memo',
    part: `${slidesComponentId}:${page}`,
    types: ['slide_memo'],
    find: (components) =>
      indexSlideMemosByPage(sortNoteComponentsForDisplay(components), slidesComponentId).get(page),
    create: () => buildNewSlideMemo({ slidesComponentId, slideIndex: page }),
    ownerId: slidesComponentId,
    parse: parseStoredRichText,
    savePauseMs: 1500,
    saveAtLeastMs: 1500,
  };
}

/**
 * Undoes the joining in `part`: 'slide-memo' with 'abc:3' gives `slideMemo('abc', 3)`. The id must
 * hold no colon, since the split would cut it there. A memo without a part, or an unknown name,
 * gives undefined.
 */
export function findTextKind(name: string, part: string | null): TextKind | undefined {
  const [slidesComponentId, page] = part?.split(':') ?? [];
  if (slidesComponentId && name === 'slide-memo') return slideMemo(slidesComponentId, Number(page));
  return name === SUMMARY.name ? SUMMARY : undefined;
}
