/** How far the wide digits and Latin letters lie behind the plain ones. */
const DISTANCE = 'Ａ'.charCodeAt(0) - 'A'.charCodeAt(0);

/** Japanese input methods write wide digits and Latin letters; to a search they are the plain ones. */
export function narrowWideLetters(text: string): string {
  return text.replace(/[０-９Ａ-Ｚａ-ｚ]/g, (letter) => String.fromCharCode(letter.charCodeAt(0) - DISTANCE));
}
