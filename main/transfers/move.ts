import { rm } from 'node:fs/promises';
import path from 'node:path';
import type { AccountTransferSelection, AccountTransferState } from '#bridge/contract/accounts.ts';
import {
  installTransferGuards,
  type ReservedRow,
  releaseTransferRows,
  reserveTransferRows,
} from '#main/accounts/stores/transfer-guards.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { rawSql, readFirst, sql, valuesSql } from '#main/database/store/sql.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { copyNoteContentHistory, removeNoteContentHistory } from '#main/notes/components/content-history.ts';
import { FileMetadataRepository } from '#main/notes/files/file-metadata-repository.ts';
import type { FolderContents } from '#main/notes/library/folder-notes.ts';
import { assertSpaceWritable } from '#main/notes/spaces/space-access.ts';
import { CodedError } from '#shared/coded-error.ts';
import {
  assertCopiesUnchanged,
  type CopiedRow,
  forgetReceipt,
  isInodeTaken,
  readReceipt,
  writeCopies,
  writeReceipt,
} from './content/copied-rows.ts';
import {
  assertRoomFor,
  assertRoomForAll,
  assertSameFiles,
  copyFile,
  forEachFile,
  planCopies,
  removeCopies,
} from './content/file-copies.ts';
import { rewriteText } from './content/media-links.ts';
import { findMovedFiles, type MovedFiles } from './content/moved-files.ts';
import { listMovedIds, type MovedContent, type MoveRoot, readMovedContent } from './content/moved-rows.ts';
import { isSourceRemoved, removeCopiedRows, removeNotes, removeWhatHangsOn } from './content/removed-rows.ts';
import { createTurns, TABLE_OF_KIND } from './content/row-digests.ts';
import {
  isFinal,
  type TransferFile,
  type TransferItem,
  type TransferJob,
  type TransferJournal,
} from './journal/journal.ts';

/** One of the two places. */
export interface Side {
  readonly accountId: string | null;
  readonly dataStore: DataStore;
  readonly storageRoot: string;
}

export interface MoveNeeds {
  readonly journal: TransferJournal;
  readonly source: Side;
  readonly target: Side;
  /** Whether the cloud has to have the copies before the source goes; may change at any time. */
  needsCloud(): Promise<boolean>;
  /** Pages on the web lead to where the notes were. */
  endShares?(left: FolderContents): unknown;
  /** Asks it. */
  confirm(rows: readonly CopiedRow[]): Promise<boolean>;
  readonly signal?: AbortSignal;
}

/** Files aren't on this device yet, or can never get into the cloud. */
export class ObstaclesError extends CodedError<'transfer_attachment_missing'> {
  readonly noteIds: readonly string[];

  constructor(noteIds: readonly string[]) {
    super('transfer_attachment_missing');
    this.noteIds = noteIds;
  }
}

export const rootOf = ({ sourceAccountId, sourceKind, sourceId }: AccountTransferSelection): MoveRoot => ({
  accountId: sourceAccountId,
  kind: sourceKind,
  id: sourceId,
});

/** Writes down what moves and holds it. From then on the move goes on by itself, whatever happens. */
export async function prepareMove(needs: MoveNeeds, request: AccountTransferSelection): Promise<TransferJob> {
  const { journal, source, target } = needs;
  await assertSpaceWritable(target.dataStore, request.targetSpaceId, target.accountId);
  const needsCloud = await needs.needsCloud();
  await installTransferGuards(source.dataStore);
  let job: TransferJob | undefined;
  try {
    return await source.dataStore.writeTransaction(async (transaction) => {
      const content = await readMovedContent(transaction, rootOf(request), createTurns(needs.signal));
      await assertNobodyElses(transaction, request, content);
      const found = await findMovedFiles(source, content, needsCloud);
      if (found.obstacles.length > 0) throw new ObstaclesError(found.obstacles);
      await assertRoomForAll(found, target.storageRoot);
      const items = content.rows.map(({ kind, id, digest }) => ({
        kind,
        sourceId: id,
        targetId: createUuidV7(),
        digest,
      }));
      const root = items.find(
        ({ kind, sourceId }) => kind === request.sourceKind && sourceId === request.sourceId,
      );
      // Before the rows are held: a job without them is found after a crash, rows without a job would be nobody's.
      job = journal.add(request, items, { targetId: String(root?.targetId), needsCloud });
      await reserveTransferRows(transaction, job.id, content.rows, 'source');
      return job;
    });
  } catch (error) {
    if (job) journal.discard(job);
    throw error;
  }
}

/**
 * What colleagues wrote in a channel would be gone for all of them. Only asked before the move begins: later the user could do
 * nothing about it.
 */
async function assertNobodyElses(
  transaction: DataStore,
  { sourceAccountId, targetSpaceId }: AccountTransferSelection,
  { rows }: MovedContent,
): Promise<void> {
  for (const [kind, ofKind] of Map.groupBy(rows, (row) => row.kind)) {
    const others = await readFirst(
      transaction,
      sql`SELECT 1 FROM ${rawSql(TABLE_OF_KIND[kind])} WHERE id IN ${valuesSql(ofKind.map(({ id }) => id))}
        AND channel_id IS NOT NULL AND channel_id IS NOT ${targetSpaceId}
        AND user_id IS NOT NULL AND user_id IS NOT ${sourceAccountId}`,
    );
    if (others) throw new CodedError('move_contains_others_content');
  }
}

/** Goes on from wherever the move stands. Answers it unfinished while the cloud doesn't have everything. */
export async function runMove(needs: MoveNeeds, begun: TransferJob): Promise<TransferJob> {
  const { journal, source, target, signal } = needs;
  if (isFinal(begun)) return begun;
  const items = journal.items(begun);
  const nextTurn = createTurns(signal);
  if (await isSourceRemoved(source.dataStore, begun.id)) return finishMove(needs, begun, items);

  let job = begun;
  let rows = await readReceipt(target.dataStore, job.id);
  await installTransferGuards(target.dataStore);
  if (rows.length === 0) {
    const content = await holdSource(needs, job, items);
    if (job.state === 'prepared') job = journal.advance(job, 'copying');
    if (job.state !== 'copying') throw new CodedError('transfer_target_changed');
    rows = await copyAll(needs, job, items, content);
  } else {
    // While nobody could go on with the move, they were free. This comes again and again while the cloud has yet to get
    // everything, so the source is read only once more: right before it goes.
    await holdRows(target, job, rows, 'target');
    await holdRows(source, job, sourceRows(items), 'source');
  }
  if (job.state === 'copying') job = journal.advance(job, 'verifying');

  if (!(await isConfirmed(needs, rows))) return journal.awaitCloud(job);
  await assertSameFiles(journal.files(job) ?? [], target.storageRoot, signal);
  await assertCopiesUnchanged(target.dataStore, rows, target.accountId, nextTurn);
  job = await source.dataStore.writeTransaction(async (transaction) => {
    const removing = await beginRemoval(needs, job, items, transaction);
    await removeNotes(transaction, job.id, sourceRows(items));
    return removing;
  });
  return finishMove(needs, job, items);
}

/**
 * Other devices may have written into the notes until now. Within the removal's own transaction: what came in between would
 * go with them. Until the notes are known to be the copied ones the user can cancel the move.
 */
async function beginRemoval(
  { journal, signal }: MoveNeeds,
  job: TransferJob,
  items: readonly TransferItem[],
  transaction: DataStore,
): Promise<TransferJob> {
  try {
    assertSameRows(items, await readMovedContent(transaction, rootOf(job.request), createTurns(signal)));
  } catch (error) {
    // A crash came before the removal, and others were quicker than the next start.
    if (job.state === 'removing_source') journal.advance(job, 'verifying');
    throw error;
  }
  return job.state === 'verifying' ? journal.advance(job, 'removing_source') : job;
}

async function isConfirmed({ needsCloud, confirm }: MoveNeeds, rows: readonly CopiedRow[]): Promise<boolean> {
  // Sync may be turned on while the cloud is being asked, or before.
  return !(await needsCloud()) || (await confirm(rows));
}

async function holdRows(
  { dataStore }: Side,
  { id }: TransferJob,
  rows: readonly ReservedRow[],
  side: 'source' | 'target',
): Promise<void> {
  await installTransferGuards(dataStore);
  await dataStore.writeTransaction((transaction) => reserveTransferRows(transaction, id, rows, side));
}

async function holdSource(
  { source, signal }: MoveNeeds,
  { id, request }: TransferJob,
  items: readonly TransferItem[],
): Promise<MovedContent> {
  await installTransferGuards(source.dataStore);
  return source.dataStore.writeTransaction(async (transaction) => {
    const content = await readMovedContent(transaction, rootOf(request), createTurns(signal));
    assertSameRows(items, content);
    await reserveTransferRows(transaction, id, content.rows, 'source');
    return content;
  });
}

/** Other devices may have written into the notes: nobody here can. */
function assertSameRows(items: readonly TransferItem[], { rows }: MovedContent): void {
  const known = new Map(items.map(({ kind, sourceId, digest }) => [`${kind} ${sourceId}`, digest]));
  const isSame =
    rows.length === items.length &&
    rows.every(({ kind, id, digest }) => known.get(`${kind} ${id}`) === digest);
  if (!isSame) throw new CodedError('transfer_source_changed');
}

async function copyAll(
  needs: MoveNeeds,
  job: TransferJob,
  items: readonly TransferItem[],
  content: MovedContent,
): Promise<CopiedRow[]> {
  const { source, target, signal } = needs;
  const { targetAccountId, targetSpaceId, sourceId: rootId } = job.request;
  const found = await findMovedFiles(source, content, await needs.needsCloud());
  if (found.obstacles.length > 0) throw new ObstaclesError(found.obstacles);
  const copies = await copyFiles(needs, job, items, found);
  await copyHistories(needs, items);
  return target.dataStore.writeTransaction(async (transaction) => {
    await assertSpaceWritable(transaction, targetSpaceId, targetAccountId);
    // Components stand before the records of what they show.
    await transaction.exec('PRAGMA defer_foreign_keys = ON');
    const plan = {
      source: source.dataStore,
      sourceAccountId: source.accountId,
      targetAccountId,
      targetSpaceId,
      rootId,
      items,
      found,
      copies,
      folder: target.storageRoot,
    };
    const rows = await writeCopies(transaction, plan, createTurns(signal));
    await reserveTransferRows(transaction, job.id, rows, 'target');
    await writeReceipt(transaction, job.id, rows);
    return rows;
  });
}

async function copyFiles(
  { journal, target, signal }: MoveNeeds,
  job: TransferJob,
  items: readonly TransferItem[],
  found: MovedFiles,
): Promise<TransferFile[]> {
  let plan = journal.files(job);
  const sources = new Set(plan?.map(({ source }) => source));
  // The user may have renamed one of them since.
  if (plan && [...found.files.keys()].some((file) => !sources.has(file))) {
    await removeCopies(plan, target.storageRoot);
    plan = null;
  }
  if (!plan) {
    const newIds = new Map(items.map(({ sourceId, targetId }) => [sourceId, targetId]));
    plan = await planCopies(found, newIds, signal);
    journal.saveFiles(job, plan);
  }
  const isTaken = (inode: string) => isInodeTaken(target.dataStore, inode);
  try {
    await assertRoomFor(plan, target.storageRoot);
    await forEachFile(plan, (file) => copyFile(file, target.storageRoot, isTaken, signal));
  } catch (error) {
    // On a full disk copies would keep notes from being saved; and files that have changed are looked at anew.
    if (!signal?.aborted) {
      await removeCopies(plan, target.storageRoot);
      journal.saveFiles(job, null);
    }
    throw error;
  }
  return plan;
}

/** What texts were before somebody wrote over them. */
async function copyHistories({ source, target }: MoveNeeds, items: readonly TransferItem[]): Promise<void> {
  const ids = new Map(items.map(({ sourceId, targetId }) => [sourceId, targetId]));
  for (const { kind, sourceId, targetId } of items) {
    if (kind !== 'component') continue;
    await copyNoteContentHistory(
      { root: source.storageRoot, id: sourceId },
      { root: target.storageRoot, id: targetId },
      (text) => rewriteText(text, { ids, files: new Map() }),
    );
  }
}

const sourceRows = (items: readonly TransferItem[]): ReservedRow[] =>
  items.map(({ kind, sourceId }) => ({ kind, id: sourceId }));

async function finishMove(
  { journal, source, target, endShares, signal }: MoveNeeds,
  job: TransferJob,
  items: readonly TransferItem[],
): Promise<TransferJob> {
  await removeWhatHangsOn(source.dataStore, sourceRows(items), createTurns(signal));
  const idsOf = (kind: string) => items.filter((item) => item.kind === kind).map(({ sourceId }) => sourceId);
  await endShares?.({ noteIds: idsOf('note'), folderIds: idsOf('folder') });
  await releaseTransferRows(target.dataStore, job.id);
  return journal.advance(job, 'completed');
}

const CANCELLABLE: readonly AccountTransferState[] = ['copying', 'verifying', 'removing_source'];

/** Takes back all that was copied. Can be done again after a crash. */
export async function takeBackMove(needs: MoveNeeds, begun: TransferJob): Promise<TransferJob> {
  const { journal, source, target, signal } = needs;
  if (await isSourceRemoved(source.dataStore, begun.id)) return runMove(needs, begun);
  if (!CANCELLABLE.includes(begun.state)) throw new CodedError('transfer_state_conflict');
  const job = begun.isCancelling ? begun : journal.beginCancelling(begun);
  const nextTurn = createTurns(signal);
  const rows = await readReceipt(target.dataStore, job.id);
  if (rows.length > 0) {
    await target.dataStore.writeTransaction(async (transaction) => {
      await assertCopiesUnchanged(transaction, rows, target.accountId, nextTurn);
      await assertNothingAdded(transaction, job, rows);
      await releaseTransferRows(transaction, job.id);
      await removeCopiedRows(transaction, rows, nextTurn);
      await forgetReceipt(transaction, job.id);
    });
  }
  await removeUnusedCopies(target, journal.files(job) ?? []);
  for (const { kind, targetId } of journal.items(job)) {
    if (kind === 'component') await removeNoteContentHistory(target.storageRoot, targetId);
  }
  const cancelled = journal.advance(job, 'cancelled');
  await releaseTransferRows(source.dataStore, job.id);
  return cancelled;
}

/** Another device may have written more into a copy, which would go with it. */
async function assertNothingAdded(
  target: DataStore,
  { request, targetId }: TransferJob,
  rows: readonly CopiedRow[],
): Promise<void> {
  const root = { accountId: request.targetAccountId, kind: request.sourceKind, id: targetId };
  const copied = new Set(rows.map(({ id }) => id));
  const now = Object.values(await listMovedIds(target, root, true)).flat();
  if (now.some((id) => !copied.has(id))) throw new CodedError('transfer_target_changed');
}

/** For a move that has ended in both places: files without rows that name them are nobody's. */
export async function removeLeftFiles(
  journal: TransferJournal,
  target: Side,
  job: TransferJob,
): Promise<void> {
  if ((await readReceipt(target.dataStore, job.id)).length > 0) return;
  await removeUnusedCopies(target, journal.files(job) ?? []);
}

async function removeUnusedCopies(
  { dataStore, storageRoot }: Side,
  copies: readonly TransferFile[],
): Promise<void> {
  const metadata = new FileMetadataRepository(dataStore);
  const unused = new Map((await metadata.getUnusedFiles()).map(({ file_path, inode }) => [file_path, inode]));
  for (const copy of copies) {
    const file = path.join(storageRoot, copy.target);
    const inode = unused.get(file);
    // Something else shows it by now.
    if (!inode && (await metadata.getFileByPath(file))) continue;
    await rm(file, { force: true });
    if (inode) await metadata.deleteFile(inode);
  }
}

/** Both places keep what they have. Needs the source alone: the target frees its rows when it opens. */
export async function keepBoth(
  journal: TransferJournal,
  source: Side,
  job: TransferJob,
): Promise<TransferJob | null> {
  if (await isSourceRemoved(source.dataStore, job.id)) return null;
  const cancelled = isFinal(job) ? job : journal.advance(job, 'cancelled');
  await releaseTransferRows(source.dataStore, job.id);
  return cancelled;
}
