import { type ReactNode, useState } from 'react';

/** A text in a desk. What stands at its end is always in sight, and no line can be read under it. */
export function DeskText({ children }: { children: (controlsPlace: HTMLElement | null) => ReactNode }) {
  const [controls, setControls] = useState<HTMLElement | null>(null);
  return (
    <div className="flex min-h-full flex-col px-5 pt-3 pb-2">
      <div className="flex-1">{children(controls)}</div>
      <div
        ref={setControls}
        // The desk keeps the line that is written clear of it.
        data-over-text
        className="sticky bottom-0 z-10 -mx-3 -mb-2 flex justify-center bg-card py-2 empty:hidden"
      />
    </div>
  );
}
