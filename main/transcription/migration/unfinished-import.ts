import { createHash } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { getStoragePath } from '#main/database/paths.ts';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import type { MigratedNoteInput } from './migrated-note.ts';

/**
 * Which notes an import makes, written down before the first of them. One that is still there later tells of an import that
 * broke off: the next one of the same files leaves out what is there already.
 */
interface Unfinished {
  /** Of the files. */
  names: string[];
  /** The ids of the notes, by what was imported. */
  notes: Record<string, string>;
  isTold: boolean;
}

const filePath = () => getStoragePath('unfinished-notes-import.json');
const running = new Set<string>();

async function read(file: string): Promise<Unfinished | null> {
  try {
    return JSON.parse(await readFile(file, 'utf8'));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
      console.warn('[migration] what an earlier import has left undone can’t be read:', error);
    }
    return null;
  }
}

async function write(file: string, left: Unfinished): Promise<void> {
  try {
    if (Object.keys(left.notes).length > 0) replaceFile(file, JSON.stringify(left));
    else await rm(file, { force: true });
  } catch (error) {
    console.warn('[migration] what is left of an import can’t be written down:', error);
  }
}

export interface PlannedNote {
  readonly id: string;
  /** An import that broke off has written it. */
  readonly isThere: boolean;
}

/** Answers a plan for each note, in their order. */
export async function planNotes(
  inputs: readonly MigratedNoteInput[],
  names: readonly string[],
): Promise<{ notes: PlannedNote[]; end: (isWhole: boolean) => Promise<void> }> {
  const file = filePath();
  const earlier = await read(file);
  const keys = keysOf(inputs);
  const { lectureNotes } = DatabaseService.getInstance();
  const notes: PlannedNote[] = [];
  for (const key of keys) {
    const known = earlier?.notes[key];
    const isThere = known !== undefined && (await lectureNotes.getLectureNoteById(known)) !== null;
    notes.push({ id: isThere ? known : createUuidV7(), isThere });
  }
  const planned = Object.fromEntries(keys.map((key, place) => [key, notes[place]?.id ?? '']));
  const left = { ...earlier?.notes, ...planned };
  await write(file, { names: [...names], notes: left, isTold: false });
  running.add(file);
  return {
    notes,
    async end(isWhole) {
      // Whoever imports the same once more after a whole import wants it twice.
      if (isWhole) for (const key of keys) delete left[key];
      await write(file, { names: [...names], notes: left, isTold: true });
      running.delete(file);
    },
  };
}

/** The same note may stand in an export several times. */
function keysOf(inputs: readonly MigratedNoteInput[]): string[] {
  const counts = new Map<string, number>();
  return inputs.map((input) => {
    const hash = createHash('sha256').update(JSON.stringify(input)).digest('base64url');
    const count = counts.get(hash) ?? 0;
    counts.set(hash, count + 1);
    return `${hash}:${count}`;
  });
}

/** The files of an import of this account that broke off, once. */
export async function brokenOffImport(): Promise<readonly string[]> {
  const file = filePath();
  const left = await read(file);
  if (!left || left.isTold || running.has(file)) return [];
  await write(file, { ...left, isTold: true });
  return left.names;
}
