import { randomUUID } from 'node:crypto';
import { type FileHandle, mkdir, open, readdir, readFile, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ScreenRecordingPrepareRequest } from '#bridge/contract/screen-recording.ts';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import type { Film } from '#platform/desktop/desktop.ts';
import type { MeetingVideo } from '#shared/recording/meeting-video.ts';
import { FILMING_OUTLASTS_RECORDING_MS } from '../encoding/constants.ts';
import { syncWhileOpen } from '../encoding/sync-while-open.ts';
import { assertSafeNoteId } from '../files/recording-names.ts';
import type { NewVideo } from './meeting-videos.ts';
import { readFilmStart, type TranscodeRequest } from './video-transcode.ts';

export interface ScreenRecordingDependencies {
  getVideosDirectory(): string;
  film(sourceId: string, onPiece: (piece: Uint8Array) => void): Promise<Film>;
  transcode(noteId: string, request: TranscodeRequest, signal: AbortSignal): Promise<void>;
  persistVideo(video: NewVideo): Promise<string>;
  listVideos(noteId: string): Promise<MeetingVideo[]>;
  deleteVideo(noteId: string, componentId: string): Promise<boolean>;
  /** The wall-clock time of position 0 of the note's recording, seen from a moment of it; null when it isn't known. */
  getAudioTimelineAnchorMs(noteId: string, momentMs: number): number | null;
  isRecording(): boolean;
  now?: () => number;
  createSessionId?: () => string;
}

/** What a video is made from. It lies beside the film, so that one that a crash left behind can still be finished. */
interface Capture {
  readonly noteId: string;
  readonly sourceName: string;
  /** When filming was asked for, and where that lies on the note's audio timeline. */
  readonly capturedAtMs: number;
  readonly audioOffsetMs: number;
  readonly failures?: number;
}

interface Session {
  readonly capture: Capture;
  readonly outputPath: string;
  readonly file: FileHandle;
  film: Film | null;
  bytesWritten: number;
  /** Pieces are written one after the other. */
  writes: Promise<void>;
  outlastsSince: number | null;
}

const FILM = '.part';
const ABOUT = '.json';
/** Then a film is left for the user to look at. */
const MOST_FAILURES = 3;

export interface FinishedVideo {
  componentId: string;
  fileName: string;
}

/** Films the screen or a window while a note is being recorded, and gives the note a video of it. */
export class ScreenRecordingService {
  readonly #use: ScreenRecordingDependencies;
  readonly #sessions = new Map<string, Session>();
  readonly #closing = new AbortController();

  constructor(dependencies: ScreenRecordingDependencies) {
    this.#use = dependencies;
  }

  async prepare(request: ScreenRecordingPrepareRequest): Promise<{ sessionId: string }> {
    const { noteId, sourceId, sourceName, audioOffsetMs } = request;
    assertSafeNoteId(noteId);
    const sessionId = (this.#use.createSessionId ?? randomUUID)();
    if (this.#sessions.has(sessionId)) throw new Error(`Duplicate screen recording session: ${sessionId}`);

    const folder = this.#use.getVideosDirectory();
    await mkdir(folder, { recursive: true });
    const capturedAtMs = this.#now();
    const outputPath = join(folder, `meeting_${noteId}_${capturedAtMs}.mp4`);
    const anchorMs = this.#use.getAudioTimelineAnchorMs(noteId, capturedAtMs);
    const capture: Capture = {
      noteId,
      sourceName,
      capturedAtMs,
      audioOffsetMs: anchorMs === null ? audioOffsetMs : capturedAtMs - anchorMs,
    };
    const file = await open(outputPath + FILM, 'wx');
    syncWhileOpen(file);
    const session: Session = {
      capture,
      outputPath,
      file,
      film: null,
      bytesWritten: 0,
      writes: Promise.resolve(),
      outlastsSince: null,
    };
    this.#sessions.set(sessionId, session);
    try {
      writeCapture(outputPath, capture);
      session.film = await this.#use.film(sourceId, (piece) => this.#takePiece(sessionId, session, piece));
    } catch (error) {
      this.#sessions.delete(sessionId);
      await discard(session);
      throw error;
    }
    // Aborted while the film began.
    if (!this.#sessions.has(sessionId)) await session.film.stop();
    return { sessionId };
  }

  #takePiece(sessionId: string, session: Session, piece: Uint8Array): void {
    this.#append(session, piece).catch((error) => {
      console.error('[ScreenRecording] The film can’t be written:', error);
      void session.film?.stop();
    });
    // A window that was closed in the middle can't end the film that it asked for.
    if (this.#use.isRecording()) session.outlastsSince = null;
    else session.outlastsSince ??= this.#now();
    const { outlastsSince } = session;
    if (outlastsSince !== null && this.#now() - outlastsSince > FILMING_OUTLASTS_RECORDING_MS) {
      console.warn('[ScreenRecording] The recording is over, filming ends:', sessionId);
      void session.film?.stop();
    }
  }

  /** Completes when this piece and all before it are written. */
  #append(session: Session, chunk: Uint8Array): Promise<void> {
    if (chunk.length === 0) return session.writes;
    session.writes = session.writes.then(async () => {
      await session.file.writeFile(chunk);
      session.bytesWritten += chunk.length;
    });
    return session.writes;
  }

  /** The film stays when anything fails, and is finished at a later start. */
  async finish(sessionId: string): Promise<FinishedVideo> {
    const session = this.#take(sessionId);
    const { capture, outputPath } = session;
    await end(session);
    if (session.bytesWritten === 0) await removeFilm(outputPath);
    await session.writes;
    if (session.bytesWritten === 0) throw new Error('No video data was captured');
    const anchorMs = this.#use.getAudioTimelineAnchorMs(capture.noteId, capture.capturedAtMs);
    const placed =
      anchorMs === null ? capture : { ...capture, audioOffsetMs: capture.capturedAtMs - anchorMs };
    writeCapture(outputPath, placed);
    return this.#build(placed, outputPath);
  }

  async abort(sessionId: string): Promise<void> {
    await discard(this.#take(sessionId));
  }

  listVideos(noteId: string): Promise<MeetingVideo[]> {
    return this.#use.listVideos(noteId);
  }

  deleteVideo(noteId: string, componentId: string): Promise<boolean> {
    return this.#use.deleteVideo(noteId, componentId);
  }

  /** Finishes films that a crash or a failure left behind; answers their notes. */
  async finishLeftFilms(): Promise<string[]> {
    const folder = this.#use.getVideosDirectory();
    const left = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith(`.mp4${ABOUT}`));
    const notes: string[] = [];
    for (const name of left) {
      if (this.#closing.signal.aborted) break;
      const outputPath = join(folder, name.slice(0, -ABOUT.length));
      if ([...this.#sessions.values()].some((session) => session.outputPath === outputPath)) continue;
      try {
        const capture = JSON.parse(await readFile(outputPath + ABOUT, 'utf8')) as Capture;
        const failures = capture.failures ?? 0;
        if (failures >= MOST_FAILURES) continue;
        // Counted before the attempt, which may take the whole program down.
        writeCapture(outputPath, { ...capture, failures: failures + 1 });
        await this.#build(capture, outputPath).catch((error) => {
          // Quitting is no fault of the film.
          if (this.#closing.signal.aborted) writeCapture(outputPath, capture);
          throw error;
        });
        notes.push(capture.noteId);
      } catch (error) {
        console.error('[ScreenRecording] A film from before could not be finished:', name, error);
      }
    }
    return notes;
  }

  /** Films that run, or are just being finished, are finished at the next start. */
  async close(): Promise<void> {
    this.#closing.abort();
    const sessions = [...this.#sessions.values()];
    this.#sessions.clear();
    await Promise.all(sessions.map(end));
  }

  async #build(capture: Capture, outputPath: string): Promise<FinishedVideo> {
    const { noteId, sourceName, capturedAtMs } = capture;
    const inputPath = outputPath + FILM;
    const filmedAtMs = await readFilmStart(inputPath, capturedAtMs);
    const audioOffsetMs = Math.round(capture.audioOffsetMs + filmedAtMs - capturedAtMs);
    let componentId: string;
    try {
      await this.#use.transcode(noteId, { inputPath, outputPath, audioOffsetMs }, this.#closing.signal);
      componentId = await this.#use.persistVideo({
        noteId,
        filePath: outputPath,
        sourceName,
        capturedAt: new Date(capturedAtMs).toISOString(),
        timelineOffsetMs: Math.max(0, audioOffsetMs),
      });
    } catch (error) {
      await rm(outputPath, { force: true });
      throw error;
    }
    await removeFilm(outputPath);
    return { componentId, fileName: basename(outputPath) };
  }

  #now(): number {
    return (this.#use.now ?? Date.now)();
  }

  /** Each session ends once. */
  #take(sessionId: string): Session {
    const session = this.#sessions.get(sessionId);
    if (!session) throw new Error(`Unknown screen recording session: ${sessionId}`);
    this.#sessions.delete(sessionId);
    return session;
  }
}

/** The last pieces are in the file afterwards, unless `writes` says otherwise. */
async function end(session: Session): Promise<void> {
  await session.film?.stop();
  await session.writes.catch(() => {});
  await session.file
    .sync()
    .catch((error) => console.error('[ScreenRecording] The film may be cut short:', error));
  await session.file.close();
}

async function discard(session: Session): Promise<void> {
  await end(session);
  await removeFilm(session.outputPath);
}

async function removeFilm(outputPath: string): Promise<void> {
  await Promise.all([FILM, ABOUT].map((ending) => rm(outputPath + ending, { force: true })));
}

function writeCapture(outputPath: string, capture: Capture): void {
  replaceFile(outputPath + ABOUT, JSON.stringify(capture));
}
