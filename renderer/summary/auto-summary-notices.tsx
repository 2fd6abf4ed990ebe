/*
 * Renders nothing itself, but turns notices about automatic summaries into toasts for as long as
 * it is mounted. A notice arrives through the account's client, and its kind decides between a
 * plain toast, one with a button, or a mere change notice to other readers of the note. Toasts
 * about a note's summary share an id made from the note, so a later one replaces the earlier, and
 * a status event for that note dismisses it.
 */
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useLanguage } from '#renderer/foundation/language/language.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { notifySummaryChanged, notifyTranscriptChanged } from '#renderer/foundation/reads/change-notices.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { dismissToast, showToast, showToastWithAction } from '#renderer/kit/toast.tsx';
import type { AutoSummaryNotice } from '#shared/notes/summary.ts';
import { recognitionLanguageName } from '#shared/texts/language-name.ts';
import { askAutoSummaryOfferOnScreen } from './auto-summary-offer.ts';

/** They come after a recording, when the user may be looking elsewhere. */
const FAILURE_TOAST_MS = 10_000;
/** It comes only once. */
const OFFER_TOAST_MS = 20_000;
const TURNED_ON_TOAST_MS = 6000;

/** One toast a note: the latest notice is what counts. */
const autoSummaryToastId = (noteId: string) => `auto-summary:${noteId}`;

/**
 * Indexed by the notice's reason, so a new reason needs an entry here. The texts are in the
 * transcript namespace.
 */
const BLOCKED_MESSAGE_KEY = {
  login: 'autoSummaryBlockedLogin',
  quota: 'autoSummaryBlockedQuota',
} as const;

/** Tells of summaries that Orvo makes by itself. */
export function AutoSummaryNotices() {
  const { t } = useTranslation('transcript');
  const { t: tCommon } = useTranslation('common');
  const { t: tSidebar } = useTranslation('sidebar');
  const { currentLanguage } = useLanguage();
  const { openLoginForm } = useUser();
  const client = useAccountDataApi();

  // All subscriptions are made together and depend on the texts and the language: when one of
  // these changes, they are renewed, and later toasts speak the new language.
  useEffect(() => {
    const tell = (notice: AutoSummaryNotice) => {
      const { noteId, kind } = notice;
      const id = autoSummaryToastId(noteId);
      const ofFailure = { id, duration: FAILURE_TOAST_MS };
      // Behind both the regenerate and the retry button. A refusal is logged and shows no further
      // toast.
      const summarize = () => {
        client.autoSummary
          .summarizeNow(noteId)
          .catch((error) => console.error('[AutoSummary] The core refused to summarize:', error));
      };
      switch (kind) {
        case 'resummarize':
          return showToastWithAction(
            t('autoSummaryResummarize'),
            t('regenerateSummary'),
            summarize,
            ofFailure,
          );
        case 'failed':
          return showToastWithAction(t('autoSummaryFailed'), tCommon('retry'), summarize, ofFailure);
        case 'blocked': {
          const message = t(BLOCKED_MESSAGE_KEY[notice.reason]);
          // Logging in can be done from the toast, so that reason gets a button; a used-up quota
          // gets just the message.
          if (notice.reason === 'quota') return showToast(message, ofFailure);
          return showToastWithAction(message, tSidebar('login'), () => openLoginForm(), ofFailure);
        }
        case 'slideLanguageUnavailable': {
          const language = recognitionLanguageName(notice.language, currentLanguage);
          // Goes without the note's id, so it neither replaces a summary toast of the note nor
          // goes away when a summary starts.
          return showToast(t('slideTextLanguageUnavailable', { language }), { duration: FAILURE_TOAST_MS });
        }
        case 'speakersSummarized':
          // No toast here: whoever reads the transcript is told that it changed.
          return notifyTranscriptChanged(noteId);
        case 'offer':
          // Asking has an effect: if the summary is on screen, the question has already been put
          // there by this call, and a toast would ask twice.
          if (askAutoSummaryOfferOnScreen(noteId)) return;
          return showToastWithAction(
            t('autoSummaryOffer'),
            t('autoSummaryTurnOn'),
            () => {
              api.storage
                .set('settings', 'autoSummarizeAfterRecording', true)
                .catch((error) => console.error('[AutoSummary] Could not turn it on:', error));
              // Doesn't wait for the setting to be stored. The shared id puts this in the place of
              // the offer.
              showToast(t('autoSummaryTurnedOn'), { id, duration: TURNED_ON_TOAST_MS });
            },
            { id, duration: OFFER_TOAST_MS },
          );
      }
    };
    const stops = [
      client.autoSummary.onNotice(tell),
      // Whoever started the summary, what the toast asks for is under way.
      client.noteComponents.onSummaryStatus(({ noteId }) => dismissToast(autoSummaryToastId(noteId))),
      client.noteComponents.onSummaryDone(({ noteId, automatic }) => {
        // Summaries the user asked for are passed over here.
        if (automatic) notifySummaryChanged(noteId);
      }),
    ];
    // Each subscription answers with its own stop function; without these calls a renewed effect
    // would handle every notice twice.
    return () => {
      for (const stop of stops) stop();
    };
  }, [client, t, tCommon, tSidebar, currentLanguage, openLoginForm]);
  return null;
}
