import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { syncApiAddress } from '../configuration.ts';
import { SYNC_BLOB_TIMEOUT_MS, SYNC_DELETE_ALL_MAX_CALLS } from '../constants.ts';
import { parseJsonObject } from '../upload/connector.ts';

/** The files of an account in the cloud. Keeps no state. */
export class DesktopSyncBlobClient {
  readonly #auth: Pick<AuthService, 'authenticatedFetch'>;

  constructor(auth: Pick<AuthService, 'authenticatedFetch'>) {
    this.#auth = auth;
  }

  /** All personal data of the user, rows and files. Calling it again is harmless. */
  async deleteAllCloudData(): Promise<void> {
    for (let call = 0; call < SYNC_DELETE_ALL_MAX_CALLS; call++) {
      const response = await this.#auth.authenticatedFetch(
        syncApiAddress('/sync/delete-all'),
        { method: 'POST' },
        { timeoutMs: SYNC_BLOB_TIMEOUT_MS, includesBody: true },
      );
      const body = await response.text();
      if (!response.ok) throw new Error(`Failed to delete cloud sync data: HTTP ${response.status} ${body}`);
      if (parseJsonObject(body, 'Sync delete-all response').blobs_remaining !== true) return;
    }
    throw new Error('Cloud sync data deletion did not finish; retry to delete the remaining blobs');
  }
}
