import { useEffect } from 'react';
import { api } from '#bridge/client/window.ts';

/** Whoever sees the note needn't be told any more that its summary is done. */
export function useDismissSummaryNotification(noteId: string | null | undefined): void {
  useEffect(() => {
    if (!noteId) return;
    const dismiss = () => {
      api.noteComponents
        .dismissSummaryNotification(noteId)
        .catch((error) => console.error('[Summary] The notification stays:', error));
    };
    if (document.hasFocus()) dismiss();
    window.addEventListener('focus', dismiss);
    return () => window.removeEventListener('focus', dismiss);
  }, [noteId]);
}
