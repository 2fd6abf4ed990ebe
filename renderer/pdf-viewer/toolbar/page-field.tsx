/*
 * A small input that shows the current page until the user types, then holds the draft until the
 * field is left. A valid number goes to onPage, limited to the pages there are.
 */
import { useState } from 'react';

/** The page on screen, which can be typed. */
export function PageField({
  page,
  pageCount,
  label,
  onPage,
}: {
  page: number;
  pageCount: number;
  label: string;
  onPage: (page: number) => void;
}) {
  // Undefined means that nothing is being typed, so the field follows `page`; an empty string is a
  // field that was cleared.
  const [typed, setTyped] = useState<string>();
  // Runs on blur, which Enter brings about too. Of 40 pages, 250 goes to 40 and 0 to 1; an emptied
  // field changes nothing.
  const finish = () => {
    const wanted = Number(typed);
    if (typed && Number.isInteger(wanted)) onPage(Math.min(Math.max(1, wanted), pageCount));
    setTyped(undefined);
  };
  return (
    <span className="flex shrink-0 items-center gap-1 text-muted-foreground text-xs tabular-nums">
      <input
        aria-label={label}
        inputMode="numeric"
        value={typed ?? String(page)}
        disabled={pageCount === 0}
        onChange={(event) => setTyped(event.target.value.replace(/\D/g, ''))}
        onFocus={(event) => event.target.select()}
        onBlur={finish}
        onKeyDown={(event) => {
          if (event.key === 'Escape') setTyped(undefined);
          if (event.key === 'Enter' || event.key === 'Escape') event.currentTarget.blur();
        }}
        className="h-6 w-9 rounded-md border border-input bg-background text-center text-foreground outline-none focus-visible:ring-2 focus-visible:ring-ring dark:bg-input/15"
      />
      <span>/ {pageCount}</span>
    </span>
  );
}
