/*
 * Declares what windows may ask about notes and the note trash, and the one event told about them.
 * Each operation lists the schemas of its arguments in call order and gives its answer only as a
 * type, so answers have no schema here. Request types are inferred from the same schemas, which
 * keeps callers and schemas in step when a field changes. Statuses and note types come from the
 * shared lists, so a new one is added there.
 */
import * as v from 'valibot';
import type { FailureAnswer } from '#shared/coded-error.ts';
import {
  type EmptyNoteCleanupCandidate,
  type EmptyNoteCleanupResult,
  LECTURE_NOTE_STATUSES,
  LECTURE_NOTE_TYPES,
  type LectureNote,
  type LectureNoteInFolder,
  type LectureNoteSearchResult,
  type LectureNoteStats,
  type NoteTrashItem,
} from '#shared/notes/lecture-note.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import { accountDomain, columns, named, operation, screenDomain } from './operation.ts';

const id = named('id', v.string());
const folderId = named('folderId', v.nullable(v.string()));
/**
 * Refuses null by itself. The two column schemas wrap it in `nullable`, while a calendar event and
 * `duplicate` take it as it is.
 */
const title = named('title', v.string());
const status = v.picklist(LECTURE_NOTE_STATUSES);
/** A time may follow the day; nothing reads it. */
const day = v.pipe(v.string(), v.regex(/^\d{4}-\d\d-\d\d/));
/**
 * Takes whatever `Date.parse` can read. "2024-05-01T09:00" passes and means local time, as it has
 * no offset; "soon" gives NaN and fails.
 */
const time = v.pipe(
  v.string(),
  v.check((text) => !Number.isNaN(Date.parse(text)), 'a time'),
);

/**
 * Only `lecture_date` is required: `{ lecture_date: '2024-05-01' }` is enough.
 */
const newNote = columns({
  folder_id: v.optional(folderId),
  channel_id: v.optional(v.nullable(v.string())),
  title: v.optional(v.nullable(title)),
  lecture_date: day,
  status: v.optional(status),
  type: v.optional(v.picklist(LECTURE_NOTE_TYPES)),
});
export type NewLectureNote = v.InferInput<typeof newNote>;

/**
 * Every field may be absent. Null is a value of its own: a `folder_id` of null names the top
 * level, as in `getByFolder`. `is_favorite` is a number, so `true` fails.
 */
const updates = columns({
  title: v.optional(v.nullable(title)),
  lecture_date: v.optional(day),
  status: v.optional(status),
  folder_id: v.optional(folderId),
  is_favorite: v.optional(v.number()),
});
export type LectureNoteUpdates = v.InferInput<typeof updates>;

const calendarEvent = v.object({ eventId: v.string(), title, start: time, end: time });
export type CalendarEventNote = v.InferInput<typeof calendarEvent>;

export interface CalendarEventNoteResult {
  note: LectureNote;
  /** False when the event had a note already. */
  created: boolean;
}

const generateTitleOptions = v.object({
  /** Replaces a title that the user gave. */
  force: v.optional(v.boolean()),
  quotaHandling: v.optional(v.picklist(['dialog', 'silent'])),
});
export type GenerateTitleOptions = v.InferInput<typeof generateTitleOptions>;

/**
 * `title` can be read only once `success` has been found true.
 */
export type GenerateTitleResult = { success: true; title: string } | FailureAnswer;

/** While one is open, no generated title replaces what the user types. */
const titleEditingSession = named('titleEditingSession', v.string());

/**
 * Title editing goes in pairs: the string that `beginTitleEditing` answers goes back to
 * `endTitleEditing` with the same note's id.
 */
export const lectureNotes = accountDomain<LectureNotesEvents>().operations({
  create: operation([newNote]).answers<LectureNote>(),
  findOrCreateForCalendarEvent: operation([calendarEvent]).answers<CalendarEventNoteResult>(),
  getById: operation([id]).answers<LectureNote | null>(),
  getWithComponents: operation([id]).answers<(LectureNote & { components: NoteComponentRow[] }) | null>(),
  /** Null: the notes at the top level. */
  getByFolder: operation([folderId]).answers<LectureNote[]>(),
  getAll: operation([]).answers<LectureNoteInFolder[]>(),
  getByStatus: operation([status]).answers<LectureNote[]>(),
  /** The argument is the greatest number of notes. */
  getRecent: operation([v.optional(v.number())]).answers<LectureNoteInFolder[]>(),
  getEmptyCleanupCandidates: operation([]).answers<EmptyNoteCleanupCandidate[]>(),
  search: operation([named('query', v.string())]).answers<LectureNoteSearchResult[]>(),
  update: operation([id, updates]).answers<LectureNote | null>({ lastSave: true }),
  updateStatus: operation([id, status]).answers<LectureNote | null>(),
  delete: operation([id]).answers<boolean>(),
  deleteEmpty: operation([v.array(id)]).answers<EmptyNoteCleanupResult>(),
  /** Null when the move was refused or failed. */
  move: operation([id, folderId]).answers<LectureNote | null>(),
  duplicate: operation([id, v.optional(title)]).answers<LectureNote | null>(),
  getStats: operation([]).answers<LectureNoteStats>(),
  beginTitleEditing: operation([id]).answers<string>(),
  endTitleEditing: operation([id, titleEditingSession]).answers<void>({ lastSave: true }),
  generateTitle: operation([id, v.optional(generateTitleOptions)]).answers<GenerateTitleResult>(),
});

export interface LectureNotesEvents {
  /** A generated title was saved. */
  titleUpdated: { accountId: string | null; noteId: string; title: string };
}

/**
 * Names an entry of the trash; the note's own id comes back from `restore` as `noteId`.
 */
const entryId = named('entryId', v.string());

export const noteTrash = screenDomain().operations({
  list: operation([]).answers<NoteTrashItem[]>(),
  restore: operation([entryId]).answers<{
    noteId: string;
    channelId: string | null;
    folderId: string | null;
  }>(),
  deletePermanently: operation([entryId]).answers<boolean>(),
});
