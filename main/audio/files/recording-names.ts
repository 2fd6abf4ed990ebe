/*
 * Builds the path of a new recording from the note's id, the current milliseconds and an
 * extension, once the id has proved to be 1 to 128 word characters or hyphens.
 */
import { join } from 'node:path';
import { getStoragePath } from '#main/database/paths.ts';

/** The id becomes part of a file's name. */
export function assertSafeNoteId(noteId: string): void {
  if (typeof noteId !== 'string' || !/^[\w-]{1,128}$/.test(noteId)) {
    throw new Error(`Unsafe note id: ${noteId}`);
  }
}

export function newRecordingPath(noteId: string, extension = '.mp3'): string {
  assertSafeNoteId(noteId);
  return join(getStoragePath('recordings'), `recording_${noteId}_${Date.now()}${extension}`);
}
