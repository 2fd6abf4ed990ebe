/*
 * Draws the small picture that stands for a service, chosen by its id. The drawings are kept as
 * bare SVG contents in one table, and the component puts the one it finds into a shared `<svg>`
 * frame. Two cases need no entry in the table: the program's own id, answered first with an image
 * file, and an unknown id, which ends at a plug icon.
 */
import { Plug } from 'lucide-react';
import type { ReactNode } from 'react';
import { cn } from './class-names.ts';

/** By the service's id. What has one colour takes that of the text. */
const LOGOS: Readonly<Record<string, ReactNode>> = {
  slack: (
    <>
      <path
        fill="#e01e5a"
        d="M5.04 15.16a2.52 2.52 0 1 1-2.52-2.52h2.52zm1.27 0a2.52 2.52 0 1 1 5.04 0v6.32a2.52 2.52 0 1 1-5.04 0z"
      />
      <path
        fill="#36c5f0"
        d="M8.83 5.04a2.52 2.52 0 1 1 2.52-2.52v2.52zm0 1.28a2.52 2.52 0 1 1 0 5.04H2.52a2.52 2.52 0 1 1 0-5.04z"
      />
      <path
        fill="#2eb67d"
        d="M18.96 8.84a2.52 2.52 0 1 1 2.52 2.52h-2.52zm-1.27 0a2.52 2.52 0 1 1-5.04 0V2.52a2.52 2.52 0 1 1 5.04 0z"
      />
      <path
        fill="#ecb22e"
        d="M15.17 18.96a2.52 2.52 0 1 1-2.52 2.52v-2.52zm0-1.27a2.52 2.52 0 1 1 0-5.04h6.31a2.52 2.52 0 1 1 0 5.04z"
      />
    </>
  ),
  notion: (
    <>
      <path fill="#fff" stroke="#000" strokeWidth="1.4" d="M2.5 3.6 17 2.4l4.5 3.4v15L7 21.9l-4.5-4.6z" />
      <path
        fill="#000"
        d="M7.6 9h3.2l4.6 6.6V9.6l-1.2-.2V8.5l4-.2v.9l-1.1.3v9l-1.6.2-5.3-7.7v5.9l1.6.3v.9l-4 .3v-.9l1-.4v-7l-1.2-.2z"
      />
    </>
  ),
  hubspot: (
    <g fill="none" stroke="#ff7a59" strokeWidth="2.4" strokeLinecap="round">
      <circle cx="15.2" cy="14.6" r="4.4" />
      <path d="M15.2 10.2V4.6M11.7 12 4.8 6.2M12 17.8l-2.4 2.6" />
    </g>
  ),
  github: (
    <path
      fill="currentColor"
      d="M12 .3a12 12 0 0 0-3.8 23.38c.6.12.82-.26.82-.57v-2.04c-3.34.72-4.04-1.61-4.04-1.61-.55-1.39-1.34-1.76-1.34-1.76-1.08-.74.09-.73.09-.73 1.2.09 1.84 1.24 1.84 1.24 1.07 1.83 2.8 1.3 3.49 1 .1-.78.42-1.31.76-1.61-2.67-.3-5.47-1.33-5.47-5.93 0-1.31.47-2.38 1.24-3.22-.14-.3-.54-1.52.1-3.18 0 0 1.01-.32 3.3 1.23a11.5 11.5 0 0 1 6.02 0c2.28-1.55 3.29-1.23 3.29-1.23.64 1.66.24 2.88.12 3.18a4.65 4.65 0 0 1 1.23 3.22c0 4.61-2.8 5.63-5.48 5.92.42.36.81 1.1.81 2.22v3.29c0 .31.2.69.82.57A12 12 0 0 0 12 .3"
    />
  ),
};

/** The logo of a service that calls of tools go to: "orvo" for the program's own tools, a plug for one it doesn't know. */
export function ServiceMark({ service, className }: { service: string; className?: string }) {
  // The caller's classes come after the default size and go to whichever of the three pictures is
  // drawn.
  const look = cn('size-4 shrink-0', className);
  if (service === 'orvo') return <img src="/icon.svg" alt="" className={look} />;
  // Only the table's own keys count. A plain lookup of an id such as "constructor" would find what
  // objects inherit, and the plug would not appear.
  const logo = Object.hasOwn(LOGOS, service) ? LOGOS[service] : undefined;
  if (!logo) return <Plug aria-hidden className={cn('text-muted-foreground', look)} />;
  // A new logo has to be drawn on this 24 by 24 grid, as the frame doesn't scale to its contents.
  // The frame is hidden from screen readers, so the service's name has to stand in text nearby.
  return (
    <svg viewBox="0 0 24 24" aria-hidden="true" className={look}>
      {logo}
    </svg>
  );
}
