/*
 * The icon button of the toolbars, with its title as both tooltip and accessible name. A disabled
 * button still takes focus and hover, but has no click handler.
 */
import type { ReactNode } from 'react';
import { cn } from '#renderer/kit/class-names.ts';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';

/**
 * Unless it is given, `pressed` follows `active`. An inactive button then gets no aria-pressed at
 * all rather than "false", so plain actions aren't announced as switches.
 */
export function ToolbarButton({
  onClick,
  active = false,
  pressed = active || undefined,
  disabled = false,
  title,
  children,
  className,
}: {
  onClick: () => void;
  active?: boolean;
  /** For a switch whose look doesn't change that much. */
  pressed?: boolean | undefined;
  /**
   * Sets aria-disabled and the dimmed look, and drops onClick.
   */
  disabled?: boolean;
  /**
   * Needed even where an icon seems clear, since the icons are hidden from screen readers.
   */
  title: string;
  children: ReactNode;
  className?: string;
}) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <button
          type="button"
          aria-label={title}
          aria-pressed={pressed}
          aria-disabled={disabled || undefined}
          // Not `disabled`: the tooltip still tells what it is.
          onClick={disabled ? undefined : onClick}
          className={cn(
            'grid size-7 shrink-0 place-content-center rounded-md outline-none transition-colors focus-visible:ring-2 focus-visible:ring-ring [&_svg]:size-4',
            active ? 'bg-primary text-primary-foreground' : 'hover:bg-accent hover:text-accent-foreground',
            disabled && 'cursor-not-allowed opacity-40 hover:bg-transparent',
            className,
          )}
        >
          {children}
        </button>
      </TooltipTrigger>
      <TooltipContent side="bottom" sideOffset={4}>
        {title}
      </TooltipContent>
    </Tooltip>
  );
}

export const ToolbarSeparator = () => <span className="mx-1 h-5 w-px shrink-0 bg-border" aria-hidden />;
