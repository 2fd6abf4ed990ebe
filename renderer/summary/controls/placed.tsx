import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';

/** A place on the page for controls: undefined is where they stand, null one that isn't there (yet). */
export type Place = HTMLElement | null | undefined;

export function Placed({ place, children }: { place: Place; children: ReactNode }) {
  if (place === undefined) {
    return <div className="sticky bottom-4 z-10 mx-auto flex w-fit justify-center">{children}</div>;
  }
  return place && createPortal(children, place);
}
