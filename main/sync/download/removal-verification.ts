import * as v from 'valibot';
import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { syncApiAddress } from '../configuration.ts';
import { VERIFY_BATCH_SIZE, VERIFY_TIMEOUT_MS } from '../constants.ts';

/** A row as the cloud is asked about it. */
export interface RemovalRef {
  readonly table: string;
  readonly id: string;
}

const reply = v.object({ removed: v.array(v.object({ table: v.string(), id: v.string() })) });

/** Which of these rows the cloud has really taken away from this device. One part that fails fails all. */
export async function fetchConfirmedRemovals(
  auth: Pick<AuthService, 'authenticatedFetch'>,
  rows: readonly RemovalRef[],
  /** Whether this device gets the account's personal notes. */
  scope: { personal: boolean },
): Promise<RemovalRef[]> {
  const removed: RemovalRef[] = [];
  for (let start = 0; start < rows.length; start += VERIFY_BATCH_SIZE) {
    const batch = rows.slice(start, start + VERIFY_BATCH_SIZE).map(({ table, id }) => ({ table, id }));
    const response = await auth.authenticatedFetch(
      syncApiAddress('/sync/removals/verify'),
      { method: 'POST', body: JSON.stringify({ rows: batch, personal: scope.personal }) },
      { timeoutMs: VERIFY_TIMEOUT_MS, includesBody: true },
    );
    if (!response.ok) throw new Error(`Removal verification failed: HTTP ${response.status}`);
    const answer = v.safeParse(reply, await response.json());
    if (!answer.success) throw new Error('Removal verification response is malformed');
    removed.push(...answer.output.removed);
  }
  return removed;
}
