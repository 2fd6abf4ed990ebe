import { realpath } from 'node:fs/promises';
import { join, resolve, sep } from 'node:path';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { getDatabasePaths, presentStoragePath } from '#main/database/paths.ts';
import { recordingPlayback } from '#main/database/recording-playback.ts';
import { readFirst, sql } from '#main/database/store/sql.ts';
import { EDITOR_MEDIA_PROTOCOL } from '#shared/media-address.ts';

/** Addresses of files by their path: what lies in the storage folders, but never a recording. */

export function createEditorMediaUrl(filePath: string): string {
  return `${EDITOR_MEDIA_PROTOCOL}://local/?path=${encodeURIComponent(filePath)}`;
}

/** The path in such an address, unless it leads out of the storage folders or into one of recordings. */
export function resolveEditorMediaPath(address: string): string | null {
  const url = URL.parse(address);
  if (url?.protocol !== `${EDITOR_MEDIA_PROTOCOL}:` || url.host !== 'local') return null;
  const path = presentStoragePath(url.searchParams.get('path') ?? '');
  return path && isStoragePathAllowed(path) && !liesInRecordings(resolve(path)) ? path : null;
}

function isStoragePathAllowed(path: string): boolean {
  return !path.includes('\0') && resolve(path).startsWith(getDatabasePaths().storageDir + sep);
}

function liesInRecordings(path: string): boolean {
  return path.split(sep).slice(0, -1).includes('recordings');
}

/** Whether the selected account may have the file at the path. Fails when there is none. */
export async function isLegacyEditorMediaAllowed(filePath: string): Promise<boolean> {
  const { runner, revision } = recordingPlayback;
  if (!runner) return false;
  return runner.run(async () => {
    const context = getAccountOperationContext();
    if (!context || context.accountId !== runner.selected()) return false;
    const file = await realpath(filePath);
    if (!(await isOwnFile(file, context.storageRoot)) || liesInRecordings(file)) return false;
    const recording = await readFirst(
      context.dataStore,
      sql`SELECT 1 FROM note_components AS component JOIN file_metadata AS file ON file.inode = component.file_inode
        WHERE component.component_type = 'recording' AND file.file_path IN (${filePath}, ${file})`,
    );
    return !recording && revision === recordingPlayback.revision;
  });
}

/** In the account's own folders or in the device's. Folders of other accounts lie inside the device's. */
async function isOwnFile(file: string, storageRoot: string): Promise<boolean> {
  const { storageDir } = getDatabasePaths();
  const isIn = async (folder: string) => file.startsWith((await realpath(folder).catch(() => folder)) + sep);
  if ((await isIn(join(storageDir, 'files'))) || (await isIn(join(storageDir, 'videos')))) return true;
  if (!(await isIn(storageRoot))) return false;
  return storageRoot !== storageDir || !(await isIn(join(storageDir, 'stores')));
}
