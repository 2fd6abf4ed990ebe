import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import type { EditorMediaImportResult } from '#bridge/contract/editor-media.ts';
import { getStoragePath } from '#main/database/paths.ts';
import { replaceFile } from '#main/foundation/files/replace-file.ts';

/**
 * Which files were taken in last, and for which placeholders. A text is saved a moment after its file is there: when Orvo
 * dies in between, the placeholder finds its file here once the note is open again.
 */

/** More are never on their way at once. */
const KEPT = 50;

interface RecentImport {
  placeholderId: string;
  imported: EditorMediaImportResult;
}

export function rememberImport(placeholderId: string, imported: EditorMediaImportResult): void {
  const file = listFile();
  const others = readImports(file).filter((one) => one.placeholderId !== placeholderId);
  mkdirSync(path.dirname(file), { recursive: true });
  replaceFile(file, JSON.stringify([...others, { placeholderId, imported }].slice(-KEPT)));
}

export function findImport(placeholderId: string): EditorMediaImportResult | null {
  const found = readImports(listFile()).find((one) => one.placeholderId === placeholderId);
  return found && existsSync(found.imported.filePath) ? found.imported : null;
}

const listFile = () => getStoragePath('recent-imports.json');

function readImports(file: string): RecentImport[] {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT')
      console.warn('[EditorMedia] Recent imports:', error);
    return [];
  }
}
