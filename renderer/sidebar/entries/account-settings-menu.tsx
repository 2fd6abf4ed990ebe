/*
 * Draws the sidebar's settings button, which tells assistive technology that a dialog will open
 * and calls `openSettingsDialog` without handing it the click event.
 */
import { Settings } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { openSettingsDialog } from '#renderer/foundation/settings/open-settings.ts';
import { SidebarMenuButton } from '#renderer/kit/sidebar.tsx';

/** The door to the settings, at the foot of the sidebar. */
export function SidebarAccountSettingsMenu() {
  const { t } = useTranslation('common');
  return (
    <SidebarMenuButton aria-haspopup="dialog" onClick={() => openSettingsDialog()}>
      <Settings aria-hidden className="text-muted-foreground" strokeWidth={1.75} />
      {t('settings')}
    </SidebarMenuButton>
  );
}
