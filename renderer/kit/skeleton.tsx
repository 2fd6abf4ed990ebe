import type { ComponentProps } from 'react';
import { cn } from './class-names.ts';

/** Holds the place of what is still loading. */
export function Skeleton({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('animate-pulse rounded-md bg-accent', className)} {...props} />;
}
