import type { DesktopSession } from '../../tests/desktop-session.ts';
import type { Figure } from '../figures.ts';

/** Each file beside this one exports one as `measure`. */
export type Benchmark = (tools: {
  /** A desktop of the benchmark's own. */
  session: DesktopSession;
  print: (figure: Figure) => void;
}) => Promise<void>;

/** Thrown by a benchmark that lacks something on this machine; the message says what. */
export class CannotMeasure extends Error {}

/** The middle one: a single slow run of a busy machine doesn't move it. */
export function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
}

/** Of two that were measured in turns: the middle one of the pairs' ratios. */
export const medianRatio = (ours: readonly number[], others: readonly number[]): number =>
  median(ours.map((value, run) => value / (others[run] ?? Number.NaN)));

export function percentile(values: readonly number[], part: number): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length * part)] ?? Number.NaN;
}
