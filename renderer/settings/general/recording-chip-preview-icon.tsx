/*
 * Draws a small picture of the recording chip over a note, as inline SVG hidden from screen
 * readers.
 */
import { useId } from 'react';

/** The floating control over a note, small. */
export function RecordingChipPreviewIcon() {
  // The gradient is found by id across the whole page, so a fixed id could clash if the icon were
  // drawn twice.
  const sky = useId();
  // Drawn on a grid of 64 and shown at 32 pixels, so each unit is half a pixel. The chip's 30
  // units, scaled by 1.2, come to 36, or 18 pixels.
  return (
    <svg
      aria-hidden="true"
      width={32}
      height={32}
      viewBox="0 0 64 64"
      className="overflow-hidden rounded-[7px]"
    >
      <defs>
        <linearGradient id={sky} x1="0" y1="0" x2="1" y2="1">
          <stop offset="0" stopColor="#2563a8" />
          <stop offset="0.55" stopColor="#74b4e8" />
          <stop offset="1" stopColor="#dcecf8" />
        </linearGradient>
      </defs>
      <rect width="64" height="64" fill={`url(#${sky})`} />
      <path d="M0 12h28a5 5 0 0 1 5 5v47H0z" fill="#f8fafc" />
      <path d="M6 24h14M6 32h18M6 40h11" stroke="#cbd5e1" strokeWidth="3" strokeLinecap="round" />
      <g transform="translate(22 14) scale(1.2)">
        <rect width="30" height="30" rx="9" fill="#262a31" />
        <rect x="4" y="6" width="22" height="18" rx="5" fill="#12151a" />
        <path d="M10 13v4M15 10v10M20 12v6" stroke="#22d3ee" strokeWidth="2.5" strokeLinecap="round" />
      </g>
    </svg>
  );
}
