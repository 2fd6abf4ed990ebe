import type { SqlRow } from '#main/database/store/data-store.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { parseTranscriptEntries } from '#shared/transcript/stored.ts';
import type { NoteTrashEntry, TrashedRows } from './note-trash-entries.ts';

/**
 * A restored note is a new one: the old rows stay deleted here and on every other device. So all its rows get new ids,
 * also where texts and metadata name them.
 */
export function giveNewIds({ rows, files }: NoteTrashEntry): {
  rows: TrashedRows;
  rename: (text: string) => string;
} {
  // A file that was never on this device keeps its reference: the cloud may still have it for another note.
  const returningRefs = new Set(files.flatMap((file) => file.refs));
  const rowIds = Object.entries(rows).flatMap(([table, list]) =>
    list.map(({ id }) => id).filter((id) => table !== 'file_refs' || returningRefs.has(String(id))),
  );
  const ids = new Map<string, string>();
  for (const id of rowIds) if (typeof id === 'string' && id) ids.set(id, createUuidV7());
  for (const id of recordingSessionIds(rows)) {
    if (typeof id === 'string' && isMadeUp(id) && !ids.has(id)) ids.set(id, newSessionId(id));
  }

  const rename = renamer(ids);
  const renameRow = (row: SqlRow): SqlRow =>
    Object.fromEntries(
      Object.entries(row).map(([column, value]) => [
        column,
        typeof value === 'string' ? rename(value) : value,
      ]),
    );
  const renamed = Object.entries(rows).map(([table, list]) => [table, list.map(renameRow)]);
  return { rows: Object.fromEntries(renamed) as TrashedRows, rename };
}

/** Other programs may give any word for an id, which also stands in the texts of the note. */
const isMadeUp = (id: string) => /\d{10}|[0-9a-f]{8}-/.test(id);

/** Recordings keep the start time at the end of their ids, by which the lines of a transcript find theirs. */
function newSessionId(id: string): string {
  return createUuidV7() + (/-\d{10,}$/.exec(id)?.[0] ?? '');
}

function recordingSessionIds(rows: TrashedRows): unknown[] {
  return [
    ...rows.transcript_gaps.map((gap) => gap.session_id),
    ...rows.note_components.flatMap(({ component_type, content_text, metadata }) => {
      const { recordingSessionId, recordingLayout } = parseObject(metadata) as {
        recordingSessionId?: unknown;
        recordingLayout?: { sessions?: { id?: unknown }[] };
      };
      const sessions = Array.isArray(recordingLayout?.sessions) ? recordingLayout.sessions : [];
      const entries = component_type === 'transcript' ? parseTranscriptEntries(content_text as string) : [];
      return [recordingSessionId, ...sessions.map((s) => s?.id), ...entries.map((entry) => entry.sessionId)];
    }),
  ];
}

function parseObject(text: unknown): object {
  try {
    const value: unknown = JSON.parse(String(text));
    return value && typeof value === 'object' ? value : {};
  } catch {
    return {};
  }
}

const UUID = '[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}';

const escapePattern = (text: string) => text.replace(/[^\w]/g, '\\$&');

/** Ids are UUIDs, of which there may be thousands; the others are looked for one by one, the longest first. */
function renamer(ids: ReadonlyMap<string, string>): (text: string) => string {
  const isUuid = new RegExp(`^${UUID}$`);
  const others = [...ids.keys()].filter((id) => !isUuid.test(id)).sort((a, b) => b.length - a.length);
  const pattern = new RegExp([...others.map(escapePattern), UUID].join('|'), 'g');
  return (text) => text.replace(pattern, (id) => ids.get(id) ?? id);
}
