import { useTranslation } from 'react-i18next';
import { registerPendingSave } from '#renderer/documents/pending-saves.ts';
import { dismissToast, showErrorToastWithAction } from '#renderer/kit/toast.tsx';
import { listUnsavedPdfs, onPdfSaved, retryUnsavedPdf, saveLeftPdfs } from './annotated-pdfs.ts';

const noticeId = (componentId: string) => `pdf-save-failed:${componentId}`;

/** The PDF has left the screen with annotations that its file doesn't have. */
export function offerToSaveAgain(componentId: string): void {
  const retry = () =>
    retryUnsavedPdf(componentId).catch((error) => {
      console.error('Failed to save the annotations again:', error);
      offerToSaveAgain(componentId);
    });
  showErrorToastWithAction(<SaveFailed />, <Retry />, () => void retry(), { id: noticeId(componentId) });
}

onPdfSaved((componentId) => dismissToast(noticeId(componentId)));

/** In the language of the moment, also after it has changed. */
const SaveFailed = () => useTranslation('slideViewer').t('saveFailed');
const Retry = () => useTranslation('common').t('retry');

registerPendingSave(saveLeftPdfs, () => listUnsavedPdfs().map(({ title }) => ({ title, markdown: '' })));
