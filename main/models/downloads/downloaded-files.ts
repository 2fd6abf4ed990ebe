import { readFile, rename, stat, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { ModelInfo } from '#bridge/contract/speech.ts';
import { hashFile } from '#main/foundation/files/hash-file.ts';
import { ModelDownloadError } from './download-error.ts';

/** Beside the files of a model: what they were when they came, by name. */
const RECORD = 'files.json';
/** Ends the name of a file that was put aside. */
export const DAMAGED = '.damaged';

export type DownloadedFiles = Record<string, { size: number; sha256: string }>;

/** Refuses a file that isn't what the catalogue says, or else the hub; answers what it has to stay. */
export async function checkedFile(
  { name, digests }: ModelInfo,
  fileName: string,
  file: string,
  listed?: string,
): Promise<DownloadedFiles> {
  const sha256 = digests?.[fileName] ?? listed;
  if (sha256 === undefined) return {};
  const digest = await hashFile(file);
  if (digest === sha256) return { [fileName]: { size: (await stat(file)).size, sha256 } };
  throw new ModelDownloadError(
    'DOWNLOAD_FAILED',
    `Checksum mismatch for ${name} ${fileName}. Expected: ${sha256}, Got: ${digest}`,
  );
}

export async function rememberFiles(folder: string, files: DownloadedFiles): Promise<void> {
  await writeFile(path.join(folder, RECORD), JSON.stringify(files));
}

/** The first file that isn't any more what was downloaded. One that came in another way is taken as it is. */
export async function findDamagedFile(folder: string): Promise<string | null> {
  let files: DownloadedFiles;
  try {
    files = JSON.parse(await readFile(path.join(folder, RECORD), 'utf8'));
  } catch {
    return null;
  }
  for (const [name, { size, sha256 }] of Object.entries(files)) {
    const file = path.join(folder, name);
    const found = await stat(file).catch(() => null);
    if (found && (found.size !== size || (await hashFile(file)) !== sha256)) return file;
  }
  return null;
}

export async function putAside(file: string): Promise<void> {
  await rename(file, file + DAMAGED);
  console.warn(`[Models] A damaged file was put aside: ${file}`);
}
