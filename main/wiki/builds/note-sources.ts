/*
 * Reads the account's notes and folders from the database and turns them into what a wiki build
 * needs. `readQueue` settles the order of the notes, `NoteSources.read` makes the source of one
 * note together with two hashes, and `findUnchanged` later compares stored row hashes with the
 * present rows. Both of these use the same private hash, so changing what goes into it makes
 * stored hashes stop matching. Folders are loaded once, in `open`, and stay fixed for the life of
 * the instance.
 */
import { createHash } from 'node:crypto';
import { activeContentRowSql } from '#main/database/access-filters.ts';
import { BEHIND_TEXTS, readPages } from '#main/database/store/read-pages.ts';
import { sql } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import type { Folder } from '#shared/notes/folder.ts';
import { isDiskFailure } from '../agent/page-writer.ts';
import { buildNoteSourcePacket, hashPacketMarkdown, type NoteSourcePacket } from '../agent/source-packet.ts';
import type { IngestedNotes } from './job-store.ts';

/** The running account's notes as the wiki is built from them. */

/** By folder, the newest first. */
export async function readQueue(): Promise<string[]> {
  const folders = await DatabaseService.getInstance().folders.getAllFolders();
  const places = new Map(folders.map(({ id, path }) => [id, path]));
  const queue: { id: string; place: string; date: string }[] = [];
  const notes = sql`SELECT id, folder_id, lecture_date FROM lecture_notes WHERE ${activeContentRowSql()}`;
  type Row = { id: string; folder_id: string | null; lecture_date: string };
  for await (const page of readPages<Row>(getDataStore(), notes, BEHIND_TEXTS)) {
    for (const { id, folder_id, lecture_date: date } of page) {
      // A note without a folder, or in one that isn't in the list, is placed at "/".
      queue.push({ id, place: places.get(folder_id ?? '') ?? '/', date });
    }
  }
  const compare = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);
  // Compares code units, so the order doesn't depend on a locale. The dates are swapped to get the
  // newest first: a newer note in "/Physics" precedes an older one there, and both follow "/Art".
  // The id settles ties.
  queue.sort((a, b) => compare(a.place, b.place) || compare(b.date, a.date) || compare(a.id, b.id));
  return queue.map(({ id }) => id);
}

export interface NoteSource extends NoteSourcePacket {
  readonly id: string;
  readonly title: string;
  /**
   * `text` is made from the packet's markdown, `rows` from the revisions and folder names behind
   * it.
   */
  readonly hashes: IngestedNotes[string];
}

/** Nothing can be made of the note's text: that is a matter of this note alone. */
export class UnreadableNote extends Error {
  readonly title: string;

  constructor(title: string, cause: unknown) {
    super(cause instanceof Error ? cause.message : String(cause), { cause });
    this.title = title;
  }
}

type Revised = { readonly id: string; readonly updated_hlc: string };
type Placed = Revised & { readonly folder_id: string | null };

/** Reads notes while folders stay where they are. */
export class NoteSources {
  readonly #folders: ReadonlyMap<string, Folder>;

  private constructor(folders: readonly Folder[]) {
    this.#folders = new Map(folders.map((folder) => [folder.id, folder]));
  }

  static async open(): Promise<NoteSources> {
    return new NoteSources(await DatabaseService.getInstance().folders.getAllFolders());
  }

  /** Null once the note is gone. Fails with `UnreadableNote` where the next one may fare better. */
  async read(noteId: string): Promise<NoteSource | null> {
    const { lectureNotes, noteComponents } = DatabaseService.getInstance();
    const note = await lectureNotes.getLectureNoteById(noteId);
    if (!note) return null;
    const components = await noteComponents.getNoteComponentsByNoteId(noteId);
    const folders = this.#namesAbove(note.folder_id);
    const packet = await buildNoteSourcePacket(note, components, folders).catch((error) => {
      // A disk failure isn't the fault of this note, so it goes on as it is. Failures of the
      // queries above aren't wrapped either.
      throw isDiskFailure(error) ? error : new UnreadableNote(note.title ?? '', error);
    });
    const hashes = { text: hashPacketMarkdown(packet.markdown), rows: this.#hashRows(note, components) };
    return { ...packet, id: noteId, title: note.title ?? '', hashes };
  }

  /** Those whose rows are as they were when the wiki took them in. No text is looked at. */
  async findUnchanged(ingested: IngestedNotes): Promise<Set<string>> {
    const unchanged = new Set<string>();
    if (Object.keys(ingested).length === 0) return unchanged;
    // Grouped beforehand, so that the pass over the notes needs no query per note.
    const components = new Map<string, Revised[]>();
    const parts = sql`SELECT id, note_id, updated_hlc FROM note_components WHERE ${activeContentRowSql()}`;
    for await (const page of readPages<Revised & { note_id: string }>(getDataStore(), parts, BEHIND_TEXTS)) {
      for (const part of page) {
        const others = components.get(part.note_id);
        if (others) others.push(part);
        else components.set(part.note_id, [part]);
      }
    }
    const notes = sql`SELECT id, folder_id, updated_hlc FROM lecture_notes WHERE ${activeContentRowSql()}`;
    for await (const page of readPages<Placed>(getDataStore(), notes, BEHIND_TEXTS)) {
      for (const note of page) {
        const rows = ingested[note.id]?.rows;
        // An empty `rows`, as `takeOverSharedWiki` stores it, counts as no hash: such a note is
        // never reported as unchanged.
        if (rows && rows === this.#hashRows(note, components.get(note.id) ?? [])) unchanged.add(note.id);
      }
    }
    return unchanged;
  }

  #hashRows(note: Placed, components: readonly Revised[]): string {
    // Sorted because the two callers get their components from different queries, and the order
    // must not matter.
    const parts = components.map(({ id, updated_hlc }) => `${id} ${updated_hlc}`).sort();
    // JSON keeps the borders: folders "a" and "b" differ from one folder "ab". As the names are
    // included, renaming or moving a folder changes the hash of the notes below it, even if their
    // own rows stay untouched.
    const rows = JSON.stringify([note.updated_hlc, this.#namesAbove(note.folder_id), parts]);
    return createHash('sha256').update(rows).digest('base64url');
  }

  #namesAbove(folderId: string | null): string[] {
    const names: string[] = [];
    const seen = new Set<Folder>();
    // Climbs from the note's folder to the top and puts each name in front: "Heat" within
    // "Physics" gives ["Physics", "Heat"]. An unknown parent ends the climb. So does a folder
    // already seen, or a ring of parents would loop forever.
    for (let folder = this.#folders.get(folderId ?? ''); folder && !seen.has(folder); ) {
      seen.add(folder);
      names.unshift(folder.name);
      folder = this.#folders.get(folder.parent_id ?? '');
    }
    return names;
  }
}
