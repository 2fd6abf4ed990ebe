/*
 * Writes an imported file into the `files` folder and, for a portable image in a note or chat,
 * registers it as a synced reference. `importFile` settles the scope first, so a refused note or
 * chat fails before anything is written. Registration comes after storing because it reads the
 * inode of the written file, and if it fails, that file is removed again. Only a finished import
 * is remembered under its placeholder id.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { EditorMediaImportRequest, EditorMediaImportResult } from '#bridge/contract/editor-media.ts';
import { getStoragePath } from '#main/database/paths.ts';
import { PORTABLE_EDITOR_IMAGE_MIME_TYPES } from '#shared/notes/editor-media.ts';
import { writeImageOriginal } from '../files/image-originals.ts';
import { extensionOf, lastPathPart, titleOf } from '../files/stored-files.ts';
import {
  type EditorImageScope,
  prepareChatImageReference,
  prepareEditorImageReference,
  registerEditorImageReference,
} from './editor-image-references.ts';
import { createEditorMediaUrl } from './editor-media-path.ts';
import { rememberImport } from './recent-imports.ts';

type MediaFile = Pick<EditorMediaImportRequest, 'data' | 'mimeType' | 'originalName'>;

const NAME_ATTEMPTS = 5;
/** File systems take 255 bytes, and a letter may have three. */
const LONGEST_TITLE = 60;

/** Takes in what the user puts into a note or a chat. */
export class EditorMediaStorageService {
  async importFile(request: EditorMediaImportRequest): Promise<EditorMediaImportResult> {
    const originalName = lastPathPart(request.originalName).trim();
    if (!originalName) throw new Error('Editor media import requires an original file name.');

    const scope = await scopeOf(request);
    const synced: MediaFile = { data: request.data, mimeType: request.mimeType, originalName };
    // An original whose name is blank once its folders are cut off takes the name of the synced
    // version.
    const original: MediaFile | null = request.original
      ? {
          ...request.original,
          originalName: lastPathPart(request.original.originalName).trim() || originalName,
        }
      : null;
    // What stays on this device needn't be made smaller.
    const stored = scope ? synced : (original ?? synced);

    const { fileName, filePath } = await storeFile(stored);
    const reference = scope && (await register(scope, filePath, stored, original));
    // The spread comes last on purpose: a reference replaces the path address in `fileUrl` with
    // its own and adds `fileRefId`. Without one, null spreads to nothing and the path address
    // stays.
    const imported = {
      fileName,
      filePath,
      fileSize: stored.data.length,
      fileUrl: createEditorMediaUrl(filePath),
      mimeType: stored.mimeType,
      originalName: (original ?? stored).originalName,
      ...reference,
    };
    if (request.placeholderId) rememberImport(request.placeholderId, imported);
    return imported;
  }
}

/** Only images that every device can show become references, and only in a note or a chat. */
async function scopeOf({
  mimeType,
  noteId,
  chatSessionId,
}: EditorMediaImportRequest): Promise<EditorImageScope | null> {
  // Judged by the type of the synced version, not of the original. If both a note and a chat are
  // given, the note decides.
  if (!PORTABLE_EDITOR_IMAGE_MIME_TYPES.includes(mimeType)) return null;
  if (noteId) return prepareEditorImageReference(noteId);
  return chatSessionId ? prepareChatImageReference(chatSessionId) : null;
}

async function storeFile(file: MediaFile): Promise<{ fileName: string; filePath: string }> {
  const folder = getStoragePath('files');
  await mkdir(folder, { recursive: true });
  for (let attempt = 1; ; attempt++) {
    // Each attempt draws a new random part, so a taken name is met with another one, up to
    // `NAME_ATTEMPTS` times.
    const fileName = buildStoredFileName(file);
    const filePath = join(folder, fileName);
    try {
      // 'wx' fails on an existing file instead of overwriting it. The mode leaves the file to its
      // owner alone, and `flush` brings the data to disk before a record can point to it.
      await writeFile(filePath, file.data, { flag: 'wx', mode: 0o600, flush: true });
      return { fileName, filePath };
    } catch (error) {
      const isTaken = (error as NodeJS.ErrnoException).code === 'EEXIST';
      // After any other failure a half-written file may remain and is removed. A taken name
      // belongs to some other file, which must stay.
      if (!isTaken) await rm(filePath, { force: true });
      if (!isTaken || attempt === NAME_ATTEMPTS) throw error;
    }
  }
}

async function register(
  scope: EditorImageScope,
  path: string,
  { data: bytes, mimeType, originalName }: MediaFile,
  original: MediaFile | null,
): Promise<{ fileRefId: string; fileUrl: string }> {
  let reference: { fileRefId: string; fileUrl: string };
  try {
    reference = await registerEditorImageReference(scope, { path, bytes, mimeType, originalName });
  } catch (error) {
    await rm(path, { force: true });
    throw error;
  }
  // Comes second because the original is stored under the new reference's id. Failing to keep it
  // is only logged, since the reference already works with the synced version.
  if (original) {
    await writeImageOriginal(path, reference.fileRefId, {
      bytes: original.data,
      extension: resolveStoredExtension(original),
    }).catch((error) => {
      console.error(
        `[EditorMedia] Could not keep the original image (fileRef=${reference.fileRefId}):`,
        error,
      );
    });
  }
  return reference;
}

/** Begins like the user's own name: a download proposes it. */
function buildStoredFileName(file: MediaFile): string {
  // Characters that file names can't hold everywhere become spaces. At three bytes a letter, 60
  // letters make 180 bytes, which leaves room for the space, the 8 random characters and an
  // extension of up to 17.
  const title = titleOf(file.originalName)
    .replace(/[\\/:*?"<>|\p{Cc}]/gu, ' ')
    .slice(0, LONGEST_TITLE)
    .trim();
  // With an empty title, the outer trim removes the leading space: ' 1a2b3c4d.png' becomes
  // '1a2b3c4d.png'.
  return `${title} ${randomUUID().slice(0, 8)}${resolveStoredExtension(file)}`.trim();
}

const EXTENSIONS: Readonly<Record<string, string>> = {
  'application/pdf': '.pdf',
  'audio/mp4': '.m4a',
  'audio/mpeg': '.mp3',
  'audio/wav': '.wav',
  'image/gif': '.gif',
  'image/jpeg': '.jpg',
  'image/png': '.png',
  'image/svg+xml': '.svg',
  'image/webp': '.webp',
  'text/plain': '.txt',
  'video/mp4': '.mp4',
  'video/quicktime': '.mov',
  'video/webm': '.webm',
};

/** With its dot: the type's own, else that of the name; empty when neither tells. */
function resolveStoredExtension({ mimeType, originalName }: MediaFile): string {
  // Parameters and case are dropped, so 'Image/PNG; x=1' is looked up as 'image/png' and gives
  // '.png'.
  const type = mimeType.split(';', 1)[0]?.trim().toLowerCase() ?? '';
  if (Object.hasOwn(EXTENSIONS, type)) return EXTENSIONS[type] as string;
  const extension = extensionOf(originalName);
  // The name comes from outside, so only 1 to 16 plain lowercase letters or digits are taken over
  // as an extension.
  return /^[a-z0-9]{1,16}$/.test(extension) ? `.${extension}` : '';
}
