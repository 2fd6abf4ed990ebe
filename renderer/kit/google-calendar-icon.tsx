/*
 * Draws a fixed picture on a grid of 48 by 48: coloured edges around a white square, and the
 * number as a stroke.
 */
import type { ComponentProps } from 'react';

/** A page with the 31st, in the colours of the service. */
export function GoogleCalendarIcon(props: ComponentProps<'svg'>) {
  // SVG paints in the order of the elements, so the number must stay after the white square, which
  // would cover it.
  return (
    <svg viewBox="0 0 48 48" aria-hidden="true" {...props}>
      <path fill="#fff" d="M13 13h22v22H13z" />
      <path fill="#1e88e5" d="M13 5h22v8H13v22H5V13a8 8 0 0 1 8-8z" />
      <path fill="#1565c0" d="M35 5a8 8 0 0 1 8 8h-8z" />
      <path fill="#fbc02d" d="M35 13h8v22h-8z" />
      <path fill="#4caf50" d="M13 35h22v8H13z" />
      <path fill="#2e7d32" d="M5 35h8v8a8 8 0 0 1-8-8z" />
      <path fill="#e53935" d="M35 43v-8h8z" />
      <path
        fill="none"
        stroke="#1e88e5"
        strokeWidth="2.4"
        d="M16.5 20.5c.8-1.6 2-2.2 3.4-2.2 2 0 3.2 1.1 3.2 2.7 0 1.7-1.2 2.7-3.6 2.7 2.6 0 4 1.1 4 3 0 1.8-1.5 3-3.7 3-1.7 0-3-.8-3.7-2.4M26.5 20.8l3.8-2.4v11.5"
      />
    </svg>
  );
}
