import type { FailureDetails } from '../coded-error.ts';
import { isCodexModelId } from '../models/model-catalog.ts';
import type { TextLookup } from './text-lookup.ts';

const ERROR_KEYS: Readonly<Record<string, string>> = {
  CLAUDE_DISABLED: 'common:claudeDisabled',
  CLAUDE_MODEL_UNAVAILABLE: 'common:claudeModelUnavailable',
  CLAUDE_REQUEST_FAILED: 'common:claudeRequestFailed',
  LOCAL_MODEL_REPLY_ENDLESS: 'common:localModelReplyEndless',
  LOCAL_MODEL_STOPPED: 'common:localModelStopped',
  LOCAL_MODEL_TEXT_TOO_LONG: 'common:localModelTextTooLong',
  MODEL_SERVER_AWAY: 'common:modelServerAway',
  MODEL_SERVER_REFUSED_KEY: 'common:modelServerRefusedKey',
  RATE_LIMITED: 'sidebar:rateLimitedError',
  CHAT_STREAM_QUEUE_LIMIT: 'responseTooLarge',
  workspace_chat_model_unsupported: 'workspaceChatModelUnsupported',
  legacy_chat_readonly: 'legacyChatReadonly',
  wiki_building: 'wikiBuilding',
  wiki_busy: 'wikiBusy',
  wiki_model_missing: 'wikiModelMissing',
};

/** Codex refuses a model in one of these ways. */
export const CODEX_MODEL_REJECTION_PATTERN =
  /model is not supported|model_not_found|does not exist or you do not have access/i;

/**
 * What the chat says for an answer that failed. Codes that stand for something the user has to do first are dealt
 * with before. `t` reads the `chat` texts.
 */
export function answerErrorText(
  { error, errorCode }: FailureDetails,
  { isNetworkFailure, modelId = '' }: { isNetworkFailure: boolean; modelId?: string | undefined },
  t: TextLookup,
): string {
  const known = [errorCode, error].find((code) => code && Object.hasOwn(ERROR_KEYS, code));
  const key = known && ERROR_KEYS[known];
  if (key) return t(key);
  if (isCodexModelId(modelId) && CODEX_MODEL_REJECTION_PATTERN.test(error)) return t('codexModelUnavailable');
  if (isNetworkFailure) return t('responseFailedNetwork');
  // What Codex itself reports tells the user what to do, such as signing in.
  return error.startsWith('Codex') ? error : t('responseFailed');
}

/** The state of a tool call that waited for the user's approval. */
export function toolApprovalStatus(
  state: string,
  approved: boolean | undefined,
): { key: string; tone: 'waiting' | 'done' | 'off' | 'attention' } {
  if (state === 'approval-requested') return { key: 'actionStatusNeedsApproval', tone: 'waiting' };
  if (state === 'output-available') return { key: 'actionStatusDone', tone: 'done' };
  if (state === 'output-error') return { key: 'actionStatusFailed', tone: 'attention' };
  if (state === 'output-denied' || approved === false) return { key: 'actionStatusDenied', tone: 'off' };
  return { key: 'actionStatusRunning', tone: 'waiting' };
}

/** The state of a service that a chat offers to connect. */
export function connectionStatusKey(server: {
  isInstalled: boolean;
  isSigningIn: boolean;
  needsSetup: boolean;
}): string {
  if (server.isInstalled) return 'actionStatusConnected';
  if (server.isSigningIn) return 'actionStatusSigningIn';
  return server.needsSetup ? 'actionStatusNeedsSignIn' : 'actionStatusNeedsConnect';
}

/** The line above an answer's reasoning; its length is unknown for answers read back from storage. */
export function reasoningText(
  { isStreaming, seconds }: { isStreaming: boolean; seconds: number | undefined },
  t: TextLookup,
): string {
  if (isStreaming || seconds === 0) return t('thinking');
  return seconds === undefined ? t('thoughtBriefly') : t('thoughtFor', { seconds });
}
