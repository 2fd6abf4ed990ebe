import { open, rename, rm, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { whileUnrecorded } from '#main/notes/files/stored-files.ts';
import { syncToDisk } from '#platform/machine/disk.ts';
import { withSessions } from './recorded-sessions.ts';
import {
  appendMp3Frames,
  canBeContinued,
  detectRecordingContainer,
  MP3_FRAME_SAMPLES,
  mp3DurationMs,
  writeSilentFrames,
} from './recording-format.ts';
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
  // One that begins otherwise was cut: what it lacks was taken out of it.
  if (mp3DurationMs(common) < SHORTEST_SOUND_MS) return false;
  return keepSoundFrom(common, noteId, replaced, rename);
}

/**
 * Somebody has cut a recording, or joined it with another, while this device went on in the file that it was made of. What
 * they hadn't heard of that becomes a recording of its own, too, without the sound before it: that may have been cut for a reason.
 * The file stays.
 */
export const keepUnsentSound = (noteId: string, filePath: string, heardBytes: number): Promise<boolean> =>
  keepSoundFrom(heardBytes, noteId, filePath, async (source, target) => {
    try {
      const file = await open(target, 'wx');
      await writeSilentFrames(file, MP3_FRAME_SAMPLES).finally(() => file.close());
      await appendMp3Frames(target, source, mp3DurationMs(heardBytes));
      await syncToDisk(target);
    } catch (error) {
      await rm(target, { force: true });
      throw error;
    }
  });

async function keepSoundFrom(
  position: number,
  noteId: string,
  source: string,
  bring: (source: string, target: string) => Promise<void>,
): Promise<boolean> {
  const { size, mtimeMs } = await stat(source);
  const lackingMs = mp3DurationMs(size - position);
  if (lackingMs < SHORTEST_SOUND_MS) return false;
  const isMp3 = (await detectRecordingContainer(source))?.kind === 'mp3';
  if (!isMp3 || !(await canBeContinued(source))) return false;

  const session = {
    startedAt: Math.round(mtimeMs - lackingMs - CLOSING_MS),
    startMs: mp3DurationMs(position),
  };
  const filePath = newRecordingPath(noteId);
  return whileUnrecorded(filePath, async () => {
    await bring(source, filePath);
    const component = await new NoteComponentsRepository().createNoteComponentWithFile(
      {
        note_id: noteId,
        component_type: 'recording',
        title: basename(filePath),
        metadata: withSessions(null, [session]),
      },
      filePath,
    );
    if (component) return true;
    // Whoever asked finds it where it was.
    if (bring === rename) await rename(filePath, source);
    else await rm(filePath, { force: true });
    return false;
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
