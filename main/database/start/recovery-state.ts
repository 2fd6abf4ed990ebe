import { existsSync, readFileSync, rmSync } from 'node:fs';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import { DatabaseStartupHaltError } from './halt-error.ts';

/** Left behind by a failed migration, so that the same build doesn't fail again at every start. */
export interface MigrationRecoveryState {
  readonly appVersion: string;
  readonly backupPath: string;
  readonly fromVersion: number;
  readonly toVersion: number;
  readonly failedMigrationVersion: number;
  readonly errorMessage: string;
  readonly createdAt: string;
}

/** Stops the start when this very build failed before; another build gets its try. */
export function passRecoveryGate(path: string, appVersion: string): void {
  const state = readRecoveryState(path);
  // Earlier builds also stopped for good where only room was missing.
  const neededRoom = /disk is full|ENOSPC/.test(state?.errorMessage ?? '');
  if (state?.appVersion === appVersion && !neededRoom)
    throw new DatabaseStartupHaltError('recovery', state.errorMessage);
  if (state) removeRecoveryState(path);
}

function readRecoveryState(path: string): MigrationRecoveryState | null {
  if (!existsSync(path)) return null;
  try {
    const state = JSON.parse(readFileSync(path, 'utf8')) as MigrationRecoveryState | null;
    if (typeof state !== 'object' || state === null) throw new Error('Not a recovery state');
    return state;
  } catch (error) {
    console.warn('[Database] Failed to read recovery state. Removing it.', error);
    removeRecoveryState(path);
    return null;
  }
}

export function writeRecoveryState(path: string, state: MigrationRecoveryState): void {
  try {
    replaceFile(path, `${JSON.stringify(state, null, 2)}\n`);
  } catch (error) {
    console.error('[Database] Failed to write recovery state:', error);
  }
}

export function removeRecoveryState(path: string): void {
  rmSync(path, { force: true, recursive: true });
}
