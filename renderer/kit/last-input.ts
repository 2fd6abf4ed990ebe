/** What the user pressed last: a key, or a pointer's button. */
let last: string | undefined;

const POINTER = 'pointer';

if (typeof window !== 'undefined') {
  window.addEventListener('pointerdown', () => (last = POINTER), true);
  window.addEventListener('keydown', ({ key }) => (last = key), true);
}

/** Focus returns to a menu's button only after keys. */
export function lastInputWasPointer(): boolean {
  return last === POINTER;
}

export function lastInputWasTab(): boolean {
  return last === 'Tab';
}

/** Whether the user went from one element to the next with the keyboard. */
export function lastInputMovedFocus(): boolean {
  return lastInputWasTab() || Boolean(last?.startsWith('Arrow'));
}
