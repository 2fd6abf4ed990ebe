export type RevealDirection = 'start' | 'end' | 'center';

/** Which of the text's characters shows next when `revealed` do already. */
export function nextRevealedPosition(
  length: number,
  revealed: ReadonlySet<number>,
  direction: RevealDirection,
): number {
  const count = revealed.size;
  if (direction === 'end') return length - 1 - count;
  if (direction !== 'center') return count;
  const middle = Math.floor(length / 2);
  const offset = Math.floor(count / 2);
  const candidate = count % 2 === 0 ? middle + offset : middle - offset - 1;
  if (candidate >= 0 && candidate < length && !revealed.has(candidate)) return candidate;
  for (let position = 0; position < length; position++) if (!revealed.has(position)) return position;
  return 0;
}

function shuffle(characters: string[]): string[] {
  for (let last = characters.length - 1; last > 0; last--) {
    const other = Math.floor(Math.random() * (last + 1));
    [characters[last], characters[other]] = [characters[other] as string, characters[last] as string];
  }
  return characters;
}

/** The text with other characters in place of those that don't show yet. Blanks stay, so words keep their shape. */
export function scramble(
  text: readonly string[],
  revealed: ReadonlySet<number>,
  characters: string | 'own',
): string[] {
  const isHidden = (character: string, position: number) => character !== ' ' && !revealed.has(position);
  const own = characters === 'own' ? shuffle(text.filter(isHidden)) : null;
  return text.map((character, position) => {
    if (!isHidden(character, position)) return character;
    return own ? (own.pop() as string) : (characters[Math.floor(Math.random() * characters.length)] ?? '');
  });
}
