/*
 * Lets the program make its own database, then writes folders and notes straight into that file,
 * past the program's own code.
 */
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import type { DesktopSession } from '../tests/desktop-session.ts';
import { startProgram } from '../tests/program.ts';

/** Makes a profile of that name (`ORVO_DEV_PROFILE`) with so many notes, a quarter of them in folders. */
export async function makeLibrary(session: DesktopSession, profile: string, notes: number): Promise<void> {
  // The first start makes the database.
  const program = await startProgram(session, { env: { ORVO_DEV_PROFILE: profile } });
  // `fill` opens the same file, so the program must have let go of it first.
  await program.quit();
  fill(path.join(program.userData, 'data', 'database', 'lecture_notes.db'), notes);
}

function fill(file: string, notes: number): void {
  const database = new DatabaseSync(file);
  const addFolder = database.prepare(
    "INSERT INTO folders (id, name, path, color_hue) VALUES (?, ?, '/', 250)",
  );
  const addNote = database.prepare(
    'INSERT INTO lecture_notes (id, folder_id, title, lecture_date) VALUES (?, ?, ?, ?)',
  );
  // One transaction for all rows: otherwise SQLite would commit each insert by itself, which takes
  // far longer.
  database.exec('BEGIN');
  let folderId = '';
  for (let note = 0; note < notes; note++) {
    // Note 0 makes the first folder before any note needs it; each full 40 notes put ten into
    // theirs.
    if (note % 40 === 0) {
      folderId = createUuidV7();
      addFolder.run(folderId, `Course ${note / 40}`);
    }
    // Eight notes a day, backwards from 1 January 2026: note 17 gets 2025-12-30.
    const day = new Date(Date.UTC(2026, 0, 1) - Math.floor(note / 8) * 86_400_000).toISOString().slice(0, 10);
    addNote.run(createUuidV7(), note % 4 === 0 ? folderId : null, `Lecture ${note} and what came of it`, day);
  }
  database.exec('COMMIT');
  database.close();
}
