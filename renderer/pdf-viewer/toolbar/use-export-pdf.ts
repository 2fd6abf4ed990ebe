/*
 * Gives a function that has the core export the slides file and reports the outcome in a toast. It
 * never rejects for a failed export, so callers can await it without a catch.
 */
import { useTranslation } from 'react-i18next';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import type { SlidesPlace } from '../annotated-pdfs.ts';

/** Saves a copy of the PDF, with its annotations, where the user wants it. */
export function useExportPdf(place: SlidesPlace | undefined): () => Promise<void> {
  const { t } = useTranslation('slideViewer');
  return async () => {
    if (!place) return;
    try {
      const { noteComponents } = getAccountDataApi(place.accountId);
      const answer = await noteComponents.exportSlidesFile(place.noteId, place.componentId);
      // An answer that reports failure joins the rejected calls in the catch below.
      if (!answer.success) throw new Error(answer.error);
      // Cancelling counts as success, but nothing was saved, so there is no toast.
      if (!answer.canceled) showSuccessToast(t('exportPdfDone'));
    } catch (error) {
      console.error('Failed to export the PDF:', error);
      showErrorToast(t('exportPdfFailed'));
    }
  };
}
