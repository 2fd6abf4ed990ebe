import { hash } from 'node:crypto';
import { existsSync, lstatSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { flushFolder, replaceFile } from '#main/foundation/files/replace-file.ts';
import { CodedError } from '#shared/coded-error.ts';
import { parsePlainObject } from '#shared/plain-object.ts';
import { accountMarkOf } from '../stores/store-files.ts';

/** All that an account has on this device, gathered in one folder on its way into the system's trash. */

interface Place {
  /** The account's notes. */
  readonly databasePath: string;
  readonly storageRoot: string;
  /** Names the cloud that they are bound to; null without one. */
  readonly backend: string | null;
}

/**
 * `moving` is taken back after a crash. `committed`: everything is gathered, and other rooms may still have things of the
 * account. `cleaned`: only the trash is left.
 */
type Phase = 'moving' | 'committed' | 'cleaned';

interface Journal {
  readonly phase: Phase;
  readonly backend: string | null;
  /** From their places to their names in the folder. */
  readonly items: readonly (readonly [from: string, name: string])[];
}

const JOURNAL = 'removal.json';
const META = '__desktop_sync_store_meta';

export class LocalCopy {
  readonly #place: Place;
  readonly #folder: string;

  constructor(place: Place) {
    this.#place = place;
    const removals = path.join(path.dirname(place.databasePath), 'local-account-removals');
    this.#folder = path.join(removals, hash('sha256', place.databasePath));
  }

  /** Null when no removal was begun. */
  phase(): Phase | null {
    return this.#readJournal()?.phase ?? null;
  }

  /** Puts everything back after a removal that was cut short. */
  recover(): void {
    const journal = this.#readJournal();
    if (journal?.phase !== 'moving') return;
    const { databasePath } = this.#place;
    const staged = journal.items.filter(([, name]) => existsSync(path.join(this.#folder, name)));
    const isEmptied = staged.some(([from]) => from === databasePath) && existsSync(databasePath);
    if (isEmptied && !isEmptiedStore(databasePath)) throw new CodedError('local_data_restore_conflict');
    for (const [from] of staged) {
      if (existsSync(from) && from !== databasePath) throw new CodedError('local_data_restore_conflict');
    }
    if (isEmptied) rmSync(databasePath);
    for (const [from, name] of staged.toReversed()) renameSync(path.join(this.#folder, name), from);
    flushFolder(path.dirname(databasePath));
    rmSync(this.#folder, { recursive: true });
  }

  /** Takes everything out of its place, also copies of the notes, and leaves an empty store. All or nothing. */
  gather(): void {
    const items = this.#list().map((from, index) => [from, `${index}-${path.basename(from)}`] as const);
    if (items.some(([from]) => lstatSync(from).isSymbolicLink()))
      throw new CodedError('local_data_invalid_path');
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
    try {
      this.#write({ phase: 'moving', backend: this.#place.backend, items });
      for (const [from, name] of items) renameSync(from, path.join(this.#folder, name));
      this.#leaveEmptyStore();
      this.#write({ phase: 'committed', backend: this.#place.backend, items });
    } catch (error) {
      this.recover();
      throw error;
    }
  }

  markCleaned(): void {
    const journal = this.#readJournal();
    if (journal) this.#write({ ...journal, phase: 'cleaned' });
  }

  /** When it fails, the next removal tries again. */
  async moveToTrash(trash: (path: string) => Promise<void>): Promise<void> {
    if (existsSync(this.#folder)) await trash(this.#folder);
  }

  #list(): string[] {
    const { databasePath, storageRoot } = this.#place;
    const { dir, base } = path.parse(databasePath);
    const mark = accountMarkOf(base);
    // Copies, what was put aside as damaged, a copy that waits to take the place of the notes.
    const named = [dir, path.join(dir, 'backups'), path.join(dir, 'account-copies')].flatMap((folder) =>
      (existsSync(folder) ? readdirSync(folder) : [])
        .filter((name) => name.includes(mark))
        .map((name) => path.join(folder, name)),
    );
    return [...named, ...(existsSync(storageRoot) ? [storageRoot] : [])];
  }

  /** The next sign-in begins with it, bound to the same cloud; the device's own notes don't come into it. */
  #leaveEmptyStore(): void {
    const file = path.join(this.#folder, 'reset.db');
    rmSync(file, { force: true });
    {
      using database = new DatabaseSync(file);
      database.exec(`CREATE TABLE ${META} (key TEXT PRIMARY KEY, value TEXT NOT NULL)`);
      const add = database.prepare(`INSERT INTO ${META} VALUES (?, ?)`);
      const { backend } = this.#place;
      if (backend !== null) add.run('backend_fingerprint', backend);
      add.run('app_db_migrated_at', new Date().toISOString());
      add.run('local_removal_reset', this.#folder);
    }
    renameSync(file, this.#place.databasePath);
    flushFolder(path.dirname(this.#place.databasePath));
  }

  #write(journal: Journal): void {
    replaceFile(path.join(this.#folder, JOURNAL), JSON.stringify(journal));
  }

  #readJournal(): Journal | null {
    if (!existsSync(this.#folder)) return null;
    if (lstatSync(this.#folder).isSymbolicLink()) throw new CodedError('local_data_invalid_path');
    const file = path.join(this.#folder, JOURNAL);
    if (!existsSync(file)) {
      // The crash came before anything was moved.
      if (readdirSync(this.#folder).some((name) => name !== `${JOURNAL}.tmp`)) {
        throw new CodedError('local_data_invalid_journal');
      }
      rmSync(this.#folder, { recursive: true });
      return null;
    }
    const journal = parsePlainObject(readFileSync(file, 'utf8'));
    const isKnown = ['moving', 'committed', 'cleaned'].includes(String(journal?.phase));
    if (!journal || !isKnown || !Array.isArray(journal.items))
      throw new CodedError('local_data_invalid_journal');
    return journal as unknown as Journal;
  }
}

/** What a removal leaves in the place of the notes: nobody has opened it since. */
export function isEmptiedStore(file: string): boolean {
  using database = new DatabaseSync(file, { readOnly: true, timeout: 0 });
  const tables = database
    .prepare("SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'")
    .all();
  if (tables.length !== 1 || tables[0]?.name !== META) return false;
  return database.prepare(`SELECT 1 FROM ${META} WHERE key = 'local_removal_reset'`).get() !== undefined;
}
