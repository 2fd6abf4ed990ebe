import { AccountMenu } from '#renderer/accounts/account-menu.tsx';
import { SignedOutStoresNotice } from '#renderer/accounts/signed-out-stores-notice.tsx';
import { SidebarBackgroundJobCard } from '#renderer/recording/jobs/job-indicators.tsx';
import { SidebarUpdateCard } from '#renderer/updates/sidebar-update-card.tsx';
import { SidebarAccountSettingsMenu } from './account-settings-menu.tsx';

/** The foot of every sidebar, from top to bottom. A room joins with a line; what has nothing to tell draws nothing. */
export function SidebarActions() {
  return (
    <div data-sidebar="footer" className="flex flex-col gap-1 border-t p-2">
      <SidebarUpdateCard />
      <SignedOutStoresNotice />
      <SidebarBackgroundJobCard />
      <AccountMenu />
      <SidebarAccountSettingsMenu />
    </div>
  );
}
