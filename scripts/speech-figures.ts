/** How well speech was heard, beside what was said. */

/** Numbers as words, spelling and punctuation are no faults of hearing. */
export function plainWords(text: string): string[] {
  // Commas inside numbers go before digits become words, so 1,200 reads "one thousand two
  // hundred"; apostrophes vanish before other signs turn into blanks, so "don't" stays one word.
  return text
    .toLowerCase()
    .replaceAll(/(\d),(\d)/g, '$1$2')
    .replaceAll(/colour/g, 'color')
    .replaceAll(/metre/g, 'meter')
    .replaceAll(/\d+/g, (digits) => ` ${numberInWords(Number(digits))} `)
    .replaceAll("'", '')
    .replaceAll(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
    .split(' ');
}

const SMALL =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(
    ' ',
  );
/**
 * The tens digit is the index; the first two only fill places, since numbers under 20 come from
 * SMALL.
 */
const TENS = 'zero ten twenty thirty forty fifty sixty seventy eighty ninety'.split(' ');

function numberInWords(value: number): string {
  for (const [size, name] of [
    [1_000_000, 'million'],
    [1000, 'thousand'],
    [100, 'hundred'],
  ] as const) {
    // Sizes fall, so the largest that fits is taken: 1200 gives "one thousand", and its rest, 200,
    // "two hundred".
    if (value < size) continue;
    const rest = value % size;
    return `${numberInWords(Math.floor(value / size))} ${name}${rest ? ` ${numberInWords(rest)}` : ''}`;
  }
  if (value < 20) return SMALL[value] as string;
  return `${TENS[Math.floor(value / 10)]}${value % 10 ? ` ${SMALL[value % 10]}` : ''}`;
}

/** Words added, lost or replaced, by words said. */
export function wordErrorRate(said: string, heard: string): number {
  const from = plainWords(said);
  const to = plainWords(heard);
  // Before any said word, each heard one counts as added: 0, 1, 2 and so on.
  let above = Array.from({ length: to.length + 1 }, (_, column) => column);
  from.forEach((word, row) => {
    const line = [row + 1];
    to.forEach((other, column) => {
      const replaced = (above[column] as number) + (word === other ? 0 : 1);
      // The cheapest of keeping or replacing, losing the said word, and adding the heard one.
      line.push(Math.min(replaced, (above[column + 1] as number) + 1, (line[column] as number) + 1));
    });
    above = line;
  });
  // Can exceed 1: one word said and three different ones heard give 3.
  return (above.at(-1) as number) / from.length;
}
