/*
 * Describes the note tools that programs may call, and runs them. The list of descriptions and the
 * table of functions are tied together only by name, and runOrvoTool is the way in: it settles
 * which note is meant, picks the function and turns its answer into JSON. Reading and appending go
 * through the NoteAccess that the caller passes, while finding, creating and listing use the
 * database directly.
 */
import { getMeetingNotesService } from '#main/documents/registry.ts';
import { readMarkdown } from '#main/foundation/rich-text-markdown.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import type { JsonValue, ProgramToolInfo } from '#shared/automations/program.ts';
import { asText } from '#shared/automations/references.ts';
import { OWN_SERVICE } from '#shared/automations/services.ts';
import { markNewPictures } from '#shared/rich-text/unreviewed-pictures.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';
import { FOUND_NOTES, MAX_FOUND_NOTES } from '../constants.ts';
import { noteTexts, readNote } from './note-material.ts';

/** What the tools do to notes. */
export interface NoteAccess {
  read(noteId: string): Promise<{
    title: string;
    date: string;
    summary: string;
    transcript: string;
    /** It belongs to a team. */
    team: boolean;
  }>;
  /**
   * Doesn't look at whether the note belongs to a team; a caller that must not write there checks
   * `team` from `read` first.
   */
  append(noteId: string, markdown: string): Promise<void>;
}

export const NOTE_GONE = 'The note no longer exists';

export const noteAccess: NoteAccess = {
  async read(noteId) {
    const note = await readNote(noteId);
    if (!note) throw new Error(NOTE_GONE);
    const { title, lecture_date: date, channel_id } = note;
    return { title: title ?? '', date, ...(await noteTexts(noteId)), team: Boolean(channel_id) };
  },
  async append(noteId, markdown) {
    // Written lists have bullets that markdown doesn't know.
    const blocks = markNewPictures(await readMarkdown(markdown.replace(/^• /gm, '- ')), []);
    await getMeetingNotesService().appendUserContent(noteId, blocks);
  },
};

/**
 * `required` is spread as an object, so a tool without required arguments has no such key at all
 * instead of an empty list.
 */
const argumentsOf = (properties: Record<string, { type: string; description: string }>, required = {}) => ({
  type: 'object',
  properties,
  additionalProperties: false,
  ...required,
});
const noteId = {
  type: 'string',
  description: 'Id of a note; the note the automation runs on when left out.',
};
const text = (description: string) => ({ type: 'string', description });

/**
 * Every name here needs an entry of the same name in TOOLS, or a call to it is refused as unknown.
 * `readOnly` is set on the three that change nothing.
 */
export const ORVO_TOOLS: readonly ProgramToolInfo[] = [
  {
    service: OWN_SERVICE,
    name: 'orvo_read_note',
    description: "Reads a note's title, date, summary and transcript.",
    inputSchema: argumentsOf({ note_id: noteId }),
    readOnly: true,
  },
  {
    service: OWN_SERVICE,
    name: 'orvo_find_notes',
    description: 'Finds notes whose title or text contains the query; without one, the latest notes.',
    inputSchema: argumentsOf({
      query: text('Words to find.'),
      limit: { type: 'number', description: `${FOUND_NOTES} when left out, at most ${MAX_FOUND_NOTES}.` },
    }),
    readOnly: true,
  },
  {
    service: OWN_SERVICE,
    name: 'orvo_create_note',
    description: "Makes a note among the user's own.",
    inputSchema: argumentsOf({
      title: text('Its title.'),
      folder_id: text('Id of its folder, from orvo_list_folders; none when left out.'),
      content: text('Its text, in Markdown.'),
    }),
  },
  {
    service: OWN_SERVICE,
    name: 'orvo_append_to_note',
    description: "Adds text at the end of a note. Notes of teams can't be written to.",
    inputSchema: argumentsOf(
      { text: text('What to add, in Markdown.'), note_id: noteId },
      { required: ['text'] },
    ),
  },
  {
    service: OWN_SERVICE,
    name: 'orvo_list_folders',
    description: "Lists the user's folders with their ids.",
    inputSchema: argumentsOf({}),
    readOnly: true,
  },
];

type Arguments = Readonly<Record<string, JsonValue | undefined>>;

/** Answers the reply as JSON. */
export async function runOrvoTool(
  name: string,
  args: Arguments,
  ownNoteId: string,
  notes: NoteAccess,
): Promise<string> {
  // An empty id means the automation's own note. One made of spaces only is refused, since it
  // would otherwise pass as a real id and match no note.
  const given = asText(args.note_id);
  if (given !== '' && given.trim() === '') {
    throw new Error(`note_id is not a note id: ${JSON.stringify(args.note_id)}`);
  }
  // Only the table's own keys count. A plain lookup would also find inherited ones, such as
  // 'toString'.
  const tool = Object.hasOwn(TOOLS, name) ? TOOLS[name] : undefined;
  if (!tool) throw new Error(`Orvo has no tool named ${name}`);
  return JSON.stringify(await tool(args, given || ownNoteId, notes));
}

const TOOLS: Record<string, (args: Arguments, noteId: string, notes: NoteAccess) => Promise<object>> = {
  async orvo_read_note(_args, id, notes) {
    // `team` is for the check before appending and isn't part of the reply.
    const { team: _, ...note } = await notes.read(id);
    return { id, ...note };
  },
  async orvo_find_notes({ query, limit }) {
    const { lectureNotes } = DatabaseService.getInstance();
    const wanted = asText(query).trim();
    // A fraction is rounded up before the cap, so 2.3 gives 3 and 0.5 gives 1. Zero, negative
    // numbers and numbers written as text fall back to the default.
    const most =
      typeof limit === 'number' && limit > 0 ? Math.min(Math.ceil(limit), MAX_FOUND_NOTES) : FOUND_NOTES;
    const found = wanted
      ? await lectureNotes.searchLectureNotes(wanted)
      : await lectureNotes.getRecentLectureNotes(most);
    // The search takes no limit, so its result is cut here.
    const notes = found.slice(0, most);
    return {
      notes: notes.map(({ id, title, lecture_date }) => ({ id, title: title ?? '', date: lecture_date })),
    };
  },
  async orvo_create_note({ title, folder_id, content }, _id, notes) {
    // Empty texts become null, so the note has no title or folder instead of blank ones.
    const { id, title: given } = await DatabaseService.getInstance().lectureNotes.createLectureNote({
      title: asText(title) || null,
      folder_id: asText(folder_id) || null,
      lecture_date: getLocalDateString(),
      status: 'completed',
      type: 'note',
    });
    // The note exists by now. If appending fails, the call fails but the note stays, so a repeated
    // call makes a second one.
    const text = asText(content).trim();
    if (text) await notes.append(id, text);
    return { id, title: given ?? '' };
  },
  async orvo_append_to_note({ text }, id, notes) {
    const markdown = asText(text).trim();
    // Blank text ends here, before the note is read, so it succeeds even for a note that is gone.
    if (!markdown) return { added: false };
    // The read comes before the write for two reasons: it fails for a note that no longer exists,
    // and it tells whether a team owns it.
    if ((await notes.read(id)).team) throw new Error('Not added to a team note');
    await notes.append(id, markdown);
    return { added: true, note_id: id };
  },
  async orvo_list_folders() {
    const folders = await DatabaseService.getInstance().folders.getAllFolders();
    return { folders: folders.map(({ id, name }) => ({ id, name })) };
  },
};
