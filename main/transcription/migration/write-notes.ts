/*
 * Writes the collected inputs to the database one by one, each in a transaction of its own, so
 * that one failure doesn't cost the others. Inputs without content are left out first; planNotes
 * then gives each of the rest an id and tells whether an earlier, broken off import has written it
 * already. When all are through, `end` has to be called with whether none failed, since that
 * decides what a repeated import leaves out.
 */
import { setImmediate } from 'node:timers/promises';
import type { NotesImportAnswer } from '#bridge/contract/migration.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { readMarkdown } from '#main/foundation/rich-text-markdown.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import {
  buildDiarizedEntries,
  chunkSegmentsIntoEntries,
} from '#main/notes/transcripts/transcript-entries.ts';
import { replaceEntries, setSpeakerDisplayName } from '#main/notes/transcripts/transcript-store.ts';
import { CREATED_LECTURE_NOTE_TYPE } from '#shared/notes/lecture-note.ts';
import { NOTE_MEMO_COMPONENT_TYPE, NOTE_MEMO_TITLE } from '#shared/notes/note-memo.ts';
import { serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { markNewPictures } from '#shared/rich-text/unreviewed-pictures.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import type { MigratedNoteInput } from './migrated-note.ts';
import { type PlannedNote, planNotes } from './unfinished-import.ts';

/** `names`: those of the files, for the user. */
export async function writeMigratedNotes(
  inputs: readonly MigratedNoteInput[],
  names: readonly string[],
): Promise<NotesImportAnswer> {
  // planNotes must get this same list: its answers are matched to the inputs by their place.
  const filled = inputs.filter(hasContent);
  const counts = { imported: 0, skipped: inputs.length - filled.length, failed: 0 };
  const { notes, end } = await planNotes(filled, names);
  for (const [place, input] of filled.entries()) {
    const { id, isThere } = notes[place] as PlannedNote;
    // A recording and the windows get their turn: thousands of notes take half a minute.
    await setImmediate();
    try {
      // A note that is already there still counts as imported, so the user sees the number for the
      // files and not for this try.
      if (!isThere) await writeMigratedNote(input, id);
      counts.imported++;
    } catch (error) {
      console.error(`[migration] failed to import note "${input.title}":`, error);
      counts.failed++;
    }
  }
  // After a failure the keys stay in the plan, and importing the same files again writes only the
  // notes that are missing. An import without failures forgets them, so a repeat makes new notes.
  await end(counts.failed === 0);
  return { ok: true, ...counts };
}

/** A title alone is no note. */
function hasContent({ noteMarkdown, summaryMarkdown, segments, speakerTurns }: MigratedNoteInput): boolean {
  // White space counts as nothing, but segments and turns count by their number alone, even if
  // their texts are empty.
  return Boolean(noteMarkdown?.trim() || summaryMarkdown?.trim() || segments?.length || speakerTurns?.length);
}

/** The whole note, or nothing of it. */
export async function writeMigratedNote(input: MigratedNoteInput, noteId?: string): Promise<void> {
  // First, since nobody else can write during a transaction.
  const noteText = await storedTextOf(input.noteMarkdown);
  const summaryText = await storedTextOf(input.summaryMarkdown);
  // Any error in here, also from the transcript or a speaker's name, has to leave this function,
  // since the caller counts it as failed and relies on nothing being left.
  await getDataStore().writeTransaction(async () => {
    const { dateMs, speakerTurns = [], speakerNames = {} } = input;
    const { lectureNotes } = DatabaseService.getInstance();
    // A blank title is stored as null, and a note without a date gets today's, in local time.
    const note = {
      title: input.title.trim() || null,
      lecture_date: getLocalDateString(dateMs === null ? new Date() : new Date(dateMs)),
      status: 'draft',
      type: CREATED_LECTURE_NOTE_TYPE,
    } as const;
    const { id } = await lectureNotes.createLectureNote(note, noteId);
    if (!id) throw new Error('Migration: note creation returned no id');
    await addText(id, NOTE_MEMO_COMPONENT_TYPE, NOTE_MEMO_TITLE, noteText);
    await addText(id, 'summary', 'Summary', summaryText);
    // Turns win over segments if an input has both, since they also tell who spoke.
    if (speakerTurns.length > 0) {
      await replaceEntries(id, buildDiarizedEntries(speakerTurns, undefined, dateMs ?? Date.now()));
      for (const [speaker, name] of Object.entries(speakerNames))
        await setSpeakerDisplayName(id, speaker, name);
    } else if (input.segments?.length) {
      await replaceEntries(id, transcriptEntriesFor(input));
    }
  });
}

async function storedTextOf(markdown = ''): Promise<string | null> {
  // Null makes addText leave the component out, so a note without a summary has no empty one.
  if (markdown.trim() === '') return null;
  // Whoever made the file may have put addresses in it that tell who reads it.
  return serializeStoredRichText(markNewPictures(await readMarkdown(markdown), []));
}

async function addText(
  noteId: string,
  type: typeof NOTE_MEMO_COMPONENT_TYPE | 'summary',
  title: string,
  text: string | null,
): Promise<void> {
  if (text === null) return;
  await DatabaseService.getInstance().noteComponents.createNoteComponent({
    note_id: noteId,
    component_type: type,
    title,
    content_text: text,
  });
}

/**
 * Makes entries of segments without speakers. Times are only believed if at least one segment ends
 * after it starts; otherwise all lines go into one entry, as "Me: Hi" and "Them: Hello" become
 * "Me: Hi\nThem: Hello". Without a date, the entries count from now.
 */
export function transcriptEntriesFor({ segments = [], dateMs }: MigratedNoteInput): TranscriptEntry[] {
  const baseTime = dateMs ?? Date.now();
  const hasTimes = segments.some(({ start, end }) => end > start);
  if (hasTimes) return chunkSegmentsIntoEntries(segments, undefined, baseTime);
  return [{ createdAt: baseTime, originalText: segments.map(({ text }) => text).join('\n') }];
}
