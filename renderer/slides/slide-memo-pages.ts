/*
 * Finds the pages of the PDF on screen that have a memo with text in it. A query reads the note's
 * slide memos, and the hook narrows them to the given PDF, again whenever the data or the PDF
 * changes.
 */
import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { accountRead } from '#renderer/foundation/reads/reads.ts';
import type { LoadedSlides } from '#renderer/pdf-viewer/loaded-slides.ts';
import { collectSlideMemoPages } from '#shared/notes/slide-annotations.ts';
import { parseStoredRichText } from '#shared/rich-text/stored.ts';
import { isEmptyRichTextValue } from '#shared/rich-text/value.ts';

/**
 * One shared set, so the result keeps its identity while the data or the PDF is absent.
 */
const NO_PAGES: ReadonlySet<number> = new Set();
/**
 * A stored memo can exist and still be blank; such a page doesn't count as written on.
 */
const hasText = (content: string | null | undefined) => !isEmptyRichTextValue(parseStoredRichText(content));

const slideMemosRead = (accountId: AccountId, noteId: string) =>
  accountRead(accountId, {
    key: ['slide-memos', noteId],
    tables: ['note_components'],
    noteId,
    read: ({ noteComponents }) => noteComponents.getByType(noteId, 'slide_memo'),
    failure: 'Failed to load the memos of the slides:',
  });

/** The pages about which something is written. */
export function useSlideMemoPages(noteId: string, slides: LoadedSlides | null): ReadonlySet<number> {
  const { data } = useQuery(slideMemosRead(useAccountId(), noteId));
  return useMemo(
    () => (data && slides ? collectSlideMemoPages(data, slides.componentId, hasText) : NO_PAGES),
    [data, slides],
  );
}
