import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { Core } from '#main/foundation/room.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { moveSharedWiki } from '../pages/shared-wiki.ts';
import {
  readIngestedNotes,
  readJob,
  type WikiIngestionJob,
  writeIngestedNotes,
  writeJob,
} from './job-store.ts';

/** The wiki of earlier versions goes to the account on screen, with what is known of its build. */
export async function takeOverSharedWiki({ accounts }: Pick<Core, 'accounts'>): Promise<void> {
  const accountId = accounts.selectedUserId;
  // This runs in the notes of every account.
  if (accountId !== (getAccountOperationContext()?.accountId ?? null)) return;
  const { moved } = await moveSharedWiki();
  const hashes = settingsStorage.get('wiki', 'ingestedNoteHashes');
  // Without the pages, those notes would never get into the wiki.
  if (moved > 0 && Object.keys(hashes).length > 0) {
    const taken = Object.entries(hashes).map(([id, text]) => [id, { text, rows: '' }]);
    writeIngestedNotes(accountId, { ...Object.fromEntries(taken), ...readIngestedNotes(accountId) });
    settingsStorage.set('wiki', 'ingestedNoteHashes', {});
  }
  const job = adopted(settingsStorage.get('wiki', 'ingestionJob'), accountId);
  if (!job || readJob(accountId)) return;
  writeJob(job);
  settingsStorage.set('wiki', 'ingestionJob', null);
}

/** Undefined for another account's. */
function adopted(job: unknown, accountId: string | null): WikiIngestionJob | undefined {
  if (!isPlainObject(job) || !Array.isArray(job.queuedNoteIds)) return undefined;
  if (job.accountId !== undefined && job.accountId !== accountId) return undefined;
  const state = job.state === 'cancelled' ? 'paused' : job.state;
  const missing = {
    trigger: 'manual',
    fastMode: false,
    completedNoteIds: [],
    skippedNoteIds: [],
    failedNotes: [],
  };
  const own = { accountId, state, error: null, batch: null, threadId: null };
  return { processedDurationsMs: [], ...missing, ...job, ...own } as unknown as WikiIngestionJob;
}
