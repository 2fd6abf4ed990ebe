import { type ReactNode, useState } from 'react';
import { Scroller } from '#renderer/kit/scroller.ts';

/** A page of notes: a column in the middle that scrolls, below a bar that stays. */
export function Page({
  bar,
  bottomSpace = 48,
  children,
}: {
  bar?: ReactNode;
  /** So that its end can be scrolled above what floats there. */
  bottomSpace?: number;
  children: ReactNode;
}) {
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  return (
    <div className="flex h-full flex-col">
      {bar && <div className="flex h-11 shrink-0 items-center px-4">{bar}</div>}
      <div
        ref={setScroller}
        className="min-h-0 flex-1 overflow-y-auto [scrollbar-gutter:stable_both-edges]"
        // The row that the keyboard comes to shows above it too.
        style={{ scrollPaddingBottom: bottomSpace }}
      >
        <div
          className="mx-auto flex max-w-3xl flex-col gap-6 px-6 pt-8"
          style={{ paddingBottom: bottomSpace }}
        >
          <Scroller value={scroller}>{children}</Scroller>
        </div>
      </div>
    </div>
  );
}
