import type { TransferKind } from '#main/accounts/stores/transfer-guards.ts';
import { activeRowSql } from '#main/database/access-filters.ts';
import type { DataStore, SqlRow } from '#main/database/store/data-store.ts';
import { readAll, type SqlFragment, sql, valuesSql } from '#main/database/store/sql.ts';
import { assertSpaceWritable } from '#main/notes/spaces/space-access.ts';
import { CodedError } from '#shared/coded-error.ts';
import { readableEditorMediaReferenceIds } from '#shared/notes/editor-media.ts';
import { findMediaLinks } from './media-links.ts';
import { digestRow, readRow } from './row-digests.ts';

/** All that belongs to a note or a folder and goes where it goes. */

export interface MoveRoot {
  readonly accountId: string | null;
  readonly kind: 'note' | 'folder';
  readonly id: string;
}

export interface MovedRow {
  readonly kind: TransferKind;
  readonly id: string;
  readonly digest: string;
}

export interface MovedContent {
  /** In the order in which they can be written: each after those that it names. */
  readonly rows: readonly MovedRow[];
  readonly noteIds: readonly string[];
  /** By file reference, the notes that show it as a picture. */
  readonly pictures: ReadonlyMap<string, ReadonlySet<string>>;
  /** By path, the notes whose texts link to a file of this device. */
  readonly links: ReadonlyMap<string, ReadonlySet<string>>;
}

interface Ids {
  readonly folder: string[];
  readonly note: string[];
  readonly component: string[];
  readonly chat_session: string[];
  readonly chat_message: string[];
  /** Those that components name. */
  readonly file_ref: string[];
}

async function idsOf(store: DataStore, query: SqlFragment): Promise<string[]> {
  return (await readAll<{ id: string }>(store, query)).map(({ id }) => id);
}

async function listFolders(store: DataStore, { kind, id }: MoveRoot): Promise<string[]> {
  if (kind === 'note') return [];
  // A union drops what it has seen, so folders that contain each other come to an end.
  const folders = await readAll<{ id: string; parent_id: string | null }>(
    store,
    sql`WITH RECURSIVE below (id) AS (
        SELECT id FROM folders WHERE id = ${id} AND ${activeRowSql()}
        UNION SELECT child.id FROM folders AS child JOIN below ON child.parent_id = below.id
          WHERE ${activeRowSql('child')})
      SELECT id, parent_id FROM folders WHERE id IN (SELECT id FROM below) ORDER BY id`,
  );
  const parent = folders.find((folder) => folder.id === id)?.parent_id;
  if (folders.some((folder) => folder.id === parent)) throw new CodedError('transfer_folder_cycle');
  const ordered = new Set(folders.filter((folder) => folder.id === id).map((folder) => folder.id));
  // A set's iteration goes on into what is added on the way.
  for (const above of ordered) for (const one of folders) if (one.parent_id === above) ordered.add(one.id);
  return [...ordered];
}

/** Of others only those chats go along that are the account's own: each member has some on a shared note. */
export async function listMovedIds(store: DataStore, root: MoveRoot, ofAllMembers = false): Promise<Ids> {
  const folder = await listFolders(store, root);
  const isMoved = root.kind === 'note' ? sql`id = ${root.id}` : sql`folder_id IN ${valuesSql(folder)}`;
  const note = await idsOf(
    store,
    sql`SELECT id FROM lecture_notes WHERE ${isMoved} AND ${activeRowSql()} ORDER BY id`,
  );
  const notes = valuesSql(note);
  const component = await idsOf(
    store,
    sql`SELECT id FROM note_components WHERE note_id IN ${notes} AND ${activeRowSql()} ORDER BY id`,
  );
  const isOwn = ofAllMembers ? sql`1` : sql`(user_id IS NULL OR user_id IS ${root.accountId})`;
  const chat_session = await idsOf(
    store,
    sql`SELECT id FROM chat_sessions WHERE note_id IN ${notes} AND ${isOwn} AND ${activeRowSql()} ORDER BY id`,
  );
  const chat_message = await idsOf(
    store,
    // What others have put into a chat in a channel doesn't count there, and would become the account's own.
    sql`SELECT id FROM chat_messages WHERE session_id IN ${valuesSql(chat_session)}
      AND (channel_id IS NULL OR ${isOwn}) AND ${activeRowSql()} ORDER BY id`,
  );
  const file_ref = await idsOf(
    store,
    sql`SELECT DISTINCT file_ref_id AS id FROM note_components
      WHERE note_id IN ${notes} AND file_ref_id IS NOT NULL AND ${activeRowSql()} ORDER BY id`,
  );
  return { folder, note, component, chat_session, chat_message, file_ref };
}

/** Reads all of it, row by row. `store` is best a transaction: then nothing is written meanwhile. */
export async function readMovedContent(
  store: DataStore,
  root: MoveRoot,
  nextTurn: () => Promise<void>,
): Promise<MovedContent> {
  const ids = await listMovedIds(store, root);
  if (!ids[root.kind].includes(root.id)) throw new CodedError('transfer_source_not_found');
  const pictures = new Map<string, Set<string>>();
  const links = new Map<string, Set<string>>();
  const noteOfChat = new Map<string, string>();
  const spaces = new Map<string, string | null>();

  const digest = async (kind: TransferKind, id: string): Promise<MovedRow | null> => {
    await nextTurn();
    const row = await readRow(store, kind, id);
    if (!row) return null;
    assertOwn(row, root);
    spaces.set(`${kind} ${id}`, row.channel_id as string | null);
    if (kind === 'chat_session') noteOfChat.set(id, String(row.note_id));
    const noteId = String(row.note_id ?? noteOfChat.get(String(row.session_id)) ?? '');
    for (const text of Object.values(row)) {
      for (const picture of readableEditorMediaReferenceIds(text)) addTo(pictures, picture, noteId);
      for (const { path } of findMediaLinks(text)) addTo(links, path, noteId);
    }
    return { kind, id, digest: digestRow(kind, row, root.accountId) };
  };
  const digestAll = async (kind: TransferKind, list: readonly string[]) => {
    const rows: MovedRow[] = [];
    for (const id of list) {
      const row = await digest(kind, id);
      if (row) rows.push(row);
    }
    return rows;
  };

  const folders = await digestAll('folder', ids.folder);
  const notes = await digestAll('note', ids.note);
  const components = await digestAll('component', ids.component);
  const sessions = await digestAll('chat_session', ids.chat_session);
  const messages = await digestAll('chat_message', ids.chat_message);
  const files = await digestAll('file_ref', await listFiles(store, ids.file_ref, [...pictures.keys()]));

  const space = spaces.get(`${root.kind} ${root.id}`);
  for (const [row, other] of spaces) {
    if (!row.startsWith('chat_') && other !== space) throw new CodedError('transfer_mixed_scope');
  }
  for (const one of new Set(spaces.values())) await assertSpaceWritable(store, one, root.accountId);
  return {
    rows: [...folders, ...files, ...notes, ...components, ...sessions, ...messages],
    noteIds: ids.note,
    pictures,
    links,
  };
}

function addTo(map: Map<string, Set<string>>, key: string, noteId: string): void {
  const notes = map.get(key) ?? new Set();
  map.set(key, notes.add(noteId));
}

function assertOwn({ channel_id, user_id }: SqlRow, { accountId }: MoveRoot): void {
  if (channel_id === null && user_id !== null && user_id !== accountId) {
    throw new CodedError('transfer_source_owner_mismatch');
  }
}

async function listFiles(store: DataStore, files: string[], pictures: string[]): Promise<string[]> {
  return idsOf(
    store,
    sql`SELECT id FROM file_refs WHERE ${activeRowSql()}
      AND (id IN ${valuesSql(files)} OR (kind = 'image' AND id IN ${valuesSql(pictures)})) ORDER BY id`,
  );
}
