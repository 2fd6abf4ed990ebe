import { useSyncExternalStore } from 'react';
import type { ChatImage, NoteAttachment } from '#shared/chat/message.ts';
import { PORTABLE_EDITOR_IMAGE_MIME_TYPES } from '#shared/notes/editor-media.ts';
import type { Question } from './conversation.ts';

/**
 * Questions that are being written, by the chat that they are for. They stay while another screen is looked at, and go
 * only once they stand in their chat.
 */

export interface DraftImage extends ChatImage {
  id: string;
  /** What the user has picked. One that comes back from a question is stored already. */
  file?: File;
}

export interface Draft {
  readonly text: string;
  readonly images: readonly DraftImage[];
  readonly notes: readonly NoteAttachment[];
  /** On its way into the chat: another Enter does nothing. */
  readonly isSending: boolean;
}

/** In one question. */
export const MAX_IMAGES = 4;
export const IMAGE_TYPES = PORTABLE_EDITOR_IMAGE_MIME_TYPES;

const EMPTY: Draft = { text: '', images: [], notes: [], isSending: false };
const drafts = new Map<string, Draft>();
const listeners = new Set<() => void>();

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const readDraft = (key: string): Draft => drafts.get(key) ?? EMPTY;

/** Of a question only what a part of the screen shows: it is drawn again for nothing else. */
export const useDraftPart = <Part>(key: string, select: (draft: Draft) => Part): Part =>
  useSyncExternalStore(subscribe, () => select(readDraft(key)));

export function changeDraft(key: string, change: Partial<Draft>): void {
  const next = { ...readDraft(key), ...change };
  const isEmpty = next.text === '' && next.images.length === 0 && next.notes.length === 0 && !next.isSending;
  if (isEmpty) drafts.delete(key);
  else drafts.set(key, next);
  for (const listener of listeners) listener();
}

/** A new chat has got its own name. */
export function moveDraft(from: string, to: string): void {
  const draft = readDraft(from);
  drafts.delete(from);
  changeDraft(to, draft);
}

/** Takes out what has been sent. What was typed or picked since then stays. */
export function emptyDraft(key: string, sent: Draft): void {
  const { text, images, notes } = readDraft(key);
  for (const { file, url } of sent.images) if (file) URL.revokeObjectURL(url);
  changeDraft(key, {
    text: text.startsWith(sent.text) ? text.slice(sent.text.length).trimStart() : text,
    images: images.filter((image) => !sent.images.includes(image)),
    notes: notes.filter((note) => !sent.notes.includes(note)),
  });
}

/** Puts a question that was taken back in front of what is being written. */
export function returnQuestion(key: string, question: Question): void {
  const { text, images, notes } = readDraft(key);
  const returned = question.images.map((image): DraftImage => ({ ...image, id: crypto.randomUUID() }));
  const noteIds = new Set(question.notes.map(({ noteId }) => noteId));
  changeDraft(key, {
    text: [question.text, text].filter(Boolean).join('\n\n'),
    images: [...returned, ...images],
    notes: [...question.notes, ...notes.filter(({ noteId }) => !noteIds.has(noteId))],
  });
}

/** Why some files were left out. */
export type ImageRefusal = { reason: 'type'; files: readonly File[] } | { reason: 'count' };

/** Takes in the images among the files, as many as there is room for. */
export function addImages(key: string, files: readonly File[]): ImageRefusal | undefined {
  const { images } = readDraft(key);
  const [fitting, others] = [true, false].map((fits) =>
    files.filter(({ type }) => IMAGE_TYPES.includes(type) === fits),
  ) as [File[], File[]];
  const taken = fitting.slice(0, Math.max(0, MAX_IMAGES - images.length));
  if (taken.length > 0) {
    const added = taken.map((file): DraftImage => {
      const url = URL.createObjectURL(file);
      return { id: crypto.randomUUID(), url, mediaType: file.type, filename: file.name, file };
    });
    changeDraft(key, { images: [...images, ...added] });
  }
  if (others.length > 0) return { reason: 'type', files: others };
  return taken.length < fitting.length ? { reason: 'count' } : undefined;
}

export function removeImage(key: string, image: DraftImage): void {
  if (image.file) URL.revokeObjectURL(image.url);
  changeDraft(key, { images: readDraft(key).images.filter((one) => one !== image) });
}

export function toggleNote(key: string, note: NoteAttachment): void {
  const { notes } = readDraft(key);
  const others = notes.filter(({ noteId }) => noteId !== note.noteId);
  changeDraft(key, { notes: others.length < notes.length ? others : [...notes, note] });
}
