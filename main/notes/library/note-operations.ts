/*
 * Answers what windows ask about lecture notes by passing it to the repository, and adds what that
 * leaves out: analytics, the end of shares and the check that nobody is working on a note.
 * Deletions therefore go through `deleteLectureNoteSafely`, never straight to the repository, and
 * shares end only once a note is gone. For a calendar event, finding and creating the note happen
 * in one write transaction.
 */
import type {
  CalendarEventNote,
  CalendarEventNoteResult,
  GenerateTitleOptions,
  GenerateTitleResult,
} from '#bridge/contract/lecture-notes.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import type { EmptyNoteCleanupResult } from '#shared/notes/lecture-note.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';
import { forReaders } from '../components/component-rows.ts';
import { DatabaseService } from '../database-service.ts';
import type { EndShares } from './folder-notes.ts';
import { deleteLectureNoteSafely } from './safe-delete.ts';
import { beginNoteTitleEditing, endNoteTitleEditing } from './title-editing.ts';

/**
 * Handed in by whoever sets up the handlers. `endShares` is not awaited here, so a deletion is
 * answered without waiting for anything it may still do.
 */
export interface LectureNoteNeeds {
  readonly generateTitle: (noteId: string, options?: GenerateTitleOptions) => Promise<GenerateTitleResult>;
  readonly endShares: EndShares;
}

/** What windows may ask about notes. */
export function setupLectureNoteHandlers({ generateTitle, endShares }: LectureNoteNeeds): void {
  const { lectureNotes } = DatabaseService.getInstance();
  createDomainHandlers('lectureNotes', {
    create: async (_caller, note) => {
      const created = await lectureNotes.createLectureNote(note);
      // Taken from the stored note, not from the request: an empty folder id is stored as null and
      // counts as no folder.
      trackEvent('note_created', { source: 'manual', has_folder: created.folder_id !== null });
      return created;
    },
    findOrCreateForCalendarEvent: (_caller, event) => findOrCreateForCalendarEvent(event),
    getById: (_caller, id) => lectureNotes.getLectureNoteById(id),
    async getWithComponents(_caller, id) {
      const note = await lectureNotes.getLectureNoteWithComponents(id);
      // A missing note stays null. The repository gives components out as rows, so they are put
      // through `forReaders` before they leave for a window.
      return note && { ...note, components: note.components.map(forReaders) };
    },
    getByFolder: (_caller, folderId) => lectureNotes.getLectureNotesByFolder(folderId),
    getAll: () => lectureNotes.getAllLectureNotes(),
    getByStatus: (_caller, status) => lectureNotes.getLectureNotesByStatus(status),
    getRecent: (_caller, limit) => lectureNotes.getRecentLectureNotes(limit),
    getEmptyCleanupCandidates: () => lectureNotes.getEmptyLectureNoteCleanupCandidates(),
    search: (_caller, query) => lectureNotes.searchLectureNotes(query),
    update: (_caller, id, updates) => lectureNotes.updateLectureNote(id, updates),
    updateStatus: (_caller, id, status) => lectureNotes.updateLectureNoteStatus(id, status),
    delete: (_caller, id) => deleteNote(id, endShares),
    deleteEmpty: (_caller, ids) => deleteEmptyNotes(ids, endShares),
    move: (_caller, id, folderId) => lectureNotes.moveLectureNote(id, folderId),
    duplicate: (_caller, id, newTitle) => lectureNotes.duplicateLectureNote(id, newTitle),
    getStats: () => lectureNotes.getLectureNoteStats(),
    beginTitleEditing: (_caller, noteId) => beginNoteTitleEditing(noteId),
    endTitleEditing: (_caller, noteId, sessionId) => endNoteTitleEditing(noteId, sessionId),
    generateTitle: (_caller, noteId, options) => generateTitle(noteId, options),
  });
}

async function findOrCreateForCalendarEvent({
  eventId,
  title,
  start,
  end,
}: CalendarEventNote): Promise<CalendarEventNoteResult> {
  const { lectureNotes } = DatabaseService.getInstance();
  try {
    // In one step: a double click asks twice.
    const result = await lectureNotes.store.writeTransaction(async () => {
      const existing = await lectureNotes.getLectureNoteByCalendarEventId(eventId);
      // The times are brought up to date on this path too, since the meeting may have moved since
      // the note was made.
      if (existing) {
        return { note: await lectureNotes.followCalendarEvent(existing, start, end), created: false };
      }
      const note = await lectureNotes.createLectureNoteForCalendarEvent({
        title,
        lecture_date: getLocalDateString(new Date(start)),
        calendar_event_id: eventId,
        calendar_event_start: start,
        calendar_event_end: end,
      });
      return { note, created: true };
    });
    // Sent after the transaction, so that a creation that was rolled back is not counted. No
    // folder is passed above, hence the fixed false.
    if (result.created) trackEvent('note_created', { source: 'calendar', has_folder: false });
    return result;
  } catch (error) {
    console.error('캘린더 이벤트 노트 생성 오류:', error);
    throw error;
  }
}

async function deleteNote(id: string, endShares: EndShares): Promise<boolean> {
  const { noteComponents } = DatabaseService.getInstance();
  // Read first, because the deletion takes the components along. Null means that the recordings
  // are unknown: the note is deleted all the same, but no event is sent.
  const recordings = await noteComponents.getNoteComponentsByType(id, 'recording').catch((error) => {
    console.error('[Analytics] Failed to inspect deleted note:', error);
    return null;
  });
  try {
    // A note that somebody works on makes this throw; false means that the repository did not
    // delete it, and its shares are left alone.
    if (!(await deleteLectureNoteSafely(id, { fileDisposition: 'trash' }))) return false;
  } catch (error) {
    console.error('강의 노트 삭제 오류:', error);
    throw error;
  }
  endShares({ noteIds: [id], folderIds: [] });
  if (recordings) trackEvent('note_deleted', { had_recording: recordings.length > 0 });
  return true;
}

/** Notes that got content since the user was shown the list are skipped. */
async function deleteEmptyNotes(
  ids: readonly string[],
  endShares: EndShares,
): Promise<EmptyNoteCleanupResult> {
  const { lectureNotes } = DatabaseService.getInstance();
  try {
    // Without duplicates, as the same id twice would show up twice among the skipped ones.
    const asked = [...new Set(ids)];
    const candidates = await lectureNotes.getEmptyLectureNoteCleanupCandidates(asked);
    // Decided anew from the database. If a, b and c were asked for and b has content by now, this
    // holds a and c, and b is reported as skipped.
    const empty = new Set(candidates.map(({ id }) => id));
    const result: EmptyNoteCleanupResult = {
      deletedIds: [],
      skippedIds: asked.filter((id) => !empty.has(id)),
      failedIds: [],
    };
    // One after another, each with its own catch: a note that is in use ends up in `failedIds`,
    // and the rest are still deleted.
    for (const id of empty) {
      const isDeleted = await deleteLectureNoteSafely(id, { fileDisposition: 'trash' }).catch(() => false);
      (isDeleted ? result.deletedIds : result.failedIds).push(id);
    }
    endShares({ noteIds: result.deletedIds, folderIds: [] });
    return result;
  } catch (error) {
    console.error('빈 노트 정리 삭제 오류:', error);
    throw error;
  }
}
