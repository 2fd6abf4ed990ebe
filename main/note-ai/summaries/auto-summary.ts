/*
 * Writes a note's summary and its speakers' points in the background and broadcasts the outcome as
 * notices. A scheduled run first passes checks of the setting, transcript gaps, an existing
 * summary, the transcript and the model; a direct call skips these and only checks again for a
 * summary. Runs under way share one map of abort controllers, keyed by note, which prevents a
 * second run and lets cancelling reach the first. The offer to turn automatic summaries on is a
 * separate path, guarded by a stored flag.
 */
import { safeBroadcast } from '#bridge/server/events.ts';
import {
  getAccountOperationContext,
  runAccountBackgroundOperation,
} from '#main/database/operation-context.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { ModelManager } from '#main/models/downloads/model-manager.ts';
import { isQuotaExceededError, OrvoAIError } from '#main/models/failures/ai-error.ts';
import { orvoProvider } from '#main/models/provider.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { listTranscriptGaps } from '#main/notes/transcripts/transcript-gaps.ts';
import { classifyAnalyticsError, trackEvent } from '#main/telemetry/analytics.ts';
import { hasCode } from '#shared/coded-error.ts';
import { isLocalModelId } from '#shared/models/model-catalog.ts';
import { hasWrittenText } from '#shared/notes/note-memo.ts';
import type { AutoSummaryNotice } from '#shared/notes/summary.ts';
import { summaryContexts } from '#shared/texts/summary-texts.ts';
import { isTranscriptContentEmpty } from '#shared/transcript/text.ts';
import { generateNoteSpeakerSummaries } from '../speaker-summaries/speaker-summaries.ts';
import { isNoteSummaryRunning, startNoteSummary, summaryOperationKey } from './note-summary.ts';
import { buildAutoSummaryRequest, summaryModelId } from './summary-choices.ts';
import { emitSummaryEvent, SUMMARY_ABORTED } from './summary-writer.ts';

/**
 * Summaries without a window that asks for them: once a recording is written down, where the user wants that. What goes
 * wrong reaches the user as a notice.
 */

/** Automatic summaries under way, by their notes. */
const running = new Map<string, AbortController>();

/** What the user did explains them. */
const QUIET_ERRORS = [
  SUMMARY_ABORTED,
  'SUMMARY_ALREADY_RUNNING',
  'SUMMARY_CONTENT_CONFLICT',
  'SUMMARY_COMPONENT_MISSING',
] as const;

/**
 * Being generic makes the conditional type apply to each kind of notice by itself. A plain Omit on
 * the union would keep only the keys that all kinds share and lose such as `reason` and `error`.
 */
type Notice<Kind = AutoSummaryNotice> = Kind extends AutoSummaryNotice
  ? Omit<Kind, 'accountId' | 'noteId'>
  : never;

function tell(noteId: string, notice: Notice): void {
  const accountId = getAccountOperationContext()?.accountId ?? null;
  safeBroadcast('autoSummary:notice', { accountId, noteId, ...notice });
}

/** Once all that was recorded into a note is written down. Nobody has to wait for it. */
export function scheduleAutoSummary(noteId: string, { transcriptAdded = true } = {}): void {
  if (settingsStorage.get('settings', 'autoSummarizeAfterRecording') !== true) return;
  // Spares the look-ups but doesn't settle it: two calls in a row can both pass, as a run is
  // registered only later in summarizeInBackground.
  if (running.has(summaryOperationKey(noteId)) || isNoteSummaryRunning(noteId)) return;
  summarizeIfItMay(noteId, transcriptAdded).catch((error) =>
    console.error('[AutoSummary] Could not schedule a summary:', error),
  );
}

async function summarizeIfItMay(noteId: string, transcriptAdded: boolean): Promise<void> {
  // Asked again after the last one is filled.
  if ((await listTranscriptGaps(noteId)).length > 0) return;
  if (await hasSummary(noteId)) {
    // The user decides about replacing a summary, and is asked only if there is new transcript to
    // put into it.
    if (transcriptAdded) tell(noteId, { kind: 'resummarize' });
    return;
  }
  // An unusable model ends this without a notice, unlike a failure once the summary has been
  // requested.
  if (!(await hasTranscript(noteId)) || (await summaryModelUnavailable())) return;
  await summarizeInBackground(noteId, false);
}

/** After a summary that the user asked for. Nobody has to wait for it. */
export function offerAutoSummary(noteId: string): void {
  if (!isOfferNeeded()) return;
  offer(noteId).catch((error) => console.error('[AutoSummary] Could not offer auto-summary:', error));
}

function isOfferNeeded(): boolean {
  const { autoSummarizeAfterRecording, autoSummaryOfferAsked } = settingsStorage.getAll('settings');
  return autoSummarizeAfterRecording !== true && !autoSummaryOfferAsked;
}

async function offer(noteId: string): Promise<void> {
  // Checked again because another offer may have been made during the look-up. Nothing is awaited
  // between this check and setting the flag, so two offers at once give one notice.
  if (!(await hasTranscript(noteId)) || !isOfferNeeded()) return;
  settingsStorage.set('settings', 'autoSummaryOfferAsked', true);
  tell(noteId, { kind: 'offer' });
}

/** Never fails. */
export async function summarizeInBackground(noteId: string, replaceExisting: boolean): Promise<void> {
  const key = summaryOperationKey(noteId);
  // No await may come between this check and the entry in the map, or two callers could both
  // start.
  if (running.has(key)) return;
  const controller = new AbortController();
  running.set(key, controller);
  try {
    await runAccountBackgroundOperation(() => summarize(noteId, replaceExisting, controller.signal));
  } catch (error) {
    console.error('[AutoSummary] Summary did not run:', error);
  } finally {
    // After a cancellation a new run may already stand under this key. The old one, ending late,
    // must not remove that entry, or the new run could no longer be cancelled.
    if (running.get(key) === controller) running.delete(key);
  }
}

/** As when a recording starts: there will be more to summarise. */
export function cancelAutoSummary(noteId: string): void {
  const key = summaryOperationKey(noteId);
  running.get(key)?.abort();
  // Removed at once, so that a new run can start while the aborted one is still winding up.
  running.delete(key);
}

/** Whoever leaves an account would else wait for them. */
export function cancelAutomaticSummaries(): void {
  for (const controller of running.values()) controller.abort();
  running.clear();
}

async function summarize(noteId: string, replaceExisting: boolean, signal: AbortSignal): Promise<void> {
  if (isNoteSummaryRunning(noteId)) return;
  const isRegenerate = await hasSummary(noteId);
  // Looked up anew, since a summary may have appeared after the scheduling checks, and direct
  // callers haven't made them.
  if (isRegenerate && !replaceExisting) return;
  // A run cancelled during the look-ups ends here, before any event is tracked or request sent.
  if (!(await noteExists(noteId)) || signal.aborted) return;

  const request = buildAutoSummaryRequest(noteId);
  const about = { note_id: noteId, is_regenerate: isRegenerate, model: summaryModelId(), automatic: true };
  trackEvent('summary_requested', { ...about, contexts: summaryContexts(request) });
  const startedAt = Date.now();
  // Both requests run side by side. writeSummary returns its failures as values, so a failed
  // summary doesn't cut the wait for the speakers short. The measured time is that of the slower
  // one: 4 s and 6 s give 6000.
  const [summary] = await Promise.all([writeSummary(request, signal), summarizeSpeakers(noteId, signal)]);
  const latency = { latency_ms: Date.now() - startedAt };
  if (summary.saved) {
    trackEvent('summary_completed', { ...about, ...latency, output_characters: summary.outputCharacters });
    return;
  }
  const { error, hasStarted } = summary;
  if (signal.aborted || hasCode(error, ...QUIET_ERRORS)) return;
  const kind = classifyAnalyticsError(error);
  // Only a failure before the start that is classed as `no_content` counts as `source_validation`;
  // a refusal before the start is still `stream`.
  const stage = !hasStarted && kind === 'no_content' ? 'source_validation' : 'stream';
  trackEvent('summary_failed', { ...about, ...latency, stage, error_kind: kind });
  // The note may have been deleted during the writing; nobody needs a notice about it then.
  if (!(await noteExists(noteId))) return;
  const reason = blockedReason(error);
  tell(noteId, reason ? { kind: 'blocked', reason } : { kind: 'failed', error: error.message });
}

type Outcome =
  { saved: true; outputCharacters: number } | { saved: false; error: Error; hasStarted: boolean };

/**
 * Failures come at two moments: startNoteSummary rejects when the summary can't begin, while
 * `completion` resolves with `saved: false` when it breaks off later. `hasStarted` keeps them
 * apart for the caller.
 */
async function writeSummary(
  request: ReturnType<typeof buildAutoSummaryRequest>,
  signal: AbortSignal,
): Promise<Outcome> {
  try {
    const options = { emit: emitSummaryEvent, automatic: true, signal };
    const { result, completion } = await startNoteSummary(request, options);
    // Told before `completion` is awaited, so the user hears of it while the summary is still
    // being written.
    if (result.slideLanguageUnavailable) {
      tell(request.noteId, {
        kind: 'slideLanguageUnavailable',
        language: result.slideUnavailableLanguage ?? '',
      });
    }
    const outcome = await completion;
    return outcome.saved ? outcome : { ...outcome, hasStarted: true };
  } catch (error) {
    return { saved: false, error: error as Error, hasStarted: false };
  }
}

/**
 * Only success is told; a result without it passes silently.
 */
async function summarizeSpeakers(noteId: string, signal: AbortSignal): Promise<void> {
  const { success } = await generateNoteSpeakerSummaries(noteId, { quotaHandling: 'silent', signal });
  if (success) tell(noteId, { kind: 'speakersSummarized' });
}

function blockedReason(error: Error): 'login' | 'quota' | undefined {
  if (isQuotaExceededError(error)) return 'quota';
  return error instanceof OrvoAIError && error.code === 'LOGIN_REQUIRED' ? 'login' : undefined;
}

const notes = () => DatabaseService.getInstance();

const noteExists = async (noteId: string) => (await notes().lectureNotes.getLectureNoteById(noteId)) !== null;

/** A summary that failed has left an empty one. */
async function hasSummary(noteId: string): Promise<boolean> {
  const components = await notes().noteComponents.getNoteComponentsByType(noteId, 'summary');
  return components.some(({ content_text }) => hasWrittenText(content_text));
}

async function hasTranscript(noteId: string): Promise<boolean> {
  const components = await notes().noteComponents.getNoteComponentsByType(noteId, 'transcript');
  return components.some(({ content_text }) => !isTranscriptContentEmpty(content_text));
}

async function summaryModelUnavailable(): Promise<boolean> {
  const modelId = summaryModelId();
  try {
    // Called only to see whether it throws, which counts as unavailable. A local model must be
    // installed as well.
    orvoProvider.languageModel(modelId);
    return isLocalModelId(modelId) && !(await ModelManager.getInstance().isModelInstalled(modelId));
  } catch {
    return true;
  }
}
