/*
 * Finds note bodies that are still stored under the legacy memo kind, gives them the current kind
 * and title, and folds several bodies of one note into a single one. Each note gets a write
 * transaction of its own, so one that fails does not hold up the others. The scheduling part waits
 * until changes have come to rest, with one entry for each data store in `passes`; a call during a
 * running pass makes that pass go round once more.
 */
import { activeContentRowSql, softDeleteAssignmentsSql } from '#main/database/access-filters.ts';
import {
  getAccountOperationContext,
  runAccountBackgroundOperation,
} from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, sql, write } from '#main/database/store/sql.ts';
import { captureDataStore } from '#main/database/store/swappable-data-store.ts';
import { trackDiagnosticEvent } from '#main/telemetry/analytics.ts';
import {
  LEGACY_NOTE_MEMO_TYPE,
  mergeNoteMemoContents,
  NOTE_MEMO_COMPONENT_TYPE,
  NOTE_MEMO_TITLE,
} from '#shared/notes/note-memo.ts';
import { MEMO_NORMALIZATION_DELAY_MS } from '../constants.ts';
import { componentTypeSql } from './component-rows.ts';
import { joinDoubledSlideMemos } from './doubled-slide-memos.ts';

/**
 * Older programs, on this or another device, store a note's body as a component of the kind `memo`. These passes turn
 * each into the kind that every screen reads, and several bodies of one note into one.
 */
export interface MemoNormalization {
  /**
   * Rows whose kind was changed, not notes.
   */
  memos: number;
  mergedNotes: number;
  /**
   * Also 1 when the legacy memos could not be read at all, so that the failure is still reported.
   */
  failedNotes: number;
  /**
   * Only notes with a legacy memo can be counted here, since no others are looked at.
   */
  skippedNotes: number;
}

interface NormalizationOptions {
  /** For notes that are open in an editor, which stores them itself. */
  shouldSkipNote?: (noteId: string) => boolean;
}

/**
 * Starts from legacy memos alone: a note with several bodies that all have the current kind is
 * left as it is. Errors end up in the counts and in the log, not with the caller.
 */
export async function normalizeNoteMemos(
  store: DataStore,
  { shouldSkipNote }: NormalizationOptions = {},
): Promise<MemoNormalization> {
  const result: MemoNormalization = { memos: 0, mergedNotes: 0, failedNotes: 0, skippedNotes: 0 };
  let memosByNote: Map<string, string[]>;
  try {
    memosByNote = await readLegacyMemos(store);
  } catch (error) {
    console.error('[NoteMemo] Memo normalization skipped:', error);
    return { ...result, failedNotes: 1 };
  }

  for (const [noteId, memoIds] of memosByNote) {
    if (shouldSkipNote?.(noteId)) {
      result.skippedNotes += 1;
      continue;
    }
    try {
      const note = await store.writeTransaction((transaction) => normalizeNote(transaction, noteId, memoIds));
      // Added up only once the transaction has returned, so a note that fails contributes nothing.
      result.memos += note.memos;
      if (note.wasMerged) result.mergedNotes += 1;
    } catch (error) {
      result.failedNotes += 1;
      console.error(`[NoteMemo] Could not normalize the memo of note ${noteId}:`, error);
    }
  }
  if (result.memos > 0) console.log(`[NoteMemo] Normalized ${result.memos} legacy memo(s)`);
  return result;
}

/**
 * Note ids with the ids of their legacy memos, oldest first. That order decides which memo
 * survives a merge.
 */
async function readLegacyMemos(store: DataStore): Promise<Map<string, string[]>> {
  const memos = await readAll<{ id: string; note_id: string }>(
    store,
    sql`SELECT id, note_id FROM note_components
      WHERE component_type = ${LEGACY_NOTE_MEMO_TYPE} AND ${activeContentRowSql()} ORDER BY created_at, id`,
  );
  const byNote = Map.groupBy(memos, (memo) => memo.note_id);
  return new Map([...byNote].map(([noteId, rows]) => [noteId, rows.map(({ id }) => id)]));
}

/**
 * Expects to run inside a write transaction, so that changed kinds, merged text and deletions come
 * about together or not at all.
 */
export async function normalizeNote(
  transaction: DataStore,
  noteId: string,
  memoIds: readonly string[],
): Promise<{ memos: number; wasMerged: boolean }> {
  let memos = 0;
  for (const id of memoIds) {
    // The ids were read before this transaction began. The conditions are checked again, so a memo
    // that was deleted or converted meanwhile is neither changed nor counted.
    const { rowsAffected } = await write(
      transaction,
      sql`UPDATE note_components SET component_type = ${NOTE_MEMO_COMPONENT_TYPE}, title = ${NOTE_MEMO_TITLE}
        WHERE id = ${id} AND component_type = ${LEGACY_NOTE_MEMO_TYPE} AND ${activeContentRowSql()}`,
    );
    memos += rowsAffected;
  }
  let wasMerged = false;
  // With legacy memos A and B beside a current body C, the first round keeps A and folds B and C
  // into it. The second finds a single body and returns false, which leaves `wasMerged` true.
  for (const id of memoIds) {
    if (await foldDuplicateNoteMemos(transaction, noteId, id)) wasMerged = true;
  }
  return { memos, wasMerged };
}

interface MemoRow {
  id: string;
  title: string;
  content_text: string | null;
}

/** Makes one body of several; false when there was only one. */
export async function foldDuplicateNoteMemos(
  transaction: DataStore,
  noteId: string,
  preferredId?: string,
): Promise<boolean> {
  const memos = await readAll<MemoRow>(
    transaction,
    sql`SELECT id, title, content_text FROM note_components
      WHERE note_id = ${noteId} AND ${componentTypeSql(NOTE_MEMO_COMPONENT_TYPE)} AND ${activeContentRowSql()}
      ORDER BY created_at, id`,
  );
  // The preferred memo wins if it is still there, then the oldest with the standard title, then
  // the oldest of all.
  const survivor =
    memos.find(({ id }) => id === preferredId) ??
    memos.find(({ title }) => title === NOTE_MEMO_TITLE) ??
    memos[0];
  if (!survivor || memos.length < 2) return false;

  const duplicates = memos.filter((memo) => memo !== survivor);
  // The survivor's text comes first in the merge, even when a duplicate is older; the duplicates
  // follow by age.
  const content = duplicates.reduce(
    (merged, duplicate) => mergeNoteMemoContents(merged, duplicate.content_text),
    survivor.content_text,
  );
  // No write when the duplicates added nothing and the title is already right.
  if (survivor.title !== NOTE_MEMO_TITLE || survivor.content_text !== content) {
    await write(
      transaction,
      sql`UPDATE note_components SET title = ${NOTE_MEMO_TITLE}, content_text = ${content} WHERE id = ${survivor.id}`,
    );
  }
  for (const { id } of duplicates) {
    await write(
      transaction,
      sql`UPDATE note_components SET ${softDeleteAssignmentsSql()} WHERE id = ${id} AND ${activeContentRowSql()}`,
    );
  }
  return true;
}

/** Never fails. */
export async function normalizeNoteMemosAndReport(
  store: DataStore,
  trigger: 'store_open' | 'store_change',
  options?: NormalizationOptions,
): Promise<void> {
  const startedAt = performance.now();
  // A failure here is only logged, so the note bodies get their turn all the same.
  await joinDoubledSlideMemos(store).catch((error) =>
    console.error('[NoteMemo] Could not join the memos of one page:', error),
  );
  const { memos, mergedNotes, failedNotes, skippedNotes } = await normalizeNoteMemos(store, options);
  // Skipped notes alone are not worth an event.
  if (memos === 0 && failedNotes === 0) return;
  trackDiagnosticEvent('note_memo_normalized', {
    trigger,
    memo_count: memos,
    merged_note_count: mergedNotes,
    failed_note_count: failedNotes,
    skipped_note_count: skippedNotes,
    duration_ms: Math.round(performance.now() - startedAt),
  });
}

interface ScheduledPass {
  timer?: NodeJS.Timeout;
  isRunning: boolean;
  runsAgain: boolean;
}

/**
 * An entry lives from the first call until its pass has ended, so the map does not hold on to
 * stores without pending work.
 */
const passes = new Map<DataStore, ScheduledPass>();

/** Call after any change of components: the pass follows when the changes have come to rest. */
export function scheduleNoteMemoNormalization(options: NormalizationOptions = {}): void {
  // Taken now and not when the timer fires, so the pass works on the store that was changed.
  const store = captureDataStore();
  const pass = passes.get(store) ?? { isRunning: false, runsAgain: false };
  passes.set(store, pass);
  // The running pass may already be beyond the note that has just changed. Its repetition keeps
  // the options that it was started with.
  if (pass.isRunning) {
    pass.runsAgain = true;
    return;
  }
  // Each call starts the delay anew, and the last one's options count. The timer is unreferenced,
  // so a waiting pass does not keep the process alive.
  clearTimeout(pass.timer);
  // The timer keeps the account of this call.
  pass.timer = setTimeout(() => void runPass(store, pass, options), MEMO_NORMALIZATION_DELAY_MS).unref();
}

/** For the end of the program. */
export function stopNoteMemoNormalization(): void {
  // Stops only passes that still wait; one that is running goes on to its end.
  for (const { timer } of passes.values()) clearTimeout(timer);
  passes.clear();
}

async function runPass(store: DataStore, pass: ScheduledPass, options: NormalizationOptions): Promise<void> {
  pass.isRunning = true;
  try {
    do {
      // Reset before the work and not after it, or a call that arrives during the work would be
      // forgotten.
      pass.runsAgain = false;
      const work = () => normalizeNoteMemosAndReport(store, 'store_change', options);
      await (getAccountOperationContext()?.runBackground ? runAccountBackgroundOperation(work) : work());
    } while (pass.runsAgain);
  } catch (error) {
    // The account was left meanwhile; its next opening runs a pass.
    console.warn('[NoteMemo] Memo normalization skipped:', error);
  } finally {
    pass.isRunning = false;
    // After a stop, the map may already hold a newer pass for the same store, which must stay.
    if (passes.get(store) === pass) passes.delete(store);
  }
}
