/** A menu's search field takes a moment to get the focus; what is typed until then belongs to it. */
let typedAhead = '';

export function addTypedAhead(text: string): void {
  typedAhead += text;
}

export function takeTypedAhead(): string {
  const text = typedAhead;
  typedAhead = '';
  return text;
}
