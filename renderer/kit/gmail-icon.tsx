/*
 * Draws a fixed picture of five filled paths, which meet without overlapping on a grid of 24 by
 * 24.
 */
import type { ComponentProps } from 'react';

/** An envelope in the colours of the service. */
export function GmailIcon(props: ComponentProps<'svg'>) {
  // Props come last, so a caller can set a size or replace `aria-hidden`.
  return (
    <svg viewBox="0 0 24 24" aria-hidden="true" {...props}>
      <path fill="#4285f4" d="M1.6 20.2h3.9v-9.4L0 6.7v11.9c0 .9.7 1.6 1.6 1.6" />
      <path fill="#34a853" d="M18.5 20.2h3.9c.9 0 1.6-.7 1.6-1.6V6.7l-5.5 4.1z" />
      <path fill="#fbbc04" d="M18.5 4.4v6.4L24 6.7V4.9c0-2-2.3-3.2-3.9-2z" />
      <path fill="#ea4335" d="M5.5 10.8V4.4L12 9.3l6.5-4.9v6.4L12 15.7z" />
      <path fill="#c5221f" d="M0 4.9v1.8l5.5 4.1V4.4L3.9 2.9C2.3 1.7 0 2.9 0 4.9" />
    </svg>
  );
}
