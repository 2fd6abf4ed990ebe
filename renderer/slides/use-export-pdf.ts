/*
 * Exports through the API of the account in the given place, and turns the outcome into a toast;
 * without a place nothing happens.
 */
import { useTranslation } from 'react-i18next';
import { showErrorToast, showSuccessToast } from '../kit/toast.tsx';
import type { SlidesPlace } from '../pdf-viewer/annotated-pdfs.ts';
import { getAccountDataApi } from '../shell/account-data.ts';

/** Saves a copy of the PDF, with its annotations, where the user wants it. */
export function useExportPdf(place: SlidesPlace | undefined): () => Promise<void> {
  const { t } = useTranslation('slideViewer');
  return async () => {
    if (!place) return;
    try {
      const { noteComponents } = getAccountDataApi(place.accountId);
      const answer = await noteComponents.exportSlidesFile(place.noteId, place.componentId);
      // An unsuccessful answer and a thrown error end in the same toast.
      if (!answer.success) throw new Error(answer.error);
      // A cancelled export counts as a success, but passes without a toast.
      if (!answer.canceled) showSuccessToast(t('exportPdfDone'));
    } catch (error) {
      console.error('Failed to export the PDF:', error);
      showErrorToast(t('exportPdfFailed'));
    }
  };
}
