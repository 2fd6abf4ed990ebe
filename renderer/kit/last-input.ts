/** What the user pressed last: a key, or a pointer's button. */
let last: string | undefined;

const POINTER = 'pointer';

/** How many presses at one place, quickly one after the other, the last one ended. */
let presses = 0;

if (typeof window !== 'undefined') {
  window.addEventListener('pointerdown', () => (last = POINTER), true);
  window.addEventListener('mousedown', ({ detail }) => (presses = detail), true);
  window.addEventListener(
    'keydown',
    ({ key }) => {
      last = key;
      presses = 0;
    },
    true,
  );
}

/** Focus returns to a menu's button only after keys. */
export function lastInputWasPointer(): boolean {
  return last === POINTER;
}

/** The second press of a double click, for one. */
export function lastPressWasRepeated(): boolean {
  return presses > 1;
}

export function lastInputWasTab(): boolean {
  return last === 'Tab';
}

/** Whether the user went from one element to the next with the keyboard. */
export function lastInputMovedFocus(): boolean {
  return lastInputWasTab() || Boolean(last?.startsWith('Arrow'));
}
