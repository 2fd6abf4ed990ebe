import { setTimeout as sleep } from 'node:timers/promises';
import type { FileSyncProgress } from '#bridge/contract/desktop-sync.ts';
import { joinAllRecordings } from '#main/audio/files/joined-recordings.ts';
import {
  FILE_DOWNLOADS,
  FILE_RETRY_MS,
  FILES_CHECK_INTERVAL_MS,
  FILES_CHECK_PAUSE_MS,
  FILES_CHECKED_AT_ONCE,
} from '../constants.ts';
import type { DesktopSyncStore } from '../store/open-store.ts';
import type { DesktopSyncBlobClient } from './blob-client.ts';
import { type DownloadPlace, fetchFile } from './download.ts';
import { type FileVerdict, judgeFile } from './judge-file.ts';
import { type FileReference, listReferences, readReferences } from './references.ts';
import { TransferLane } from './transfer-lane.ts';
import { sendFile } from './upload.ts';

export interface FileTransferNeeds extends DownloadPlace {
  readonly client: DesktopSyncBlobClient;
  /** Null while the account isn't signed in. */
  signedInUser(): string | null;
  /** Without it only files of team spaces go up. */
  isPersonalSyncEnabled(): boolean;
}

/**
 * Keeps the files of one open store in step with the cloud, both ways. It looks at those of which something changed, and
 * only now and then at all of them: a user may have ten thousand.
 */
export class FileTransfers {
  readonly #store: DesktopSyncStore;
  readonly #needs: FileTransferNeeds;
  readonly #ending = new AbortController();
  readonly #uploads: TransferLane;
  readonly #downloads: TransferLane;
  readonly #work = new Set<Promise<unknown>>();
  /** Changed during a recording, whose own file changes all the time. */
  readonly #postponed = new Set<string>();
  #stopListening: (() => void)[] = [];
  #timer: { readonly at: number; readonly timeout: NodeJS.Timeout } | null = null;
  #isLooking = false;
  /** Some changes were heard of, but not looked at. */
  #hasMissedSome = false;

  constructor(store: DesktopSyncStore, needs: FileTransferNeeds) {
    this.#store = store;
    this.#needs = needs;
    const { recorder } = needs;
    const shared = {
      store: store.dataStore,
      client: needs.client,
      signal: this.#ending.signal,
      onRetry: (timeMs: number) => this.#retryAt(timeMs),
    };
    this.#uploads = new TransferLane({
      ...shared,
      direction: 'upload',
      width: 1,
      user: () => (recorder.isActive() ? null : needs.signedInUser()),
      move: sendFile,
    });
    this.#downloads = new TransferLane({
      ...shared,
      direction: 'download',
      width: FILE_DOWNLOADS,
      user: () => needs.signedInUser(),
      move: (reference, transfer, signal) => fetchFile(reference, transfer, needs, signal),
    });
  }

  get progress(): { upload?: FileSyncProgress; download?: FileSyncProgress } {
    const [upload, download] = [this.#uploads.progress, this.#downloads.progress];
    return { ...(upload && { upload }), ...(download && { download }) };
  }

  /** From now on without being asked. */
  start(): void {
    if (this.#stopListening.length > 0 || this.#ending.signal.aborted) return;
    const { dataStore, database } = this.#store;
    let wasConnected = database.connected;
    const stopStatus = database.registerListener({
      statusChanged: ({ connected }) => {
        if (connected && !wasConnected) this.#run();
        wasConnected = connected === true;
      },
    });
    dataStore.onFilesChanged = () => this.#begin(() => this.#lookAtChanged());
    const stopRecorder = this.#needs.recorder.onIdle(() =>
      this.#begin(async () => {
        const ids = [...this.#postponed];
        this.#postponed.clear();
        await this.#look(ids, false);
        this.#run();
      }),
    );
    const check = setInterval(() => this.#begin(() => this.#lookAtAll()), FILES_CHECK_INTERVAL_MS);
    this.#stopListening = [
      stopStatus,
      stopRecorder,
      () => clearInterval(check),
      () => {
        dataStore.onFilesChanged = undefined;
      },
    ];
    this.#begin(() => this.#lookAtAll());
  }

  /** What is under way is given up, and begins anew another time. */
  async stop(): Promise<void> {
    this.#ending.abort(new DOMException('The files of the account come to rest', 'AbortError'));
    for (const stop of this.#stopListening) stop();
    clearTimeout(this.#timer?.timeout);
    await Promise.all(this.#work);
  }

  /** The cloud has taken changes; some files wait until it knows their rows. */
  continueUploads(): void {
    if (!this.#uploads.isIdle) this.#begin(() => this.#uploads.run());
  }

  async uploadAll(): Promise<FileSyncProgress> {
    await this.#lookAtAll();
    return this.#uploads.run();
  }

  #begin(work: () => Promise<unknown>): void {
    const running = work()
      .catch((error) => {
        if (this.#ending.signal.aborted) return;
        console.error('[DesktopSync] files could not be looked at:', error);
        this.#hasMissedSome = true;
        this.#retryAt(Date.now() + FILE_RETRY_MS);
      })
      .finally(() => this.#work.delete(running));
    this.#work.add(running);
  }

  /** Without a connection each file would only fail; once there is one this is called again. */
  #run(): void {
    if (!this.#store.database.connected) return;
    for (const lane of [this.#uploads, this.#downloads]) if (!lane.isIdle) this.#begin(() => lane.run());
  }

  async #lookAtChanged(): Promise<void> {
    // Whatever changes meanwhile is asked for in the same go.
    if (this.#isLooking) return;
    this.#isLooking = true;
    try {
      for (;;) {
        const ids = await this.#store.dataStore.takeChangedFiles();
        if (ids.length === 0 || this.#ending.signal.aborted) break;
        await this.#look(ids, false);
        this.#run();
      }
    } finally {
      this.#isLooking = false;
    }
  }

  async #lookAtAll(): Promise<void> {
    this.#hasMissedSome = false;
    await this.#look(await listReferences(this.#store.dataStore), true);
    this.#run();
    await this.#needs.run(joinAllRecordings);
  }

  async #look(ids: readonly string[], isThorough: boolean): Promise<void> {
    const { signal } = this.#ending;
    for (let from = 0; from < ids.length; from += FILES_CHECKED_AT_ONCE) {
      // Whoever types mustn't notice.
      if (from > 0) await sleep(FILES_CHECK_PAUSE_MS, undefined, { signal });
      const some = ids.slice(from, from + FILES_CHECKED_AT_ONCE);
      const references = await readReferences(this.#store.dataStore, some);
      for (const id of some) if (!references.some((one) => one.id === id)) this.#sort(id, 'rest');
      for (const reference of references) await this.#judge(reference, isThorough);
    }
  }

  async #judge(reference: FileReference, isThorough: boolean): Promise<void> {
    const { id, channel_id, local } = reference;
    const { recorder, run, isPersonalSyncEnabled } = this.#needs;
    if (local && recorder.isActive()) {
      this.#postponed.add(id);
      return;
    }
    try {
      const verdict = await judgeFile(this.#store.dataStore, reference, { run, isThorough });
      this.#sort(
        id,
        verdict === 'send' && channel_id === null && !isPersonalSyncEnabled() ? 'rest' : verdict,
      );
    } catch (error) {
      this.#ending.signal.throwIfAborted();
      console.error(`[DesktopSync] a file could not be looked at (fileRef=${id}):`, error);
    }
  }

  #sort(id: string, verdict: FileVerdict): void {
    this.#uploads.put(id, verdict === 'send');
    this.#downloads.put(id, verdict === 'fetch');
  }

  /** One timer for all that waits: the earliest time counts. */
  #retryAt(at: number): void {
    if (this.#ending.signal.aborted || (this.#timer && this.#timer.at <= at)) return;
    clearTimeout(this.#timer?.timeout);
    const fire = () => {
      this.#timer = null;
      if (this.#hasMissedSome) this.#begin(() => this.#lookAtAll());
      else this.#run();
    };
    this.#timer = { at, timeout: setTimeout(fire, Math.max(0, at - Date.now())).unref() };
  }
}
