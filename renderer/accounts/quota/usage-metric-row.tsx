/*
 * Draws one line for an allowance from values that the caller has already loaded; it asks for
 * nothing itself.
 */
import { Progress } from '#renderer/kit/progress.tsx';
import { UsageRemaining } from './usage-remaining.tsx';

/** One allowance, with a bar while it is limited. Without `unavailableLabel` an unknown one isn't shown at all. */
export function UsageMetricRow({
  label,
  isFree,
  percentage,
  unlimitedLabel,
  unavailableLabel,
}: {
  label: string;
  isFree: boolean;
  /**
   * Null means unknown. 0 is a known value and still gets its bar, which is why the checks compare
   * with null.
   */
  percentage: number | null;
  unlimitedLabel: string;
  unavailableLabel?: string;
}) {
  // A null matters only while `isFree` is set: otherwise the row shows `unlimitedLabel`, whatever
  // the percentage.
  if (isFree && percentage === null) {
    if (!unavailableLabel) return null;
    return (
      <div className="text-muted-foreground text-sm">
        <p>{label}</p>
        <p className="text-xs">{unavailableLabel}</p>
      </div>
    );
  }
  return (
    <div className="grid gap-2 text-sm">
      <div className="flex justify-between gap-4">
        <span>{label}</span>
        <span className="text-muted-foreground tabular-nums">
          {isFree ? <UsageRemaining percentage={percentage} isFree /> : unlimitedLabel}
        </span>
      </div>
      {isFree && percentage !== null && <Progress value={percentage} label={label} />}
    </div>
  );
}
