/*
 * Wraps `Button` as a small ghost icon button whose required label serves as both its hint and its
 * accessible name.
 */
import type { ComponentProps } from 'react';
import { Button } from './button.tsx';
import { cn } from './class-names.ts';

/** A small picture in a row of tools. */
export function ToolButton({
  label,
  className,
  ...props
}: { label: string } & Omit<ComponentProps<typeof Button>, 'variant' | 'size'>) {
  // Title and accessible name come before the spread, so a caller can replace either.
  return (
    <Button
      variant="ghost"
      size="icon"
      title={label}
      aria-label={label}
      {...props}
      className={cn('size-7 text-muted-foreground', className)}
    />
  );
}
