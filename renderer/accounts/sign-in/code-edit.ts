export const CODE_LENGTH = 6;

/** What became of the code, and which box goes on. */
export interface CodeEdit {
  code: string;
  box: number;
  /** Digits came in, so the code may be complete now. */
  isTyped: boolean;
}

const LAST_BOX = CODE_LENGTH - 1;
const digitsOf = (text: string) => text.replace(/\D/g, '').slice(0, CODE_LENGTH);

/** One digit takes the place of the box's own; several go into this box and those after it. */
export function typeDigits(code: string, box: number, text: string): CodeEdit | null {
  const digits = digitsOf(text);
  if (!digits) return null;
  // There are no gaps: what is written past the end lands at the end.
  const at = Math.min(box, code.length);
  const next = (code.slice(0, at) + digits + code.slice(at + digits.length)).slice(0, CODE_LENGTH);
  return { code: next, box: Math.min(box + digits.length, LAST_BOX), isTyped: true };
}

/** A pasted code is meant whole, whichever box has the focus. */
export function pasteDigits(text: string): CodeEdit | null {
  const code = digitsOf(text);
  return code ? { code, box: code.length - 1, isTyped: true } : null;
}

/** The digit of this box, or of the one before when it is empty; later ones move up. */
export function removeDigit(code: string, box: number): CodeEdit | null {
  const removed = box < code.length ? box : box - 1;
  if (removed < 0) return null;
  return { code: code.slice(0, removed) + code.slice(removed + 1), box: removed, isTyped: false };
}
