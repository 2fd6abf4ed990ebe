import { existsSync } from 'node:fs';
import path from 'node:path';
import type { DomainHandlers } from '#bridge/server/registry.ts';
import { listReservingJobs } from '#main/accounts/stores/transfer-guards.ts';
import { getDatabasePaths } from '#main/database/paths.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import type { OpenAccounts, Room } from '#main/foundation/room.ts';
import type { TransferNeeds, TransferService } from './transfer-service.ts';

type TransferOperation = Extract<keyof DomainHandlers<'accounts'>, `transfer${string}`>;

interface TransfersRoom extends Room {
  /** For the domain of accounts, which is a lower room's. */
  readonly handlers: Pick<DomainHandlers<'accounts'>, TransferOperation>;
  /** Notes are opening; nobody works in them yet. */
  openStore(accountId: string | null, store: DataStore): Promise<void>;
  /** Whether a move needs the account's notes on this device. */
  isMoving(accountId: string): Promise<boolean>;
}

export const transferJournalFile = () => path.join(getDatabasePaths().dbDir, 'account-transfers.db');

/** Notes and folders on their way from one account to another. Who never moves any doesn't load it. */
export function transfers(needs: TransferNeeds): TransfersRoom {
  let accounts: OpenAccounts | undefined;
  let loaded: Promise<TransferService> | undefined;
  const service = () => {
    loaded ??= import('./transfer-service.ts').then(
      ({ TransferService }) => new TransferService(needs, transferJournalFile(), () => accounts),
    );
    return loaded;
  };
  const ifAny = async () => (loaded || existsSync(transferJournalFile()) ? service() : null);

  return {
    name: 'transfers',
    open(core) {
      accounts = core.accounts;
    },
    handlers: {
      transferPrepare: async (_caller, request) => (await service()).prepare(request),
      transferObstacles: async (_caller, request) => (await service()).obstacles(request),
      transferResume: async (_caller, accountId, id) => (await service()).resume(accountId, id),
      transferPending: async (_caller, accountId) => (await ifAny())?.pending(accountId) ?? [],
      transferCancel: async (_caller, accountId, id, keepsCopies) =>
        (await service()).cancel(accountId, id, keepsCopies),
    },
    async openStore(accountId, store) {
      try {
        // An account that was away may hold rows of moves that ended long ago.
        const holdsRows = (await listReservingJobs(store)).length > 0;
        await (holdsRows ? await service() : await ifAny())?.openStore(accountId, store);
      } catch (error) {
        console.error('[Transfer] Notes open without a look at their moves:', error);
      }
    },
    isMoving: async (accountId) => (await ifAny())?.isMoving(accountId) ?? false,
    finishLeftWork: [async () => (await ifAny())?.goOn()],
    endLongWork: async (accountId) => (await ifAny())?.endLongWork(accountId),
    cleanUps: { sync: async () => (await loaded)?.close() },
  };
}
