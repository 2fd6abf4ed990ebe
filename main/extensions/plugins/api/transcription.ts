/*
 * Transcribes an audio file, or the recording of a note, for a plugin and reports through posted
 * messages. A request is parsed and led to a file path; then the speech pipeline is loaded under
 * an owner id of its own, the file is decoded into it, and the session is finalized. Segments and
 * progress are posted on the way, the full result at the end. The run stops early when the plugin
 * cancels or a lecture recording needs the pipeline, and both ways close the pipeline under the
 * same owner id.
 */
import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import * as v from 'valibot';
import { DatabaseService } from '#main/notes/database-service.ts';
import { getPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import { convertAlignedSegments } from '#main/speech/pipeline/segments.ts';
import { liveRecording } from '#main/speech/recording/recording-orchestrator.ts';
import { lectureLanguage } from '#main/speech/transcription-mode.ts';
import { cancelAudioImport, streamAudioFileToFloat32 } from '#main/transcription/files/audio-decoder.ts';
import { openFileSession } from '#main/transcription/files/file-session.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { findDisplayComponentByType } from '#shared/notes/component-order.ts';
import type { StreamMessage } from '../window/connection.ts';
import type { EntityAliases } from './entity-aliases.ts';
import { alias } from './parameters.ts';

const options = {
  language: v.optional(v.string()),
  diarization: v.optional(v.boolean(), false),
};
const fileSchema = v.object({ ...options, filePath: v.string() });
const noteSchema = v.object({ ...options, noteId: alias });

type Code = 'INVALID_REQUEST' | 'FILE_UNAVAILABLE' | 'RECORDING_ACTIVE' | 'PIPELINE_ERROR';

/**
 * Carries the code that the plugin gets to see. Errors of other kinds are reported as
 * PIPELINE_ERROR.
 */
class TranscriptionError extends Error {
  readonly code: Code;

  constructor(code: Code, message: string) {
    super(message);
    this.code = code;
  }
}

/**
 * Used both for refusing to start and for breaking off midway, so the plugin gets the same code in
 * either case.
 */
const recordingIsActive = () =>
  new TranscriptionError('RECORDING_ACTIVE', 'Cannot transcribe while a recording session is active');

type Post = (message: StreamMessage) => void;

/** Writes down a file on this computer, or a note's recording. Ends with one "end" or "error", unless it was cancelled. */
export async function transcribeForPlugin(
  kind: 'file' | 'note',
  request: unknown,
  aliases: EntityAliases,
  post: Post,
  signal: AbortSignal,
): Promise<void> {
  try {
    const schema = kind === 'file' ? fileSchema : noteSchema;
    const parsed = v.safeParse(schema, request);
    if (!parsed.success) throw new TranscriptionError('INVALID_REQUEST', parsed.issues[0].message);
    const { output } = parsed;
    // The parsed output decides, not the raw request: v.object drops keys it doesn't know, so a
    // filePath sent along with a note request is gone by now.
    const file =
      'filePath' in output ? await checkFile(output.filePath) : await findRecording(output.noteId, aliases);
    await transcribe(file, output, post, signal);
  } catch (error) {
    // Whatever failed after a cancellation is most likely its consequence, and nobody is waiting
    // for a message any more.
    if (signal.aborted) return;
    const message = error instanceof Error ? error.message : 'Transcription failed';
    const code = error instanceof TranscriptionError ? error.code : 'PIPELINE_ERROR';
    post({ type: 'error', error: { code, message: message.slice(0, 280) } });
  }
}

/** The decoder opens addresses, too, and would carry what stands in them anywhere. */
async function checkFile(filePath: string): Promise<string> {
  // A relative path, a path that can't be read and a folder all end in the same refusal.
  const stats = path.isAbsolute(filePath) ? await stat(filePath).catch(() => null) : null;
  if (stats?.isFile()) return filePath;
  throw new TranscriptionError('INVALID_REQUEST', 'filePath has to be the full path of a file');
}

async function findRecording(noteId: number, aliases: EntityAliases): Promise<string> {
  const id = await aliases.resolve('lecture_note', noteId);
  const { noteComponents } = DatabaseService.getInstance();
  const recordings = await noteComponents.getNoteComponentsByType(id, 'recording');
  // Recordings without a file go first, so that the pick below can't fall on one of them while
  // another has audio.
  const withFile = recordings.filter(({ file_inode: file }) => file !== null);
  const inode = findDisplayComponentByType(withFile, 'recording')?.file_inode;
  // Either the inode or its metadata may be missing; both end in FILE_UNAVAILABLE.
  const file = inode && (await noteComponents.fileMetadata.getFileByInode(inode));
  if (file) return file.file_path;
  throw new TranscriptionError('FILE_UNAVAILABLE', `Note ${noteId} has no recording audio available`);
}

async function transcribe(
  filePath: string,
  { language, diarization }: { language?: string | undefined; diarization: boolean },
  post: Post,
  signal: AbortSignal,
): Promise<void> {
  // Checked before anything is registered or loaded, so there is nothing to undo yet.
  if (liveRecording.isRecordingActive()) throw recordingIsActive();
  // The signal may have been aborted while the file was looked up. A listener added later would
  // not be called for that.
  if (signal.aborted) return;
  const speech = getPipelineService();
  // Asking for it would cut off somebody who is dictating.
  if (speech.getPipelineState() === 'recording' || speech.getPipelineState() === 'finalizing') {
    throw new Error('Pipeline is busy');
  }
  // Random for each run, so that two runs, even of one plugin, don't close each other's pipeline.
  const ownerId = `plugin-tx-${randomUUID()}`;
  // Set when a lecture takes over. checkGoingOn and the catch below read it to report the real
  // reason.
  let interruption: Error | null = null;
  const end = async () => {
    cancelAudioImport(ownerId);
    await speech.closePipeline(ownerId);
  };
  // Registered before loading, so that a lecture can also take over while the pipeline is still
  // being loaded.
  const stopYielding = speech.registerYieldingPipelineOwner(ownerId, {
    async giveWay() {
      // A lecture can't wait. Others are told that the pipeline is busy.
      if (!liveRecording.isRecordingActive()) return;
      // Has to be set before end(): closing can make the awaited steps below fail, and the catch
      // must already find the reason.
      interruption = recordingIsActive();
      await end();
    },
  });
  // An event listener can't be awaited, so a failure is dropped here. The finally block closes
  // once more and logs its own failure.
  const cancel = () => void end().catch(() => {});
  signal.addEventListener('abort', cancel);
  const stops: (() => void)[] = [];
  // Called after the long waits, during which a cancellation or a lecture may have come.
  // Cancellation is looked at first, and its error is never posted.
  const checkGoingOn = () => {
    signal.throwIfAborted();
    if (interruption) throw interruption;
  };
  try {
    await speech.loadPipeline({
      ownerId,
      language: language ?? lectureLanguage(),
      transcriptionOnly: !diarization,
      gpuDevice: 'auto',
    });
    checkGoingOn();
    // Subscribed before decoding begins, so segments are passed on from the first chunk. Both
    // entries are functions that undo what was set up here.
    stops.push(
      speech.onPipelineSegments((segments) => {
        for (const segment of segments) post({ type: 'segment', segment });
      }),
      openFileSession(ownerId),
    );
    await decode(filePath, ownerId, post, checkGoingOn);
    const { segments } = await speech.finalizeSession(ownerId);
    // Without this check an interrupted run could still post "end" with a partial result.
    checkGoingOn();
    post({ type: 'end', result: { segments: convertAlignedSegments(segments) } });
  } catch (error) {
    // Prefers the interruption to the error that closing the pipeline caused, so the plugin reads
    // RECORDING_ACTIVE and not PIPELINE_ERROR.
    throw interruption ?? error;
  } finally {
    // Listening ends before the pipeline is closed, so closing posts no more segments. The owner
    // is unregistered last and can give way until then. A failed close is logged, not thrown, so
    // it can't replace the result or the error.
    for (const stop of stops) stop();
    signal.removeEventListener('abort', cancel);
    await speech
      .closePipeline(ownerId)
      .catch((error) => console.error('[Plugin transcription] closePipeline failed:', error));
    stopYielding();
  }
}

async function decode(
  filePath: string,
  ownerId: string,
  post: Post,
  checkGoingOn: () => void,
): Promise<void> {
  let hasStarted = false;
  // Posts "start" at most once, with the duration known at the first call. A null duration stays
  // null, and 1234.6 becomes 1235.
  const start = (durationMs: number | null) => {
    if (!hasStarted) post({ type: 'start', meta: { durationMs: durationMs && Math.round(durationMs) } });
    hasStarted = true;
  };
  await streamAudioFileToFloat32({
    ownerId,
    filePath,
    async onChunk(samples) {
      // Looked at for each chunk, so that no samples are pushed after a cancellation or a
      // takeover.
      checkGoingOn();
      await getPipelineService().pushAudioSequentially(samples, SAMPLE_RATE, ownerId);
    },
    onProgress({ decodedSamples, durationMs }) {
      start(durationMs);
      // Without a duration there is nothing to divide by, so the plugin gets "start" but no
      // progress.
      if (!durationMs) return;
      // Thirty seconds' worth of samples make 30,000 ms; of 120,000 ms that is a fraction of 0.25.
      // The cap at 1 covers files that decode to more than their stated duration.
      const decodedMs = (decodedSamples / SAMPLE_RATE) * 1000;
      post({ type: 'progress', progress: { fraction: Math.min(1, decodedMs / durationMs) } });
    },
  });
  // Makes sure of a "start" before "end" when no progress was reported. Otherwise it does nothing.
  start(null);
}
