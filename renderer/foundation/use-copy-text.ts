import { useTranslation } from 'react-i18next';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';

/** Puts a text on the clipboard and tells how that went. Answers whether it is there. */
export function useCopyText(): (text: string) => Promise<boolean> {
  const { t } = useTranslation('transcript');
  return async (text) => {
    if (!text.trim()) {
      showErrorToast(t('nothingToCopy'));
      return false;
    }
    try {
      await navigator.clipboard.writeText(text);
    } catch (error) {
      console.error('Failed to copy a text:', error);
      showErrorToast(t('copyFailed'));
      return false;
    }
    showSuccessToast(t('copySuccess'));
    return true;
  };
}
