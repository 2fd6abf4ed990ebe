import { useQuery } from '@tanstack/react-query';
import { type RefObject, useCallback, useEffect, useLayoutEffect, useState } from 'react';
import { revisionsRead } from '#renderer/documents/revisions-read.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { reads } from '#renderer/foundation/reads/reads.ts';
import { useOverlayClearance } from '#renderer/recording/overlay-place.ts';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import { type NoteBounds, UNDOCKED } from '#renderer/transcript/panel/panel-geometry.ts';
import { reserveForPanel } from '#renderer/transcript/panel/panel-reserve.ts';
import { transcriptRead } from '#renderer/transcript/transcript-read.ts';
import type { NoteComponentType } from '#shared/notes/note-component.ts';

/** The place that a note's page has for the transcript panel. */

/** Of the column's margins, so that a panel below the text lies a little wider than it. */
const COLUMN_INSET = 24;
/** Over this time the column may still be on its way to its new place. */
const NOTE_SHIFTING_MS = 240;

const TRANSCRIPT_TYPES: readonly NoteComponentType[] = ['transcript', 'recording', 'video'];

/** Whether there is anything to show: a note that was only written needs no panel over it. */
export function useHasTranscriptPanel(noteId: string): boolean {
  const accountId = useAccountId();
  const { data } = useQuery(revisionsRead(accountId, noteId));
  const { recordingNoteId } = useTranscription();
  // A long one takes a moment: it comes along with the note, not after it.
  useEffect(() => void reads.prefetchQuery(transcriptRead(accountId, noteId)), [accountId, noteId]);
  const hasParts = data?.some(({ component_type }) => TRANSCRIPT_TYPES.includes(component_type)) ?? false;
  return hasParts || recordingNoteId === noteId;
}

/** Measures the note for its panel, and keeps room for the panel in the note. */
export function useTranscriptPlace({
  page,
  column,
  title,
}: Record<'page' | 'column' | 'title', RefObject<HTMLElement | null>>) {
  const [space, setSpace] = useState(UNDOCKED);
  const [pageWidth, setPageWidth] = useState(0);
  const [bounds, setBounds] = useState<NoteBounds>();
  const reserve = reserveForPanel(pageWidth, space);
  useOverlayClearance(space);

  const measure = useCallback(() => {
    const scroller = column.current?.parentElement;
    if (!page.current || !column.current || !scroller) return;
    setPageWidth(page.current.clientWidth);
    const { left, width } = column.current.getBoundingClientRect();
    const top = page.current.getBoundingClientRect().top;
    const next = {
      left: left + COLUMN_INSET,
      width: width - 2 * COLUMN_INSET,
      top: scroller.getBoundingClientRect().top,
      // Wherever the note is scrolled to.
      ...(title.current && { contentTop: top + title.current.offsetTop + title.current.offsetHeight }),
    };
    setBounds((before) => (before && isSame(before, next) ? before : next));
  }, [page, column, title]);

  useLayoutEffect(() => {
    measure();
    const observer = new ResizeObserver(measure);
    for (const { current } of [page, column, title]) if (current) observer.observe(current);
    addEventListener('resize', measure);
    return () => {
      observer.disconnect();
      removeEventListener('resize', measure);
    };
  }, [measure, page, column, title]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the column moves whenever its reserve changes
  useEffect(() => {
    const endsAt = performance.now() + NOTE_SHIFTING_MS;
    let frame = requestAnimationFrame(function follow(now) {
      measure();
      if (now < endsAt) frame = requestAnimationFrame(follow);
    });
    return () => cancelAnimationFrame(frame);
  }, [measure, reserve.right]);

  return { bounds, reserve, dock: space.dock, onDockedSpaceChange: setSpace };
}

function isSame(one: NoteBounds, other: NoteBounds): boolean {
  return (['left', 'width', 'top', 'contentTop'] as const).every((side) => one[side] === other[side]);
}
