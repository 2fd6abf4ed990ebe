import { currentAccount } from '#main/accounts/current-account.ts';
import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { resolveLegacyEntityId } from '#main/notes/library/legacy-ids.ts';
import {
  InvalidBackendResponseError,
  isOrvoApiResponse,
  type NetworkFailureContext,
  reportHttpResponseFailure,
  reportNetworkException,
} from '#main/telemetry/failure-reports.ts';
import { hasCode } from '#shared/coded-error.ts';
import { parsePlainObject } from '#shared/plain-object.ts';
import { SHARE_AUTH_ERROR, type ShareFailure } from '#shared/sharing/share-records.ts';
import { SHARE_REQUEST_TIMEOUT_MS } from './constants.ts';

/** The cloud's side of links. Each call speaks for the account whose work is running. */

/** Null while nobody is signed in. */
export function shareAccount(): AuthService | null {
  const account = currentAccount();
  return account?.isAuthenticated() ? account : null;
}

/** The cloud knows older notes and folders by the number that they had. */
export async function remoteId(entity: 'lecture_note' | 'folder', id: string): Promise<string> {
  return (await resolveLegacyEntityId(entity, id)) ?? id;
}

/**
 * Ids and tokens may come from other programs. As ".." one would lead to another route, for that is how addresses are
 * read.
 */
export function pathPart(name: string): string {
  if (/^\.{0,2}$/.test(name)) throw new Error('invalid_share');
  return encodeURIComponent(name);
}

interface ShareRequest {
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE';
  body?: object;
}

/** What the cloud itself refused, in its own words. */
class ShareRefusedError extends Error {
  override readonly name = 'ShareRefusedError';
  /** The cloud knows nothing of what was asked for. */
  readonly isUnknown: boolean;

  constructor(message: string, isUnknown = false) {
    super(message);
    this.isUnknown = isUnknown;
  }
}

/** Answers what the cloud said; fails for everything that is no success, and reports that. */
export async function askShares(
  operation: string,
  path: string,
  { method = 'GET', body }: ShareRequest = {},
): Promise<Record<string, unknown>> {
  const context: NetworkFailureContext = { operation, service: 'orvo-api' };
  const account = shareAccount();
  if (!account) throw new ShareRefusedError(SHARE_AUTH_ERROR);
  const signal = getAccountOperationContext()?.leaving;
  try {
    const reply = await account.authenticatedFetch(
      `${account.apiUrl}/api/share/${path}`,
      { method, ...(body && { body: JSON.stringify(body) }), ...(signal && { signal }) },
      { timeoutMs: SHARE_REQUEST_TIMEOUT_MS, includesBody: true },
    );
    const answer = parsePlainObject(await reply.text());
    if (!reply.ok) {
      reportHttpResponseFailure(context, reply);
      // An access token that could not be renewed for the moment says nothing of the session.
      if (reply.status === 401 && account.awaitsRenewal()) throw new Error('Network error occurred');
      const said = typeof answer?.error === 'string' ? answer.error : null;
      throw new ShareRefusedError(
        reply.status === 401 ? SHARE_AUTH_ERROR : (said ?? `HTTP ${reply.status}: ${reply.statusText}`),
        reply.status === 404 && isOrvoApiResponse(reply),
      );
    }
    // The login page of a hotel says that all is well, too.
    if (!isOrvoApiResponse(reply)) throw new Error('Network error occurred');
    if (!answer && method !== 'DELETE')
      throw new InvalidBackendResponseError('Unreadable answer about shares');
    return answer ?? {};
  } catch (error) {
    if (hasCode(error, 'not_authenticated', 'session_expired')) throw new ShareRefusedError(SHARE_AUTH_ERROR);
    if (!(error instanceof ShareRefusedError)) reportNetworkException(context, error);
    throw error;
  }
}

/** Somebody answered, though perhaps not as hoped. */
export const isRefusal = (error: unknown): boolean => error instanceof ShareRefusedError;

export const isUnknownShare = (error: unknown): boolean =>
  error instanceof ShareRefusedError && error.isUnknown;

export function shareFailure(error: unknown): ShareFailure {
  const message = error instanceof Error ? error.message : '';
  return {
    success: false,
    error: message || 'Network error occurred',
    ...(!isRefusal(error) && { isConnectionLost: true }),
  };
}
