import { DatabaseService } from '#main/notes/database-service.ts';
import type { NoteAttachment } from '#shared/chat/message.ts';
import { noteTitleOrFallback } from '#shared/notes/note-title.ts';
import { type ChatScope, readableChatNoteIds } from '../access/chat-access.ts';
import { FolderPaths } from '../reading/note-rows.ts';
import {
  type DocumentSpace,
  fitDocuments,
  type NoteDocument,
  renderAttachmentReference,
  renderCurrentNote,
  renderDocuments,
  sourceOf,
} from './documents.ts';
import { collectNoteContent } from './note-content.ts';

export interface NoteContextRequest {
  /** The note that the chat is about. */
  noteId: string | null;
  attachments: readonly NoteAttachment[];
  scope: ChatScope;
  space: DocumentSpace;
  question: string;
}

/**
 * The notes that a question is about, written out, so that a model can answer from them at once. An attached one that
 * can't be read is named to the model, and costs the others nothing.
 */
export async function buildNoteContext(request: NoteContextRequest): Promise<string> {
  const { noteId, scope, space, question } = request;
  const attachments = request.attachments.filter((attachment) => attachment.noteId !== noteId);
  const current = noteId === null ? null : await readCurrentNote(noteId, scope);
  const readable = await readableChatNoteIds(
    attachments.map((attachment) => attachment.noteId),
    scope,
  );
  const attached = await Promise.all(
    attachments.map((attachment) => (readable.has(attachment.noteId) ? readAttachment(attachment) : null)),
  );
  const documents = attached.filter((document) => document !== null);
  const missing = attachments.filter((_attachment, index) => attached[index] === null);

  const fitted = fitDocuments([...(current ? [current] : []), ...documents], space, question);
  const own = current && fitted.shift();
  return [
    own ? renderCurrentNote(own, (space.hasNoteTools && noteId) || undefined) : '',
    renderDocuments(fitted),
    space.hasNoteTools ? renderAttachmentReference(attachments.filter((one) => !missing.includes(one))) : '',
    missing.length > 0 ? `These attached notes could not be read: ${missing.map(sourceOf).join(', ')}.` : '',
  ]
    .filter(Boolean)
    .join('\n\n');
}

async function readAttachment(attachment: NoteAttachment): Promise<NoteDocument | null> {
  try {
    return { source: sourceOf(attachment), content: await collectNoteContent(attachment.noteId) };
  } catch (error) {
    console.error('[Chat] An attached note could not be read:', error);
    return null;
  }
}

/** Null when the note is gone. Any other failure fails the question, which is about nothing else. */
async function readCurrentNote(noteId: string, scope: ChatScope): Promise<NoteDocument | null> {
  const note = await DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId);
  if (!note) return null;
  const path = (await FolderPaths.read(scope)).of(note.folder_id);
  const source = sourceOf({ path, title: noteTitleOrFallback(note.title) });
  return { source, content: await collectNoteContent(noteId) };
}
