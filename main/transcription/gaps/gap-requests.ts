import { safeBroadcast } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { listTranscriptGaps, updateTranscriptGap } from '#main/notes/transcripts/transcript-gaps.ts';
import { resolveTranscriptionApiEnabled } from '#main/speech/transcription-mode.ts';
import type { TranscriptGaps } from '#shared/recording/transcript-gap-notice.ts';
import type { GapRequest, TranscriptGapFiller, TranscriptGapFillHooks } from './gap-filler.ts';

/** What others ask about the parts of recordings that aren't written down, and have done about them. */

let hooks: TranscriptGapFillHooks | null = null;
let filler: Promise<TranscriptGapFiller> | null = null;

/** Loaded with the first gap: a start has no time for it, and most notes have none. */
function loadFiller(own: TranscriptGapFillHooks): Promise<TranscriptGapFiller> {
  filler ??= import('./gap-filler.ts').then(({ TranscriptGapFiller: Filler }) => new Filler(own));
  return filler;
}

export function configureTranscriptGapFill(given: TranscriptGapFillHooks): void {
  hooks = given;
  filler = null;
}

function request(wanted: GapRequest): void {
  if (!hooks) return;
  const accountId = hooks.selectedAccountId();
  loadFiller(hooks)
    .then((loaded) => loaded.request(accountId, wanted))
    .catch((error) => console.error('[TranscriptGapFill] Nothing can be filled:', error));
}

/** A recording has left it. On the device it waits for the user. */
export function fillTranscriptGapAtStop(gapId: string): void {
  request({ gapId });
}

export function fillTranscriptGapsForUser(noteId: string): void {
  request({ noteId });
}

/** Another account is on screen. */
export async function interruptTranscriptGapFill(): Promise<void> {
  await (await filler)?.leaveAccount();
}

/** When Orvo quits. */
export async function stopTranscriptGapFill(): Promise<void> {
  await (await filler)?.giveWay();
}

/** The notes of an account open once its user has signed in again, which is what these gaps asked for. */
export async function forgetSignInWaits(): Promise<void> {
  if (!getAccountOperationContext()?.accountId) return;
  for (const { id, noteId, wait } of await listTranscriptGaps()) {
    if (wait !== 'auth') continue;
    await updateTranscriptGap(id, { wait: null });
    safeBroadcast('transcriptGaps:changed', { noteId });
  }
}

export async function getTranscriptGapState(noteId: string): Promise<TranscriptGaps> {
  const gaps = await listTranscriptGaps(noteId);
  if (gaps.length === 0) return { gaps: [], progress: null, wait: null };
  const progress = (await filler)?.progressFor(noteId) ?? null;
  const wait = resolveTranscriptionApiEnabled() ? gaps.find((gap) => gap.wait)?.wait : 'manual';
  return {
    gaps: gaps.map(({ startMs, endMs }) => ({ startMs, endMs })),
    progress,
    wait: progress === null ? (wait ?? null) : null,
  };
}

export function setupTranscriptGapHandlers(): void {
  createDomainHandlers('transcriptGaps', {
    getState: (_caller, noteId) => getTranscriptGapState(noteId),
    fill: (_caller, noteId) => fillTranscriptGapsForUser(noteId),
  });
}
