/** Three lines fill one after the other, each over a third of the way. */
export const lineFill = (progress: number, line: number): number =>
  Math.min(Math.max(3 * progress - line, 0), 1);
