/*
 * Provides the ordered list of a breadcrumb trail and the mark between its steps.
 */
import { ChevronRight } from 'lucide-react';
import type { ComponentProps } from 'react';
import { cn } from './class-names.ts';

export function BreadcrumbList({ className, ...props }: ComponentProps<'ol'>) {
  return (
    <ol
      data-slot="breadcrumb-list"
      className={cn('flex flex-wrap items-center gap-1 text-muted-foreground text-xs', className)}
      {...props}
    />
  );
}

/**
 * Hidden from screen readers, as it only decorates. Children take the place of the chevron; null
 * or undefined leaves it there.
 */
export function BreadcrumbSeparator({ className, children, ...props }: ComponentProps<'li'>) {
  return (
    <li
      data-slot="breadcrumb-separator"
      role="presentation"
      aria-hidden
      className={cn('[&>svg]:size-3.5', className)}
      {...props}
    >
      {children ?? <ChevronRight />}
    </li>
  );
}
