/** How far the wide digits and Latin letters lie behind the plain ones. */
const DISTANCE = 'Ａ'.charCodeAt(0) - 'A'.charCodeAt(0);

/**
 * What searches compare. Some systems write accents and Korean syllables as several characters, and Japanese input
 * methods write wide digits and Latin letters.
 */
export function foldSearchText(text: string): string {
  return text
    .normalize('NFC')
    .toLowerCase()
    .replace(/[０-９ａ-ｚ]/g, (letter) => String.fromCharCode(letter.charCodeAt(0) - DISTANCE));
}
