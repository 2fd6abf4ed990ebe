/*
 * Draws the sidebar toggle's icon as a frame with a panel inside that narrows and fades when the
 * sidebar is collapsed.
 */
import { cn } from '#renderer/kit/class-names.ts';

/**
 * The fill-box setting makes the panel scale from its own left edge: collapsed, its width of 4.9
 * becomes about 2.1.
 */
export function SidebarToggleIcon({ collapsed }: { collapsed: boolean }) {
  return (
    <svg aria-hidden="true" viewBox="0 0 24 24" className="size-[18px]" fill="none">
      <rect
        x="3"
        y="3"
        width="18"
        height="18"
        rx="3.6"
        stroke="currentColor"
        strokeWidth="1.3"
        opacity="0.72"
      />
      <rect
        x="5.6"
        y="6"
        width="4.9"
        height="12"
        rx="1.1"
        fill="currentColor"
        className={cn(
          'origin-left transition-[transform,opacity] duration-200 ease-out [transform-box:fill-box]',
          collapsed ? 'translate-x-[0.65px] scale-x-[0.42] opacity-[0.58]' : 'opacity-[0.72]',
        )}
      />
    </svg>
  );
}
