/*
 * Listens for refused AI work while its children are shown, and decides what the user sees. A
 * spent allowance either leaves a record for the note or opens a dialog. A missing sign-in clears
 * the user, signs out, shows a toast and opens the login form; when meeting notes were refused,
 * they are started again after the login.
 */
import { lazy, type ReactNode, Suspense, useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import type { QuotaExceededNotice, SignInRequiredNotice } from '#bridge/contract/language-models.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { reads } from '#renderer/foundation/reads/reads.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { showToast } from '#renderer/kit/toast.tsx';
import { accountsRead } from '../accounts-read.ts';
import { recordAiQuotaMiss } from './quota-notices.ts';

/**
 * React's lazy wants a default export, so the named one is wrapped. The dialog's code loads when
 * the first notice is to be drawn.
 */
const RateLimitDialog = lazy(async () => ({
  default: (await import('./rate-limit-dialog.tsx')).RateLimitDialog,
}));

/** Tells the user why AI work was refused, and what helps: to wait, or to sign in. */
export function AiQuotaDialogProvider({ children }: { children: ReactNode }) {
  const { t } = useTranslation('common');
  const { clearUser, refreshUser, openLoginForm } = useUser();
  const [notice, setNotice] = useState<QuotaExceededNotice | null>(null);
  const [isOpen, setIsOpen] = useState(false);

  // An effect event sees the current isOpen, although the listeners below are registered once.
  const onQuotaExceeded = useEffectEvent((next: QuotaExceededNotice) => {
    if (next.handling === 'notice') {
      // Any purpose other than meeting notes is recorded as a translation. Without a note id there
      // is nothing to attach the record to, and it is dropped.
      const kind = next.purpose === 'meeting_notes' ? 'meetingNotes' : 'translation';
      if (next.noteId) recordAiQuotaMiss(next.noteId, kind);
      return;
    }
    // While the dialog is open, further refusals are ignored and the first notice keeps its reset
    // time.
    if (isOpen) return;
    setNotice(next);
    setIsOpen(true);
  });

  const onSignInRequired = useEffectEvent(({ purpose, noteId }: SignInRequiredNotice) => {
    // The core tells only of the account on screen; after signing in another one may be.
    const accountId = reads.getQueryData(accountsRead.queryKey)?.selectedAccountId;
    clearUser();
    api.auth
      .signOut()
      // Nobody is signed out while a recording runs: the window must not think so from then on.
      .then(({ success }) => (success ? undefined : refreshUser()))
      .catch((error) => console.error('[AiQuotaDialogProvider] Failed to clear session:', error));
    showToast(t('settingsSignedOutDescription'));
    // The callback holds the account id read before the sign-out, so the notes resume for the
    // account that was refused and not for whichever is selected later.
    openLoginForm(() => {
      if (purpose === 'meeting_notes' && noteId) void resumeNotetaker(accountId, noteId);
    });
  });

  useEffect(() => {
    const stops = [
      api.ai.onQuotaExceeded((next) => onQuotaExceeded(next)),
      api.ai.onSignInRequired((next) => onSignInRequired(next)),
    ];
    // Each registration gives back the function that ends it; without these calls a remount would
    // handle each event twice.
    return () => {
      for (const stop of stops) stop();
    };
  }, []);

  return (
    <>
      {children}
      {/* The notice stays while the dialog fades. */}
      {notice && (
        <Suspense fallback={null}>
          <RateLimitDialog isOpen={isOpen} resetAt={notice.resetAt} onClose={() => setIsOpen(false)} />
        </Suspense>
      )}
    </>
  );
}

async function resumeNotetaker(accountId: AccountId, noteId: string): Promise<void> {
  // The caller doesn't wait for this, so a failure must end here. A refusal comes as an answer
  // without success, anything else as an exception; both go to the console only.
  try {
    const { isAuthenticated } = await api.auth.getSession();
    if (!isAuthenticated) return;
    const answer = await getAccountDataApi(accountId).meetingNotes.startAutoFill(noteId);
    if (!answer.success) console.warn('[AiQuotaDialogProvider] The notetaker stays off:', answer.error);
  } catch (error) {
    console.error('[AiQuotaDialogProvider] Failed to start the notetaker again:', error);
  }
}
