import type { DesktopSession } from '../../tests/desktop-session.ts';

/** Each file beside this one exports one as `measure`. */
export type Benchmark = (tools: {
  /** A desktop of the benchmark's own. */
  session: DesktopSession;
  /** Prints one figure as one line. */
  print: (name: string, value: number, unit: string) => void;
}) => Promise<void>;

/** The middle one: a single slow run of a busy machine doesn't move it. */
export function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
}

export function percentile(values: readonly number[], part: number): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length * part)] ?? Number.NaN;
}
