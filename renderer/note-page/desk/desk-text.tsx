import { type ReactNode, useState } from 'react';

/** A text in a desk. What floats over its end is always in sight, and below its last line where that is. */
export function DeskText({ children }: { children: (controlsPlace: HTMLElement | null) => ReactNode }) {
  const [controls, setControls] = useState<HTMLElement | null>(null);
  return (
    <div className="flex min-h-full flex-col px-5 pt-3 pb-2">
      <div className="flex-1">{children(controls)}</div>
      <div
        ref={setControls}
        // The desk keeps the line that is written clear of it.
        data-over-text
        className="pointer-events-none sticky bottom-2 z-10 flex justify-center pt-3 empty:hidden"
      />
    </div>
  );
}
