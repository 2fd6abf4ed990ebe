import type { AccountClient } from '#bridge/client/api.ts';
import { api } from '#bridge/client/window.ts';
import type { FirstNotes } from '#bridge/contract/first-notes.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { accountRead, reads } from '#renderer/foundation/reads/reads.ts';
import { isSameRecord } from '#renderer/foundation/reads/same-record.ts';
import type { SidebarTree } from '#shared/notes/folder.ts';
import type { ListedNote } from '#shared/notes/lecture-note.ts';

const TABLES = [
  'folders',
  'lecture_notes',
  // Notes with slides or a transcript are marked, also when those come from elsewhere.
  'note_components',
  'channels',
  'channel_members',
  'workspaces',
  'workspace_members',
];

export type SidebarLists = SidebarTree<ListedNote>;

/** Reads a few notes, and answers how they change the lists. */
async function readNotes(
  { sidebar }: AccountClient,
  noteIds: string[],
): Promise<(held: SidebarLists) => SidebarLists> {
  const now = await sidebar.getNotes(noteIds);
  const marks = (held: string[], marked: string[]) => {
    const isSame = noteIds.every((noteId) => held.includes(noteId) === marked.includes(noteId));
    return isSame ? held : held.filter((noteId) => !noteIds.includes(noteId)).concat(marked);
  };
  return (held) => {
    const next = {
      notes: withNotes(held.notes, noteIds, now.notes),
      noteIdsWithTranscript: marks(held.noteIdsWithTranscript, now.noteIdsWithTranscript),
      noteIdsWithSlides: marks(held.noteIdsWithSlides, now.noteIdsWithSlides),
      transcriptGapNoteIds: marks(held.transcriptGapNoteIds, now.transcriptGapNoteIds),
    };
    // Mostly somebody only writes in a note.
    const names = Object.keys(next) as (keyof typeof next)[];
    return names.every((name) => next[name] === held[name]) ? held : { ...held, ...next };
  };
}

/** All that the sidebar shows of an account. */
export function sidebarRead(accountId: AccountId) {
  return {
    ...accountRead<SidebarLists>(accountId, {
      key: ['sidebar'],
      tables: TABLES,
      // Notes with slides are marked.
      parts: ['slides'],
      read: async ({ sidebar }) => (await takeFirstNotes(accountId)) ?? sidebar.getLists(),
      readNotes,
      failure: 'Failed to fetch file tree data:',
    }),
    // The trees that are made of it are compared with what they show; once is enough for thousands of rows.
    structuralSharing: false,
  };
}

/** No table that windows hear of tells that a part of a recording waits to be written down. */
export function followTranscriptGaps(accountId: AccountId): () => void {
  const { queryKey } = sidebarRead(accountId);
  return api.transcriptGaps.onChanged(async ({ noteId }) => {
    try {
      const takeIn = await readNotes(getAccountDataApi(accountId), [noteId]);
      reads.setQueryData(queryKey, (held) => held && takeIn(held));
    } catch (error) {
      console.error('Failed to read the marks of a note:', error);
    }
  });
}

/** The notes that came with the page, for the first who reads them. */
let first = globalThis.__orvoFirstNotes;

/** Whether the first frame shows them. */
export const hasFirstNotes = !first || first.answer !== undefined;

/** Settled when those are there, or can't be had. */
export const firstNotes: Promise<unknown> = first?.asked.catch(() => undefined) ?? Promise.resolve();

async function takeFirstNotes(accountId: AccountId): Promise<SidebarLists | undefined> {
  const taken = first;
  first = undefined;
  const answer = await taken?.asked.catch(() => undefined);
  const isWanted = answer && (accountId === undefined || answer.accountId === accountId);
  if (!isWanted) return undefined;
  void checkFirstNotes(accountId, answer);
  return listsOf(answer);
}

type MaybeRow = { [Name in keyof ListedNote]: ListedNote[Name] | undefined };

/** Each field is written out: put together in a loop, thousands of rows take five times as long. */
function listsOf({ lists, notes }: FirstNotes): SidebarLists {
  const rows = notes.id.map((id, row) => {
    const note = {
      id,
      folder_id: notes.folder_id[row],
      channel_id: notes.channel_id[row],
      title: notes.title[row],
      lecture_date: notes.lecture_date[row],
      status: notes.status[row],
      type: notes.type[row],
      is_favorite: notes.is_favorite[row],
      created_at: notes.created_at[row],
    } satisfies MaybeRow;
    return note as ListedNote;
  });
  return { ...lists, notes: rows };
}

/** Changes from before this program ran were told to nobody. */
async function checkFirstNotes(accountId: AccountId, { changes }: FirstNotes): Promise<void> {
  const { sidebar } = getAccountDataApi(accountId);
  const isUnchanged = await sidebar.isUnchanged(changes).catch(() => false);
  if (!isUnchanged) await reads.invalidateQueries(sidebarRead(accountId));
}

if (first?.answer) {
  // Known at once, and so part of the first frame.
  const { accountId } = first.answer;
  reads.setQueryData(sidebarRead(accountId).queryKey, listsOf(first.answer));
  void checkFirstNotes(accountId, first.answer);
  first = undefined;
}

/** The list with these notes as they are now: changed, new or gone. The same list when they are as they were. */
function withNotes(
  held: ListedNote[],
  noteIds: readonly string[],
  notes: readonly ListedNote[],
): ListedNote[] {
  const asked = new Set(noteIds);
  const now = new Map(notes.map((note) => [note.id, note]));
  let isSame = true;
  const kept: ListedNote[] = [];
  for (const note of held) {
    const next = asked.has(note.id) ? now.get(note.id) : note;
    now.delete(note.id);
    isSame &&= next !== undefined && isSameRecord(note, next);
    if (next) kept.push(next);
  }
  return isSame && now.size === 0 ? held : [...kept, ...now.values()];
}
