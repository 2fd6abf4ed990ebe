/*
 * Gives a model one note as text, a page of each kind of component at a time. `readNote` looks the
 * note up within the chat's scope, has `buildComponentText` join what is stored of each kind, and
 * cuts the result with `paginateText`. One `start` applies to all the kinds read, so whoever
 * follows a `nextStart` does best to ask for that kind alone.
 */
import { DatabaseService } from '#main/notes/database-service.ts';
import { noteTitleOrFallback } from '#shared/notes/note-title.ts';
import { assertChatNotesAccessible, type ChatScope } from '../access/chat-access.ts';
import { DEFAULT_READ_MAX_CHARS, MAX_READ_CHARS } from '../constants.ts';
import {
  buildComponentText,
  type ComponentText,
  NOTE_TOOL_COMPONENT_TYPES,
  type NoteToolComponentType,
} from './component-texts.ts';
import { FolderPaths, findChatNote } from './note-rows.ts';

export interface ReadNoteInput {
  noteId: string;
  /** Absent or empty: all. */
  components?: readonly NoteToolComponentType[] | undefined;
  /** A place in each of them. */
  start?: number | undefined;
  maxChars?: number | undefined;
}

interface TextPage {
  text: string;
  start: number;
  end: number;
  totalChars: number;
  hasMore: boolean;
  nextStart?: number;
}

export interface ReadNoteResult {
  noteId: string;
  title: string;
  path: string;
  components: ({ type: NoteToolComponentType } & Omit<ComponentText, 'text'> & TextPage)[];
}

/** A note as a model reads it, a page of each of its parts at a time. */
export async function readNote(input: ReadNoteInput, scope: ChatScope): Promise<ReadNoteResult> {
  const { noteId, components: wanted = [], start = 0, maxChars = DEFAULT_READ_MAX_CHARS } = input;
  const note = await findChatNote(noteId, scope);
  if (!note) throw new Error(`Note ${noteId} not found`);
  const stored = await DatabaseService.getInstance().noteComponents.getNoteComponentsByNoteId(note.id);
  const components: ReadNoteResult['components'] = [];
  // The set drops a kind that is named twice and keeps the order of the request.
  for (const type of wanted.length > 0 ? new Set(wanted) : NOTE_TOOL_COMPONENT_TYPES) {
    const { format, text } = await buildComponentText(stored, type);
    if (!text.trim()) continue;
    components.push({ type, format, ...paginateText(text, start, Math.min(maxChars, MAX_READ_CHARS)) });
  }
  const path = (await FolderPaths.read(scope)).of(note.folder_id);
  // Comes after the awaited reads, since access may have changed after `findChatNote`.
  await assertChatNotesAccessible([note.id], scope);
  return { noteId: note.id, title: noteTitleOrFallback(note.title), path, components };
}

function paginateText(whole: string, wantedStart: number, max: number): TextPage {
  const totalChars = whole.length;
  // A start past the end gives an empty page: of 250 characters, 300 becomes 250, with no
  // `nextStart`. From 100 with a maximum of 100 come 100 to 200, and `nextStart` is 200.
  const start = Math.min(wantedStart, totalChars);
  const end = Math.min(start + max, totalChars);
  const hasMore = end < totalChars;
  return {
    text: whole.slice(start, end).toWellFormed(),
    start,
    end,
    totalChars,
    hasMore,
    ...(hasMore && { nextStart: end }),
  };
}
