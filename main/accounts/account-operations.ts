/*
 * Answers what windows ask about accounts: the list, a change of the selected one, and the removal
 * of an account's local data. Who is known and has a session comes from the account store; what is
 * selected, unopened or removed comes from the sync service. The list also looks through the
 * database folder, so that notes left behind by a lost session are found by their files.
 */
import { existsSync, readdirSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { AccountList } from '#bridge/contract/accounts.ts';
import { createDomainHandlers, type DomainHandlers } from '#bridge/server/registry.ts';
import { getDatabasePaths } from '#main/database/paths.ts';
import type { Core } from '#main/foundation/room.ts';
import { getLocalAccountDataCopy } from '#main/foundation/settings/dialog-copies.ts';
import { CodedError } from '#shared/coded-error.ts';
import { isEmptiedStore } from './removal/local-copy.ts';
import type { AccountAuthServices } from './sign-in/auth-service.ts';
import type { RememberedAccount } from './sign-in/session-store.ts';
import type { AccountSyncService } from './stores/account-sync-service.ts';
import {
  accountStoreFilename,
  DEFAULT_ACCOUNT_STORE_FILENAME,
  isAccountStoreFile,
} from './stores/store-files.ts';

export interface AccountNeeds {
  /**
   * Read anew at each request, so a recording that begins after the setup counts too. `transfers`,
   * by contrast, is spread once, when the handlers are registered.
   */
  isRecordingActive(): boolean;
  /** Undefined while no recording runs. */
  recordingAccount(): string | null | undefined;
  readonly shell: Pick<Core, 'desktop' | 'program' | 'windowOf'>;
  /** Moves of notes between accounts. */
  readonly transfers: Pick<
    DomainHandlers<'accounts'>,
    Extract<keyof DomainHandlers<'accounts'>, `transfer${string}`>
  >;
}

export function setupAccountHandlers(
  { store }: AccountAuthServices,
  sync: AccountSyncService,
  needs: AccountNeeds,
): void {
  createDomainHandlers('accounts', {
    list() {
      // Read once for both parts of the answer, so the accounts and the signed-out stores describe
      // the same moment.
      const remembered = store.listAccounts();
      return {
        accounts: remembered.map(({ user, hasSession }) => ({
          id: user.id,
          email: user.email,
          displayName: user.display_name,
          hasSession,
          ...(hasSession && sync.unopenedAccounts.has(user.id) && { isUnopened: true }),
          ...(!hasSession && sync.isRemoved(user.id) && { isRemoved: true }),
        })),
        selectedAccountId: sync.selectedUserId,
        signedOutStores: listSignedOutStores(remembered),
      };
    },

    async select(_caller, accountId) {
      // While Ann is recorded into and Bob is on screen, both may be selected; a third account, or
      // null, is refused.
      const isStaying = accountId === sync.selectedUserId || accountId === needs.recordingAccount();
      if (needs.isRecordingActive() && !isStaying) throw new CodedError('recording_active');
      await sync.selectAccount(accountId);
    },

    removeLocalData({ sender }, accountId) {
      const { desktop, program, windowOf } = needs.shell;
      const confirm = async (email: string) => {
        const parent = windowOf(sender);
        // Without a window to hang the question on, nobody can agree, so the answer is no.
        if (!parent) return false;
        const { title, confirm: detail, cancel, action } = getLocalAccountDataCopy(program);
        // Button 0 cancels and is also the default, so closing the dialog or pressing Enter
        // removes nothing.
        const choice = await desktop.dialogs.messageBox({
          kind: 'warning',
          title,
          message: email,
          detail,
          buttons: [cancel, action],
          defaultButton: 0,
          cancelButton: 0,
          parent,
        });
        return choice === 1;
      };
      return sync.removeLocalData(accountId, confirm, (path) => desktop.system.moveToTrash(path));
    },

    ...needs.transfers,
  });
}

/** Notes on this device of accounts that nobody signed out, but that aren't signed in any more. */
export function listSignedOutStores(
  remembered: readonly RememberedAccount[],
): AccountList['signedOutStores'] {
  const { dbDir } = getDatabasePaths();
  if (!existsSync(dbDir)) return [];
  // A file's name is derived from the account's id, so the names are computed for the remembered
  // accounts and looked up from there.
  const accountOf = new Map(
    remembered.map((account) => [
      accountStoreFilename(DEFAULT_ACCOUNT_STORE_FILENAME, account.user.id),
      account,
    ]),
  );
  return readdirSync(dbDir)
    .filter((file) => isAccountStoreFile(DEFAULT_ACCOUNT_STORE_FILENAME, file))
    .filter((file) => {
      const account = accountOf.get(file);
      // A file of no remembered account passes the first two checks and is listed with a null
      // email. The content is checked last, because that opens the database.
      return !account?.hasSession && !account?.signedOut && storeHasContent(path.join(dbDir, file));
    })
    .map((file) => ({ email: accountOf.get(file)?.user.email ?? null }));
}

/** One that can't be read may well hold some. */
function storeHasContent(file: string): boolean {
  try {
    if (isEmptiedStore(file)) return false;
    // `using` closes the database on a throw as well. With no timeout, a locked file fails at once
    // instead of holding up the process.
    using database = new DatabaseSync(file, { readOnly: true, timeout: 0 });
    // Rows marked as deleted don't count; a single folder without notes does.
    const row = database
      .prepare(
        `SELECT EXISTS (SELECT 1 FROM lecture_notes WHERE deleted_at IS NULL)
          OR EXISTS (SELECT 1 FROM folders WHERE deleted_at IS NULL) AS hasContent`,
      )
      .get();
    return row?.hasContent === 1;
  } catch {
    // A lock or a missing table ends here too: better to list a store too many than to hide notes.
    return true;
  }
}
