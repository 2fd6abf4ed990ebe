import { mkdirSync } from 'node:fs';
import path from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import type { Stop } from '#shared/emitter.ts';
import type { CareOptions } from './copies/care.ts';
import { isDamage } from './copies/damage.ts';
import type { NotesPlace } from './paths.ts';
import { isUpToDate } from './schema/schema-stamp.ts';
import { finishRestore } from './start/backups.ts';
import { connectDatabase } from './store/connection.ts';
import { keepNotesFile } from './store/lost-file.ts';
import { SqliteDataStore } from './store/sqlite-data-store.ts';

/** The start belongs to the window. */
const CARE_DELAY_MS = 10_000;

export interface AccountDatabase {
  readonly dataStore: SqliteDataStore;
  /** After the writes asked for until then. */
  close(): Promise<void>;
}

/** Opens the notes of one account without sync, and makes the file when it isn't there. */
export async function openAccountDatabase(
  file: string,
  accountId: string,
  care?: CareOptions,
): Promise<AccountDatabase> {
  const { opened, stopCare } = await openCaredFor(file, () => openUpToDate(file), care);
  let database = opened;
  const dataStore = new SqliteDataStore(() => database, accountId);
  const endKeeping = keepNotesFile(accountNotesPlace(file), dataStore, {
    get: () => database,
    set(next) {
      database = next;
    },
  });
  return {
    dataStore,
    async close() {
      stopCare();
      await endKeeping();
      database.close();
    },
  };
}

/**
 * Opens a file of notes by `open`, behind a restore that waits for it. With `care` the notes are checked and copied while
 * they are open, and a copy is offered when they turn out to be damaged.
 */
export async function openCaredFor<Opened>(
  file: string,
  open: () => Promise<Opened>,
  care?: CareOptions,
  lastWriteOf?: (opened: Opened) => number,
): Promise<{ opened: Opened; stopCare: Stop }> {
  const place = accountNotesPlace(file);
  const openRestored = async () => {
    finishRestore(file);
    return open();
  };
  const opened = await openRestored().catch(async (error) => {
    if (!care || !isDamage(error)) throw error;
    console.error('[Database] The notes of an account are damaged:', error);
    const [{ listNotesCopies }, { helpWithDamagedNotes }] = await Promise.all([
      import('./copies/copies.ts'),
      import('./copies/rescue.ts'),
    ]);
    // Without a choice there is nothing to ask; the window tells of notes that can't be opened.
    if (listNotesCopies(place.backupDir).length === 0) throw error;
    if (!(await helpWithDamagedNotes(place, care, { areOpen: true }))) throw error;
    return openRestored();
  });
  const tended = lastWriteOf ? { ...place, lastWriteAt: () => lastWriteOf(opened) } : place;
  return { opened, stopCare: care ? careLater(tended, care) : () => {} };
}

/** Copies of each account's notes lie in a folder of their own. */
export function accountNotesPlace(file: string): NotesPlace {
  const { dir, name } = path.parse(file);
  return { dbPath: file, backupDir: path.join(dir, 'account-copies', name) };
}

async function openUpToDate(file: string): Promise<DatabaseSync> {
  const database = connectDatabase(file);
  try {
    // Loading the migrations takes longer than all the rest.
    if (!isUpToDate(database)) {
      const { updateAccountDatabase } = await import('./start/update.ts');
      await updateAccountDatabase(database);
    }
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

function careLater(place: NotesPlace, care: CareOptions): Stop {
  let stop: Stop | undefined;
  let isWanted = true;
  const timer = setTimeout(async () => {
    const { careForNotes } = await import('./copies/care.ts');
    mkdirSync(place.backupDir, { recursive: true });
    if (isWanted) stop = careForNotes(care, place);
  }, CARE_DELAY_MS).unref();
  return () => {
    isWanted = false;
    clearTimeout(timer);
    stop?.();
  };
}
