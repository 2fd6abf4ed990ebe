/*
 * Carries out what plugins ask of whole notes: creating, finding, reading, changing and deleting
 * them, and adding a transcript line. Plugins name notes and folders by numeric aliases, so a
 * method first turns the alias into the stored id through EntityAliases; for notes, require does
 * this and also loads the row. Results of list, update and appendTranscriptLine go back through
 * the helpers in records.ts, which put aliases in place of ids, while require and create hand out
 * the stored note itself. The methods take the parsed output of noteParameters and don't parse it
 * again.
 */
import * as v from 'valibot';
import { storedMarkdown } from '#main/foundation/rich-text-markdown.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import type { EndShares } from '#main/notes/library/folder-notes.ts';
import { deleteLectureNoteSafely } from '#main/notes/library/safe-delete.ts';
import { appendSpokenLine } from '#main/notes/transcripts/named-speakers.ts';
import { findDisplayComponentByType } from '#shared/notes/component-order.ts';
import { LECTURE_NOTE_STATUSES, type LectureNote } from '#shared/notes/lecture-note.ts';
import { findNoteMemoComponent } from '#shared/notes/note-memo.ts';
import { parseStoredRichText } from '#shared/rich-text/stored.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';
import { formatTranscriptComponentForLLM } from '#shared/transcript/for-models.ts';
import type { EntityAliases } from './entity-aliases.ts';
import type { KnownTexts } from './known-texts.ts';
import { alias, optionalAlias } from './parameters.ts';
import {
  type PluginComponentSummary,
  toComponentSummary,
  toNoteSummaries,
  toNoteSummary,
} from './records.ts';

/**
 * Used when a plugin names no limit. A limit it does name has to be an integer from 1, with no
 * upper bound in the schema.
 */
const DEFAULT_LIST_LIMIT = 100;

export const noteParameters = {
  create: v.object({ title: v.string(), folderId: optionalAlias }),
  list: v.object({
    query: v.optional(v.string()),
    folderId: optionalAlias,
    limit: v.optional(v.pipe(v.number(), v.integer(), v.minValue(1))),
  }),
  one: v.object({ noteId: alias }),
  update: v.object({
    noteId: alias,
    title: v.optional(v.string()),
    status: v.optional(v.picklist(LECTURE_NOTE_STATUSES)),
    folderId: optionalAlias,
  }),
  transcriptLine: v.object({
    noteId: alias,
    text: v.string(),
    startMs: v.pipe(v.number(), v.minValue(0)),
    endMs: v.optional(v.number()),
    speaker: v.optional(v.string()),
  }),
};
/**
 * Derived from the schemas, so a changed schema changes the method signatures too. Within this
 * module it hides TypeScript's built-in Parameters.
 */
type Parameters<Name extends keyof typeof noteParameters> = v.InferOutput<(typeof noteParameters)[Name]>;

/** What plugins do with whole notes. Runs in the account of the plugin's window. */
export class PluginNotes {
  readonly #aliases: EntityAliases;
  readonly #endShares: EndShares;

  constructor(aliases: EntityAliases, endShares: EndShares) {
    this.#aliases = aliases;
    this.#endShares = endShares;
  }

  /**
   * Throws when the note is missing, so callers can use the id without a check. The message names
   * the alias, the one number the plugin knows.
   */
  async require(noteId: number): Promise<LectureNote> {
    const id = await this.#aliases.resolve('lecture_note', noteId);
    const note = await DatabaseService.getInstance().lectureNotes.getLectureNoteById(id);
    if (!note) throw new Error(`Plugin notes: note ${noteId} not found`);
    return note;
  }

  /**
   * Returns the stored row with its real id, not a summary. Whoever passes it on to a plugin has
   * to convert it first.
   */
  async create({ title, folderId }: Parameters<'create'>): Promise<LectureNote> {
    return DatabaseService.getInstance().lectureNotes.createLectureNote({
      title,
      folder_id: await this.#aliases.resolveOptional('folder', folderId),
      lecture_date: getLocalDateString(),
      status: 'draft',
    });
  }

  async list({ query = '', folderId, limit = DEFAULT_LIST_LIMIT }: Parameters<'list'>) {
    const { lectureNotes } = DatabaseService.getInstance();
    // A folderId left out means no folder filter. Null is something else: it is resolved just as
    // in create.
    const folder =
      folderId === undefined ? undefined : await this.#aliases.resolveOptional('folder', folderId);
    // A query of nothing but spaces counts as no query and lists notes instead.
    if (query.trim()) {
      const found = await lectureNotes.searchLectureNotes(query.trim());
      // The search takes no folder, so its hits are filtered here, before the cut. With limit 2
      // and hits in folders a, b, a, folder a yields both of its notes; cutting first would leave
      // one.
      const inFolder = folder === undefined ? found : found.filter(({ folder_id: id }) => id === folder);
      return toNoteSummaries(this.#aliases, inFolder.slice(0, limit));
    }
    const notes =
      folder === undefined
        ? await lectureNotes.getAllLectureNotesSimple()
        : await lectureNotes.getLectureNotesByFolder(folder);
    return toNoteSummaries(this.#aliases, notes.slice(0, limit));
  }

  async getContent({ noteId }: Parameters<'one'>, known: KnownTexts) {
    const note = await this.require(noteId);
    const components = await DatabaseService.getInstance().noteComponents.getNoteComponentsByNoteId(note.id);
    const transcript = findDisplayComponentByType(components, 'transcript');
    const memo = findNoteMemoComponent(components)?.content_text;
    // Remembered under the stored id, not the alias, and from the same memo text that is returned
    // as Markdown below.
    known.remember(note.id, parseStoredRichText(memo));
    // The title takes the way through toNoteSummary to get the same fallback as in lists. A
    // missing transcript becomes an empty string instead of an error.
    return {
      id: noteId,
      title: (await toNoteSummary(this.#aliases, note)).title,
      transcript: transcript?.content_text ? formatTranscriptComponentForLLM(transcript) : '',
      memo: await storedMarkdown(memo),
      summary: await storedMarkdown(findDisplayComponentByType(components, 'summary')?.content_text),
    };
  }

  async update({ noteId, title, status, folderId }: Parameters<'update'>) {
    const { id } = await this.require(noteId);
    // Keys that were left out must not appear at all, so that their columns stay as they are: {
    // title: 'A' } changes the title alone. A folderId of null does appear and so changes the
    // folder.
    const updated = await DatabaseService.getInstance().lectureNotes.updateLectureNote(id, {
      ...(title !== undefined && { title }),
      ...(status !== undefined && { status }),
      ...(folderId !== undefined && { folder_id: await this.#aliases.resolveOptional('folder', folderId) }),
    });
    if (!updated) throw new Error(`Plugin notes: failed to update note ${noteId}`);
    return toNoteSummary(this.#aliases, updated);
  }

  async delete({ noteId }: Parameters<'one'>): Promise<void> {
    const { id } = await this.require(noteId);
    if (!(await deleteLectureNoteSafely(id, { fileDisposition: 'trash' }))) {
      throw new Error(`Plugin notes: failed to delete note ${noteId}`);
    }
    // Reached after a successful deletion, so a failed one leaves the shares running. It takes
    // stored ids, not aliases.
    this.#endShares({ noteIds: [id], folderIds: [] });
  }

  async appendTranscriptLine(line: Parameters<'transcriptLine'>): Promise<PluginComponentSummary> {
    // Without endMs the line has no length: startMs 5000 gives a segment from 5000 to 5000.
    const { noteId, text, startMs, endMs = startMs, speaker } = line;
    // The schema checks the two numbers separately and can't compare them. This comes before the
    // first write, so a bad range changes nothing.
    if (endMs < startMs) throw new Error('Plugin notes: appendTranscriptLine endMs must be >= startMs');
    const { id } = await this.require(noteId);
    // The callback gets the speaker's id, not the name the plugin gave. Without an id the speaker
    // key is left out of both the line and its segment, not set to undefined.
    await appendSpokenLine(id, speaker, (speakerId) => {
      const by = speakerId === undefined ? {} : { speaker: speakerId };
      return {
        createdAt: Date.now(),
        relativeStart: startMs,
        ...by,
        segments: [{ start: startMs, end: endMs, text, ...by }],
      };
    });
    // Read again after the append, because the answer describes the whole transcript component and
    // not the added line.
    const transcripts = await DatabaseService.getInstance().noteComponents.getNoteComponentsByType(
      id,
      'transcript',
    );
    const transcript = findDisplayComponentByType(transcripts, 'transcript');
    if (!transcript) throw new Error('Plugin notes: failed to append transcript line');
    return toComponentSummary(this.#aliases, transcript);
  }
}
