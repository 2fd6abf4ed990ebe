/** Small models fall into circles: they write the same sentence, or the next number of the same list, until they are stopped. */

/** Less than this somebody may have asked for, or a table may need it. */
const MIN_LENGTH = 2000;
const MIN_TIMES = 4;
/** Of what comes again. */
const MAX_PERIOD = 1500;

/** Whether a text ends in a circle. Numbers count as alike. */
export function repeatsItself(text: string): boolean {
  const end = [...text.slice(-2 * MIN_TIMES * MAX_PERIOD).replace(/\d+/g, '0')].reverse();
  // For each length of the end: how much of its beginning stands at its end again. What is between is the period.
  const again = [0];
  for (let length = 1, common = 0; length < end.length; length++) {
    while (common > 0 && end[length] !== end[common]) common = again[common - 1] ?? 0;
    if (end[length] === end[common]) common++;
    again.push(common);
    const period = length + 1 - common;
    if (period <= MAX_PERIOD && length + 1 >= Math.max(MIN_LENGTH, MIN_TIMES * period)) return true;
  }
  return false;
}
