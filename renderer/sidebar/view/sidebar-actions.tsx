/*
 * Stacks the update card, the account menu and the account settings menu under a top border, and
 * takes no props from the sidebar around it.
 */
import { AccountMenu } from '../../accounts/account-menu.tsx';
import { SidebarUpdateCard } from '../../shell/updates/sidebar-update-card.tsx';
import { SidebarAccountSettingsMenu } from './account-settings-menu.tsx';

/** The foot of every sidebar. */
export function SidebarActions() {
  return (
    <div data-sidebar="footer" className="flex flex-col gap-1 border-t p-2">
      <SidebarUpdateCard />
      <AccountMenu />
      <SidebarAccountSettingsMenu />
    </div>
  );
}
