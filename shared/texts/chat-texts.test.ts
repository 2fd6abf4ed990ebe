/*
 * Pins which text a chat shows for failed answers, tool approvals, reasoning and message ages.
 * Failures are compared by text key, while reasoning and ages are compared by their English
 * wording. The order of checks matters in the code under test: a known code wins over a network
 * failure, and a refused model is named only for Codex models.
 */
import { expect, test } from 'vitest';
import { textsOf } from '#tests/texts.ts';
import { answerErrorText, reasoningText, toolApprovalStatus } from './chat-texts.ts';
import { formatRelative } from './relative-time.ts';

const t = textsOf('chat');

// "constructor" is a name that plain objects inherit, so it must not pass for a known code.
test.each([
  ['CLAUDE_DISABLED', false, 'common:claudeDisabled'],
  ['CHAT_STREAM_QUEUE_LIMIT', true, 'responseTooLarge'],
  ['The Model is not supported for this account', false, 'codexModelUnavailable', 'codex/gpt-large'],
  ['The model `gpt` does not exist or you do not have access to it', false, 'responseFailed', 'openai/gpt'],
  ['workspace_chat_model_unsupported', false, 'workspaceChatModelUnsupported'],
  ['wiki_busy', false, 'wikiBusy'],
  ['fetch failed', true, 'responseFailedNetwork'],
  ['constructor', false, 'responseFailed'],
])('an answer that failed with "%s" reads %s', (message, isNetworkFailure, key, modelId?: string) => {
  expect(answerErrorText({ error: message }, { isNetworkFailure, modelId }, t)).toBe(t(key));
  // A lookup that hands back the key itself would satisfy the line above without a text existing.
  expect(t(key)).not.toBe(key);
});

test('what Codex says itself is passed on', () => {
  const message = 'Codex is disabled in Settings.';
  expect(answerErrorText({ error: message }, { isNetworkFailure: false }, t)).toBe(message);
});

test('a tool call that was refused reads as denied while its result is still missing', () => {
  expect(toolApprovalStatus('approval-responded', false).key).toBe('actionStatusDenied');
  expect(toolApprovalStatus('approval-responded', true).key).toBe('actionStatusRunning');
  expect(toolApprovalStatus('output-error', false).key).toBe('actionStatusFailed');
});

test('reasoning tells its length only when it is known', () => {
  expect(reasoningText({ isStreaming: false, seconds: 0 }, t)).toBe('Thinking…');
  expect(reasoningText({ isStreaming: false, seconds: undefined }, t)).toBe('Thought briefly');
  expect(reasoningText({ isStreaming: false, seconds: 12 }, t)).toBe('Thought for 12s');
});

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

test.each([
  [30_000, 'Just now'],
  [-5 * MINUTE, 'Just now'],
  [Number.NaN, 'Just now'],
  [90_000, '1m ago'],
  [90 * MINUTE, '1h ago'],
  [DAY, '1d ago'],
  [8 * DAY, '3/1/2026'],
])('%d ms ago reads %s', (age, text) => {
  // Months count from 0, so this is noon on 9 March, local time; eight days back is 1 March, and
  // noon leaves room for a clock change of an hour.
  const now = new Date(2026, 2, 9, 12).getTime();
  expect(formatRelative(now - age, { justNow: t('justNow'), locale: 'en', now })).toBe(text);
});
