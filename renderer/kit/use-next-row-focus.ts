import { type FocusEvent, type RefObject, useEffect, useRef } from 'react';
import { lastInputWasPointer } from './last-input.ts';
import { isInOverlay, whenFocusIsFree } from './return-focus.ts';

/** What the keyboard can come to in a row. */
const CONTROL = 'button, [tabindex="0"]';

/**
 * When the row that has the keyboard is deleted or goes elsewhere, the keyboard goes on from the one in its place. The
 * element of each row that is drawn tells its place as `data-index`.
 */
export function useNextRowFocus(rows: readonly { key: string }[], list: RefObject<HTMLElement | null>) {
  const current = useRef<{ key: string; index: number } | null>(null);
  const stopWaiting = useRef(() => {});
  useEffect(() => () => stopWaiting.current(), []);
  useEffect(() => {
    const gone = current.current;
    if (!gone) return;
    const index = rows.findIndex(({ key }) => key === gone.key);
    if (index !== -1) {
      current.current = { key: gone.key, index };
      return;
    }
    current.current = null;
    if (lastInputWasPointer()) return;
    stopWaiting.current();
    // Not ended by the next change of the rows: it often follows at once, while the question still fades.
    stopWaiting.current = whenFocusIsFree(() => {
      const drawn = [...(list.current?.querySelectorAll<HTMLElement>('[data-index]') ?? [])];
      const reachable = drawn.filter((row) => row.querySelector(CONTROL));
      const next = reachable.find((row) => Number(row.dataset.index) >= gone.index) ?? reachable.at(-1);
      next?.querySelector<HTMLElement>(CONTROL)?.focus();
    });
  }, [rows, list]);

  return {
    onFocus({ target }: FocusEvent<HTMLElement>) {
      const index = Number(target.closest<HTMLElement>('[data-index]')?.dataset.index);
      const row = rows[index];
      if (row) current.current = { key: row.key, index };
    },
    onBlur({ relatedTarget }: FocusEvent<HTMLElement>) {
      // A menu or a question about the row hands the focus back.
      if (relatedTarget && !isInOverlay(relatedTarget)) current.current = null;
    },
  };
}
