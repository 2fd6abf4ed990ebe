/*
 * Ties image files on this device to `file_refs` rows and finds the file for a reference again.
 * For an import, a prepare function checks the note or chat and returns a scope; once the file is
 * on disk, `registerEditorImageReference` checks again and writes its rows in one transaction. For
 * showing, `resolveEditorImageReference` relies on `resolveEditorImagePath`, which tries to
 * restore lost metadata, joins reference, link and metadata, and accepts only a file inside the
 * account's storage root. The inode leads from a reference to its file, and the content hash
 * confirms that it is the right one.
 */
import crypto from 'node:crypto';
import { readdir, readFile, realpath, stat } from 'node:fs/promises';
import { basename, join, sep } from 'node:path';
import { assertNoteWorkNotReserved } from '#main/accounts/stores/transfer-reservations.ts';
import { activeContentRowSql, activeRowSql } from '#main/database/access-filters.ts';
import {
  type AccountOperationContext,
  getAccountOperationContext,
} from '#main/database/operation-context.ts';
import { getStoragePath } from '#main/database/paths.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { insertSql, readFirst, sql, write } from '#main/database/store/sql.ts';
import { buildLocalSyncBlobR2Key } from '#main/foundation/records/blob-keys.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { CodedError } from '#shared/coded-error.ts';
import {
  createEditorMediaReference,
  PORTABLE_EDITOR_IMAGE_MIME_TYPES,
  parseEditorMediaReference,
} from '#shared/notes/editor-media.ts';
import { FileMetadataRepository, inodeOf } from '../files/file-metadata-repository.ts';
import { findImageOriginal, removeUnreferencedImageOriginals } from '../files/image-originals.ts';
import { assertSpaceWritable } from '../spaces/space-access.ts';
import { createEditorMediaUrl } from './editor-media-path.ts';

/**
 * Images of notes and chats as synced file references. Texts name the reference, so an image shows on every device
 * that has its bytes, and to nobody who may not see the note.
 */

/** Where an image goes, and in whose name. */
export interface EditorImageScope {
  /**
   * Kept from preparation to registration, so both steps use the same account's store even if
   * another account is selected in between.
   */
  readonly context: AccountOperationContext;
  /** Null for a chat without a note. */
  readonly noteId: string | null;
  /** Null in the account's own space. */
  readonly spaceId: string | null;
}

function requireContext(): AccountOperationContext {
  const context = getAccountOperationContext();
  if (!context) throw new CodedError('editor_media_account_unavailable');
  return context;
}

/** The signed-out device has no session that could end. */
function assertSignedIn({ accountId, auth }: AccountOperationContext): void {
  // A context can outlive its session, so its account is compared with the one signed in now. A
  // missing `auth` fails as well, since undefined equals no account id.
  if (accountId !== null && auth?.getCurrentUserId() !== accountId) {
    throw new Error('Account store requires authentication');
  }
}

/**
 * A row without an owner is nobody else's and passes. On a signed-out device, where `accountId` is
 * null, every row with an owner is another's.
 */
const belongsToAnother = (owner: string | null, { accountId }: AccountOperationContext) =>
  owner !== null && owner !== accountId;

/** The team space of a note that the account may write into. */
export async function writableNote(
  transaction: DataStore,
  context: AccountOperationContext,
  noteId: string,
): Promise<string | null> {
  assertSignedIn(context);
  const note = await readFirst<{ user_id: string | null; channel_id: string | null }>(
    transaction,
    sql`SELECT user_id, channel_id FROM lecture_notes WHERE id = ${noteId} AND ${activeRowSql()}`,
  );
  // The owner counts only outside team spaces. With account 'a', a note of 'b' is refused when
  // `channel_id` is null; in space 's1' it goes on to the check of the space's write access.
  if (!note || (note.channel_id === null && belongsToAnother(note.user_id, context))) {
    throw new CodedError('editor_media_note_unavailable');
  }
  await assertSpaceWritable(transaction, note.channel_id, context.accountId);
  await assertNoteWorkNotReserved(noteId, transaction);
  return note.channel_id;
}

export async function prepareEditorImageReference(noteId: string): Promise<EditorImageScope> {
  const context = requireContext();
  // This only checks and holds nothing for later, which is why registration repeats the check in
  // its own transaction.
  const spaceId = await context.dataStore.writeTransaction((transaction) =>
    writableNote(transaction, context, noteId),
  );
  return { context, noteId, spaceId };
}

export async function prepareChatImageReference(sessionId: string): Promise<EditorImageScope> {
  const context = requireContext();
  const chat = await readFirst<{ note_id: string | null; user_id: string | null; channel_id: string | null }>(
    context.dataStore,
    sql`SELECT note_id, user_id, channel_id FROM chat_sessions WHERE id = ${sessionId} AND ${activeRowSql()}`,
  );
  // A chat attached to a note follows the rules of that note, and its own owner and space aren't
  // looked at.
  if (chat?.note_id) return prepareEditorImageReference(chat.note_id);
  if (chat) assertSignedIn(context);
  // A chat in a team space but without a note is refused: the scope returned below has a null
  // `spaceId` and would file the image in the account's own space.
  if (!chat || chat.channel_id !== null || belongsToAnother(chat.user_id, context)) {
    throw new CodedError('editor_media_chat_unavailable');
  }
  return { context, noteId: null, spaceId: null };
}

/**
 * `bytes` must be the content of the file at `path`. Hash and size are taken from the bytes, the
 * inode from the path, and nothing here compares the two.
 */
export interface StoredImage {
  readonly path: string;
  readonly bytes: Uint8Array;
  readonly mimeType: string;
  readonly originalName: string;
}

export async function registerEditorImageReference(
  { context, noteId, spaceId }: EditorImageScope,
  { path, bytes, mimeType, originalName }: StoredImage,
): Promise<{ fileRefId: string; fileUrl: string }> {
  // Inode numbers can exceed what a JavaScript number holds exactly, so they are read as bigint.
  // The file must already be on disk.
  const inode = inodeOf(await stat(path, { bigint: true }));
  const fileRefId = createUuidV7();
  const hash = crypto.hash('sha256', bytes);
  await context.dataStore.writeTransaction(async (transaction) => {
    // Time has passed since the scope was made. If the note has moved from space 's1' to 's2'
    // meanwhile, the rows would be filed under the wrong space, so the whole transaction fails.
    if (noteId === null) assertSignedIn(context);
    else if ((await writableNote(transaction, context, noteId)) !== spaceId) {
      throw new CodedError('editor_media_note_scope_changed');
    }
    await new FileMetadataRepository(transaction).saveFile({
      inode,
      file_path: path,
      file_name: originalName,
      file_size: bytes.length,
      mime_type: mimeType,
      hash_sha256: hash,
    });
    await write(
      transaction,
      insertSql('file_refs', {
        id: fileRefId,
        user_id: context.accountId,
        channel_id: spaceId,
        kind: 'image',
        content_hash: hash,
        r2_key: buildLocalSyncBlobR2Key(fileRefId),
        size_bytes: bytes.length,
        mime_type: mimeType,
        original_name: originalName,
      }),
    );
    // `resolveEditorImagePath` joins through this row. Without it the reference would exist, yet
    // lead to no file on this device.
    await write(
      transaction,
      insertSql('file_ref_local_files', { file_ref_id: fileRefId, file_inode: inode }),
    );
  });
  return { fileRefId, fileUrl: createEditorMediaReference(fileRefId) };
}

/**
 * Both sets last as long as the process: an id is healed and a root swept at most once per run,
 * even after a failure.
 */
const healed = new Set<string>();
const sweptRoots = new Set<string>();

/** The file on this device; null when there is none that holds the image, or the account may not see it. */
export async function resolveEditorImagePath(id: string): Promise<string | null> {
  // Building a reference from the id and parsing it back applies the shared format check to a bare
  // id.
  if (!parseEditorMediaReference(createEditorMediaReference(id))) {
    throw new CodedError('invalid_editor_media_reference');
  }
  const context = requireContext();
  assertSignedIn(context);
  if (!healed.has(id)) {
    healed.add(id);
    // A failed repair is only logged; the query below decides whether there is an image.
    await healMissingImageMetadata(context, id).catch((error) => {
      console.error(`[EditorImage] metadata heal failed (fileRef=${id}):`, error);
    });
  }

  // The hash belongs to the join, so metadata that records other content under the same inode
  // doesn't match. `IS` also matches null with null, which lets the signed-out device find its
  // images without an owner.
  const image = await readFirst<{ file_path: string; mime_type: string | null }>(
    context.dataStore,
    sql`SELECT file.file_path, ref.mime_type
      FROM file_refs AS ref JOIN file_ref_local_files AS link ON link.file_ref_id = ref.id
        JOIN file_metadata AS file ON file.inode = link.file_inode AND file.hash_sha256 = ref.content_hash
      WHERE ref.id = ${id} AND ref.kind = 'image' AND ${activeContentRowSql('ref')}
        AND (ref.channel_id IS NOT NULL OR ref.user_id IS ${context.accountId})`,
  );
  if (!image || !PORTABLE_EDITOR_IMAGE_MIME_TYPES.includes(image.mime_type ?? '')) return null;
  const file = await findInside(context.storageRoot, image.file_path);
  // Asked again, because the session may have ended during the query and the file checks.
  assertSignedIn(context);
  return file;
}

async function findInside(folder: string, path: string): Promise<string | null> {
  try {
    const file = await realpath(path);
    // Both sides are resolved first, so a symbolic link that leads out of the folder is refused.
    // The separator keeps '/data/ab/x.png' from counting as inside '/data/a'.
    const isInside = file.startsWith((await realpath(folder)) + sep);
    return isInside && (await stat(file)).isFile() ? file : null;
  } catch (error) {
    // A file that is gone is an ordinary case and gives null. Other failures, such as missing
    // permission, reach the caller.
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
}

/** The address of the user's own image, where this device has it, else of the synced one. */
export async function resolveEditorImageReference(id: string): Promise<string | null> {
  const path = await resolveEditorImagePath(id);
  if (!path) return null;
  const { dataStore, storageRoot } = requireContext();
  if (!sweptRoots.has(storageRoot)) {
    sweptRoots.add(storageRoot);
    // Not awaited, so that the address needn't wait for the cleanup.
    removeUnreferencedImageOriginals(dataStore, join(storageRoot, 'files')).catch((error) => {
      console.error('[EditorImage] original cleanup failed:', error);
    });
  }
  return createEditorMediaUrl((await findImageOriginal(path, id)) ?? path);
}

/** An image whose record was lost while its link and its bytes are still there is found again by its inode. */
export async function healMissingImageMetadata(
  { dataStore }: AccountOperationContext,
  id: string,
): Promise<void> {
  // Read as text to keep every digit, and for the comparison with `inodeOf` below. A row is found
  // only if the inode has no metadata at all.
  const lost = await readFirst<{ inode: string; content_hash: string; mime_type: string | null }>(
    dataStore,
    sql`SELECT CAST(link.file_inode AS TEXT) AS inode, ref.content_hash, ref.mime_type
      FROM file_refs AS ref JOIN file_ref_local_files AS link ON link.file_ref_id = ref.id
      WHERE ref.id = ${id} AND ref.kind = 'image' AND ref.content_hash IS NOT NULL AND ${activeRowSql('ref')}
        AND link.file_inode IS NOT NULL
        AND NOT EXISTS (SELECT 1 FROM file_metadata WHERE inode = link.file_inode)`,
  );
  if (!lost) return;
  const folder = getStoragePath('files');
  // Looks only at direct entries of the folder. An unreadable folder counts as empty, and a file
  // that vanishes before its `stat` is passed over.
  for (const name of await readdir(folder).catch(() => [])) {
    const path = join(folder, name);
    const stats = await stat(path, { bigint: true }).catch(() => null);
    if (!stats?.isFile() || inodeOf(stats) !== lost.inode) continue;
    // A file system may give the number of a deleted file to a new one. Other content under this
    // inode means that the image is gone, so the search ends without a record.
    if (crypto.hash('sha256', await readFile(path)) !== lost.content_hash) return;
    // If another call has recorded the file in the meantime, that row stays as it is.
    await write(
      dataStore,
      sql`INSERT INTO file_metadata (inode, file_path, file_name, file_size, mime_type, hash_sha256)
        VALUES (${lost.inode}, ${path}, ${basename(path)}, ${Number(stats.size)}, ${lost.mime_type}, ${lost.content_hash})
        ON CONFLICT DO NOTHING`,
    );
    console.warn(`[EditorImage] re-registered orphaned image metadata (fileRef=${id})`);
    return;
  }
}
