import { stat } from 'node:fs/promises';
import { RecordingArtifactService } from '#main/audio/files/recording-artifacts.ts';
import type { AudioChunk } from '#shared/audio-chunk.ts';
import { CodedError } from '#shared/coded-error.ts';

/** A file that is read while it grows never ends. */
export async function assertDistinctAudioImportTarget(
  sourcePath: string,
  targetPath: string | null | undefined,
): Promise<void> {
  if (!targetPath) return;
  const [source, target] = await Promise.all(
    [sourcePath, targetPath].map((path) => stat(path, { bigint: true })),
  );
  if (source?.dev === target?.dev && source?.ino === target?.ino)
    throw new CodedError('AUDIO_IMPORT_SAME_FILE');
}

/** The note's recording while the sound of a file is written into it: a new one, or its own that goes on. */
export class AttachedRecording {
  readonly #artifacts = new RecordingArtifactService();
  #isOpen = true;

  static async start(noteId: string, startsAtMs: number): Promise<AttachedRecording> {
    const recording = new AttachedRecording();
    // The note gets a new file once it is whole: until then windows would try to play it.
    if (await recording.#artifacts.startRecording(noteId, startsAtMs)) return recording;
    throw new CodedError('RECORDING_PERSISTENCE_FAILED');
  }

  /** Never fails; `finish` tells. */
  add(samples: AudioChunk): Promise<void> {
    return this.#artifacts.addChunk(samples);
  }

  /** Fails when the note didn't get all of the sound; it keeps what it got. */
  async finish(): Promise<void> {
    this.#isOpen = false;
    const outcome = await this.#artifacts.stopRecording();
    if (outcome.status === 'saved') return;
    if (outcome.status === 'not_recording') throw new Error('오디오 파일 저장에 실패했습니다.');
    const { error } = outcome;
    throw error.message.includes('ENOSPC')
      ? error
      : new CodedError('RECORDING_PERSISTENCE_FAILED', undefined, { cause: error });
  }

  /** After a failure elsewhere: the sound so far stays. */
  async keep(): Promise<void> {
    if (this.#isOpen) await this.#artifacts.stopRecording();
  }

  /** The note is as it was before. */
  async undo(): Promise<void> {
    if (this.#isOpen) await this.#artifacts.abortRecording();
  }
}
