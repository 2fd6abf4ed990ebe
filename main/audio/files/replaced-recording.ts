import { open, rename, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { whileUnrecorded } from '#main/notes/files/stored-files.ts';
import { withSessions } from './recorded-sessions.ts';
import { canBeContinued, detectRecordingContainer, mp3DurationMs } from './recording-format.ts';
import { newRecordingPath } from './recording-names.ts';

const BLOCK_BYTES = 1024 * 1024;
/** Nobody says anything in less. */
const SHORTEST_SOUND_MS = 1000;
/** A file is closed a moment after its last sound. */
const CLOSING_MS = 5000;

/**
 * Two devices have gone on with a recording without knowing of each other, and `newer` comes in place of this one's file. The
 * sound that it lacks becomes a recording of its own, to be joined with it. False when it lacks none.
 */
export async function keepSoundOfReplaced(noteId: string, replaced: string, newer: string): Promise<boolean> {
  const common = await commonLength(replaced, newer);
  const { size, mtimeMs } = await stat(replaced);
  const lackingMs = mp3DurationMs(size - common);
  // One that begins otherwise was cut: what it lacks was taken out of it.
  if (lackingMs < SHORTEST_SOUND_MS || mp3DurationMs(common) < SHORTEST_SOUND_MS) return false;
  const isMp3 = (await detectRecordingContainer(replaced))?.kind === 'mp3';
  if (!isMp3 || !(await canBeContinued(replaced))) return false;

  const session = {
    startedAt: Math.round(mtimeMs - lackingMs - CLOSING_MS),
    startMs: mp3DurationMs(common),
  };
  const filePath = newRecordingPath(noteId);
  return whileUnrecorded(filePath, async () => {
    await rename(replaced, filePath);
    const component = await new NoteComponentsRepository().createNoteComponentWithFile(
      {
        note_id: noteId,
        component_type: 'recording',
        title: basename(filePath),
        metadata: withSessions(null, [session]),
      },
      filePath,
    );
    // Whoever asked finds it where it was.
    if (!component) await rename(filePath, replaced);
    return component !== null;
  });
}

async function commonLength(one: string, other: string): Promise<number> {
  const files = [await open(one), await open(other)];
  const blocks = files.map(() => Buffer.alloc(BLOCK_BYTES));
  try {
    for (let position = 0; ; position += BLOCK_BYTES) {
      const [first, second] = await Promise.all(
        files.map(async (file, index) => {
          const block = blocks[index] as Buffer;
          const { bytesRead } = await file.read(block, 0, BLOCK_BYTES, position);
          return block.subarray(0, bytesRead);
        }),
      );
      if (!first || !second) return position;
      if (first.length === BLOCK_BYTES && first.equals(second)) continue;
      const end = Math.min(first.length, second.length);
      let length = 0;
      while (length < end && first[length] === second[length]) length++;
      return position + length;
    }
  } finally {
    for (const file of files) await file.close();
  }
}
