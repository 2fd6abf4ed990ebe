/*
 * Frames the wiki navigation with the pinned buttons and the footer, which are there at once while
 * the navigation's code loads.
 */
import { lazy, Suspense } from 'react';
import { Sidebar, SidebarContent } from '#renderer/kit/sidebar.tsx';
import { SidebarActions } from './entries/sidebar-actions.tsx';
import { PersonalPinnedButtons } from './lecture-sidebar.tsx';

/**
 * `lazy` needs a module with a default export, so the named one is wrapped.
 */
const WikiNavigationSidebar = lazy(async () => ({
  default: (await import('#renderer/wiki/navigation/wiki-navigation.tsx')).WikiNavigationSidebar,
}));

/** In the wiki: its pages instead of the notes. */
export function WikiSidebar() {
  return (
    <Sidebar>
      <PersonalPinnedButtons />
      <Suspense fallback={<SidebarContent />}>
        <WikiNavigationSidebar />
      </Suspense>
      <SidebarActions />
    </Sidebar>
  );
}
