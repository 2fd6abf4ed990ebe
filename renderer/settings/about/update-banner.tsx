/*
 * Offers the restart and a look at the release notes while the shared update state is `ready`, and
 * renders nothing in any other state, so it can be placed without a condition around it.
 */
import { ArrowDownToLine } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { useAppUpdate } from '#renderer/updates/app-update-provider.tsx';
import { RestartButton } from '#renderer/updates/restart-button.tsx';

/** Above every section, while a new version waits for a restart. */
export function SettingsUpdateBanner() {
  const { t } = useTranslation('common');
  const { state, openWhatsNew } = useAppUpdate();
  const { status, version } = state;
  // Has to stay below the hooks, which must run in every state. The version can still be missing
  // here, and the title then goes without it.
  if (status !== 'ready') return null;
  return (
    <div role="status" className="mb-3 flex items-center gap-3 rounded-lg border bg-card p-3 text-sm">
      <ArrowDownToLine aria-hidden className="size-4 shrink-0 text-primary" />
      <div className="min-w-0 flex-1">
        <p className="font-medium">
          {version ? t('updateBannerTitle', { version }) : t('updateReadyTitleNoVersion')}
        </p>
        <Button variant="link" size="sm" className="h-auto px-0 text-xs" onClick={openWhatsNew}>
          {t('updateWhatsNew')}
        </Button>
      </div>
      <RestartButton label={t('updateRestartNow')} />
    </div>
  );
}
