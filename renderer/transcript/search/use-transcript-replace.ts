/*
 * Keeps the open state and the text of the replace field, has the transcript store replace the
 * query, and offers to undo that from a toast. One run at a time goes through, and its outcome,
 * also a failure, is told by a toast.
 */
import { useCallback, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ReplaceState } from '#renderer/foundation/find/transcript-search-bar.tsx';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { showErrorToast, showToast, showToastWithAction } from '#renderer/kit/toast.tsx';
import { replaceAllInTranscript, restoreReplacedTranscript } from '../transcript-store.ts';

const UNDO_TOAST_DURATION_MS = 8000;

export interface TranscriptReplace extends ReplaceState {
  close(): void;
}

/** Replaces the query in all that was said; translations stay. */
export function useTranscriptReplace(noteId: string | null, query: string): TranscriptReplace {
  const { t } = useTranslation('transcript');
  const accountId = useAccountId();
  const [isOpen, setIsOpen] = useState(false);
  const [value, setValue] = useState('');
  const [isReplacing, setIsReplacing] = useState(false);
  // The state alone would let a second press through before the next render; the ref changes at
  // once.
  const isRunning = useRef(false);

  // Stable between renders, since closeSearch in the search hook depends on it.
  const close = useCallback(() => {
    setIsOpen(false);
    setValue('');
  }, []);

  const replaceAll = async () => {
    if (noteId === null || query === '' || isRunning.current) return;
    isRunning.current = true;
    setIsReplacing(true);
    try {
      const { replacedCount, replaced } = await replaceAllInTranscript(accountId, noteId, query, value);
      // The finally block still runs after this return, so the guard is released.
      if (replacedCount === 0) return showToast(t('replaceNoMatches'));
      // Holds the account, note and replaced data of this run, so a press on the toast after
      // moving to another note still restores the right one.
      const undo = () =>
        restoreReplacedTranscript(accountId, noteId, replaced).catch((error) => {
          console.error('[TranscriptReplace] Failed to undo replace:', error);
          showErrorToast(t('undoReplaceFailed'));
        });
      showToastWithAction(
        t('replaceAllDone', { total: replacedCount }),
        t('undoReplace'),
        () => void undo(),
        {
          duration: UNDO_TOAST_DURATION_MS,
        },
      );
    } catch (error) {
      console.error('[TranscriptReplace] Failed to replace:', error);
      showErrorToast(t('replaceAllFailed'));
    } finally {
      isRunning.current = false;
      setIsReplacing(false);
    }
  };
  return {
    isOpen,
    toggle: () => (isOpen ? close() : setIsOpen(true)),
    close,
    value,
    setValue,
    replaceAll: () => void replaceAll(),
    isReplacing,
  };
}
