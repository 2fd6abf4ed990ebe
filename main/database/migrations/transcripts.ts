/*
 * Repairs `note_components` so that a note has at most one transcript and no component lacks an
 * id, then adds guards to the schema against new cases. Rows are addressed by rowid, since the id
 * may be what is missing. The existing columns are read first, and each repair runs only where the
 * columns it needs are there. The duplicates must go before the guard comes: SQLite can't build a
 * unique index over them.
 */
import type { DatabaseSync } from 'node:sqlite';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { tableColumns } from '../schema/tables.ts';
import { keepingEditTimes } from './rewrite-rows.ts';
import { readStoredTime } from './stored-time.ts';

interface ComponentRow {
  readonly position: number;
  readonly note_id: string;
  readonly created_at: unknown;
  readonly updated_at: unknown;
}

/** One transcript a note, and an id for every component. */
export function repairTranscriptsAndIds(database: DatabaseSync): void {
  const existing = tableColumns(database, 'note_components').map((column) => column.name);
  // A time column that the table lacks is read as NULL, so the queries below work on either form.
  const times = ['created_at', 'updated_at']
    .map((column) => (existing.includes(column) ? column : `NULL AS ${column}`))
    .join(', ');

  const hasId = existing.includes('id');
  const hasType = existing.includes('note_id') && existing.includes('component_type');
  if (hasId) repairMissingComponentIds(database, times);
  if (hasType) {
    deduplicateTranscriptComponents(database, times);
    addTranscriptUniquenessGuard(database);
  }
  if (hasId) addRequiredIdGuard(database);
}

/** The transcript that was edited last stays; of equal ones, the one that was made last. */
function deduplicateTranscriptComponents(database: DatabaseSync, times: string): void {
  const now = Date.now();
  const transcripts = database
    .prepare(
      `SELECT rowid AS position, note_id, ${times} FROM note_components
       WHERE component_type = 'transcript' AND note_id IS NOT NULL ORDER BY note_id, rowid`,
    )
    .all() as unknown as ComponentRow[];
  // One `now` for the whole run makes transcripts without a readable time equal, so the later row
  // wins among them.
  const timeOf = (row: ComponentRow) => readStoredTime(row.updated_at, row.created_at) ?? now;
  const remove = database.prepare('DELETE FROM note_components WHERE rowid = ?');

  let kept: ComponentRow | undefined;
  // The rows come sorted by note, so one pass is enough and `kept` is the best so far. With times
  // 10, 20 and 15 in rows 3, 5 and 8, row 3 goes, then row 8, and row 5 stays.
  for (const transcript of transcripts) {
    if (kept?.note_id !== transcript.note_id) {
      kept = transcript;
      continue;
    }
    const newer = timeOf(transcript) >= timeOf(kept);
    remove.run((newer ? kept : transcript).position);
    if (newer) kept = transcript;
  }
}

function repairMissingComponentIds(database: DatabaseSync, times: string): void {
  const rows = database
    .prepare(
      `SELECT rowid AS position, ${times} FROM note_components WHERE id IS NULL OR id = '' ORDER BY rowid`,
    )
    .all() as unknown as ComponentRow[];
  const isUsed = database.prepare('SELECT 1 FROM note_components WHERE id = ?');
  const write = database.prepare('UPDATE note_components SET id = ? WHERE rowid = ?');

  keepingEditTimes(database, 'note_components', () => {
    for (const { position, created_at, updated_at } of rows) {
      const msecs = readStoredTime(created_at, updated_at) ?? Date.now();
      let seq = position;
      let id = createUuidV7({ msecs, seq });
      // Ids written earlier in this loop count as used too; a taken one raises the sequence until
      // the id is free.
      while (isUsed.get(id)) id = createUuidV7({ msecs, seq: ++seq });
      write.run(id, position);
    }
  });
}

/**
 * The index is partial: other component types may repeat within a note.
 */
function addTranscriptUniquenessGuard(database: DatabaseSync): void {
  database.exec(`
    CREATE UNIQUE INDEX IF NOT EXISTS idx_note_components_unique_transcript_per_note
    ON note_components(note_id) WHERE component_type = 'transcript'`);
}

function addRequiredIdGuard(database: DatabaseSync): void {
  database.exec(`
    CREATE TRIGGER IF NOT EXISTS note_components_id_required BEFORE INSERT ON note_components
    WHEN NEW.id IS NULL OR NEW.id = ''
    BEGIN
      SELECT RAISE(ABORT, 'note_components.id is required');
    END`);
}
