/*
 * Lays out the main window: a header on top, the sidebar beside the current screen, and search and
 * the recording surfaces after them. The navigation context decides which screen is drawn and
 * which note's summary notification is dismissed. The collapsed state comes from one hook and goes
 * to the header, the sidebar and the screen alike, so the three agree. Several bridges are mounted
 * here for as long as the layout is, whatever the place.
 */
import { useCallback } from 'react';
import { bootstrap } from '#bridge/client/window.ts';
import { ROOT_HOME } from '#renderer/foundation/navigation/location.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useNavigationInputs } from '#renderer/foundation/navigation/use-navigation-inputs.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { RecordingBanners } from '#renderer/recording/banners/recording-banners.tsx';
import { CompletedJobNavigator } from '#renderer/recording/jobs/completed-job-navigator.ts';
import { PrivateRecordingBridge } from '#renderer/recording/private-recording-bridge.tsx';
import { RecordingNews } from '#renderer/recording/recording-news.tsx';
import { RecordingOverlay } from '#renderer/recording/recording-overlay.tsx';
import { Search } from '#renderer/search/search.tsx';
import { AccountSidebarContent } from '#renderer/sidebar/account-sidebar.tsx';
import { SidebarDndProvider, SidebarDragStateProvider } from '#renderer/sidebar/tree/drag-and-drop.tsx';
import { useDismissSummaryNotification } from '#renderer/summary/use-dismiss-summary-notification.ts';
import { AppErrorBoundary } from './app-error-boundary.tsx';
import { FloatingHeader, WindowsTitleBar } from './header/title-bar.tsx';
import { MenuBarMenuBridge } from './menu-bar-menu-bridge.tsx';
import { PluginBridge } from './plugin-bridge.tsx';
import { SectionScreen } from './screens.tsx';
import { useCollapsibleSidebar } from './use-collapsible-sidebar.ts';

/** The frame of the main window: the header, the notes at the left, and the screen of the current place. */
export function MainLayout() {
  const { currentLocation, navigate } = useNavigation();
  const { isCollapsed, toggle, sidebar } = useCollapsibleSidebar();
  // Kept stable between renders as long as navigate is, so the header gets the same handler.
  const goHome = useCallback(() => navigate(ROOT_HOME), [navigate]);
  useNavigationInputs();
  // A hook must run at every render, so places other than a note pass null instead of skipping the
  // call.
  useDismissSummaryNotification(currentLocation.section === 'note' ? currentLocation.noteId : null);

  // The floating header is positioned absolutely and takes up no room. The sidebar therefore gets
  // pt-10, which matches the header's h-10; change one and the other must follow. The other title
  // bar is an ordinary row and needs no such padding.
  const isHeaderFloating = bootstrap.platform === 'darwin';
  const Header = isHeaderFloating ? FloatingHeader : WindowsTitleBar;
  // Sidebar and screen have separate error boundaries, so a failure in one leaves the other
  // usable. The screen's boundary is given the place and tries again after navigation; the
  // sidebar's has none and waits for the retry button. The drag providers enclose both, so they
  // share one drag context. While collapsed, the sidebar is unmounted rather than hidden, and
  // state held inside it is lost.
  return (
    <div className="flex h-full flex-col overflow-hidden">
      <MenuBarMenuBridge />
      <PrivateRecordingBridge />
      <PluginBridge />
      <CompletedJobNavigator />
      <Header isCollapsed={isCollapsed} onToggle={toggle} onHome={goHome} />
      <SidebarDndProvider>
        <SidebarDragStateProvider>
          <div className="flex min-h-0 flex-1">
            {!isCollapsed && (
              <aside
                ref={sidebar}
                className={cn(
                  // Much enlarged, the page has the width of a telephone.
                  'flex w-64 max-w-[45%] shrink-0 flex-col overflow-y-auto overflow-x-hidden border-r bg-sidebar',
                  isHeaderFloating && 'pt-10',
                )}
              >
                <AppErrorBoundary>
                  <AccountSidebarContent />
                </AppErrorBoundary>
              </aside>
            )}
            <main tabIndex={-1} className="min-w-0 flex-1 outline-none">
              <AppErrorBoundary place={currentLocation}>
                <SectionScreen sidebarCollapsed={isCollapsed} />
              </AppErrorBoundary>
            </main>
          </div>
        </SidebarDragStateProvider>
      </SidebarDndProvider>
      <Search />
      <RecordingBanners />
      <RecordingOverlay />
      <RecordingNews />
    </div>
  );
}
