/*
 * Registers the operations that windows call on note components, most of which pass straight to
 * the component repository. Rows with a text mostly go through forReaders on their way out, which
 * takes the long document from their metadata. Text needs more care, since a note's body may be
 * open in several editors: updateComponent and writeMarkdown ask isNoteBody and hand such a text
 * to openDocuments, together with the revision that the caller has read. Other texts are written
 * by the repository, under the same revision where one is given.
 */
import type { NoteComponentUpdates, SummaryRequest } from '#bridge/contract/note-components.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { captureDataStore } from '#main/database/store/swappable-data-store.ts';
import { readMarkdown, storedMarkdown } from '#main/foundation/rich-text-markdown.ts';
import { CodedError } from '#shared/coded-error.ts';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import type { SummaryStartResult } from '#shared/notes/summary.ts';
import {
  isRichTextComponentType,
  parseStoredRichText,
  serializeStoredRichText,
} from '#shared/rich-text/stored.ts';
import { markNewPictures } from '#shared/rich-text/unreviewed-pictures.ts';
import { DatabaseService } from '../database-service.ts';
import { saveAudioFile } from '../files/audio-upload.ts';
import type { OpenDocuments } from '../open-documents.ts';
import { createSlidesHandlers, type SlidesNeeds } from '../slides/slides-operations.ts';
import { keepLastWords } from '../trash/note-trash.ts';
import { forReaders } from './component-rows.ts';
import { readNoteContentHistory } from './content-history.ts';
import { isNoteBody } from './note-body.ts';

/**
 * `openDocuments` comes in through SlidesNeeds; the same object is passed on to
 * createSlidesHandlers.
 */
export interface NoteComponentNeeds extends SlidesNeeds {
  readonly streamSummary: (request: SummaryRequest) => Promise<SummaryStartResult>;
  readonly dismissSummaryNotification: (noteId: string) => void;
}

/** What windows may ask about the components of notes. */
export function setupNoteComponentHandlers(needs: NoteComponentNeeds): void {
  const { noteComponents } = DatabaseService.getInstance();
  createDomainHandlers('noteComponents', {
    async create(_caller, component) {
      // May be null; `&&` passes that on, since forReaders would fail on it. The other handlers of
      // this shape do the same.
      const created = await noteComponents.createNoteComponent(component);
      return created && forReaders(created);
    },
    createWithFile: (_caller, component, filePath) =>
      noteComponents.createNoteComponentWithFile(component, filePath),
    async getById(_caller, id) {
      const component = await noteComponents.getNoteComponentById(id);
      return component && forReaders(component);
    },
    getByNoteId: async (_caller, noteId) =>
      (await noteComponents.getNoteComponentsByNoteId(noteId)).map(forReaders),
    getByType: async (_caller, noteId, type) =>
      (await noteComponents.getNoteComponentsByType(noteId, type)).map(forReaders),
    getRevisions: (_caller, noteId) => noteComponents.getRevisionsOfNote(noteId),
    getAll: async () => (await noteComponents.getAllNoteComponents()).map(forReaders),
    search: async (_caller, query) => (await noteComponents.searchNoteComponents(query)).map(forReaders),
    // The arguments are the id, the updates and an optional revision, in the order that
    // updateComponent takes them.
    async update(_caller, ...args) {
      const updated = await updateComponent(needs.openDocuments, ...args);
      return updated && forReaders(updated);
    },
    async saveText(_caller, id, text, base) {
      const saved = await needs.openDocuments.saveComponentText(id, text, base);
      // Nothing saved means that the component is gone, perhaps deleted while somebody was typing.
      // The text is kept with the note's history or trash entry, and the caller still gets the
      // empty result.
      if (!saved) await keepLastWords(captureDataStore(), id, text);
      return saved;
    },
    getContentHistory: (_caller, id) => readNoteContentHistory(id),
    getMarkdown: (_caller, id) => readComponentMarkdown(id),
    // Needs no check for null: writeMarkdown throws when the component is gone.
    writeMarkdown: async (_caller, ...args) => forReaders(await writeMarkdown(needs.openDocuments, ...args)),
    updateFile: (_caller, id, newFilePath) => noteComponents.updateNoteComponentFile(id, newFilePath),
    delete: (_caller, id) => noteComponents.deleteNoteComponent(id, { fileDisposition: 'trash' }),
    deleteAll: (_caller, noteId) =>
      noteComponents.deleteAllNoteComponents(noteId, { fileDisposition: 'trash' }),
    async duplicate(_caller, id, targetNoteId) {
      const copy = await noteComponents.duplicateNoteComponent(id, targetNoteId);
      return copy && forReaders(copy);
    },
    getStats: () => noteComponents.getNoteComponentStats(),
    checkFileExists: (_caller, id) => noteComponents.checkFileExists(id),
    cleanupBrokenFileLinks: () => noteComponents.cleanupBrokenFileLinks(),

    ...createSlidesHandlers(needs),
    // The sender is passed along because the progress of the upload is reported to the window that
    // asked.
    saveAudioFile: ({ sender }, file) => saveAudioFile(sender, file),

    streamSummary: (_caller, request) => needs.streamSummary(request),
    dismissSummaryNotification: (_caller, noteId) => {
      // The types aren't enforced on what a window sends, so anything but a string is silently
      // ignored.
      if (typeof noteId === 'string') needs.dismissSummaryNotification(noteId);
    },
  });
}

/** A text that others may be writing in goes past none of them. */
async function updateComponent(
  openDocuments: OpenDocuments,
  id: string,
  updates: NoteComponentUpdates,
  updatedHlc?: string | null,
): Promise<NoteComponentRow | null> {
  const { noteComponents } = DatabaseService.getInstance();
  // Without a revision the update is unconditional.
  const expected = updatedHlc ? { updatedHlc } : undefined;
  const { content_text: text, ...others } = updates;
  // Read only if there are both a text and a revision. In all other cases `component` stays null
  // and the plain update below takes everything at once, including a text that is being emptied.
  const component = expected && text ? await noteComponents.getNoteComponentById(id) : null;
  if (!text || !component || !(await isNoteBody(component))) {
    return noteComponents.updateNoteComponent(id, updates, expected);
  }
  // The other fields go first, under the caller's revision. That write gives the row a new
  // revision, which the text must then name: with a title and a text read at A, the title moves
  // the row to B, and writing the text at A would look like a conflict. With a text alone, A is
  // still right.
  const changed = Object.keys(others).length > 0;
  const row = changed ? await noteComponents.updateNoteComponent(id, others, expected) : null;
  const revision = row?.updated_hlc ?? (updatedHlc as string);
  return openDocuments.writeNoteText(component.note_id, parseStoredRichText(text), { revision });
}

/**
 * Throws for a component that is gone or isn't rich text, so the markdown functions need not check
 * either.
 */
async function readRichTextComponent(id: string): Promise<NoteComponentRow> {
  const component = await DatabaseService.getInstance().noteComponents.getNoteComponentById(id);
  if (!component) throw new CodedError('component_not_found');
  if (!isRichTextComponentType(component.component_type)) {
    throw new Error(`A ${component.component_type} component is not rich text: use noteComponents:update`);
  }
  return component;
}

/**
 * The revision comes along because writeMarkdown demands it back.
 */
async function readComponentMarkdown(id: string): Promise<{ markdown: string; updated_hlc: string }> {
  const { content_text, updated_hlc } = await readRichTextComponent(id);
  return { markdown: await storedMarkdown(content_text), updated_hlc };
}

/** For programs from outside: windows write the editor's own form. */
async function writeMarkdown(
  openDocuments: OpenDocuments,
  id: string,
  markdown: unknown,
  updatedHlc: unknown,
): Promise<NoteComponentRow> {
  const component = await readRichTextComponent(id);
  // Checked at run time, since the values come from other programs. It happens after the read, so
  // a component that is gone is reported first.
  if (typeof markdown !== 'string' || typeof updatedHlc !== 'string') {
    throw new Error(
      'noteComponents:writeMarkdown takes [id, markdown, updated_hlc]: pass the updated_hlc of the row you read.',
    );
  }
  // The stored text is needed as well: which pictures are new can only be told by comparing with
  // it.
  const text = markNewPictures(await readMarkdown(markdown), parseStoredRichText(component.content_text));
  if (await isNoteBody(component)) {
    return openDocuments.writeNoteText(component.note_id, text, { revision: updatedHlc });
  }
  const content_text = serializeStoredRichText(text);
  const { noteComponents } = DatabaseService.getInstance();
  // Fails if the row has changed since `updatedHlc`. Null means that it went between the read
  // above and this write.
  const updated = await noteComponents.updateNoteComponent(id, { content_text }, { updatedHlc });
  if (!updated) throw new CodedError('component_not_found');
  return updated;
}
