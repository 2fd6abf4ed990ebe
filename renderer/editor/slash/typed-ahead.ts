/** A field that opens in the text takes a moment to get the focus; what is typed until then belongs to it. */
let typedAhead: string[] | undefined;

export function expectTypedAhead(): void {
  typedAhead = [];
}

/** `key`: a letter, or the name of another key. False when no field is opening. */
export function addTypedAhead(key: string): boolean {
  typedAhead?.push(key);
  return typedAhead !== undefined;
}

/** The letters up to the first other key, and what came from there on. */
export function takeTypedAhead(): { text: string; keys: string[] } {
  const typed = typedAhead ?? [];
  typedAhead = undefined;
  const end = typed.findIndex((key) => key.length > 1);
  const letters = end === -1 ? typed : typed.slice(0, end);
  return { text: letters.join(''), keys: end === -1 ? [] : typed.slice(end) };
}
