import { useQuery } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { useAccountId } from '../shell/account-data.ts';
import { SlideView } from './slide-view.tsx';
import { slidesRead } from './slides-read.ts';

/** Undefined until it is known. */
export function useHasSlides(noteId: string): boolean | undefined {
  const { data } = useQuery(slidesRead(useAccountId(), noteId));
  return data && data.length > 0;
}

/** A note's PDFs, if it has any, over what is written in it. */
export function NoteWithSlides({ noteId, children }: { noteId: string; children: ReactNode }) {
  const hasSlides = useHasSlides(noteId);
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      {hasSlides && (
        <div className="h-3/5 border-b">
          <SlideView key={noteId} noteId={noteId} />
        </div>
      )}
      {children}
    </div>
  );
}
