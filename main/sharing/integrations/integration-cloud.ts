import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { isOrvoApiResponse, reportHttpResponseFailure } from '#main/telemetry/failure-reports.ts';
import { hasCode } from '#shared/coded-error.ts';
import { parsePlainObject } from '#shared/plain-object.ts';
import type { IntegrationFailure } from '#shared/sharing/integrations.ts';
import { shareAccount } from '../share-cloud.ts';

/** The services that the cloud speaks to for the user: it alone holds their permissions. */

/** The cloud or the service behind it said no; the message is the code that callers get. */
export class RefusedError extends Error {
  override readonly name = 'RefusedError';
}

export interface CloudRequest {
  method?: 'GET' | 'POST' | 'PATCH';
  body?: object;
  timeoutMs?: number | undefined;
  /** The code for a failed status, or for what the service itself said; without one it is told as "network_error". */
  codeOf?: CodeOf | undefined;
}

export type CodeOf = (status: number, said: string | undefined) => string | undefined;

/** A route below `/api/`, for the account whose work is running. Answers only with a success of the cloud itself. */
export async function askIntegration(path: string, request: CloudRequest = {}): Promise<unknown> {
  const account = shareAccount();
  if (!account) throw new RefusedError('not_authenticated');
  const { method = 'GET', body, timeoutMs, codeOf } = request;
  const reply = await account.authenticatedFetch(
    `${account.apiUrl}/api/${path}`,
    { method, ...(body && { body: JSON.stringify(body) }), ...leavingSignal() },
    { includesBody: true, ...(timeoutMs && { timeoutMs }) },
  );
  await refuseFailure(account, path, reply, codeOf);
  const text = await reply.text();
  return text ? JSON.parse(text) : null;
}

/** The account's notes may close while something is on its way. */
function leavingSignal(): { signal?: AbortSignal } {
  const signal = getAccountOperationContext()?.leaving;
  return signal ? { signal } : {};
}

async function refuseFailure(
  account: AuthService,
  path: string,
  reply: Response,
  codeOf: CodeOf = () => undefined,
): Promise<void> {
  // The login page of a hotel answers everything, and with any status.
  if (!isOrvoApiResponse(reply)) throw new Error(`Somebody else answered for the cloud: ${reply.status}`);
  if (reply.ok) return;
  const [, operation = path] = /^([a-z]+\/[a-z-]+)/.exec(path) ?? [];
  reportHttpResponseFailure({ operation: operation.replace('/', '.'), service: 'orvo-api' }, reply);
  if (reply.status === 401 && !account.awaitsRenewal()) throw new RefusedError('not_authenticated');
  const said = parsePlainObject(await reply.text())?.error;
  const code = codeOf(reply.status, typeof said === 'string' ? said : undefined);
  if (code === undefined) throw new Error(`The cloud refused: ${reply.status}`);
  throw new RefusedError(code);
}

/** Turns failures into answers. `what` is for the log: "[Slack] Post". */
export async function answerOf<Answer extends object>(
  what: string,
  work: () => Promise<Answer>,
): Promise<({ success: true } & Answer) | IntegrationFailure> {
  try {
    return { ...(await work()), success: true };
  } catch (error) {
    if (error instanceof RefusedError) return { success: false, error: error.message };
    if (isSessionGone(error)) return { success: false, error: 'not_authenticated' };
    console.error(`${what} failed:`, error);
    return { success: false, error: 'network_error' };
  }
}

export const isSessionGone = (error: unknown): boolean =>
  hasCode(error, 'not_authenticated', 'session_expired');
