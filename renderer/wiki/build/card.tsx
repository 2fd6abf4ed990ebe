import type { ComponentProps } from 'react';
import { cn } from '#renderer/kit/class-names.ts';

/** One of the parts of the build panel. */
export function Card({ className, ...props }: ComponentProps<'section'>) {
  return (
    <section className={cn('rounded-lg border bg-card p-4 text-card-foreground', className)} {...props} />
  );
}
