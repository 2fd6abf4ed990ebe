/*
 * Draws two site logos as inline SVG on a 24 by 24 grid. The caller sets the size through
 * className, and both are hidden from screen readers, so a name has to stand beside them as text.
 */
import { useId } from 'react';

export function YoutubeLogoIcon({ className }: { className?: string }) {
  return (
    <svg viewBox="0 0 24 24" className={className} aria-hidden="true">
      <rect x="1" y="4" width="22" height="16" rx="4.5" fill="#f03" />
      <path d="M9.8 8.4v7.2L16 12z" fill="#fff" />
    </svg>
  );
}

export function InstagramLogoIcon({ className }: { className?: string }) {
  // Gradients are found by id across the whole page, so two of these logos with fixed ids would
  // both point at the first one's gradients. The prefix keeps each fill tied to its own. The warm
  // layer is drawn first; the blue one lies over it and fades to transparent, letting the warm
  // colours through.
  const id = useId();
  return (
    <svg viewBox="0 0 24 24" className={className} aria-hidden="true">
      <defs>
        <radialGradient id={`${id}warm`} cx="0.27" cy="1.08" r="1">
          <stop offset="0" stopColor="#fd5" />
          <stop offset="0.1" stopColor="#fd5" />
          <stop offset="0.5" stopColor="#ff543e" />
          <stop offset="1" stopColor="#c837ab" />
        </radialGradient>
        <radialGradient id={`${id}blue`} cx="-0.17" cy="0.07" r="0.75">
          <stop offset="0" stopColor="#3771c8" />
          <stop offset="0.13" stopColor="#3771c8" />
          <stop offset="1" stopColor="#60f" stopOpacity="0" />
        </radialGradient>
      </defs>
      {['warm', 'blue'].map((gradient) => (
        <rect key={gradient} x="1.5" y="1.5" width="21" height="21" rx="6" fill={`url(#${id}${gradient})`} />
      ))}
      <g fill="none" stroke="#fff" strokeWidth="1.7">
        <rect x="5.4" y="5.4" width="13.2" height="13.2" rx="4" />
        <circle cx="12" cy="12" r="3.2" />
      </g>
      <circle cx="15.8" cy="8.2" r="1" fill="#fff" />
    </svg>
  );
}
