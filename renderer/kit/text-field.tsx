/*
 * Gives one-line and multi-line inputs the same look from one list of classes; each adds only its
 * own height or padding, and passes all other props to the native element.
 */
import type { ComponentProps } from 'react';
import { cn } from './class-names.ts';

/**
 * `aria-invalid` turns the border red at once, but only colours the ring, whose width comes with
 * focus.
 */
const FIELD = [
  'w-full min-w-0 rounded-md border border-input bg-background px-3 text-sm outline-none transition-shadow placeholder:text-muted-foreground dark:bg-input/15',
  'focus-visible:border-ring focus-visible:ring-[3px] focus-visible:ring-ring/40',
  'disabled:cursor-not-allowed disabled:opacity-50 aria-invalid:border-destructive aria-invalid:ring-destructive/30',
];

export function TextField({ className, ...props }: ComponentProps<'input'>) {
  return <input data-slot="input" className={cn('h-9', FIELD, className)} {...props} />;
}

/** For several lines. */
export function TextArea({ className, ...props }: ComponentProps<'textarea'>) {
  return <textarea data-slot="textarea" className={cn('resize-none py-2', FIELD, className)} {...props} />;
}
