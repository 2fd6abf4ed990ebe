/*
 * Sends product events for summaries that failed or were cancelled, each with the same base fields
 * and the time the run took.
 */
import { trackProductEvent } from '#renderer/foundation/analytics.ts';
import { classifyAnalyticsError } from '#shared/analytics-error.ts';

/** What statistics tell of a summary that didn't come to its end. */
export interface SummaryReportContext {
  noteId: string;
  /** It replaces an earlier summary. */
  isRegenerate: boolean;
  model: string;
  startedAtMs: number;
}

export function elapsedMilliseconds({ startedAtMs }: SummaryReportContext): number {
  // The system clock can be set back during a run, so a negative span counts as 0.
  return Math.max(0, Date.now() - startedAtMs);
}

export function trackSummaryFailure(context: SummaryReportContext, stage: string, error: unknown): void {
  // Nobody waits for the event. The error itself isn't sent, just what `classifyAnalyticsError`
  // makes of it.
  void trackProductEvent('summary_failed', {
    ...describe(context),
    stage,
    error_kind: classifyAnalyticsError(error),
  });
}

export function trackSummaryCancellation(context: SummaryReportContext, outputCharacters: number): void {
  void trackProductEvent('summary_cancelled', { ...describe(context), output_characters: outputCharacters });
}

function describe(context: SummaryReportContext) {
  return {
    note_id: context.noteId,
    is_regenerate: context.isRegenerate,
    model: context.model,
    latency_ms: elapsedMilliseconds(context),
  };
}
