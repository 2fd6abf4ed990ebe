import { realpath, stat } from 'node:fs/promises';
import path from 'node:path';
import { getDatabasePaths } from '#main/database/paths.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, readFirst, sql, valuesSql } from '#main/database/store/sql.ts';
import { buildSyncBlobR2KeyPrefix, LOCAL_SYNC_BLOB_USER } from '#main/foundation/records/blob-keys.ts';
import { getMimeTypeFromExtension } from '#main/notes/components/component-files.ts';
import { FileMetadataRepository } from '#main/notes/files/file-metadata-repository.ts';
import { PORTABLE_EDITOR_IMAGE_MIME_TYPES } from '#shared/notes/editor-media.ts';
import type { MovedContent } from './moved-rows.ts';

/** Which files of this device belong to what moves. */

export interface MovedFile {
  readonly path: string;
  /** What its record says; the name on disk may be another one. */
  readonly name: string;
  readonly mimeType: string | null;
  /** The kind of stored file, which is the folder that it goes to. */
  readonly folder: string;
}

export interface MovedFiles {
  /** By path. */
  readonly files: ReadonlyMap<string, MovedFile>;
  /** By file reference, the path of its bytes. Null or missing: no device has them any more; a picture keeps its place. */
  readonly references: ReadonlyMap<string, string | null>;
  /** By component, for those that name their file here. */
  readonly components: ReadonlyMap<string, string>;
  /** Paths that texts name; pictures among them become references. */
  readonly links: ReadonlyMap<string, 'picture' | 'file'>;
  /** What keeps the move from beginning. */
  readonly obstacles: readonly string[];
}

interface Place {
  readonly accountId: string | null;
  readonly dataStore: DataStore;
  readonly storageRoot: string;
}

interface Stored {
  readonly inode: string | null;
  readonly path: string | null;
  readonly name: string | null;
  readonly mime_type: string | null;
}

const FOLDERS: Readonly<Record<string, string>> = {
  recording: 'recordings',
  slides: 'slides',
  video: 'videos',
};
const isOnlyHere = (key: string) => key.startsWith(buildSyncBlobR2KeyPrefix(LOCAL_SYNC_BLOB_USER));

/**
 * Looked for before anything is locked: the lock would keep a missing file from arriving. `needsCloud`: what can never get
 * into the cloud would keep the move waiting for good.
 */
export async function findMovedFiles(
  place: Place,
  content: MovedContent,
  needsCloud: boolean,
): Promise<MovedFiles> {
  const store = place.dataStore;
  const files = new Map<string, MovedFile>();
  const references = new Map<string, string | null>();
  const components = new Map<string, string>();
  const obstacles = new Set<string>();
  const idsOf = (kind: string) =>
    valuesSql(content.rows.filter((row) => row.kind === kind).map(({ id }) => id));

  async function take(stored: Stored, kind: string): Promise<string | null> {
    const found = await findFile(place, stored);
    if (!found) return null;
    files.set(found, {
      path: found,
      name: stored.name ?? path.basename(found),
      mimeType: stored.mime_type ?? getMimeTypeFromExtension(path.extname(found)),
      folder: FOLDERS[kind] ?? 'files',
    });
    return found;
  }

  const withFiles = await readAll<
    Stored & Record<'id' | 'note_id' | 'component_type', string> & { file_ref_id: string | null }
  >(
    store,
    sql`SELECT component.id, note_id, component_type, file_ref_id, CAST(file.inode AS TEXT) AS inode,
        file.file_path AS path, file.file_name AS name, file.mime_type
      FROM note_components AS component LEFT JOIN file_metadata AS file ON file.inode = component.file_inode
      WHERE component.id IN ${idsOf('component')} AND (component.file_inode IS NOT NULL OR file_ref_id IS NOT NULL)`,
  );
  for (const one of withFiles) {
    const found = await take(one, one.component_type);
    if (found) components.set(one.id, found);
  }

  if (place.accountId !== null) {
    // Films stay on the device that made them, and would lose their note.
    const filmsElsewhere = await readAll<{ note_id: string }>(
      store,
      sql`SELECT note_id FROM note_components
        WHERE id IN ${idsOf('component')} AND component_type = 'video' AND file_inode IS NULL AND file_ref_id IS NULL`,
    );
    for (const { note_id } of filmsElsewhere) obstacles.add(note_id);
  }

  const notesOf = (reference: string) => [
    ...(content.pictures.get(reference) ?? []),
    ...withFiles.filter(({ file_ref_id }) => file_ref_id === reference).map(({ note_id }) => note_id),
  ];
  const refs = await readAll<
    Stored & { id: string; kind: string; r2_key: string; is_outdated: number; was_here: number }
  >(
    store,
    sql`SELECT ref.id, ref.kind, ref.r2_key, CAST(file.inode AS TEXT) AS inode,
        link.file_ref_id IS NOT NULL AS was_here,
        coalesce(file.file_path, link.local_cache_path) AS path, coalesce(file.file_name, ref.original_name) AS name,
        coalesce(file.mime_type, ref.mime_type) AS mime_type,
        coalesce(file.hash_sha256 <> ref.content_hash, file.file_size <> ref.size_bytes, 0) AS is_outdated
      FROM file_refs AS ref LEFT JOIN file_ref_local_files AS link ON link.file_ref_id = ref.id
        LEFT JOIN file_metadata AS file ON file.inode = link.file_inode
      WHERE ref.id IN ${idsOf('file_ref')}`,
  );
  for (const ref of refs) {
    const ofComponent = withFiles.find(({ file_ref_id, id }) => file_ref_id === ref.id && components.has(id));
    const found = (await take(ref, ref.kind)) ?? (ofComponent && components.get(ofComponent.id)) ?? null;
    if (found || ref.kind === 'image') references.set(ref.id, found);
    // What was never here lies on another device of the account, which hasn't sent it yet.
    const isComing = place.accountId !== null && !found && ref.was_here === 0;
    const arrives = isComing || (!isOnlyHere(ref.r2_key) && (!found || ref.is_outdated === 1));
    const neverArrives = !found && needsCloud && ref.kind === 'image';
    if (arrives || neverArrives) for (const id of notesOf(ref.id)) obstacles.add(id);
  }
  // Their rows may be on the way, too.
  for (const [picture, notes] of content.pictures) {
    if (!references.has(picture)) for (const id of notes) obstacles.add(id);
  }

  const links = new Map<string, 'picture' | 'file'>();
  for (const [linked, notes] of content.links) {
    if (!(await isOwnFile(place, linked))) continue;
    const record = await readFirst<Stored>(
      store,
      sql`SELECT CAST(inode AS TEXT) AS inode, file_path AS path, file_name AS name, mime_type
        FROM file_metadata WHERE file_path = ${linked}`,
    );
    const found = await take(record ?? { inode: null, path: linked, name: null, mime_type: null }, 'file');
    if (!found) continue;
    const isPicture = PORTABLE_EDITOR_IMAGE_MIME_TYPES.includes(files.get(found)?.mimeType ?? '');
    links.set(linked, isPicture ? 'picture' : 'file');
    if (!isPicture && needsCloud) for (const id of notes) obstacles.add(id);
  }
  return { files, references, components, links, obstacles: [...obstacles] };
}

/** The user may have moved or renamed it; then its record follows. */
async function findFile(place: Place, { inode, path: known }: Stored): Promise<string | null> {
  if (known && (await isReadable(place, known))) return known;
  if (!inode) return null;
  const metadata = new FileMetadataRepository(place.dataStore);
  const now = (await metadata.findFileByInode(inode))?.path;
  return now && (await isReadable(place, now)) ? now : null;
}

/** A record may name a file wherever the user keeps it, but never one of another account. */
async function isReadable(place: Place, file: string): Promise<boolean> {
  const real = await realpath(file).catch(() => null);
  if (!real || !(await stat(real)).isFile()) return false;
  return (await isIn(place.storageRoot, real)) || !(await isIn(accountsFolder(), real));
}

/** A text, which may come from anybody, names only what this account has stored. */
async function isOwnFile(place: Place, file: string): Promise<boolean> {
  const real = await realpath(file).catch(() => null);
  if (!real) return false;
  const { storageDir } = getDatabasePaths();
  const isOfDevice =
    (await isIn(path.join(storageDir, 'files'), real)) || (await isIn(path.join(storageDir, 'videos'), real));
  if (isOfDevice) return true;
  return (
    (await isIn(place.storageRoot, real)) &&
    (place.accountId !== null || !(await isIn(accountsFolder(), real)))
  );
}

/** It lies inside of the device's own folder. */
const accountsFolder = () => path.join(getDatabasePaths().storageDir, 'stores');

async function isIn(folder: string, real: string): Promise<boolean> {
  return real.startsWith((await realpath(folder).catch(() => folder)) + path.sep);
}
