/*
 * Gathers one note's shareable content into a single ShareNoteData: texts inline, and slides,
 * audio and images as descriptions with sizes rather than bytes. collectNoteData flushes the note,
 * reads its row and components, then sends each kind through its own helper. Files are looked for
 * on this disk first; slides and images can fall back to a synced copy, while audio can't. The
 * position of a PDF among the sorted components ties its memos and comments to it, so that order
 * has to stay the same throughout.
 */
import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { getMeetingNotesService } from '#main/documents/registry.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { lastPathPart } from '#main/notes/files/stored-files.ts';
import { resolveEditorImagePath } from '#main/notes/media/editor-image-references.ts';
import { isOnlyOnDevices } from '#main/sync/files/references.ts';
import { findDisplayComponentByType, sortNoteComponentsForDisplay } from '#shared/notes/component-order.ts';
import { PORTABLE_EDITOR_IMAGE_MIME_TYPES } from '#shared/notes/editor-media.ts';
import type { NoteComponent } from '#shared/notes/note-component.ts';
import { hasWrittenText } from '#shared/notes/note-memo.ts';
import {
  collectSlideComments,
  compareComments,
  indexSlideMemosByPage,
} from '#shared/notes/slide-annotations.ts';
import { parsePlainObject } from '#shared/plain-object.ts';
import { mergeStoredRichTextValues } from '#shared/rich-text/stored.ts';
import { imageReferenceIds, sharedRichTexts } from '#shared/sharing/share-payload.ts';
import type {
  ShareableAudio,
  ShareableImage,
  ShareableSlides,
  SharedSlideComment,
  SharedSlideMemo,
  ShareNoteData,
} from '#shared/sharing/share-records.ts';
import { parseSpeakerNames } from '#shared/transcript/speaker-settings.ts';
import { canonicalSpeakerId, normalizeSpeakerId } from '#shared/transcript/speakers.ts';
import { parseTranscriptEntries } from '#shared/transcript/stored.ts';

/**
 * All of a note that could be shared, as its store has it; null for one that is gone. What windows still hold has to be
 * with the core by now: a sentence that was deleted a moment ago is not to go out.
 */
export async function collectNoteData(noteId: string): Promise<ShareNoteData | null> {
  const { lectureNotes, noteComponents } = DatabaseService.getInstance();
  await getMeetingNotesService().flushNote(noteId);
  const note = await lectureNotes.getLectureNoteById(noteId);
  if (!note) return null;
  const components = sortNoteComponentsForDisplay(await noteComponents.getNoteComponentsByNoteId(noteId));
  const first = (type: string) => findDisplayComponentByType(components, type);
  // Sorted order is kept by the filter, and the index in this list is what memos and comments
  // later carry as pdfIndex.
  const pdfs = components.filter(({ component_type }) => component_type === 'slides');
  const recording = first('recording');

  const transcript = first('transcript');
  const summary = first('summary')?.content_text ?? null;
  const body = first('meeting_notes')?.content_text ?? null;
  // Notes without written text become null, just like notes that don't exist, so both count as
  // nothing to share.
  const meeting_notes = hasWrittenText(body) ? body : null;
  const memos = components
    .filter(({ component_type, content_text }) => component_type === 'memo' && hasWrittenText(content_text))
    .map(({ content_text }) => content_text as string);
  // A note can have several memo components; those with text are merged into one stored rich text,
  // in display order.
  const memo = memos.length > 0 ? mergeStoredRichTextValues(memos) : null;
  const slideMemos = pdfs.flatMap((pdf, index) => memosOn(pdf, index, components));
  const slideComments = pdfs.flatMap((pdf, index) => commentsOn(pdf, index, components));
  // Promise.all keeps the order of pdfs, whichever lookup ends first: slides is index 0 and
  // extraSlides[0] is index 1. Without a PDF, slides is null and extraSlides is empty.
  const [slides = null, ...extraSlides] = await Promise.all(pdfs.map(resolveSlides));
  return {
    noteId,
    noteTitle: note.title,
    components: {
      transcript: transcript?.content_text ?? null,
      speakerNames: transcript ? namesOfSpeakers(transcript) : null,
      summary,
      slides,
      extraSlides,
      meeting_notes,
      memo,
      audio: recording ? await resolveRecording(recording) : null,
      slideMemos: slideMemos.length > 0 ? slideMemos : null,
      slideComments: slideComments.length > 0 ? slideComments : null,
      images: await resolveImages(sharedRichTexts({ summary, meeting_notes, memo, slideMemos })),
    },
  };
}

/** Of those who still say something: the names of others stay beside the transcript when their lines are deleted. */
function namesOfSpeakers({ content_text, metadata }: NoteComponent): Record<string, string> | null {
  // A line can name a speaker as a whole and others in its segments, so both are gathered. Ids are
  // normalized here and made canonical below, so that the spelling of a stored key doesn't decide
  // whether its name is kept.
  const speaking = new Set(
    parseTranscriptEntries(content_text).flatMap(({ speaker, segments = [] }) =>
      [speaker, ...segments.map((segment) => segment.speaker)].map(normalizeSpeakerId),
    ),
  );
  const names = Object.entries(parseSpeakerNames(metadata) ?? {}).filter(([speaker]) =>
    speaking.has(canonicalSpeakerId(speaker)),
  );
  // Null, not an empty object, when no name belongs to a remaining speaker.
  return names.length > 0 ? Object.fromEntries(names) : null;
}

/**
 * The first PDF is left unmarked: index 0 adds no field, index 1 adds pdfIndex 1. Memos and
 * comments both use this, so they number PDFs alike.
 */
const onPdf = (index: number) => (index > 0 ? { pdfIndex: index } : {});

function memosOn(
  { id }: NoteComponent,
  index: number,
  components: readonly NoteComponent[],
): SharedSlideMemo[] {
  // Pages whose memo has no written text yield an empty array, which flatMap drops.
  return [...indexSlideMemosByPage(components, id)].flatMap(([slideIndex, { content_text: content }]) =>
    content && hasWrittenText(content) ? [{ ...onPdf(index), slideIndex, content }] : [],
  );
}

function commentsOn(
  { id }: NoteComponent,
  index: number,
  components: readonly NoteComponent[],
): SharedSlideComment[] {
  // Blank comments go first; the filter also makes a new array, so sorting in place leaves the
  // collected one as it was.
  return collectSlideComments(components, id)
    .filter(({ text }) => text.trim() !== '')
    .sort(compareComments)
    .map(({ slideIndex, text }) => ({ ...onPdf(index), slideIndex, text }));
}

async function resolveSlides({ id, file, file_ref_id }: NoteComponent): Promise<ShareableSlides> {
  const reference = file_ref_id
    ? await DatabaseService.getInstance().noteComponents.getFileRefForShare(file_ref_id)
    : null;
  // A copy from another device is named after its reference, so the name that was synced comes first.
  const fileName = lastPathPart(reference?.original_name || file?.file_name || '') || 'slides.pdf';
  const slides = { componentId: id, fileName };
  // Falsy in three cases: no file record, nothing at its path, or a file of 0 bytes. Each of them
  // moves on to the synced copy.
  const sizeBytes = file && (await sizeOf(file.file_path));
  if (sizeBytes) return { ...slides, source: 'local', sizeBytes };
  // A synced copy counts only with a known size above zero and when it isn't just on other
  // devices. Otherwise the PDF is still returned, as missing, so the PDFs after it keep their
  // index.
  if (file_ref_id && reference?.size_bytes && !isOnlyOnDevices(reference))
    return { ...slides, source: 'synced', sizeBytes: reference.size_bytes, fileRefId: file_ref_id };
  return { ...slides, source: 'missing' };
}

async function resolveRecording({ id, file, metadata }: NoteComponent): Promise<ShareableAudio | null> {
  // An absent or empty recording is no audio at all: unlike slides, it has no missing state.
  const sizeBytes = file && (await sizeOf(file.file_path));
  if (!sizeBytes) return null;
  // The length comes from metadata, not from the file; anything but a number there becomes null.
  const { duration } = parsePlainObject(metadata) ?? {};
  return {
    componentId: id,
    fileName: lastPathPart(file.file_name) || 'recording.mp3',
    sizeBytes,
    durationSec: typeof duration === 'number' ? duration : null,
  };
}

async function resolveImages(texts: readonly string[]): Promise<ShareableImage[]> {
  // An image used in several texts is looked up once, and sorting makes the order independent of
  // where the images stand in the texts.
  const ids = [...new Set(texts.flatMap(imageReferenceIds))].sort();
  return (await Promise.all(ids.map(resolveImage))).filter((image) => image !== null);
}

async function resolveImage(id: string): Promise<ShareableImage | null> {
  const reference = await DatabaseService.getInstance().noteComponents.getFileRefForShare(id);
  const { mime_type: mimeType } = reference ?? {};
  // The type is known only from the reference, so an image without one is left out even if its
  // file is here. Types outside the portable list are left out too.
  if (!reference || !mimeType || !PORTABLE_EDITOR_IMAGE_MIME_TYPES.includes(mimeType)) return null;
  const file = await findImageFile(id);
  const sizeBytes = file && (await sizeOf(file));
  if (sizeBytes) return { id, mimeType, sizeBytes, source: 'local' };
  // Reached when the local file is absent, unreadable by path or empty; without a usable synced
  // copy the image drops out of the list.
  if (!reference.size_bytes || isOnlyOnDevices(reference)) return null;
  return { id, mimeType, sizeBytes: reference.size_bytes, source: 'synced' };
}

/**
 * A failed lookup is logged and becomes null, so one bad image doesn't reject the Promise.all over
 * all images, and resolveImage can still turn to the synced copy.
 */
export function findImageFile(id: string): Promise<string | null> {
  return resolveEditorImagePath(id).catch((error) => {
    console.error(`[ShareService] Image is not readable here (${id}):`, error);
    return null;
  });
}

/** Null for a file that isn't there. */
async function sizeOf(path: string): Promise<number | null> {
  return existsSync(path) ? (await stat(path)).size : null;
}
