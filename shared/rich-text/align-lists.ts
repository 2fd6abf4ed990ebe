/** Above it, finding what stayed would take too long; only what both lists begin and end with is then found. */
const MAX_COMPARISONS = 4_000_000;

/** Whether more may stay of two lists than `alignLists` finds. */
export const areTooLong = (oldLength: number, newLength: number) => oldLength * newLength > MAX_COMPARISONS;

/** Pairs of places at which two lists hold the same, in order: as many as there can be. */
export function alignLists(
  oldLength: number,
  newLength: number,
  isSame: (oldIndex: number, newIndex: number) => boolean,
): [number, number][] {
  const pairs: [number, number][] = [];
  let start = 0;
  while (start < oldLength && start < newLength && isSame(start, start)) pairs.push([start, start++]);
  let [oldEnd, newEnd] = [oldLength, newLength];
  const tail: [number, number][] = [];
  while (oldEnd > start && newEnd > start && isSame(oldEnd - 1, newEnd - 1)) tail.push([--oldEnd, --newEnd]);

  const [rows, columns] = [oldEnd - start, newEnd - start];
  if (!areTooLong(rows, columns)) {
    // How many parts two rests have in common, in order.
    const common = new Uint16Array((rows + 1) * (columns + 1));
    const at = (row: number, column: number) => row * (columns + 1) + column;
    for (let row = rows - 1; row >= 0; row--) {
      for (let column = columns - 1; column >= 0; column--) {
        common[at(row, column)] = isSame(start + row, start + column)
          ? (common[at(row + 1, column + 1)] as number) + 1
          : Math.max(common[at(row + 1, column)] as number, common[at(row, column + 1)] as number);
      }
    }
    for (let row = 0, column = 0; row < rows && column < columns; ) {
      if (isSame(start + row, start + column)) pairs.push([start + row++, start + column++]);
      else if ((common[at(row + 1, column)] as number) >= (common[at(row, column + 1)] as number)) row++;
      else column++;
    }
  }
  return [...pairs, ...tail.reverse()];
}
