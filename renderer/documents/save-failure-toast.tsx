import { useTranslation } from 'react-i18next';
import { showErrorToastWithAction } from '#renderer/kit/toast.tsx';
import { saveFailureMessage } from '#shared/rich-text/save-failure.ts';

/** Stays until it is dismissed, and takes the place of the one before it with the same id. */
export function showSaveFailure(id: string, error: unknown, retry: () => void): void {
  showErrorToastWithAction(<SaveFailure error={error} />, <Retry />, retry, { id });
}

/** In the language of the moment, also after it has changed. */
function SaveFailure({ error }: { error: unknown }) {
  const { t } = useTranslation('memo');
  return saveFailureMessage(error, t);
}

function Retry() {
  return useTranslation('common').t('retry');
}
