import { BookOpen, type LucideIcon, MessageCircle, Puzzle, Search, SquarePen } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { AppOnlyArea } from '#renderer/foundation/app-only-area.tsx';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { KeyboardShortcut } from '#renderer/kit/keyboard-shortcut.tsx';
import { SidebarGroup, SidebarMenu, SidebarMenuButton, SidebarMenuItem } from '#renderer/kit/sidebar.tsx';

function PinnedButton({
  icon: Icon,
  isActive = false,
  isCurrentPage = false,
  disabled,
  onClick,
  children,
}: {
  icon: LucideIcon;
  isActive?: boolean;
  isCurrentPage?: boolean;
  disabled?: boolean;
  onClick: () => void;
  children: ReactNode;
}) {
  return (
    <SidebarMenuItem>
      <SidebarMenuButton
        isActive={isActive}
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

/** What stands above the notes on every screen: the ways to the window's other places, and to a new note. */
export function SidebarPinnedButtons({
  onOpenSearch,
  onShowPlugins,
  onShowChat,
  onShowWiki,
  onAddNote,
  isAddNoteDisabled = false,
  isPluginsActive,
  isChatActive,
  isWikiActive,
}: {
  onOpenSearch: () => void;
  onShowPlugins: () => void;
  onShowChat: () => void;
  onShowWiki: () => void;
  onAddNote: () => void;
  isAddNoteDisabled?: boolean;
  isPluginsActive: boolean;
  isChatActive: boolean;
  isWikiActive: boolean;
}) {
  const { t } = useTranslation('sidebar');
  return (
    <AppOnlyArea>
      <SidebarGroup className="pt-2">
        <SidebarMenu>
          <PinnedButton icon={Search} onClick={onOpenSearch}>
            {t('search')}
            <KeyboardShortcut keys={['cmd', 'k']} variant="ghost" className="ml-auto" />
          </PinnedButton>
          {availableFeatures.plugins && (
            <PinnedButton
              icon={Puzzle}
              onClick={onShowPlugins}
              isActive={isPluginsActive}
              isCurrentPage={isPluginsActive}
            >
              {t('plugins')}
            </PinnedButton>
          )}
          {availableFeatures.chat && (
            <PinnedButton
              icon={MessageCircle}
              onClick={onShowChat}
              isActive={isChatActive}
              isCurrentPage={isChatActive}
            >
              {t('chat')}
            </PinnedButton>
          )}
          {availableFeatures.wiki && (
            <PinnedButton icon={BookOpen} onClick={onShowWiki} isActive={isWikiActive}>
              {t('wiki')}
            </PinnedButton>
          )}
          <PinnedButton icon={SquarePen} onClick={onAddNote} disabled={isAddNoteDisabled}>
            {t('addNote')}
          </PinnedButton>
        </SidebarMenu>
      </SidebarGroup>
    </AppOnlyArea>
  );
}
