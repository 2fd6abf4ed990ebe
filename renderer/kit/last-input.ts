/** Whether the user's last press was with a pointer, not a key: focus returns to a menu's button only after keys. */
let pointer = false;

if (typeof window !== 'undefined') {
  window.addEventListener('pointerdown', () => (pointer = true), true);
  window.addEventListener('keydown', () => (pointer = false), true);
}

export function lastInputWasPointer(): boolean {
  return pointer;
}
