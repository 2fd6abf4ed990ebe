/*
 * Turns failures of sync into a code or message for the windows, and into one of four coarse
 * classes for analytics.
 */
import type { DesktopSyncErrorCode } from '#bridge/contract/desktop-sync.ts';
import { getErrorChain, getErrorMessage } from '../upload/sync-errors.ts';

export const NETWORK_BLOCKED_ERROR = 'desktop_sync_network_blocked' satisfies DesktopSyncErrorCode;

/** Windows have words of their own for these, and one text for all others. */
const KNOWN_CODES = [
  'desktop_sync_requires_authenticated_user',
  'desktop_sync_version_unsupported',
  'desktop_sync_claimed_for_different_user',
  'desktop_sync_backend_mismatch',
] as const satisfies readonly DesktopSyncErrorCode[];

export function getDesktopSyncActionError(failure: unknown): string {
  const texts = getErrorChain(failure).flatMap((error) => [
    (error as { code?: unknown } | null)?.code,
    getErrorMessage(error),
  ]);
  // The order of the list decides, not the depth in the chain: a known code deep inside wins over
  // the outer message.
  return KNOWN_CODES.find((code) => texts.includes(code)) ?? getErrorMessage(failure);
}

type ErrorClass = 'offline' | 'update_required' | 'account_issue' | 'server_unavailable';

const CLASSES: readonly [ErrorClass, readonly string[]][] = [
  ['offline', ['offline', 'network']],
  ['update_required', ['version', 'update']],
  ['account_issue', ['auth', 'user', 'account']],
];

export function classifyDesktopSyncAnalyticsError(error?: string | null): ErrorClass {
  const text = (error ?? '').toLowerCase();
  // The first class with a matching word wins, so 'network error during auth' is 'offline'. No
  // text, or none of the words, gives 'server_unavailable'.
  return CLASSES.find(([, words]) => words.some((word) => text.includes(word)))?.[0] ?? 'server_unavailable';
}
