/** Any whole number between the first and the last is a size; the list is for stepping. */
export const TEXT_FONT_SIZES = [6, 8, 10, 12, 14, 16, 18, 20, 24, 28, 32, 40, 48, 64, 72, 96] as const;
export const MIN_TEXT_FONT_SIZE = 6;
export const MAX_TEXT_FONT_SIZE = 96;
export const DEFAULT_TEXT_FONT_SIZE = 12;

/**
 * Rounds before it limits: 11.6 becomes 12, 200 becomes 96 and 2 becomes 6.
 */
export function clampTextFontSize(size: number): number {
  return Math.min(MAX_TEXT_FONT_SIZE, Math.max(MIN_TEXT_FONT_SIZE, Math.round(size)));
}

/**
 * The size needn't be in the list: 13 goes up to 14 and down to 12. Past either end it stays at
 * the limit, and a step of 0 goes down.
 */
export function stepTextFontSize(size: number, step: number): number {
  return step > 0
    ? (TEXT_FONT_SIZES.find((listed) => listed > size) ?? MAX_TEXT_FONT_SIZE)
    : (TEXT_FONT_SIZES.findLast((listed) => listed < size) ?? MIN_TEXT_FONT_SIZE);
}

type KeyPress = Pick<KeyboardEvent, 'code' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>;

export function getTextFontSizeShortcutStep(press: KeyPress): 1 | -1 | undefined {
  if (!(press.ctrlKey || press.metaKey) || !press.shiftKey || press.altKey) return undefined;
  // The position of the key counts, since Shift changes the character that it types.
  if (press.code === 'Period') return 1;
  if (press.code === 'Comma') return -1;
  return undefined;
}
