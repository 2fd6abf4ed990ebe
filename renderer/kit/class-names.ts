import { type ClassValue, clsx } from 'clsx';
import { twMerge } from 'tailwind-merge';

/** Joins class names; of two that set the same thing the later wins, so a caller's style goes last. */
export function cn(...names: ClassValue[]): string {
  return twMerge(clsx(names));
}
