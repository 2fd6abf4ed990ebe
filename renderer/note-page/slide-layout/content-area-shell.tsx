import type { ReactNode } from 'react';
import { cn } from '#renderer/kit/class-names.ts';

/** The room around a page's cards. At the left they share the border of the notes beside them. */
export function ContentAreaShell({
  children,
  className,
  sidebarCollapsed = false,
}: {
  children: ReactNode;
  className?: string;
  sidebarCollapsed?: boolean;
}) {
  return (
    <div
      className={cn(
        'flex h-full min-h-0 bg-sidebar py-2 pr-2',
        sidebarCollapsed ? 'pl-2' : '-ml-px',
        className,
      )}
    >
      {children}
    </div>
  );
}
