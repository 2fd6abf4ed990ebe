import { type FocusEvent, type RefObject, useEffect, useRef } from 'react';
import { isInOverlay, whenFocusIsFree } from '../kit/return-focus.ts';

interface Line {
  key: string;
}

/** When the line that has the keyboard is deleted or goes elsewhere, the keyboard goes on from the one in its place. */
export function useNextLineFocus(lines: readonly Line[], list: RefObject<HTMLElement | null>) {
  const current = useRef<{ key: string; index: number } | null>(null);
  useEffect(() => {
    const gone = current.current;
    if (!gone) return;
    const index = lines.findIndex(({ key }) => key === gone.key);
    if (index !== -1) {
      current.current = { key: gone.key, index };
      return;
    }
    return whenFocusIsFree(() => {
      const drawn = [...(list.current?.querySelectorAll<HTMLElement>('[data-line]:has(button)') ?? [])];
      const next = drawn.find((line) => Number(line.dataset.line) >= gone.index) ?? drawn.at(-1);
      next?.querySelector('button')?.focus();
    });
  }, [lines, list]);

  return {
    onFocus({ target }: FocusEvent<HTMLElement>) {
      const index = Number(target.closest<HTMLElement>('[data-line]')?.dataset.line);
      const line = lines[index];
      if (line) current.current = { key: line.key, index };
    },
    onBlur({ relatedTarget }: FocusEvent<HTMLElement>) {
      // A menu or a question about the line hands the focus back.
      if (relatedTarget && !isInOverlay(relatedTarget)) current.current = null;
    },
  };
}
