/*
 * Connects a removal guard to one account's store and keeps copies of what would otherwise be
 * lost. When the guard is about to apply removals, notes, unsent rows and texts that exist only
 * here are put aside first. Notes marked as deleted in the tombstone table take a second path, a
 * chain of trash captures. Listening starts once the store is open, and closing ends the
 * subscriptions before it waits for that chain.
 */
import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import path from 'node:path';
import { activeRowSql } from '#main/database/access-filters.ts';
import { copyDatabase } from '#main/database/copies/copies.ts';
import { fileTime } from '#main/database/start/backups.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, sql, valuesSql } from '#main/database/store/sql.ts';
import {
  type OverwrittenComponent,
  recordDeletedNoteContent,
} from '#main/notes/components/content-history.ts';
import {
  captureRemovedNotes,
  captureStrandedComponents,
  captureSyncTombstonedNotes,
} from '#main/notes/trash/note-trash.ts';
import { purgeExpiredNoteTrash } from '#main/notes/trash/note-trash-entries.ts';
import { rememberKeptPart } from '#main/speech/recording/lost-note.ts';
import { trackDiagnosticEvent } from '#main/telemetry/analytics.ts';
import { REMOVAL_SNAPSHOTS_KEPT } from '../constants.ts';
import { DesktopSyncRemovalGuard } from '../download/removal-guard.ts';
import { fetchConfirmedRemovals, type RemovalRef } from '../download/removal-verification.ts';
import { keepUnsentRows } from '../download/unsent-rows.ts';
import type { DesktopSyncStore } from '../store/open-store.ts';
import { getErrorMessage } from '../upload/sync-errors.ts';
import { NETWORK_BLOCKED_ERROR } from './action-errors.ts';
import type { SyncProfile } from './profile.ts';

/** Looks after what others remove: notes go through the trash, and nothing goes on a mere mistake of the connection. */
export class RemovalWatch {
  readonly #profile: SyncProfile;
  readonly #guard: DesktopSyncRemovalGuard;
  /**
   * The tail of the chain of trash captures: each new one waits for the one before, and close
   * waits for the last.
   */
  #captures: Promise<void> = Promise.resolve();
  #stops: (() => void)[] = [];

  constructor(profile: SyncProfile) {
    this.#profile = profile;
    this.#guard = new DesktopSyncRemovalGuard({
      getStore: () => profile.store,
      preservePersonalRowsFor: () => (profile.isPersonalSyncEnabled() ? null : profile.accountId),
      async confirmRemoved(rows) {
        if (profile.networkBlocked) throw new Error(NETWORK_BLOCKED_ERROR);
        return fetchConfirmedRemovals(profile.options.auth, rows, {
          personal: profile.isPersonalSyncEnabled(),
        });
      },
      snapshotBeforeApply: snapshotStoreBeforeRemoval,
      beforeApply: async (rows) => {
        // Looked up at each call, since the store may have closed meanwhile. A plain return would
        // look as if the rows had been put aside.
        const store = profile.store?.dataStore;
        if (!store) throw new Error('Store closed before removal apply');
        await profile.options.run(() => this.#keepWhatIsOnlyHere(store, rows));
      },
      onHeld(count, reason) {
        console.warn(`[DesktopSync] keeping ${count} row(s) the sync stream dropped (${reason})`);
        trackDiagnosticEvent('sync_removal_held', { count, reason });
      },
      onError(error) {
        console.error('[DesktopSync] removal guard failed closed:', error);
        // Noted before the disconnect, which isn't awaited and whose own failure is only logged,
        // so the status shows the first cause.
        profile.lastError = getErrorMessage(error);
        profile.store?.database
          .disconnect()
          .catch((failure) =>
            console.error('[DesktopSync] failed to disconnect after removal guard error:', failure),
          );
      },
    });
  }

  /**
   * Runs before the rows are deleted, while their contents can still be read. Without an account
   * it ends after the notes, as the next steps need an account id.
   */
  async #keepWhatIsOnlyHere(store: DataStore, removed: readonly RemovalRef[]): Promise<void> {
    const { accountId, options } = this.#profile;
    // With removed rows lecture_notes/a and note_components/a text, the two lists become ['a'] and
    // ['a text'].
    const idsOf = (name: string) => removed.filter(({ table }) => table === name).map(({ id }) => id);
    const noteIds = idsOf('lecture_notes');
    await captureRemovedNotes(store, this.#trashRoot, noteIds);
    if (accountId === null) return;
    const kept = await keepUnsentRows(store, accountId, removed);
    for (const { from, to, types } of kept ?? []) rememberKeptPart(from, { noteId: to, types });
    // A missing result skips both the loop and this call; an empty list would skip only the loop.
    if (kept) options.onUnsentKept?.();
    const componentIds = idsOf('note_components');
    await captureStrandedComponents(store, this.#trashRoot, accountId, { noteIds, componentIds });
    await keepTextsWrittenHere(store, componentIds);
  }

  get #trashRoot(): string {
    return path.join(this.#profile.options.storageRoot, 'note-trash');
  }

  scheduleSweep(): void {
    this.#guard.scheduleSweep();
  }

  /** There is a connection, and the cloud couldn't be asked before. */
  askAgain(): void {
    this.#guard.askAgain();
  }

  clearParked(): Promise<void> {
    return this.#guard.clearParked();
  }

  /** For as long as the store is open. */
  listen({ database }: DesktopSyncStore): void {
    const onChange = (table: string, listener: () => void) =>
      database.onChange({ onChange: listener }, { tables: [table] });
    // Replaces the list without calling what it held, so a store that was listened to has to be
    // closed before the next one.
    this.#stops = [
      onChange('pending_sync_removals', () => this.#guard.scheduleSweep()),
      // A move that ends sets rows free whose removal has waited for it.
      onChange('account_transfer_reservations', () => this.#guard.scheduleSweep()),
      onChange('note_trash_tombstones', () => this.#captureDeleted()),
      () => this.#guard.stop(),
    ];
    purgeExpiredNoteTrash(this.#trashRoot).catch(() => {});
    // What was marked before the last end.
    this.#captureDeleted();
    this.#guard.scheduleSweep();
  }

  async close(): Promise<void> {
    // The subscriptions go first, so that no change can add another capture behind the one awaited
    // below.
    for (const stop of this.#stops) stop();
    this.#stops = [];
    await this.#captures;
  }

  /** Notes that another device has deleted: here, too, they are in the trash then. */
  #captureDeleted(): void {
    this.#captures = this.#captures.then(async () => {
      // Read when its turn comes, not when it was queued: by then the store may be closed, and the
      // capture is skipped.
      const store = this.#profile.store?.dataStore;
      if (!store) return;
      await this.#profile.options
        .run(() => captureSyncTombstonedNotes(store, this.#trashRoot))
        .catch((error) => console.error('[DesktopSync] note trash capture failed:', error));
    });
  }
}

/**
 * The cloud may have taken a text, and others may have written over it at once. This device would have joined both, but is out of
 * the channel before it hears of that, and nobody else has those words.
 */
async function keepTextsWrittenHere(store: DataStore, componentIds: readonly string[]): Promise<void> {
  // A text counts only if its component is among the removed ones, lies in a channel, is active
  // and is listed among this device's own texts.
  const texts = await readAll<OverwrittenComponent>(
    store,
    sql`SELECT id, note_id, component_type, content_text FROM note_components
      WHERE id IN ${valuesSql(componentIds)} AND channel_id IS NOT NULL AND ${activeRowSql()}
        AND id IN (SELECT component_id FROM desktop_sync_own_texts)`,
  );
  for (const text of texts) await recordDeletedNoteContent(text);
}

/** The last moment at which the removed rows are still here. */
export async function snapshotStoreBeforeRemoval({
  storePath,
}: Pick<DesktopSyncStore, 'storePath'>): Promise<void> {
  const { dir, base } = path.parse(storePath);
  const folder = path.join(dir, 'backups');
  const prefix = `${base}.pre-removal.`;
  mkdirSync(folder, { recursive: true });
  // The new copy comes before the clearing out: if it fails, the older snapshots are all still
  // there.
  await copyDatabase(storePath, path.join(folder, `${prefix}${fileTime()}.db`));
  const snapshots = readdirSync(folder).filter((name) => name.startsWith(prefix) && name.endsWith('.db'));
  // Sorting by name has to give the order of time, newest first once reversed. If two were kept,
  // t3, t2, t1 would lose t1. The filter above spares other files in the folder, also snapshots of
  // stores with another name.
  for (const old of snapshots.sort().reverse().slice(REMOVAL_SNAPSHOTS_KEPT)) rmSync(path.join(folder, old));
}
