import type { DomainClient } from '#bridge/client/api.ts';
import type { ScreenRecordingPrepareRequest } from '#bridge/contract/screen-recording.ts';

type Core = Pick<DomainClient<'screenRecording'>, 'listSources' | 'prepare' | 'finish' | 'abort'>;

interface Capture {
  readonly noteId: string;
  /** Settles when the core films or couldn't begin to. */
  opening: Promise<void>;
  /** Absent until the core films. */
  sessionId?: string;
  isStopped: boolean;
}

/** Has a window or screen filmed beside a recording, one at a time: `start`, `stopCapture`, `finishCapture`. */
export class ScreenRecordingController {
  readonly #core: Core;
  readonly #onSaved: (noteId: string) => void;
  #capture: Capture | undefined;

  constructor(core: Core, onSaved: (noteId: string) => void) {
    this.#core = core;
    this.#onSaved = onSaved;
  }

  get isActive(): boolean {
    return this.#capture !== undefined;
  }

  async start(request: ScreenRecordingPrepareRequest): Promise<void> {
    if (this.#capture) throw new Error('Screen recording is already active');
    const capture: Capture = { noteId: request.noteId, opening: Promise.resolve(), isStopped: false };
    this.#capture = capture;
    const opened = this.#open(capture, request);
    capture.opening = opened.catch(() => {});
    await opened;
  }

  async #open(capture: Capture, request: ScreenRecordingPrepareRequest): Promise<void> {
    try {
      const sources = await this.#core.listSources();
      // Windows get another id each time their program starts.
      const source =
        sources.find(({ id }) => id === request.sourceId) ??
        sources.find(({ name }) => name === request.sourceName);
      if (!source) throw new Error('Screen recording source is no longer available');
      if (capture.isStopped) return this.#release(capture);
      const { sessionId } = await this.#core.prepare({ ...request, sourceId: source.id });
      if (this.#capture === capture && !capture.isStopped) {
        capture.sessionId = sessionId;
        return;
      }
      // The recording ended while the camera was being set up: there is nothing to show.
      this.#release(capture);
      await this.#core.abort(sessionId);
    } catch (error) {
      this.#release(capture);
      throw error;
    }
  }

  #release(capture: Capture): void {
    if (this.#capture === capture) this.#capture = undefined;
  }

  /** The recording is about to end. One that is still opening won't film; otherwise the core films until the finish. */
  async stopCapture(): Promise<void> {
    const capture = this.#capture;
    if (!capture) return;
    capture.isStopped = true;
    await capture.opening;
  }

  /** Gives the note its video. Answers nothing when none was filmed; what fails is kept and finished at the next start. */
  async finishCapture(): Promise<{ componentId: string; fileName: string } | undefined> {
    const capture = this.#capture;
    if (!capture) return undefined;
    if (!capture.isStopped || !capture.sessionId) {
      throw new Error('Stop screen capture before finalizing it');
    }
    this.#release(capture);
    const video = await this.#core.finish(capture.sessionId);
    this.#onSaved(capture.noteId);
    return video;
  }

  /** Drops the film. */
  async abort(): Promise<void> {
    const capture = this.#capture;
    if (!capture) return;
    this.#release(capture);
    if (capture.sessionId) await this.#core.abort(capture.sessionId);
  }
}
