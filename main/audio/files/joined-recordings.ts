import { existsSync } from 'node:fs';
import { copyFile, rm, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { safeBroadcast } from '#bridge/server/events.ts';
import { activeContentRowSql } from '#main/database/access-filters.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { readAll, sql } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { deleteComponent } from '#main/notes/components/component-deletion.ts';
import type { FileDisposalPlan } from '#main/notes/components/component-files.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { whileUnrecorded } from '#main/notes/files/stored-files.ts';
import { moveTranscriptGapsWithSessions } from '#main/notes/transcripts/transcript-gaps.ts';
import { updateEntries } from '#main/notes/transcripts/transcript-store.ts';
import { syncToDisk } from '#platform/machine/disk.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { hasCode } from '#shared/coded-error.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { moveVideosOfSessions } from '../videos/meeting-videos.ts';
import {
  hasSessions,
  type RecordedSession,
  readSessions,
  withSessions,
  withSourceBytes,
} from './recorded-sessions.ts';
import { hasGrownElsewhere, readRecordingDurationMs } from './recording-file.ts';
import { appendMp3Frames, convertToMp3, detectRecordingContainer } from './recording-format.ts';
import { newRecordingPath } from './recording-names.ts';

/**
 * Whoever goes on with a recording whose earlier sound is still on another device makes a second one. Once both are here,
 * that device joins them, so that the note has one recording again, and one that can be heard from end to end.
 */
interface Recording {
  readonly component: NoteComponentRow;
  readonly filePath: string;
  readonly durationMs: number;
  readonly sessions: readonly RecordedSession[];
  /** It was begun on this device, which knows where its sound begins. */
  readonly isOwn: boolean;
}

/** In all notes of the account. */
export async function joinAllRecordings(): Promise<void> {
  const notes = await readAll<{ note_id: string }>(
    getDataStore(),
    sql`SELECT note_id FROM note_components WHERE component_type = 'recording' AND ${activeContentRowSql()}
      GROUP BY note_id HAVING count(*) > 1`,
  );
  for (const { note_id } of notes) await joinRecordings(note_id);
}

/** Whoever holds the note may ask, too. Never fails: the recordings stay as they are, to be joined another time. */
export async function joinRecordings(noteId: string, { isHeld = false } = {}): Promise<void> {
  let release = () => {};
  try {
    if (!isHeld) release = acquireNoteWork(getAccountOperationContext()?.accountId, [noteId], 'recording');
    const recordings = await readRecordings(noteId);
    const pair = recordings && findHalves(recordings);
    if (pair) await join(noteId, recordings, ...pair);
  } catch (error) {
    if (hasCode(error, 'note_work_active')) return;
    console.error('[Recording] Two recordings of a note stay apart:', noteId, error);
  } finally {
    release();
  }
}

/** Null where none is this device's to join, and while some of their sound isn't here. */
async function readRecordings(noteId: string): Promise<Recording[] | null> {
  const components = new NoteComponentsRepository();
  const rows = await components.getNoteComponentsByType(noteId, 'recording');
  const files: Omit<Recording, 'durationMs'>[] = [];
  for (const component of rows) {
    const file = component.file_inode && (await components.fileMetadata.getFileByInode(component.file_inode));
    if (!file || !existsSync(file.file_path) || (await hasGrownElsewhere(component))) return null;
    const { file_path: filePath } = file;
    // Files that come from elsewhere are named otherwise.
    const isOwn = basename(filePath).startsWith(`recording_${noteId}_`) && hasSessions(component);
    files.push({ component, filePath, sessions: readSessions(component), isOwn });
  }
  if (files.length < 2 || !files.some(({ isOwn }) => isOwn)) return null;
  const recordings: Recording[] = [];
  for (const file of files) {
    const durationMs = await readRecordingDurationMs(file.filePath);
    if (durationMs === null) return null;
    recordings.push({ ...file, durationMs });
  }
  return recordings;
}

/**
 * The latest recording, if it is this device's, and the earliest that it can follow. Two of the same minutes, made by two
 * people in one meeting, are no halves.
 */
function findHalves(recordings: readonly Recording[]): [earlier: Recording, later: Recording] | null {
  const inOrder = [...recordings].sort((one, other) => beginningOf(one) - beginningOf(other));
  for (const later of inOrder.toReversed()) {
    const earlier = inOrder.slice(0, inOrder.indexOf(later)).find((one) => !isSameTime(one, later));
    if (earlier) return later.isOwn ? [earlier, later] : null;
  }
  return null;
}

/** A recording may know of a session whose sound it hasn't got. */
const SHORTEST_OVERLAP_MS = 500;

const beginningOf = ({ sessions: [first] }: Recording) => first?.startedAt ?? 0;

function isSameTime(one: Recording, other: Recording): boolean {
  const times = timesOf(other);
  return timesOf(one).some(([from, to]) =>
    times.some(([start, end]) => Math.min(to, end) - Math.max(from, start) > SHORTEST_OVERLAP_MS),
  );
}

const timesOf = ({ sessions, durationMs }: Recording) =>
  sessions.map(({ startedAt, startMs }, index) => {
    const endMs = sessions[index + 1]?.startMs ?? durationMs;
    return [startedAt, startedAt + endMs - startMs] as const;
  });

async function join(
  noteId: string,
  recordings: readonly Recording[],
  earlier: Recording,
  later: Recording,
): Promise<void> {
  const components = new NoteComponentsRepository();
  const target = newRecordingPath(noteId);
  const [first] = later.sessions as [RecordedSession];
  let unused: FileDisposalPlan | null = null;
  await whileUnrecorded(target, async () => {
    try {
      const movedMs = await writeJoined(earlier, later, first.startMs, target);
      await syncToDisk(target);
      const moved = later.sessions.map((session) => ({ ...session, startMs: session.startMs + movedMs }));
      const { size } = await stat(earlier.filePath);
      const metadata = withSourceBytes(
        withSessions(earlier.component.metadata, [...earlier.sessions, ...moved]),
        size,
      );
      const others = recordings.filter((one) => one !== later).flatMap(({ sessions }) => sessions);
      const updated = await components.updateNoteComponentFile(
        earlier.component.id,
        target,
        async (store) => {
          unused = await deleteComponent(store, later.component.id, null);
          await new NoteComponentsRepository(store).updateNoteComponent(earlier.component.id, { metadata });
          await moveTranscriptGapsWithSessions(noteId, later.sessions, earlier.component.id, movedMs);
          if (movedMs === 0) return;
          await moveVideosOfSessions(noteId, timesOf(later), movedMs);
          await updateEntries(noteId, (entries) => moveLines(entries, later.sessions, others, movedMs));
        },
      );
      if (!updated) throw new Error('The note keeps both');
    } catch (error) {
      await rm(target, { force: true });
      throw error;
    }
  });
  if (unused) await components.disposeOfFiles(unused, { fileDisposition: 'delete' });
  console.log('[Recording] Joined two recordings of a note:', noteId);
  const accountId = getAccountOperationContext()?.accountId;
  if (accountId) {
    safeBroadcast('noteComponents:fileArrived', { accountId, noteId, componentId: earlier.component.id });
  }
  safeBroadcast('transcriptGaps:changed', { noteId });
}

/** Answers by how much the later sound stands later than it did in its own file. */
async function writeJoined(
  { filePath, durationMs }: Recording,
  later: Recording,
  startMs: number,
  target: string,
): Promise<number> {
  if ((await detectRecordingContainer(filePath))?.kind === 'mp3') {
    await copyFile(filePath, target);
    const movedMs = await appendMp3Frames(target, later.filePath, startMs);
    if (movedMs !== null) return movedMs;
  }
  await convertToMp3(filePath, target, Math.round((durationMs * SAMPLE_RATE) / 1000));
  const movedMs = await appendMp3Frames(target, later.filePath, startMs);
  if (movedMs === null) throw new Error('The later recording has another format');
  return movedMs;
}

/** A line is of the last recording that had begun when it was written. */
function moveLines(
  entries: readonly TranscriptEntry[],
  own: readonly RecordedSession[],
  others: readonly RecordedSession[],
  movedMs: number,
): readonly TranscriptEntry[] {
  const lastBefore = (sessions: readonly RecordedSession[], time: number) =>
    Math.max(...sessions.flatMap(({ startedAt }) => (startedAt <= time ? startedAt : [])), 0);
  const isOwn = ({ createdAt }: TranscriptEntry) =>
    lastBefore(own, createdAt) > lastBefore(others, createdAt);
  const moved = entries.filter(isOwn).map((entry) => ({
    ...entry,
    ...(entry.relativeStart !== undefined && { relativeStart: entry.relativeStart + movedMs }),
    ...(entry.segments && {
      segments: entry.segments.map((segment) => ({
        ...segment,
        start: segment.start + movedMs,
        end: segment.end + movedMs,
      })),
    }),
  }));
  return [...entries.filter((entry) => !isOwn(entry)), ...moved];
}
