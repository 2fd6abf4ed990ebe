import { existsSync } from 'node:fs';
import path from 'node:path';
import { getDatabasePaths } from '#main/database/paths.ts';
import { CodedError } from '#shared/coded-error.ts';
import type { AccountSessionStore } from '../sign-in/session-store.ts';
import {
  accountStorageKey,
  accountStoreFilename,
  DEFAULT_ACCOUNT_STORE_FILENAME,
} from '../stores/store-files.ts';
import { isEmptiedStore, LocalCopy } from './local-copy.ts';
import { assertEverythingSent } from './unsent-data.ts';

export interface RemovalNeeds {
  /** Names the cloud that notes sync with; null without one. */
  backend(): string | null;
  /** Whether the account's personal notes are in the cloud, as far as they were sent. */
  isPersonalSynced(accountId: string): boolean;
  /** Whether notes are on their way into the account or out of it. */
  isMoving(accountId: string): Promise<boolean>;
  /** What other rooms keep of the account. */
  removeAccountData(accountId: string): Promise<unknown>;
}

/** Removes from this device what accounts that have signed out left on it. It is in the system's trash then. */
export class LocalDataRemoval {
  readonly #sessions: AccountSessionStore;
  readonly #needs: RemovalNeeds;
  readonly #isOpen: (accountId: string) => boolean;

  constructor(
    sessions: AccountSessionStore,
    needs: RemovalNeeds,
    /** Whether the account's notes are open. */
    isOpen: (accountId: string) => boolean,
  ) {
    this.#sessions = sessions;
    this.#needs = needs;
    this.#isOpen = isOpen;
  }

  /** Before the account's notes open, and at each start. A removal that can't be understood keeps them closed. */
  recover(accountId: string): void {
    this.#copyOf(accountId).recover();
  }

  /** What a crash kept other rooms from removing. */
  async finish(accountId: string): Promise<void> {
    const copy = this.#copyOf(accountId);
    if (copy.phase() !== 'committed') return;
    await this.#needs.removeAccountData(accountId);
    copy.markCleaned();
  }

  /** Whether a removal has left nothing here. What can't be read may well be something. */
  isRemoved(accountId: string): boolean {
    try {
      const { databasePath } = this.#placeOf(accountId);
      const isEmpty = !existsSync(databasePath) || isEmptiedStore(databasePath);
      return isEmpty && this.#copyOf(accountId).phase() === null;
    } catch {
      return false;
    }
  }

  /** False when the user would rather keep it. */
  async remove(
    accountId: string,
    confirm: (email: string) => Promise<boolean>,
    trash: (path: string) => Promise<void>,
  ): Promise<boolean> {
    const email = this.#sessions.getUser(accountId)?.email;
    const assertAway = async () => {
      if (email === undefined || this.#sessions.getSession(accountId) || this.#isOpen(accountId)) {
        throw new CodedError('local_data_sign_out_required');
      }
      if (await this.#needs.isMoving(accountId)) throw new CodedError('local_data_transfer_active');
    };
    await assertAway();
    const copy = this.#copyOf(accountId);
    copy.recover();
    const isLeft = this.#inspect(accountId, copy);
    if (!(await confirm(String(email)))) return false;
    return this.#sessions.withLocalDataMaintenance(accountId, async () => {
      await assertAway();
      await this.finish(accountId);
      // What an earlier removal couldn't put there.
      await copy.moveToTrash(trash);
      if (!isLeft) return true;
      copy.gather();
      await this.finish(accountId);
      await copy.moveToTrash(trash);
      return true;
    });
  }

  /** Whether there are notes in place; fails when some of them are nowhere else. */
  #inspect(accountId: string, copy: LocalCopy): boolean {
    const { databasePath } = this.#placeOf(accountId);
    const isLeft = existsSync(databasePath) && !isEmptiedStore(databasePath);
    if (!isLeft && copy.phase() === null) throw new CodedError('local_data_missing');
    if (!isLeft) return false;
    const isPersonalSynced = this.#needs.isPersonalSynced(accountId);
    assertEverythingSent(databasePath, { backend: this.#needs.backend(), isPersonalSynced });
    return true;
  }

  #placeOf(accountId: string) {
    const { dbDir, storageDir } = getDatabasePaths();
    return {
      databasePath: path.join(dbDir, accountStoreFilename(DEFAULT_ACCOUNT_STORE_FILENAME, accountId)),
      storageRoot: path.join(storageDir, 'stores', accountStorageKey(this.#sessions.apiBaseUrl, accountId)),
    };
  }

  #copyOf(accountId: string): LocalCopy {
    return new LocalCopy({ ...this.#placeOf(accountId), backend: this.#needs.backend() });
  }
}
