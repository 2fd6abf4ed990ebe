import {
  activeContentRowSql,
  activeRowSql,
  softDeleteAssignmentsSql,
} from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readFirst, sql, write } from '#main/database/store/sql.ts';
import { buildLocalSyncBlobR2Key } from '#main/foundation/records/blob-keys.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import type { FileMetadata } from '../files/file-metadata-repository.ts';

/** Which components carry a file, and how that file is known to the user's other devices. */

const FILE_TYPES: readonly string[] = ['slides', 'recording', 'video'];
const TEXT_TYPES: readonly string[] = [
  'memo',
  'transcript',
  'summary',
  'slide_summary',
  'meeting_notes',
  'slide_memo',
  'slide_comment',
];

export function carriesFile(componentType: string): boolean {
  return FILE_TYPES.includes(componentType);
}

export function assertFileFitsNewComponent(
  componentType: string,
  fileInode: string | null | undefined,
): void {
  if (carriesFile(componentType) && !fileInode) {
    throw new Error(`File-based component ${componentType} requires file_inode`);
  }
  if ((TEXT_TYPES.includes(componentType) || componentType === 'routine_output') && fileInode) {
    throw new Error(`Text-based component ${componentType} cannot have file_inode`);
  }
}

export function assertFileFitsUpdate(componentType: string, fileInode: string | null | undefined): void {
  if (createsSyncedFileRef(componentType) && !fileInode) {
    throw new Error(`Cannot remove file from file-based component ${componentType}`);
  }
  if (TEXT_TYPES.includes(componentType) && fileInode) {
    throw new Error(`Cannot add file to text-based component ${componentType}`);
  }
}

/** Videos stay on the device that has them. */
export function createsSyncedFileRef(componentType: string): boolean {
  return componentType === 'slides' || componentType === 'recording';
}

/** The kinds of file references are named after the components. */
export function fileRefKindForComponentType(componentType: string): string {
  return componentType;
}

// The cloud refuses a recording that isn't `audio/…`, so every format that can be imported stands here.
const MIME_TYPES: Readonly<Record<string, string>> = {
  '.pdf': 'application/pdf',
  '.mp4': 'video/mp4',
  '.avi': 'video/x-msvideo',
  '.mov': 'video/quicktime',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.m4a': 'audio/mp4',
  '.aac': 'audio/aac',
  '.ogg': 'audio/ogg',
  '.webm': 'audio/webm',
  '.flac': 'audio/flac',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain',
  '.md': 'text/markdown',
};

/** The extension comes with its dot. */
export function getMimeTypeFromExtension(extension: string): string {
  const known = extension.toLowerCase();
  return Object.hasOwn(MIME_TYPES, known) ? (MIME_TYPES[known] as string) : 'application/octet-stream';
}

/** The cloud refuses other files of these kinds. */
export function assertMimeTypeMatchesFileRefKind(kind: string, mimeType: string | null | undefined): void {
  const matches =
    kind === 'slides'
      ? mimeType === 'application/pdf'
      : kind !== 'recording' || mimeType?.startsWith('audio/') === true;
  if (!matches) throw new Error(`A ${kind} file cannot be of type ${mimeType ?? 'unknown'}`);
}

/** The synced handle of a component's file, an existing one where the same note space already has it. */
export async function ensureFileRef(
  store: DataStore,
  file: FileMetadata | null,
  {
    kind,
    fileInode,
    noteId,
    userId,
  }: { kind: string; fileInode: string; noteId: string; userId: string | null },
): Promise<string> {
  if (!file) throw new Error(`File metadata ${fileInode} is required for file_ref`);
  assertMimeTypeMatchesFileRefKind(kind, file.mime_type);

  const channel = sql`(SELECT channel_id FROM lecture_notes WHERE id = ${noteId})`;
  const existing = await readFirst<{ id: string }>(
    store,
    sql`SELECT ref.id FROM file_refs AS ref JOIN file_ref_local_files AS link ON link.file_ref_id = ref.id
      WHERE link.file_inode = ${fileInode} AND ref.kind = ${kind} AND ref.channel_id IS ${channel}
        AND ref.user_id IS ${userId} AND ${activeRowSql('ref')}
      ORDER BY ref.created_at, ref.id LIMIT 1`,
  );
  if (existing) return existing.id;

  const id = createUuidV7();
  await write(
    store,
    sql`INSERT INTO file_refs
        (id, user_id, channel_id, kind, content_hash, r2_key, size_bytes, mime_type, original_name)
      VALUES (${id}, ${userId}, ${channel}, ${kind}, ${file.hash_sha256}, ${buildLocalSyncBlobR2Key(id)},
        ${file.file_size}, ${file.mime_type}, ${file.file_name})`,
  );
  await write(
    store,
    sql`INSERT OR REPLACE INTO file_ref_local_files (file_ref_id, file_inode) VALUES (${id}, ${fileInode})`,
  );
  return id;
}

/** Components that the account can't see at the moment count too: their file must not vanish from the cloud. */
export async function tombstoneFileRef(store: DataStore, fileRefId: string): Promise<void> {
  await write(
    store,
    sql`UPDATE file_refs SET ${softDeleteAssignmentsSql()}
      WHERE id = ${fileRefId} AND ${activeContentRowSql()}
        AND NOT EXISTS (SELECT 1 FROM note_components WHERE file_ref_id = ${fileRefId} AND ${activeRowSql()})`,
  );
}

export type FileDisposalPlan = { inode: string; filePath?: string }[];

export function pathsOf(plan: FileDisposalPlan): string[] {
  return plan.flatMap(({ filePath }) => (filePath ? [filePath] : []));
}

/** The files that nothing uses once these components are gone. */
export function planFileDisposal(
  store: DataStore,
  components: readonly Pick<NoteComponentRow, 'file_inode'>[],
): Promise<FileDisposalPlan> {
  const leaving = new Map<string, number>();
  for (const { file_inode } of components) {
    if (file_inode) leaving.set(file_inode, (leaving.get(file_inode) ?? 0) + 1);
  }
  return findUnusedFiles(store, leaving);
}

/**
 * Which of the files are used by no more components than those that leave. A component that came from another device
 * may name a file only by its synced handle; such ones, and those that the account can't see now, keep the file too.
 * (The plus keeps SQLite from going through all components without a file.)
 */
export async function findUnusedFiles(
  store: DataStore,
  leaving: ReadonlyMap<string, number>,
): Promise<FileDisposalPlan> {
  const plan: FileDisposalPlan = [];
  for (const [inode, leavingCount] of leaving) {
    const usage = await readFirst<{ count: number; file_path: string | null }>(
      store,
      sql`SELECT (SELECT file_path FROM file_metadata WHERE inode = ${inode}) AS file_path, (
        SELECT count(*) FROM note_components
        WHERE ${activeRowSql()} AND (file_inode = ${inode} OR (+file_inode IS NULL AND file_ref_id IN (
          SELECT file_ref_id FROM file_ref_local_files WHERE file_inode = ${inode}
        )))
      ) AS count`,
    );
    if (usage?.count !== leavingCount) continue;
    plan.push(usage.file_path ? { inode, filePath: usage.file_path } : { inode });
  }
  return plan;
}

/** Forgets these files, and the handles that no component names any more; the files themselves stay for now. */
export async function forgetFiles(
  store: DataStore,
  plan: FileDisposalPlan,
  fileRefIds: Iterable<string | null>,
): Promise<void> {
  for (const { inode } of plan) await write(store, sql`DELETE FROM file_metadata WHERE inode = ${inode}`);
  await tombstoneFileRefs(store, fileRefIds);
}

/** Those that no component names any more. */
export async function tombstoneFileRefs(store: DataStore, ids: Iterable<string | null>): Promise<void> {
  for (const id of new Set(ids)) if (id) await tombstoneFileRef(store, id);
}
