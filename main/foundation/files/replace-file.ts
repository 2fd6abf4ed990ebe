import { closeSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';

/**
 * Writes a file that must never be found half written: beside its place, flushed, then moved over the old one.
 * Readable by the user alone.
 */
export function replaceFile(file: string, text: string): void {
  // One name for all: what a crash left is replaced by the next write. Nothing comes between the steps below, and each
  // file has one program that writes it.
  const unfinished = `${file}.tmp`;
  try {
    const descriptor = openSync(unfinished, 'w', 0o600);
    try {
      writeFileSync(descriptor, text);
      fsyncSync(descriptor);
    } finally {
      closeSync(descriptor);
    }
    renameSync(unfinished, file);
  } catch (error) {
    rmSync(unfinished, { force: true });
    throw error;
  }
  flushFolder(path.dirname(file));
}

/** After a renaming; without it a power cut may bring back the old name. */
export function flushFolder(folder: string): void {
  const descriptor = openSync(folder, 'r');
  try {
    fsyncSync(descriptor);
  } finally {
    closeSync(descriptor);
  }
}

/** Before the renaming of a file that something else wrote; without it a power cut may leave the name with nothing. */
export function flushFile(file: string): void {
  const descriptor = openSync(file, 'r+');
  try {
    fsyncSync(descriptor);
  } finally {
    closeSync(descriptor);
  }
}
