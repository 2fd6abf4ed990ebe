import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { safeBroadcast } from '#bridge/server/events.ts';
import { joinRecordings } from '#main/audio/files/joined-recordings.ts';
import { keepSoundOfReplaced, keepUnsentSound } from '#main/audio/files/replaced-recording.ts';
import { getRecordingStorageAvailableBytes } from '#main/audio/files/storage-preflight.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { sql, write } from '#main/database/store/sql.ts';
import { buildLocalSyncBlobR2Key } from '#main/foundation/records/blob-keys.ts';
import { disposeFile } from '#main/notes/files/file-disposal.ts';
import { markUnrecorded, whileUnrecorded } from '#main/notes/files/stored-files.ts';
import { betweenSaves, unseenSlides } from '#main/notes/slides/annotated-pdf.ts';
import { type DrawnOnBoth, joinPdfs } from '#main/notes/slides/joined-pdfs.ts';
import { ROOM_FOR_NOTES_BYTES } from '../constants.ts';
import { SyncBlobDownloadError } from './blob-client.ts';
import { NoRoomError } from './failures.ts';
import { freePlace, placeOf } from './file-names.ts';
import { findCopy, type TakenIn, takeInFile } from './local-files.ts';
import { type FileReference, findOutdatedFile, isOnlyOnDevices } from './references.ts';
import type { TransferNeeds, TransferOutcome } from './transfer-lane.ts';
import {
  compareVersions,
  type FileVersion,
  isAsFetched,
  isSameVersion,
  keepFetchedVersion,
} from './versions.ts';

/** What files make way for. */
export interface Recorder {
  isActive(): boolean;
  /** Hears when a recording has ended. */
  onIdle(listener: () => void): () => void;
}

export interface DownloadPlace {
  readonly storageRoot: string;
  readonly recorder: Recorder;
  /** Runs work inside the account. */
  run<T>(work: () => T | Promise<T>): Promise<T>;
}

/** Gives this device the bytes that the reference stands for. What it had of it stays until they are here. */
export async function fetchFile(
  reference: FileReference,
  { store, client, userId }: TransferNeeds,
  { storageRoot, recorder, run }: DownloadPlace,
  signal: AbortSignal,
): Promise<TransferOutcome> {
  const { id, kind, local, wanted, synced } = reference;
  if (isOnlyOnDevices(reference)) return 'over';
  const newer = local ? compareVersions({ kind, local: local.version, wanted, synced }) : 'elsewhere';
  if (newer === 'same' || newer === 'here') return 'over';
  const outdated = kind === 'recording' && !local ? await findOutdatedFile(store, reference) : null;
  // A recording goes on in the file that the note had before.
  const isInUse = () => (local !== null || outdated !== null) && recorder.isActive();
  if (isInUse()) return 'later';
  const place = placeOf(reference, storageRoot);
  const copy = await findCopy(store, reference, place);
  if (copy) {
    const file = { path: copy, version: wanted, synced: wanted };
    return (await takeInFile(store, reference, file)) ? 'done' : 'later';
  }

  await run(() => assertRoom(wanted.size ?? 0));
  await mkdir(path.dirname(place), { recursive: true });
  const file = freePlace(place);
  // What a crash leaves of it goes with the next start.
  const unmark = await run(() => markUnrecorded(file));
  let taken: TakenIn | null = null;
  try {
    const received = await receive(await client.download(id, signal), file, wanted);
    const version =
      newer === 'both' && local
        ? await joinDrawings({ ours: local.path, theirs: file, before: synced?.hash ?? null }, received)
        : received;
    taken = await betweenSaves(async () => {
      if (isInUse()) return null;
      const given = await takeInFile(store, reference, { path: file, version, synced: received });
      if (kind === 'slides') for (const component of given?.components ?? []) unseenSlides.add(component.id);
      return given;
    });
    if (!taken) return 'later';
    for (const component of taken.components) {
      const { id: componentId, note_id: noteId } = component;
      safeBroadcast('noteComponents:fileArrived', { accountId: userId, noteId, componentId });
    }
    // One that is begun at this very moment keeps its file; the next start puts that into the trash.
    if (taken.isReplaced && local && !isInUse()) {
      const [shown] = taken.components;
      // Each device that only had fetched it would add the same sound once more.
      const mayLack = kind === 'recording' && shown && !(await isAsFetched(store, id, local.version));
      const isKept =
        mayLack &&
        (await run(() => keepSound(local.path, () => keepSoundOfReplaced(shown.note_id, local.path, file))));
      if (!isKept) await run(() => removeReplaced(local, version, synced));
    }
    if (outdated) {
      const { noteId, path: before, heardBytes } = outdated;
      await run(() => keepSound(before, () => keepUnsentSound(noteId, before, heardBytes)));
    }
    if (kind === 'recording') {
      await keepFetchedVersion(store, id, received);
      for (const { note_id: noteId } of taken.components) await run(() => joinRecordings(noteId));
    }
    return 'done';
  } catch (error) {
    const isMissing = error instanceof SyncBlobDownloadError && error.isObjectMissing;
    // The first time the row may only be late.
    if (!isMissing && !(error instanceof WrongBytesError && reference.failures > 0)) throw error;
    await askForUpload(reference, store);
    return 'over';
  } finally {
    if (!taken) await rm(file, { force: true });
    await unmark();
  }
}

/** Notes come first: they are to be written when the disk is nearly full, too. */
async function assertRoom(bytes: number): Promise<void> {
  const available = await getRecordingStorageAvailableBytes();
  if (available < bytes + ROOM_FOR_NOTES_BYTES) throw new NoRoomError(bytes);
}

/** Answers what the file is. Fails when that isn't what was wanted. */
async function receive(
  pieces: AsyncIterable<Uint8Array>,
  file: string,
  wanted: FileVersion,
): Promise<FileVersion> {
  const hash = createHash('sha256');
  let size = 0;
  async function* measured(): AsyncGenerator<Uint8Array> {
    for await (const piece of pieces) {
      size += piece.length;
      if (wanted.size !== null && size > wanted.size) break;
      hash.update(piece);
      yield piece;
    }
  }
  await pipeline(measured, createWriteStream(file, { flags: 'wx', flush: true }));
  const version = { hash: hash.digest('hex'), size };
  const isWhole = wanted.size === null || size === wanted.size;
  if (!isWhole || (wanted.hash !== null && version.hash !== wanted.hash)) {
    throw new WrongBytesError(
      `content hash mismatch (expected ${wanted.hash}, got ${version.hash}; ${size} of ${wanted.size} bytes)`,
    );
  }
  return version;
}

/** Something was drawn on these slides here, too: it goes onto the newer ones. */
async function joinDrawings(files: DrawnOnBoth, synced: FileVersion): Promise<FileVersion> {
  const joined = await joinPdfs(files).catch((error) => {
    // An encrypted PDF, for example: what was drawn here last stays.
    console.error('[DesktopSync] The drawings of two devices could not be joined:', error);
    return readFile(files.ours);
  });
  if (!joined) return synced;
  await writeFile(files.theirs, joined, { flush: true });
  return { hash: createHash('sha256').update(joined).digest('hex'), size: joined.length };
}

/** Two devices may have sent theirs at the same moment: the later bytes then lie under the row of the other. */
class WrongBytesError extends Error {}

/** The store of files hasn't got it. A device that has the bytes sends them again when it hears of this. */
async function askForUpload({ id, r2_key }: FileReference, store: DataStore): Promise<void> {
  console.warn(
    `[DesktopSync] blob has no bytes in the cloud; a device that has it is asked for it (fileRef=${id})`,
  );
  await write(
    store,
    sql`UPDATE file_refs SET r2_key = ${buildLocalSyncBlobR2Key(id)} WHERE id = ${id} AND r2_key = ${r2_key}`,
  );
}

/** After a failure the file stays where it is. */
async function keepSound(replaced: string, keep: () => Promise<boolean>): Promise<boolean> {
  try {
    return await keep();
  } catch (error) {
    console.error('[DesktopSync] What was recorded only here could not be looked for:', replaced, error);
    return true;
  }
}

/** What was cut out of a recording on another device, or only recorded here, can still be found. */
async function removeReplaced(
  { path: file, version }: NonNullable<FileReference['local']>,
  newer: FileVersion,
  synced: FileVersion | null,
): Promise<void> {
  const hasMore = Number(version.size) > Number(newer.size) || !synced || !isSameVersion(version, synced);
  const isMissed = path.basename(path.dirname(file)) === 'recordings' && hasMore;
  try {
    await whileUnrecorded(file, () => disposeFile(file, isMissed ? 'trash' : 'delete'));
  } catch (error) {
    console.error('[DesktopSync] The file before a newer one remains:', file, error);
  }
}
