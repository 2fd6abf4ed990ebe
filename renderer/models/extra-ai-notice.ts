import i18next from 'i18next';
import { showToast } from '#renderer/kit/toast.tsx';

/** The user has switched off the model that titles and translations are made with. */
export function showExtraAiOffToast(): void {
  const t = i18next.getFixedT(null, 'common');
  showToast(`${t('extraAiFeatures')}: ${t('extraAiOff')}`, { id: 'extra-ai-off' });
}
