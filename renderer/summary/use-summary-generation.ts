/*
 * Starts a summary for a note and keeps the user and the analytics informed about it. `summarize`
 * saves open text, shows a toast and hands the request to `summaryRuns`, which holds the run for
 * the whole window and calls the report when it ends. Failures reach the user in two ways: one at
 * the start is caught in `summarize`, while one during the writing waits in `summaryRuns` until
 * the effect here has shown it. `hasModel` is a separate check that `summarize` doesn't make
 * itself.
 */
import { useEffect, useEffectEvent, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { flushText } from '#renderer/documents/open-texts.tsx';
import { SUMMARY } from '#renderer/documents/text-kinds.ts';
import { trackProductEvent } from '#renderer/foundation/analytics.ts';
import { useLanguage } from '#renderer/foundation/language/language.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { notifyTranscriptChanged } from '#renderer/foundation/reads/change-notices.ts';
import { dismissToast, showErrorToast, showToast, showToastWithAction } from '#renderer/kit/toast.tsx';
import { useModelAvailability } from '#renderer/models/model-provider.tsx';
import { canAnswer } from '#renderer/models/use-model-catalog.ts';
import { classifyAnalyticsError } from '#shared/analytics-error.ts';
import { isLocalModelId } from '#shared/models/model-catalog.ts';
import { recognitionLanguageName } from '#shared/texts/language-name.ts';
import {
  summaryContexts,
  summaryStartErrorText,
  summaryStreamErrorText,
} from '#shared/texts/summary-texts.ts';
import {
  needsNotificationPermissionPrompt,
  rememberNotificationPermissionPrompt,
  requestNotificationPermission,
} from './notification-permission.ts';
import { summaryRuns, useSummaryRun } from './running-summaries.ts';
import {
  elapsedMilliseconds,
  type SummaryReportContext,
  trackSummaryCancellation,
  trackSummaryFailure,
} from './summary-reports.ts';
import type { SummaryReport } from './summary-runs.ts';
import type { SummaryOptions } from './use-summary-actions-controller.ts';

const LONG_TOAST_MS = 10_000;
const HINT_TOAST_MS = 8000;
const NOTICE_TOAST_MS = 5000;
/** What the core tells as a code alone. */
const CODE_TEXTS: Readonly<Record<string, string>> = {
  SERVER_ERROR: 'sidebar:serverError',
  RATE_LIMITED: 'sidebar:rateLimitedError',
  MODEL_SERVER_AWAY: 'common:modelServerAway',
  MODEL_SERVER_REFUSED_KEY: 'common:modelServerRefusedKey',
  LOCAL_MODEL_REPLY_ENDLESS: 'common:localModelReplyEndless',
  LOCAL_MODEL_STOPPED: 'common:localModelStopped',
  LOCAL_MODEL_TEXT_TOO_LONG: 'common:localModelTextTooLong',
  CLAUDE_DISABLED: 'common:claudeDisabled',
  CLAUDE_MODEL_UNAVAILABLE: 'common:claudeModelUnavailable',
  CLAUDE_REQUEST_FAILED: 'common:claudeRequestFailed',
};

/** Starts a note's summary, and tells the user when one fails that was asked for. */
export function useSummaryGeneration(noteId: string, modelId: string) {
  const { t: tCommon } = useTranslation('common');
  const t = useTextLookup('transcript');
  const { currentLanguage } = useLanguage();
  const { requireModelType } = useModelAvailability();
  const accountId = useAccountId();
  const status = useSummaryRun(noteId);
  // The ids carry the note, so that toasts of different notes don't replace each other and this
  // one can be dismissed later.
  const begunToast = `summary-begun:${noteId}`;
  const failedToast = `summary-failed:${noteId}`;
  // A run that has just begun has the status '', so the test is for undefined: a falsy one would
  // dismiss the toast at the very start.
  useEffect(() => {
    // It asks to wait for the end.
    if (status === undefined) dismissToast(begunToast);
  }, [status, begunToast]);
  const languageName = (code: string | undefined) => recognitionLanguageName(code, currentLanguage);

  // The failure outlives its run, so a screen that opens later can still tell it. Starting the
  // note's next summary clears it.
  const failure = useSyncExternalStore(summaryRuns.subscribe, () => summaryRuns.failureOf(accountId, noteId));
  // An effect event sees the current texts without making them dependencies, so a change of
  // language doesn't run the effect again.
  const tellFailure = useEffectEvent((error: string) => {
    // Without a connection since its first start, Orvo doesn't even know which models there are.
    const isOffline = error === 'model_catalog_not_ready' || classifyAnalyticsError(error) === 'network';
    // Being offline goes before the codes. Otherwise "RATE_LIMITED" is looked up as
    // 'sidebar:rateLimitedError', and an error that isn't in the table gets its text from
    // `summaryStreamErrorText`. If that is empty, no toast appears.
    const key = isOffline ? 'sidebar:networkError' : CODE_TEXTS[error];
    const message = key ? t(key) : summaryStreamErrorText(error, t);
    if (message) showErrorToast(message, { id: failedToast });
  });
  useEffect(() => {
    if (failure === undefined) return;
    tellFailure(failure);
    // Forgetting makes `failure` undefined, and the effect then returns early. Without this, the
    // next screen of the note would tell the same failure again.
    summaryRuns.forgetFailure(accountId, noteId);
  }, [failure, accountId, noteId]);

  /** Says so when there is none. */
  async function hasModel(): Promise<boolean> {
    // The cheap checks come first. `requireModelType` is awaited only for a local model, so any
    // other is decided without waiting.
    const isThere =
      modelId !== '' && canAnswer(modelId) && (!isLocalModelId(modelId) || (await requireModelType('llm')));
    if (!isThere) showErrorToast(tCommon('modelRequired'), { id: failedToast });
    return isThere;
  }

  // Failures of the save and of the start are handled here, so the caller doesn't see them as a
  // rejection.
  async function summarize(options: SummaryOptions, isRegenerate: boolean): Promise<void> {
    try {
      // The new summary takes the place of what is stored, and a later save would take the place of the summary.
      await flushText(SUMMARY, accountId, noteId);
    } catch {
      // Going on could replace text that hasn't been saved, so the request ends here, before any
      // toast or event.
      return;
    }
    dismissToast(failedToast);
    tellThatItTakesAWhile();
    // The clock starts after the save and before the request: `latency_ms` leaves out the first
    // and includes the wait for the core to begin.
    const context: SummaryReportContext = { noteId, isRegenerate, model: modelId, startedAtMs: Date.now() };
    trackRequest(context, options);
    const { contexts, outputLanguage, detailed = false, customPrompt } = options;
    // The log says whether there is a custom prompt, not what it says.
    console.info('[Summary] Requesting summary with config:', {
      model: modelId,
      contexts,
      outputLanguage,
      detailed,
      customPrompt: customPrompt !== undefined,
    });
    const { noteComponents } = getAccountDataApi(accountId);
    try {
      // This settles when the core has begun, not when the summary is written. Text, end and later
      // errors arrive as events in `summaryRuns`.
      const answer = await summaryRuns.start(accountId, noteId, reportOf(context), () =>
        noteComponents.streamSummary({ noteId, ...options }),
      );
      if (answer.slideLanguageUnavailable) {
        const language = languageName(answer.slideUnavailableLanguage);
        showToast(t('slideTextLanguageUnavailable', { language }), { duration: LONG_TOAST_MS });
      }
      // Not awaited, and reached only if the summary has begun.
      void generateSpeakerSummariesAlongside(accountId, noteId);
    } catch (error) {
      console.error('[Summary] Summarization failed:', error);
      const text = error instanceof Error ? error.message : String(error);
      // `start` has already told the report and, unless another summary is running, ended the run.
      // What remains is to tell the user.
      const message = summaryStartErrorText(text, languageName, t);
      const needsTime = text.includes('SLIDE_TEXT_LANGUAGE_UNAVAILABLE');
      if (message) showErrorToast(message, needsTime ? { duration: LONG_TOAST_MS } : {});
    }
  }

  function tellThatItTakesAWhile(): void {
    if (!needsNotificationPermissionPrompt()) {
      showToast(t('summarizingWarning'), { id: begunToast, duration: NOTICE_TOAST_MS });
      return;
    }
    // Remembered as soon as the question is shown, whatever the user does with the toast.
    rememberNotificationPermissionPrompt();
    const allow = () => {
      requestNotificationPermission();
      showToast(t('summaryNotifyAllowHint'), { duration: HINT_TOAST_MS });
    };
    // It has the same id as the plain toast, so the effect above dismisses either one when the run
    // is over.
    showToastWithAction(t('summarizingWarning'), t('summaryNotifyAction'), allow, {
      id: begunToast,
      duration: LONG_TOAST_MS,
    });
  }

  return { status, hasModel, summarize };
}

function trackRequest(
  { noteId, isRegenerate, model }: SummaryReportContext,
  { contexts }: SummaryOptions,
): void {
  const event = { note_id: noteId, is_regenerate: isRegenerate };
  void trackProductEvent('summary_requested', { ...event, contexts: summaryContexts({ contexts }), model });
  // This counts the switch, not the notes: the source may be on for a note that has no meeting
  // notes.
  if (contexts.meeting_notes) void trackProductEvent('summary_meeting_notes_context_used', event);
}

/**
 * Binds the request's details to the callbacks, since `SummaryRuns` passes only a stage, an error
 * or a number of characters. `completed` is called after the stored summary has been read back, so
 * the latency includes that read.
 */
const reportOf = (context: SummaryReportContext): SummaryReport => ({
  completed: (outputCharacters) =>
    void trackProductEvent('summary_completed', {
      note_id: context.noteId,
      is_regenerate: context.isRegenerate,
      model: context.model,
      latency_ms: elapsedMilliseconds(context),
      output_characters: outputCharacters,
    }),
  failed: (stage, error) => trackSummaryFailure(context, stage, error),
  left: (outputCharacters) => trackSummaryCancellation(context, outputCharacters),
});

/** Nobody waits for them, so nobody is told when there are none. */
async function generateSpeakerSummariesAlongside(accountId: AccountId, noteId: string): Promise<void> {
  // The caller doesn't wait for the promise, so an error is logged here; otherwise it would be an
  // unhandled rejection.
  try {
    const { speakerSummaries } = getAccountDataApi(accountId);
    const answer = await speakerSummaries.generate(noteId, { quotaHandling: 'silent' });
    // Only a success has changed something that views of the transcript need to read again.
    if (answer.success) notifyTranscriptChanged(noteId, accountId);
    else console.info('[Summary] No summaries by speaker:', answer.error);
  } catch (error) {
    console.error('[Summary] Summaries by speaker failed:', error);
  }
}
