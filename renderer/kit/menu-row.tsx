/*
 * Draws one full-width button with a title, an optional current value and an arrow at its end. The
 * presentation decides how much of what it was given is shown, and the remaining props go to the
 * button itself, so a menu trigger can put its handlers and open state on it.
 */
import { ChevronRight } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { cn } from './class-names.ts';

/** A row of a settings menu that leads on: to its choices, or to another menu. */
export function MenuRow({
  title,
  value,
  description,
  icon,
  presentation = 'compact',
  balanceDescription = false,
  className,
  ...props
}: Omit<ComponentProps<'button'>, 'title' | 'value'> & {
  /**
   * Visible text, not the button's native attribute of that name; both `title` and `value` are
   * taken out of the native props for this.
   */
  title: string;
  value?: string | undefined;
  /** Shown by grouped rows. */
  description?: string | undefined;
  /**
   * Drawn in grouped rows; a compact row leaves it out even when it is given, as it does the
   * description.
   */
  icon?: ReactNode;
  presentation?: 'compact' | 'grouped';
  /**
   * Has an effect only where a description is shown.
   */
  balanceDescription?: boolean;
}) {
  const isGrouped = presentation === 'grouped';
  // The props are spread last, so a caller can replace even the `type`; `className` was taken out
  // before and is merged instead.
  return (
    <button
      type="button"
      className={cn(
        'flex w-full items-center gap-3 rounded-md px-2 text-left text-sm outline-none hover:bg-accent focus-visible:bg-accent disabled:pointer-events-none disabled:opacity-50 data-[state=open]:bg-accent',
        isGrouped ? 'py-2.5' : 'min-h-8 py-1',
        className,
      )}
      {...props}
    >
      {isGrouped && icon && (
        <span className="grid size-8 shrink-0 place-content-center rounded-md bg-muted [&_svg]:size-4">
          {icon}
        </span>
      )}
      <span className="min-w-0 flex-1">
        <span className="block truncate">{title}</span>
        {isGrouped && description && (
          <span
            className={cn(
              'block text-muted-foreground text-xs',
              balanceDescription && 'text-balance break-words-whole',
            )}
          >
            {description}
          </span>
        )}
      </span>
      {value && <span className="max-w-[50%] truncate text-muted-foreground text-xs">{value}</span>}
      <ChevronRight className="size-4 shrink-0 text-muted-foreground" aria-hidden />
    </button>
  );
}
MenuRow.displayName = 'MenuRow';
