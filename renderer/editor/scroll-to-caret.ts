import { RangeApi, type SlateEditor } from 'platejs';

/**
 * Scrolls as far as it takes to see what is being written. The editor's own way knows nothing of the controls that float
 * over a note, for which its scroller keeps room (`scroll-padding`): the last line would be typed behind them.
 */
export function scrollToCaret(editor: SlateEditor, range: Range): void {
  const caret = caretOf(editor, range);
  let { top, bottom, left, right } = caret.getBoundingClientRect();
  // At some line breaks the browser knows no place.
  if (top === bottom) return;
  for (let element = caret.startContainer.parentElement; element; element = element.parentElement) {
    const isHigh = element.scrollHeight > element.clientHeight;
    if (!isHigh && element.scrollWidth <= element.clientWidth) continue;
    const style = getComputedStyle(element);
    if (!/auto|scroll/.test(style.overflowX + style.overflowY)) continue;
    const view = element.getBoundingClientRect();
    const highest = view.top + lengthOf(style.scrollPaddingTop);
    const lowest = Math.max(view.bottom - lengthOf(style.scrollPaddingBottom), highest + bottom - top);
    const { scrollTop, scrollLeft } = element;
    element.scrollBy({
      top: wayInto(top, bottom, highest, lowest),
      left: wayInto(left, right, view.left, view.left + element.clientWidth),
      behavior: 'instant',
    });
    const [down, aside] = [element.scrollTop - scrollTop, element.scrollLeft - scrollLeft];
    [top, bottom, left, right] = [top - down, bottom - down, left - aside, right - aside];
  }
}

/** Where a selection is being extended. */
function caretOf(editor: SlateEditor, range: Range): Range {
  const { selection } = editor;
  const isBackward = selection !== null && RangeApi.isBackward(selection);
  // The end of a wholly selected line is the start of the next one, which needn't be seen.
  const seen = selection && !isBackward && editor.api.unhangRange(selection);
  const isOther = seen && !RangeApi.equals(seen, selection);
  const caret = (isOther && editor.api.toDOMRange(seen)) || range.cloneRange();
  caret.collapse(isBackward);
  return caret;
}

const lengthOf = (value: string) => Number.parseFloat(value) || 0;

function wayInto(start: number, end: number, from: number, to: number): number {
  if (start < from) return start - from;
  return end > to ? end - to : 0;
}
