import { BookOpen, type LucideIcon, MessageCircle, Puzzle, Search, SquarePen } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { NotificationInbox } from '#renderer/accounts/inbox/notification-inbox.tsx';
import { AppOnlyArea } from '#renderer/foundation/app-only-area.tsx';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { openSearch } from '#renderer/foundation/navigation/open-search.ts';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { KeyboardShortcut } from '#renderer/kit/keyboard-shortcut.tsx';
import { SidebarGroup, SidebarMenu, SidebarMenuButton, SidebarMenuItem } from '#renderer/kit/sidebar.tsx';
import { WikiUpdatingDot } from '#renderer/wiki/updating-dot.tsx';

interface PinnedPlace {
  /** Names the place that the button opens, the feature that has to be there, and the button's text. */
  section: 'plugins' | 'chat' | 'wiki';
  icon: LucideIcon;
}

/**
 * The window's places beside the notes, in their order. A room joins with a line for its section here, once the table of
 * screens has it too; the button shows when `availableFeatures` says so.
 */
const PINNED_PLACES: readonly PinnedPlace[] = [
  { section: 'plugins', icon: Puzzle },
  { section: 'chat', icon: MessageCircle },
  { section: 'wiki', icon: BookOpen },
];

function PinnedButton({
  icon: Icon,
  isCurrentPage = false,
  disabled,
  onClick,
  children,
}: {
  icon: LucideIcon;
  isCurrentPage?: boolean;
  disabled?: boolean;
  onClick: () => void;
  children: ReactNode;
}) {
  return (
    <SidebarMenuItem>
      <SidebarMenuButton
        isActive={isCurrentPage}
        aria-current={isCurrentPage ? 'page' : undefined}
        disabled={disabled}
        onClick={onClick}
      >
        <Icon aria-hidden className="text-muted-foreground" strokeWidth={1.75} />
        {children}
      </SidebarMenuButton>
    </SidebarMenuItem>
  );
}

/** What stands above the notes in every sidebar: the ways to the window's other places, and to a new note. */
export function SidebarPinnedButtons({
  accountId,
  onAddNote,
  isAddNoteDisabled = false,
}: {
  accountId: AccountId;
  onAddNote: () => void;
  isAddNoteDisabled?: boolean;
}) {
  const { t } = useTranslation('sidebar');
  const { currentLocation, navigate } = useNavigation();
  return (
    <AppOnlyArea>
      <SidebarGroup className="pt-2">
        <SidebarMenu>
          <PinnedButton icon={Search} onClick={openSearch}>
            {t('search')}
            <KeyboardShortcut keys={['cmd', 'k']} variant="ghost" className="ml-auto" />
          </PinnedButton>
          {availableFeatures.inbox && <NotificationInbox />}
          {PINNED_PLACES.filter(({ section }) => availableFeatures[section]).map(({ section, icon }) => (
            <PinnedButton
              key={section}
              icon={icon}
              isCurrentPage={currentLocation.section === section}
              onClick={() => navigate({ section, accountId })}
            >
              {t(section)}
              {section === 'wiki' && <WikiUpdatingDot />}
            </PinnedButton>
          ))}
          <PinnedButton icon={SquarePen} onClick={onAddNote} disabled={isAddNoteDisabled}>
            {t('addNote')}
          </PinnedButton>
        </SidebarMenu>
      </SidebarGroup>
    </AppOnlyArea>
  );
}
