import { open, readdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { getStoragePath } from '#main/database/paths.ts';
import type { SqlRow } from '#main/database/store/data-store.ts';
import { mayExpireByClock } from '#main/foundation/files/expiry-clock.ts';
import { getNoteComponentPlainText } from '#shared/notes/component-text.ts';
import type { NoteTrashItem } from '#shared/notes/lecture-note.ts';
import { cutText } from '#shared/texts/cut-text.ts';
import { NOTE_TRASH_RETENTION_MS } from '../constants.ts';

/**
 * The trash of notes: one folder for each, named by the note's id, which holds the note's rows and copies of its files
 * until the time is up.
 */
export interface NoteTrashEntry {
  version: 1;
  deletedAt: string;
  rows: TrashedRows;
  files: TrashedFile[];
}

/** Parents before the rows that refer to them, as they are restored. The last two tables may be missing in a store. */
const TRASHED_TABLES = [
  'file_refs',
  'lecture_notes',
  'note_components',
  'chat_sessions',
  'chat_messages',
  'transcript_gaps',
  'note_transcription_context',
] as const;
export type TrashedTable = (typeof TRASHED_TABLES)[number];
/** Whole rows, by column. */
export type TrashedRows = Record<TrashedTable, SqlRow[]>;

export interface TrashedFile {
  /** The copy's name in the entry's folder. */
  stored: string;
  name: string;
  mimeType: string | null;
  /** Ids of the components and of the file references that use the file. */
  components: string[];
  refs: string[];
  /** The copy of the user's own file, for an image that notes hold in a smaller size. */
  original?: string;
}

const ENTRY_FILE = 'note.json';
const PREVIEW_LENGTH = 120;
/** Ids become folder names, and folders get deleted. */
const PLAIN_ID = /^[A-Za-z0-9_-]+$/;

/** Null when the running account has no storage of its own. */
export function getNoteTrashRoot(): string | null {
  const context = getAccountOperationContext();
  return context && !context.storageRoot ? null : getStoragePath('note-trash');
}

function isTrashEntryId(id: unknown): id is string {
  return typeof id === 'string' && PLAIN_ID.test(id);
}

export function trashEntryFolder(trashRoot: string, id: string): string {
  if (!isTrashEntryId(id)) throw new Error(`Not the id of a deleted note: ${id}`);
  return join(trashRoot, id);
}

export function trashEntryFile(trashRoot: string, id: string): string {
  return join(trashEntryFolder(trashRoot, id), ENTRY_FILE);
}

/** Null when there is none, or none that can be read. */
export async function readTrashEntry(trashRoot: string, id: string): Promise<NoteTrashEntry | null> {
  if (!isTrashEntryId(id)) return null;
  try {
    const entry: NoteTrashEntry = JSON.parse(await readFile(trashEntryFile(trashRoot, id), 'utf8'));
    return entry.rows.lecture_notes.length === 1 ? entry : null;
  } catch {
    return null;
  }
}

/** False when there was none. */
export async function deleteTrashEntry(trashRoot: string, id: string): Promise<boolean> {
  if (!isTrashEntryId(id) || !(await trashEntryIds(trashRoot)).includes(id)) return false;
  await rm(trashEntryFolder(trashRoot, id), { recursive: true, force: true });
  return true;
}

/** Without a time it goes by the clock, as long as that can be believed. */
export async function purgeExpiredNoteTrash(trashRoot: string, time?: number): Promise<void> {
  const ids = await trashEntryIds(trashRoot);
  if (ids.length === 0) return;
  if (time === undefined && !mayExpireByClock(trashRoot, NOTE_TRASH_RETENTION_MS)) return;
  const now = time ?? Date.now();
  for (const id of ids) {
    if (now - (await readDeletionTime(trashRoot, id)) > NOTE_TRASH_RETENTION_MS) {
      await rm(trashEntryFolder(trashRoot, id), { recursive: true, force: true });
    }
  }
}

/** The latest deleted first. */
export async function listNoteTrash(trashRoot: string, now?: number): Promise<NoteTrashItem[]> {
  await purgeExpiredNoteTrash(trashRoot, now);
  const items: NoteTrashItem[] = [];
  for (const id of await trashEntryIds(trashRoot)) {
    const entry = await readTrashEntry(trashRoot, id);
    if (entry) items.push(describe(id, entry));
  }
  return items.sort((a, b) => (a.deletedAt < b.deletedAt ? 1 : -1));
}

function describe(id: string, { deletedAt, rows }: NoteTrashEntry): NoteTrashItem {
  const [note] = rows.lecture_notes;
  const preview = previewOf(rows);
  return {
    id,
    title: (note?.title as string | null) ?? null,
    preview: preview ? cutText(preview, PREVIEW_LENGTH, '') : null,
    lectureDate: String(note?.lecture_date ?? ''),
    deletedAt,
    expiresAt: new Date(Date.parse(deletedAt) + NOTE_TRASH_RETENTION_MS).toISOString(),
  };
}

/** A note can be restored whatever its text. */
function previewOf({ note_components }: TrashedRows): string | undefined {
  try {
    return ['summary', 'meeting_notes']
      .flatMap((type) => note_components.filter(({ component_type }) => component_type === type))
      .map((component) =>
        getNoteComponentPlainText(
          component as { component_type: string; content_text: string | null },
        ).trim(),
      )
      .find(Boolean);
  } catch (error) {
    console.warn("[NoteTrash] A deleted note's text can't be read:", error);
    return undefined;
  }
}

export async function trashEntryIds(trashRoot: string): Promise<string[]> {
  try {
    return (await readdir(trashRoot)).filter(isTrashEntryId);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return [];
    throw error;
  }
}

/** From the first bytes of the entry: the rest may be a transcript of many hours. */
async function readDeletionTime(trashRoot: string, id: string): Promise<number> {
  const beginning = await readBeginning(trashEntryFile(trashRoot, id)).catch(() => '');
  const deletedAt = Date.parse(/"deletedAt":"([^"]+)"/.exec(beginning)?.[1] ?? '');
  return Number.isNaN(deletedAt) ? (await stat(trashEntryFolder(trashRoot, id))).mtimeMs : deletedAt;
}

async function readBeginning(file: string): Promise<string> {
  await using handle = await open(file);
  const { buffer, bytesRead } = await handle.read(Buffer.alloc(100), 0, 100, 0);
  return buffer.toString('utf8', 0, bytesRead);
}
