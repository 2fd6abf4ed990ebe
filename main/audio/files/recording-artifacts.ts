import { basename } from 'node:path';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { refreshFileArtifactsAfterWrite } from '#main/notes/files/file-artifacts.ts';
import { type AudioChunk, SAMPLE_RATE } from '#shared/audio-chunk.ts';
import {
  type AudioRecordingService,
  getAudioRecordingService,
  type RecorderStartResult,
  type RecordingFileResult,
} from '../encoding/live-encoder.ts';
import { markRecording } from './interrupted-recordings.ts';
import { ensureRecordingComponent, findAppendTarget, recordedElsewhereMs } from './recording-file.ts';

export type RecordingSaveOutcome =
  /** The file is whole and belongs to the note. */
  | { status: 'saved'; recording: RecordingFileResult }
  /** The file holds what could be written; without `recording` there is none. */
  | { status: 'failed'; error: Error; recording?: RecordingFileResult }
  /** There was nothing to save, or the recording was cancelled and undone. */
  | { status: 'not_recording' };

const NOT_RECORDING: RecordingSaveOutcome = { status: 'not_recording' };

/**
 * The recording file of a session: new, or the note's own that goes on. The recording orchestrator owns one of these;
 * a recording that can't have its file goes on without one, so nothing here fails.
 */
export class RecordingArtifactService {
  #recorder: AudioRecordingService | null = null;
  /** Each start and abort takes a new one: a start that finds another was cancelled. */
  #operationId = 0;
  /** Chunks are written one at a time, in the order in which they came. */
  #writes: Promise<void> = Promise.resolve();
  #writeError: Error | null = null;
  #noteId: string | null = null;
  #startResult: RecorderStartResult | null = null;
  /** Made, or being made, for a new file in this session. */
  #componentId: Promise<string | null> = Promise.resolve(null);
  #stopping: Promise<RecordingSaveOutcome> | null = null;
  #abortRequested = false;
  #isPreparing = false;
  #priorDurationMs: number | null = null;
  #removeMark: ReturnType<typeof markRecording> = () => {};
  readonly #failureListeners = new Set<(error: Error | null) => void>();

  /**
   * Places in the file are places in time for the whole note. So where the note has text but no file yet, or one that is
   * still on another device, the new one is silent up to `silentUntilMs` or the end of that. The sound begins at
   * `offsetMs`; `componentId` is that of a recording that goes on.
   */
  async startRecording(
    noteId: string,
    silentUntilMs = 0,
  ): Promise<{ startResult: RecorderStartResult; offsetMs: number; componentId: string | null } | null> {
    if (this.#recorder) {
      console.error('[RecordingArtifactService] Another recording still has its file');
      return null;
    }
    const operationId = ++this.#operationId;
    const recorder = getAudioRecordingService();
    const assertWanted = () => {
      if (operationId !== this.#operationId) throw new Error('Recording artifact start cancelled');
    };
    this.#recorder = recorder;
    this.#writes = Promise.resolve();
    this.#writeError = null;
    try {
      const found = await findAppendTarget(noteId);
      const target = found?.target;
      const silentMs = target ? 0 : Math.max(silentUntilMs, await recordedElsewhereMs(noteId));
      assertWanted();
      const begin = async (existingFilePath = target?.filePath) => {
        assertWanted();
        const startResult = await recorder.start({
          noteId,
          silentSamples: Math.round((silentMs * SAMPLE_RATE) / 1000),
          ...(existingFilePath &&
            target && { existingFilePath, existingDurationSamples: target.durationSamples }),
        });
        if (operationId !== this.#operationId) await recorder.abort();
        assertWanted();
        this.#removeMark = markRecording(noteId, startResult.filePath);
        this.#startResult = startResult;
        return startResult;
      };
      const startResult =
        found?.convert && target
          ? this.#beginLater(target.filePath, found.convert().then(begin))
          : await begin();
      const offsetMs = target?.durationMs ?? silentMs;
      this.#noteId = noteId;
      this.#startResult = startResult;
      this.#priorDurationMs = offsetMs;
      this.#componentId = Promise.resolve(null);
      this.#abortRequested = false;
      return { startResult, offsetMs, componentId: found?.componentId ?? null };
    } catch (error) {
      console.error('[RecordingArtifactService] Failed to start recording:', error);
      if (operationId === this.#operationId) this.#recorder = null;
      return null;
    }
  }

  /** Sound waits until the file can take it. */
  #beginLater(filePath: string, beginning: Promise<unknown>): RecorderStartResult {
    const operationId = this.#operationId;
    this.#isPreparing = true;
    this.#writes = beginning.then(
      () => {},
      (error) => {
        if (operationId !== this.#operationId) return;
        console.error('[RecordingArtifactService] Failed to start recording:', error);
        this.#writeError = error;
        for (const listener of this.#failureListeners) listener(error);
      },
    );
    void this.#writes.then(() => {
      if (operationId === this.#operationId) this.#isPreparing = false;
    });
    return { filePath, fileName: basename(filePath), isAppending: true };
  }

  /** Completes when this chunk has been written. Nobody has to wait for it. */
  addChunk(audio: AudioChunk): Promise<void> {
    if (!this.#recorder) return Promise.resolve();
    this.#writes = this.#writes.then(async () => {
      try {
        await this.#recorder?.addChunk(audio);
      } catch (error) {
        this.#writeError = error as Error;
      }
    });
    return this.#writes;
  }

  stopRecording(): Promise<RecordingSaveOutcome> {
    // A file that is still being opened has no sound to keep.
    if (this.#recorder && !this.#startResult) return this.abortRecording().then(() => NOT_RECORDING);
    this.#stopping ??= this.#stop().finally(() => {
      this.#stopping = null;
    });
    return this.#stopping;
  }

  /** Drops what this session recorded; what the note had before stays as it was. */
  async abortRecording(): Promise<void> {
    this.#operationId += 1;
    this.#abortRequested = true;
    if (this.#stopping) {
      // The stop undoes the session at its next step.
      await this.#stopping;
      return;
    }
    if (this.#recorder) {
      await this.#recorder.abort().catch(() => {});
      await this.#removeNewComponent().catch((error) => {
        console.error('[RecordingArtifactService] Failed to remove aborted recording component:', error);
      });
    }
    this.#reset();
  }

  /** Gives a new file to the note while it is still being written. */
  ensureComponent(noteId: string, startResult: RecorderStartResult): Promise<string | null> {
    const id = ensureRecordingComponent(noteId, startResult);
    if (this.#noteId === noteId && this.#startResult?.filePath === startResult.filePath) {
      this.#componentId = id;
    }
    return id;
  }

  /** An imported recording is still being turned into one that can go on: ten seconds for an hour of sound. */
  get isPreparing(): boolean {
    return this.#isPreparing;
  }

  isActive(): boolean {
    return this.#isPreparing || (this.#recorder?.isActive() ?? false);
  }

  getTimelineAnchorMs(noteId: string): number | null {
    return this.#recorder?.getTimelineAnchorMs(noteId) ?? null;
  }

  getPriorDurationMs(noteId: string): number | null {
    return this.#noteId === noteId ? this.#priorDurationMs : null;
  }

  /** Hears during a recording that its sound can't be written: a full disk, a disk that hangs. Null: now it can. */
  onPersistenceFailed(listener: (error: Error | null) => void): () => void {
    const stopListening = getAudioRecordingService().onPersistenceFailed(listener);
    this.#failureListeners.add(listener);
    return () => {
      stopListening();
      this.#failureListeners.delete(listener);
    };
  }

  async #stop(): Promise<RecordingSaveOutcome> {
    const recorder = this.#recorder;
    if (!recorder) return NOT_RECORDING;
    let recording: RecordingFileResult | null = null;
    let hasRolledBack = false;
    let isOwed = false;
    const rollBackWhenAborted = async () => {
      if (!this.#abortRequested) return false;
      hasRolledBack = true;
      await this.#rollBack(recorder, recording);
      return true;
    };
    try {
      await this.#writes;
      const writeError = this.#writeError;
      recording = await recorder.stop();
      if (!recording) {
        if (this.#abortRequested) return NOT_RECORDING;
        return { status: 'failed', error: writeError ?? new Error('The recording file is gone') };
      }

      if (await rollBackWhenAborted()) return NOT_RECORDING;
      if (!recording.isAppended && recording.fileSize === 0) {
        // The microphone gave nothing, or the disk was full from the first second on: nobody could play that.
        hasRolledBack = true;
        await this.#rollBack(recorder, recording);
        const error = writeError ?? (recording.isPartial && new Error('No sound could be written'));
        return error ? { status: 'failed', error } : NOT_RECORDING;
      }
      console.log(
        `[RecordingArtifactService] Recording saved: ${recording.filePath} (${recording.duration.toFixed(1)}s)`,
      );
      await refreshFileArtifactsAfterWrite(recording.filePath);
      if (await rollBackWhenAborted()) return NOT_RECORDING;
      const isLinked = await this.#linkNewFile();
      isOwed = !isLinked;
      if (await rollBackWhenAborted()) return NOT_RECORDING;
      recorder.commitRecording();

      if (writeError) {
        console.error(
          '[RecordingArtifactService] Recording closed after a partial write failure:',
          writeError,
        );
        return { status: 'failed', error: writeError, recording };
      }
      if (recording.isPartial) {
        const error = new Error('Audio encoder did not finalize cleanly');
        console.error(
          '[RecordingArtifactService] Recording preserved after incomplete encoder finalization:',
          error,
        );
        return { status: 'failed', error, recording };
      }
      if (!isLinked) {
        return { status: 'failed', error: new Error('Recording file could not be linked to note') };
      }
      return { status: 'saved', recording };
    } catch (error) {
      if (this.#abortRequested && !hasRolledBack) {
        await this.#rollBack(recorder, recording).catch((failure) => {
          console.error('[RecordingArtifactService] Failed to roll back cancelled recording:', failure);
        });
      } else if (!this.#abortRequested && recording) {
        recorder.commitRecording();
      }
      console.error('[RecordingArtifactService] Failed to save recording:', error);
      return { status: 'failed', error: error as Error };
    } finally {
      this.#reset(isOwed && !hasRolledBack);
    }
  }

  /** False when a new file still belongs to no note. */
  async #linkNewFile(): Promise<boolean> {
    if (!this.#noteId || !this.#startResult || this.#startResult.isAppending) return true;
    if (await this.#componentId) return true;
    this.#componentId = ensureRecordingComponent(this.#noteId, this.#startResult);
    return (await this.#componentId) !== null;
  }

  /** Goes on after a failure, then fails with the first. */
  async #rollBack(recorder: AudioRecordingService, recording: RecordingFileResult | null): Promise<void> {
    const failures: unknown[] = [];
    const attempt = async (what: string, work: () => Promise<void>) => {
      try {
        await work();
      } catch (error) {
        console.error(`[RecordingArtifactService] Failed to ${what}:`, error);
        failures.push(error);
      }
    };
    await attempt('remove rolled-back recording component', () => this.#removeNewComponent());
    await attempt('roll back recording file', () => recorder.abort());
    if (recording?.isAppended) {
      await attempt('refresh rolled-back recording metadata', () =>
        refreshFileArtifactsAfterWrite(recording.filePath),
      );
    }
    if (failures.length > 0) throw failures[0];
  }

  /** The component of an appended recording also has the earlier sound. */
  async #removeNewComponent(): Promise<void> {
    const id = await this.#componentId;
    if (!id || this.#startResult?.isAppending) return;
    await new NoteComponentsRepository().deleteNoteComponent(id, { fileDisposition: 'delete' });
    this.#componentId = Promise.resolve(null);
  }

  #reset(isOwed = false): void {
    this.#removeMark(isOwed);
    this.#removeMark = () => {};
    this.#isPreparing = false;
    this.#priorDurationMs = null;
    this.#recorder = null;
    this.#noteId = null;
    this.#startResult = null;
    this.#componentId = Promise.resolve(null);
    this.#writes = Promise.resolve();
    this.#writeError = null;
  }
}
