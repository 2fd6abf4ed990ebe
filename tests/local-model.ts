/** A language model small enough for tests. It writes grammatical nonsense, and the same again for the same question. */
import { existsSync, mkdirSync, symlinkSync } from 'node:fs';
import path from 'node:path';
import { ModelManager } from '#main/models/downloads/model-manager.ts';
import { LOCAL_MODEL } from '#shared/models/model-catalog.ts';

const root = path.resolve(import.meta.dirname, '..');

/** It is too large for the repository and lies beside it, where it does. */
export const SMALL_MODEL = path.resolve(root, '../shared/models/language-model.gguf');
export const hasSmallModel = existsSync(SMALL_MODEL);

/** Installs `file` as the model that Orvo offers for this device, and answers where it then is. */
export function installLocalModel(userData: string, file = SMALL_MODEL): string {
  const modelsDirectory = path.join(userData, 'models');
  const folder = path.join(modelsDirectory, LOCAL_MODEL.id);
  const place = path.join(folder, 'gemma-3n-E2B-it-Q4_K_S.gguf');
  mkdirSync(folder, { recursive: true });
  symlinkSync(file, place);
  ModelManager.open({ modelsDirectory, resourcesDirectory: path.join(root, 'resources') });
  return place;
}
