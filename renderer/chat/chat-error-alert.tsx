/*
 * Shows a failed answer as an alert with ways to retry or dismiss it. `AnswerFailure` leaves out
 * errors that are told in another place, turns the rest into a text for the user and hands it to
 * `ChatErrorAlert`, which can also be used alone with a finished text.
 */
import { RefreshCw, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { classifyAnalyticsError } from '#shared/analytics-error.ts';
import type { ErrorCode } from '#shared/error-codes.ts';
import { answerErrorText } from '#shared/texts/chat-texts.ts';
import type { AnswerFailureDetails } from './state/conversation.ts';

/** What a dialog of the window tells, or what the chat shows by itself. */
const TOLD_ELSEWHERE: readonly ErrorCode[] = [
  'RATE_LIMIT_EXCEEDED',
  'LOGIN_REQUIRED',
  'chat_approval_outdated',
];

/** Says why the last answer failed. */
export function AnswerFailure({
  failure,
  onDismiss,
  onRetry,
}: {
  failure: AnswerFailureDetails;
  onDismiss: () => void;
  onRetry: () => void;
}) {
  const t = useTextLookup('chat');
  const { error, errorCode, modelId } = failure;
  // A failure without a code is not held back here, so it still reaches the user.
  if (errorCode && TOLD_ELSEWHERE.includes(errorCode)) return null;
  // Worked out from the error itself, so that the text can tell a lost connection from other
  // failures.
  const isNetworkFailure = classifyAnalyticsError(error) === 'network';
  return (
    <ChatErrorAlert
      error={answerErrorText(failure, { isNetworkFailure, modelId }, t)}
      onDismiss={onDismiss}
      onRetry={onRetry}
    />
  );
}

/**
 * Each button appears only when its callback is given, so a message can stand without either. The
 * alert role lets screen readers announce the text when it appears.
 */
export function ChatErrorAlert({
  error,
  onDismiss,
  onRetry,
}: {
  error: string;
  onDismiss?: () => void;
  onRetry?: () => void;
}) {
  const { t } = useTranslation('chat');
  return (
    <div
      role="alert"
      className="mx-auto flex w-full max-w-3xl flex-wrap items-center gap-2 rounded-md border border-destructive/40 bg-destructive/8 px-3 py-2 text-destructive text-sm"
    >
      <p className="min-w-40 flex-1">{error}</p>
      {onRetry && (
        <Button size="sm" variant="ghost" onClick={onRetry}>
          <RefreshCw aria-hidden />
          {t('retry')}
        </Button>
      )}
      {onDismiss && (
        <button
          type="button"
          aria-label={t('dismiss')}
          onClick={onDismiss}
          className="ml-auto rounded-sm p-1 outline-none focus-visible:ring-2 focus-visible:ring-ring"
        >
          <X aria-hidden className="size-4" />
        </button>
      )}
    </div>
  );
}
