import { type RecordedSession, readSessions } from '#main/audio/files/recorded-sessions.ts';
import { mp3DurationMs } from '#main/audio/files/recording-format.ts';
import { readAll, sql } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import type { RecordingSession } from './recording-session.ts';

const LOOK_EACH_MS = 2000;
/** Who hears of another recording later than that can't know whether it still runs: two are better than none. */
const LATEST_LOOK_MS = 5 * 60_000;
/** The size of a recording's file is told when it begins, and again when it has ended. */
const JUST_BEGUN_MS = 3000;

/**
 * A meeting's note may be open on two computers of one person, and both begin to record it by themselves. The later one
 * ends; nothing that was started by hand does.
 */
export function stopForEarlierRecording(session: RecordingSession, stop: () => Promise<unknown>): void {
  const startedAt = session.identity?.startedAt ?? 0;
  session.every(LOOK_EACH_MS, async () => {
    if (session.gaveWay || Date.now() - startedAt > LATEST_LOOK_MS) return;
    try {
      if (!(await isRecordedElsewhere(session.noteId, startedAt)) || session.isOver) return;
      console.log(`[Orchestrator] Note ${session.noteId} is recorded by another computer already`);
      session.gaveWay = true;
      await stop();
    } catch (error) {
      console.error('[Orchestrator] Other recordings of the note can’t be seen:', error);
    }
  });
}

interface RecordingRow {
  id: string;
  title: string;
  metadata: string | null;
  size_bytes: number | null;
}

async function isRecordedElsewhere(noteId: string, startedAt: number): Promise<boolean> {
  const rows = await readAll<RecordingRow>(
    getDataStore(),
    sql`SELECT component.id, component.title, component.metadata, ref.size_bytes
      FROM note_components AS component JOIN file_refs AS ref ON ref.id = component.file_ref_id
      WHERE component.note_id = ${noteId} AND component.component_type = 'recording'
        AND component.deleted_at IS NULL`,
  );
  const recordings = rows.map((row) => ({ ...row, last: readSessions(row).at(-1) }));
  const own = recordings.find(({ last }) => last?.startedAt === startedAt);
  if (!own) return false;
  const isEarlier = (id: string, last: RecordedSession) =>
    last.startedAt === startedAt ? id < own.id : last.startedAt < startedAt;
  return recordings.some(
    ({ id, last, size_bytes }) =>
      id !== own.id &&
      last !== undefined &&
      isEarlier(id, last) &&
      mp3DurationMs(size_bytes ?? 0) - last.startMs < JUST_BEGUN_MS,
  );
}
