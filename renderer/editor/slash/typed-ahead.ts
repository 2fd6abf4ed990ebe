/** A field that opens in the text takes a moment to get the focus; what is typed until then belongs to it. */
let typedAhead: string | undefined;

export function expectTypedAhead(): void {
  typedAhead = '';
}

/** False when no field is opening. */
export function addTypedAhead(text: string): boolean {
  if (typedAhead === undefined) return false;
  typedAhead += text;
  return true;
}

export function takeTypedAhead(): string {
  const text = typedAhead ?? '';
  typedAhead = undefined;
  return text;
}
