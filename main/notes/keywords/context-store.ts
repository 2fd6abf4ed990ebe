/*
 * Gets, saves, deletes and lists keywords in the table of the running account's store, or in a
 * settings namespace when no account operation runs. The table comes with the first write, so the
 * other operations check for it first. Outside an account, reading also moves entries from old ids
 * to present note ids. Restoring alone carries text from the settings into the table: it asks
 * first, then merges in one transaction.
 */
import { assertNoteWorkNotReserved } from '#main/accounts/stores/transfer-reservations.ts';
import { activeRowSql } from '#main/database/access-filters.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { hasTable, readAll, readFirst, sql, write } from '#main/database/store/sql.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { CodedError } from '#shared/coded-error.ts';
import { addEarlierKeywords } from '#shared/notes/keywords.ts';
import { resolveLegacyEntityId, resolveMigratedNoteId } from '../library/legacy-ids.ts';

/**
 * The keywords that the user gave a note. They lie in the account's store; those of versions before there were
 * accounts still lie in the settings, and come into an account only when the user asks for them.
 */

const NAMESPACE = 'transcriptionContext';
/**
 * Both limits count UTF-16 units and are allowed themselves: 1,000,000 passes, 1,000,001 is
 * refused.
 */
const LONGEST_ID = 256;
const LONGEST_EARLIER_KEYWORDS = 1_000_000;

/** A store gets it with its first keywords. */
export const CONTEXTS_TABLE = `CREATE TABLE IF NOT EXISTS note_transcription_context (
  note_id TEXT PRIMARY KEY,
  context TEXT NOT NULL
)`;

/**
 * `context` is the merged text as it was written, not the earlier text alone.
 */
export type RestoredKeywords = { status: 'missing' | 'cancelled' } | { status: 'restored'; context: string };

/** The store of the running account; undefined outside any. */
const accountStore = () => getAccountOperationContext()?.dataStore;

const hasContexts = (store: DataStore) => hasTable(store, 'note_transcription_context');

const refuseContext = (): never => {
  throw new CodedError('invalid_note_context');
};

/**
 * A deleted note fails just like an unknown id. Writers call this inside their transaction, so the
 * note can't go between the check and the write.
 */
async function assertNoteLives(store: DataStore, noteId: string): Promise<void> {
  const note = sql`SELECT 1 FROM lecture_notes WHERE id = ${noteId} AND ${activeRowSql()}`;
  if (!(await readFirst(store, note))) throw new CodedError('note_not_found');
}

/**
 * Blank stands for a missing table, a missing row and a deleted note alike. The join hides the
 * keywords of a deleted note, though their row may still be there.
 */
async function readContext(store: DataStore, noteId: string): Promise<string> {
  if (!(await hasContexts(store))) return '';
  const row = await readFirst<{ context: string }>(
    store,
    sql`SELECT context FROM note_transcription_context JOIN lecture_notes ON id = note_id
      WHERE note_id = ${noteId} AND ${activeRowSql('lecture_notes')}`,
  );
  return row?.context ?? '';
}

/**
 * Replaces the whole text, so a caller that wants to keep the old words merges them beforehand.
 * Creating the table belongs to the same transaction and does nothing once it exists.
 */
async function writeContext(transaction: DataStore, noteId: string, context: string): Promise<void> {
  await transaction.exec(CONTEXTS_TABLE);
  await write(
    transaction,
    sql`INSERT INTO note_transcription_context (note_id, context) VALUES (${noteId}, ${context})
      ON CONFLICT (note_id) DO UPDATE SET context = excluded.context`,
  );
}

// ── Earlier versions ──────────────────────────────────────────────────────────────────────────────────────────

function earlierContext(key: string): string {
  const value = settingsStorage.get(NAMESPACE, key);
  return typeof value === 'string' ? value : '';
}

/** Answers what now stands under the note's id; what stood there before wins. */
function migrateLegacyContextKey(legacyKey: string, noteId: string): string {
  const legacy = earlierContext(legacyKey);
  // The new entry is set before the old one is deleted, so a failure in between loses nothing.
  // `has` counts a blank entry too: it stays blank, and the old text is dropped.
  if (legacy && !settingsStorage.has(NAMESPACE, noteId)) settingsStorage.set(NAMESPACE, noteId, legacy);
  settingsStorage.delete(NAMESPACE, legacyKey);
  return legacy && earlierContext(noteId);
}

/**
 * Looks in the same two places as `getContext` does outside an account, but moves nothing, because
 * restoring must leave the settings as they are.
 */
async function findEarlierContext(noteId: string): Promise<string> {
  const own = earlierContext(noteId);
  if (own) return own;
  const legacyKey = await resolveLegacyEntityId('lecture_note', noteId);
  return legacyKey === null ? '' : earlierContext(legacyKey);
}

// ── The store ─────────────────────────────────────────────────────────────────────────────────────────────────

async function getContext(noteId: string): Promise<string> {
  const store = accountStore();
  // Inside an account the settings aren't consulted, so earlier keywords stay out of sight until
  // they are restored.
  if (store) return readContext(store, noteId);
  const own = earlierContext(noteId);
  if (own) return own;
  const legacyKey = await resolveLegacyEntityId('lecture_note', noteId);
  return legacyKey === null ? '' : migrateLegacyContextKey(legacyKey, noteId);
}

async function saveContext(noteId: string, context: string): Promise<void> {
  // A blank `context` is allowed: it overwrites the keywords and leaves a row, which
  // `getAllContexts` then skips.
  if (typeof noteId !== 'string' || !noteId.trim() || typeof context !== 'string') refuseContext();
  const store = accountStore();
  if (!store) {
    settingsStorage.set(NAMESPACE, noteId, context);
    return;
  }
  await store.writeTransaction(async (transaction) => {
    await assertNoteWorkNotReserved(noteId, transaction);
    await assertNoteLives(transaction, noteId);
    await writeContext(transaction, noteId, context);
  });
}

async function deleteContext(noteId: string): Promise<void> {
  const store = accountStore();
  // Doesn't ask whether the note lives, so the keywords of a deleted note can be removed as well.
  if (!store) settingsStorage.delete(NAMESPACE, noteId);
  else if (await hasContexts(store)) {
    await write(store, sql`DELETE FROM note_transcription_context WHERE note_id = ${noteId}`);
  }
}

/** Keywords by note, without those that are blank. */
async function getAllContexts(): Promise<Record<string, string>> {
  const store = accountStore();
  if (!store) return getAllEarlierContexts();
  if (!(await hasContexts(store))) return {};
  const rows = await readAll<{ note_id: string; context: string }>(
    store,
    sql`SELECT note_id, context FROM note_transcription_context JOIN lecture_notes ON id = note_id
      WHERE ${activeRowSql('lecture_notes')} ORDER BY note_id`,
  );
  return Object.fromEntries(
    rows.filter(({ context }) => context.trim()).map(({ note_id, context }) => [note_id, context]),
  );
}

async function getAllEarlierContexts(): Promise<Record<string, string>> {
  // A function, not a value: the second call must see the keys that the loop has moved.
  const earlierContexts = () => settingsStorage.getAll(NAMESPACE);
  for (const key of Object.keys(earlierContexts())) {
    // Keys of digits alone, such as "12", are taken for old note numbers. One that resolves to no
    // note stays and is listed under its number.
    const noteId = /^\d+$/.test(key) ? await resolveMigratedNoteId(Number(key)) : null;
    if (noteId !== null) migrateLegacyContextKey(key, noteId);
  }
  return Object.fromEntries(
    Object.entries(earlierContexts()).flatMap(([noteId, context]) =>
      typeof context === 'string' && context.trim() ? [[noteId, context]] : [],
    ),
  );
}

/**
 * Brings the keywords of an earlier version into the running account. Nobody knows whose they are, so `confirm` asks
 * the user. They also stay where they are.
 */
async function restorePreviousContext(
  noteId: string,
  confirm: () => Promise<boolean>,
): Promise<RestoredKeywords> {
  const account = getAccountOperationContext();
  // The `return` is what tells the compiler that `account` is set from here on.
  if (!account || !noteId.trim() || noteId.length > LONGEST_ID) return refuseContext();
  await assertNoteLives(account.dataStore, noteId);
  const earlier = await findEarlierContext(noteId);
  // Checked before `confirm`, so the user is asked only when there is something to bring over.
  if (!earlier.trim()) return { status: 'missing' };
  if (earlier.length > LONGEST_EARLIER_KEYWORDS) refuseContext();
  if (!(await confirm())) return { status: 'cancelled' };

  // Taken only after the answer, so the note isn't held while the user decides.
  const release = acquireNoteWork(account.accountId, [noteId], 'move');
  try {
    return await account.dataStore.writeTransaction(async (transaction) => {
      await assertNoteWorkNotReserved(noteId, transaction);
      // Asked again because the note may have been deleted while the question was open.
      await assertNoteLives(transaction, noteId);
      // Reads the account's keywords inside the transaction, so a save made during the question is
      // merged, not lost. "a, b" with the earlier "b, c, a, b" gives "a, b, c".
      const context = addEarlierKeywords(await readContext(transaction, noteId), earlier);
      await writeContext(transaction, noteId, context);
      return { status: 'restored', context };
    });
  } finally {
    release();
  }
}

export const contextStore = {
  getContext,
  saveContext,
  deleteContext,
  getAllContexts,
  restorePreviousContext,
  migrateLegacyContextKey,
};
