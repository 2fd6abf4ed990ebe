/*
 * Asks the user about deleting a PDF and then carries it out. The questions come first, and a no,
 * or the choice to move the memos, leaves the PDF in place. After a yes it goes off the screen,
 * then its memos are deleted, then the component, and the rest of the app is told last. The
 * questions are asked through the returned dialog, so the caller has to render it.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { flushTexts } from '#renderer/documents/open-texts.tsx';
import { revisionsRead } from '#renderer/documents/revisions-read.ts';
import { useAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { notifyNoteSlidesChanged } from '#renderer/foundation/reads/change-notices.ts';
import { reads } from '#renderer/foundation/reads/reads.ts';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import { findUnsavedPdf } from '#renderer/pdf-viewer/annotated-pdfs.ts';

interface DeleteSlidesNeeds {
  noteId: string;
  /** Takes the PDF off the screen; what was drawn last is saved then. Undefined brings it back. */
  hide: (componentId: string | undefined) => void;
  onSlideMemosMigrated?: (() => void) | undefined;
}

/** Deletes a PDF of a note; what was written about its pages goes along only if the user says so. */
export function useDeleteSlides({ noteId, hide, onSlideMemosMigrated }: DeleteSlidesNeeds): {
  deleteSlides: (componentId: string) => Promise<void>;
  confirmDialog: ReactNode;
} {
  const { t } = useTranslation('slideViewer');
  const { noteComponents } = useAccountDataApi();
  const accountId = useAccountId();
  const { slideMemos } = api;
  const { confirm, confirmDialog } = useConfirmDialog();

  const moveMemos = async (componentId: string) => {
    // A failed move ends here with its own toast; passed on, it would be reported by deleteSlides
    // as a failed deletion.
    try {
      await slideMemos.moveIntoNoteMemo(noteId, componentId, t('summaryTemplateSlide'));
      // At once: what is typed into a memo that has left would make it anew.
      void reads.invalidateQueries(revisionsRead(accountId, noteId));
      onSlideMemosMigrated?.();
    } catch (error) {
      console.error('Failed to move the memos of the slides:', error);
      showErrorToast(t('moveToNoteMemoError'));
    }
  };

  const isWanted = async (componentId: string) => {
    // What was typed a moment ago counts, and moves along.
    await flushTexts('slide-memo', accountId, noteId);
    if (!(await slideMemos.hasMemos(noteId, componentId))) {
      return confirm({
        title: t('deleteSlide'),
        description: t('deleteSlideConfirm'),
        confirmLabel: t('confirmDelete'),
        variant: 'destructive',
      });
    }
    const shouldMove = await confirm({
      title: t('deleteWithMemoTitle'),
      description: t('deleteWithMemoMessage'),
      confirmLabel: t('moveToNoteMemo'),
      cancelLabel: t('dontMove'),
    });
    if (shouldMove) {
      await moveMemos(componentId);
      // Moving isn't deleting: the PDF stays, whether the move worked or not.
      return false;
    }
    // Declining the move isn't yet a yes to losing the memos, so that is asked separately.
    return confirm({
      title: t('discardMemoTitle'),
      description: t('discardMemoMessage'),
      confirmLabel: t('confirmDelete'),
      cancelLabel: t('cancel'),
      variant: 'destructive',
    });
  };

  const deleteSlides = async (componentId: string) => {
    try {
      if (!(await isWanted(componentId))) return;
      // Hiding comes first because it sets off the last save; the wait after it comes before
      // anything is deleted.
      hide(componentId);
      await findUnsavedPdf(componentId);
      await slideMemos.deleteForSlides(noteId, componentId);
      // A refusal comes as a false answer, so it is made an error: the PDF is brought back and no
      // success is announced.
      if (!(await noteComponents.delete(componentId))) throw new Error('The slides were not deleted');
      notifyNoteSlidesChanged(noteId, accountId);
      showSuccessToast(t('deleteSlideSuccess'));
    } catch (error) {
      console.error('Failed to delete the slides:', error);
      // Also reached when a question or the flush failed, before anything was hidden; undefined
      // changes nothing then.
      hide(undefined);
      showErrorToast(t('deleteSlideError'));
    }
  };
  return { deleteSlides, confirmDialog };
}
