/** The code that a key carries while an input method composes text. Older ones tell it by nothing else. */
const COMPOSING_KEY_CODE = 229;

/** Whether a key belongs to a syllable that is still being composed. */
export function isComposing({ isComposing, keyCode }: KeyboardEvent): boolean {
  return isComposing || keyCode === COMPOSING_KEY_CODE;
}
