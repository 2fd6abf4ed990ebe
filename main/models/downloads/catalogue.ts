import { readFile } from 'node:fs/promises';
import path from 'node:path';
import type { ModelCatalogue, ModelInfo } from '#bridge/contract/speech.ts';

/** "linux-x64": what entries of the catalogue name in `platform`. */
export function getCurrentPlatform(): string {
  return `${process.platform}-${process.arch}`;
}

/** "!darwin-x64" is every machine but those. */
export function isPlatformMatch({ platform }: Pick<ModelInfo, 'platform'>): boolean {
  if (platform === undefined) return true;
  const current = getCurrentPlatform();
  return platform.startsWith('!') ? platform.slice(1) !== current : platform === current;
}

export async function readCatalogue(file: string): Promise<ModelCatalogue> {
  const catalogue: unknown = JSON.parse(await readFile(file, 'utf8'));
  if (Array.isArray((catalogue as ModelCatalogue | null)?.models)) return catalogue as ModelCatalogue;
  throw new Error('The model catalogue has no models');
}

/** Joins names that came from elsewhere, and refuses those that lead out of the folder. */
export function pathInside(folder: string, relative: string): string {
  const joined = path.resolve(folder, relative);
  if (joined.startsWith(path.resolve(folder) + path.sep)) return joined;
  throw new Error(`A model file may not lie outside its folder: ${relative}`);
}
