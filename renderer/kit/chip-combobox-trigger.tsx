/*
 * Draws a small round button for opening a list: an optional icon, a text that is cut off when it
 * is too long, and a pair of arrows.
 */
import { ChevronsUpDown } from 'lucide-react';
import type { ComponentProps, ComponentType } from 'react';
import { Button } from './button.tsx';
import { cn } from './class-names.ts';

export function ChipComboboxTrigger({
  icon: Icon,
  className,
  children,
  ...props
}: ComponentProps<typeof Button> & { icon?: ComponentType<{ className?: string }> }) {
  // The caller's props come after `variant` and `role` and can replace both.
  return (
    <Button
      variant="outline"
      role="combobox"
      className={cn('h-7 gap-1.5 rounded-full px-2.5 text-xs has-[>svg]:px-2.5', className)}
      {...props}
    >
      {Icon && <Icon className="size-3 opacity-50" />}
      <span className="truncate">{children}</span>
      <ChevronsUpDown className="size-3 opacity-50" aria-hidden />
    </Button>
  );
}
