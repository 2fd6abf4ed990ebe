/** A text with at most `longest` characters; a longer one ends in the mark. */
export function cutText(text: string, longest: number, mark = '…'): string {
  if (text.length <= longest) return text;
  // Half an emoji at the end would show as a broken character.
  return text.slice(0, longest - mark.length).replace(/[\uD800-\uDBFF]$/, '') + mark;
}
