/*
 * Draws a session's progress as a row of equal cells, coloured by how each question went, and
 * gives the number of answered questions as the value of the progress bar. It keeps no state of
 * its own; the caller passes everything in.
 */
import { cn } from '#renderer/kit/class-names.ts';
import type { QuestionProgress } from './session-state.ts';

const COLORS: Readonly<Record<QuestionProgress, string>> = {
  pending: 'bg-foreground/15',
  correct: 'bg-success',
  partial: 'bg-warning',
  wrong: 'bg-destructive',
};

/** One cell for each question; the current one stands out. */
export function StudyProgressCells({
  states,
  current,
  label,
}: {
  states: readonly QuestionProgress[];
  /**
   * A place in states, not a question's index in the quiz; null highlights no cell.
   */
  current: number | null;
  label: string;
}) {
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={states.length}
      aria-valuenow={states.filter((state) => state !== 'pending').length}
      className="flex h-2 items-center gap-1"
    >
      {states.map((state, position) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its place
          key={position}
          className={cn(
            'h-1 flex-1 rounded-full transition-[height,background-color]',
            COLORS[state],
            position === current && 'h-2',
            position === current && state === 'pending' && 'bg-foreground',
          )}
        />
      ))}
    </div>
  );
}
