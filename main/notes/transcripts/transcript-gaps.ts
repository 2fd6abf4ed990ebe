import type { DataStore } from '#main/database/store/data-store.ts';
import { hasTable, insertSql, rawSql, readAll, sql, write } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { timeAfterRemovedAudio } from '#shared/transcript/removed-audio.ts';
import { NoteComponentsRepository } from '../components/note-components-repository.ts';
import { MIN_GAP_MS } from '../constants.ts';

/**
 * Spans of recordings that still have to be transcribed. They stay on this device; a store gets their table with its
 * first one.
 */

/** Why an attempt to fill a gap waits: the cloud's quota is used up, its sign-in failed, or it can't be reached. */
export type TranscriptGapWait = 'quota' | 'auth' | 'network';

export interface TranscriptGap {
  readonly id: string;
  readonly noteId: string;
  /** The note's recording at that time. */
  readonly componentId: string;
  /** Whole milliseconds on the note's audio timeline. */
  readonly startMs: number;
  readonly endMs: number;
  readonly sessionId: string | null;
  /** The wall-clock time at which the note's audio timeline would start, seen from that session. */
  readonly wallClockBaseMs: number | null;
  readonly wait: TranscriptGapWait | null;
  readonly createdAt: number;
  /** What is spoken, where that is known; else what the settings say when the gap is filled. */
  readonly language: string | null;
}

export const GAPS_TABLE = `CREATE TABLE IF NOT EXISTS transcript_gaps (
  id TEXT PRIMARY KEY,
  note_id TEXT NOT NULL,
  component_id TEXT NOT NULL,
  start_ms INTEGER NOT NULL,
  end_ms INTEGER NOT NULL,
  session_id TEXT,
  wall_clock_base_ms INTEGER,
  wait TEXT,
  created_at INTEGER NOT NULL,
  language TEXT
);
CREATE INDEX IF NOT EXISTS idx_transcript_gaps_note ON transcript_gaps (note_id, start_ms);
CREATE INDEX IF NOT EXISTS idx_transcript_gaps_created ON transcript_gaps (created_at, start_ms)`;

const hasGaps = (store: DataStore) => hasTable(store, 'transcript_gaps');

/** The new gap's id; null for one that is too short, or in a note without a recording. */
export async function recordTranscriptGap(
  gap: Omit<TranscriptGap, 'id' | 'componentId' | 'createdAt' | 'language'> & { language?: string },
): Promise<string | null> {
  if (gap.endMs - gap.startMs < MIN_GAP_MS) return null;
  const store = getDataStore();
  const [recording] = await new NoteComponentsRepository(store).getNoteComponentsByType(
    gap.noteId,
    'recording',
  );
  if (!recording) return null;
  const id = createUuidV7();
  await store.writeTransaction(async (transaction) => {
    await transaction.exec(GAPS_TABLE);
    await write(
      transaction,
      insertSql('transcript_gaps', {
        id,
        note_id: gap.noteId,
        component_id: recording.id,
        start_ms: Math.round(gap.startMs),
        end_ms: Math.round(gap.endMs),
        session_id: gap.sessionId,
        wall_clock_base_ms: gap.wallClockBaseMs,
        wait: gap.wait,
        created_at: Date.now(),
        language: gap.language ?? null,
      }),
    );
  });
  return id;
}

/** A note's gaps from its beginning on, or all of them, the oldest first. */
export async function listTranscriptGaps(
  noteId?: string,
  store: DataStore = getDataStore(),
): Promise<TranscriptGap[]> {
  if (!(await hasGaps(store))) return [];
  const columns =
    rawSql(`id, note_id AS noteId, component_id AS componentId, start_ms AS startMs, end_ms AS endMs,
    session_id AS sessionId, wall_clock_base_ms AS wallClockBaseMs, wait, created_at AS createdAt, language`);
  return readAll(
    store,
    noteId === undefined
      ? sql`SELECT ${columns} FROM transcript_gaps ORDER BY created_at, start_ms`
      : sql`SELECT ${columns} FROM transcript_gaps WHERE note_id = ${noteId} ORDER BY start_ms`,
  );
}

export async function listTranscriptGapNoteIds(): Promise<string[]> {
  const store = getDataStore();
  if (!(await hasGaps(store))) return [];
  const notes = await readAll<{ note_id: string }>(store, sql`SELECT DISTINCT note_id FROM transcript_gaps`);
  return notes.map((note) => note.note_id);
}

export async function updateTranscriptGap(
  id: string,
  { startMs, wait }: { startMs?: number; wait?: TranscriptGapWait | null },
  store: DataStore = getDataStore(),
): Promise<void> {
  if (startMs !== undefined) {
    await write(store, sql`UPDATE transcript_gaps SET start_ms = ${Math.round(startMs)} WHERE id = ${id}`);
  }
  if (wait !== undefined) await write(store, sql`UPDATE transcript_gaps SET wait = ${wait} WHERE id = ${id}`);
}

export async function deleteTranscriptGap(id: string, store: DataStore = getDataStore()): Promise<void> {
  await write(store, sql`DELETE FROM transcript_gaps WHERE id = ${id}`);
}

/** Moves a note's gaps with their sound after `cut` was taken out of the recording. */
export async function shiftTranscriptGapsForRemovedAudio(
  noteId: string,
  cut: { readonly startMs: number; readonly endMs: number },
): Promise<void> {
  if (cut.endMs <= cut.startMs) return;
  const move = (time: number) => timeAfterRemovedAudio(time, cut.startMs, cut.endMs);
  for (const { id, startMs, endMs } of await listTranscriptGaps(noteId)) {
    const [start, end] = [move(startMs), move(endMs)];
    if (end - start < MIN_GAP_MS) await deleteTranscriptGap(id);
    else if (start !== startMs || end !== endMs) {
      await write(
        getDataStore(),
        sql`UPDATE transcript_gaps SET start_ms = ${start}, end_ms = ${end} WHERE id = ${id}`,
      );
    }
  }
}

/** The sound of these sessions now stands in another recording of the note, `movedMs` later than before. */
export async function moveTranscriptGapsWithSessions(
  noteId: string,
  sessions: readonly { readonly startedAt: number }[],
  componentId: string,
  movedMs: number,
): Promise<void> {
  for (const { id, sessionId } of await listTranscriptGaps(noteId)) {
    if (!sessions.some(({ startedAt }) => sessionId?.endsWith(`-${startedAt}`))) continue;
    await write(
      getDataStore(),
      sql`UPDATE transcript_gaps SET component_id = ${componentId}, start_ms = start_ms + ${movedMs},
          end_ms = end_ms + ${movedMs}, wall_clock_base_ms = wall_clock_base_ms - ${movedMs}
        WHERE id = ${id}`,
    );
  }
}
