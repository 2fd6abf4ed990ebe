import type { SummaryRequest } from '#bridge/contract/note-components.ts';
import { safeBroadcast } from '#bridge/server/events.ts';
import type { SummaryStartResult, SummaryStreamEvents } from '#shared/notes/summary.ts';

/**
 * Summaries that a language model writes from what a note holds. No model is connected yet, so none can start.
 */
export interface SummaryRun {
  readonly result: SummaryStartResult;
  /** Settles when the summary has ended; never fails. */
  readonly completion: Promise<{ saved: boolean }>;
}

export type EmitSummaryEvent = <Kind extends keyof SummaryStreamEvents>(
  kind: Kind,
  payload: SummaryStreamEvents[Kind],
) => void;

/** Fails with the reason when the summary can't begin. */
export async function startNoteSummary(
  _request: SummaryRequest,
  _options: { emit: EmitSummaryEvent; automatic?: boolean; signal?: AbortSignal },
): Promise<SummaryRun> {
  throw new Error('No language model is available');
}

/** Asks once on this device whether recordings shall be summarised by themselves. */
export async function offerAutoSummary(_noteId: string): Promise<void> {}

export function dismissSummaryDoneNotification(_noteId: string): void {}

const emit: EmitSummaryEvent = (kind, payload) => safeBroadcast(`noteComponents:${kind}`, payload as never);

/** Starts a summary that a window asked for; every window sees it being written. */
export async function streamNoteSummary(request: SummaryRequest): Promise<SummaryStartResult> {
  const { result, completion } = await startNoteSummary(request, { emit });
  completion
    .then(({ saved }) => (saved ? offerAutoSummary(request.noteId) : undefined))
    .catch((error) => console.error('[Summary] The automatic summary could not be offered:', error));
  return result;
}
