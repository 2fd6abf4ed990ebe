import { useQuery } from '@tanstack/react-query';
import { useEffect, useRef } from 'react';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { notifyNoteSlidesChanged } from '#renderer/foundation/reads/change-notices.ts';
import { slidesRead } from './slides-read.ts';

/** Undefined until it is known; a note whose slides can't be read is shown without them. */
export function useHasSlidesComponent(noteId: string): boolean | undefined {
  const { data, isError } = useQuery(slidesRead(useAccountId(), noteId));
  const hasSlides = data ? data.length > 0 : isError ? false : undefined;

  const last = useRef({ noteId, hasSlides });
  useEffect(() => {
    const before = last.current;
    if (hasSlides === undefined) return;
    last.current = { noteId, hasSlides };
    // Added or deleted elsewhere: the sidebar marks notes with slides.
    const hasChanged = before.hasSlides !== undefined && before.hasSlides !== hasSlides;
    if (before.noteId === noteId && hasChanged) notifyNoteSlidesChanged(noteId);
  }, [noteId, hasSlides]);
  return hasSlides;
}
