import type { ComponentProps } from 'react';
import { cn } from './class-names.ts';

/** What is running now, in words; announced whole whenever it changes. */
export function StatusShimmer({ className, ...props }: ComponentProps<'span'>) {
  return (
    <span
      data-slot="status-shimmer"
      role="status"
      aria-atomic="true"
      className={cn('status-shimmer inline-block w-fit max-w-full font-medium', className)}
      {...props}
    />
  );
}
