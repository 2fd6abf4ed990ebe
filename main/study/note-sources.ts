/*
 * Gathers what notes contain (title, transcript, written text, PDF pages) into the sources of a
 * quiz, with a fingerprint for each note. readNote collects a note from the database, sourceOf
 * adds the pages and hashes of its PDFs, and buildStudySources checks the number of notes and the
 * amount of text. readLocalFingerprints goes through the same readNote and fingerprint but skips
 * the PDFs' texts, so its results can be compared with the content_hash of a source.
 */
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { getMeetingNotesService } from '#main/documents/registry.ts';
import { hashFile } from '#main/foundation/files/hash-file.ts';
import { recognizeSlideImagePages } from '#main/note-ai/slide-text/slide-text-recognition.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { readPdfPages } from '#main/notes/slides/pdf-text.ts';
import {
  getSlidesTitle,
  parseSlidePages,
  readStoredSlidesText,
  sortSlidesComponents,
} from '#main/notes/slides/slides-text.ts';
import { flattenTranscriptSegments } from '#main/transcription/saved/speaker-regions.ts';
import { findDisplayComponentByType } from '#shared/notes/component-order.ts';
import { getNoteComponentPlainText } from '#shared/notes/component-text.ts';
import type { NoteComponent } from '#shared/notes/note-component.ts';
import { STUDY_MAX_NOTES } from '#shared/study/study-errors.ts';
import { truncateUtf16 } from '#shared/study/study-focus.ts';
import type { StudyNoteSource, StudyResult } from '#shared/study/study-records.ts';
import { parseTranscriptEntries } from '#shared/transcript/stored.ts';
import { MAX_SOURCE_CHARACTERS, MAX_TITLE_LENGTH } from './constants.ts';
import { studyFailure } from './service-errors.ts';

/** What notes say, as quizzes are made from it. */

interface NotePdf {
  readonly component: NoteComponent;
  readonly title: string;
  /** Null while its file isn't on this device. */
  readonly filePath: string | null;
}

interface ReadNote {
  readonly title: string | null;
  readonly transcript: StudyNoteSource['transcript'];
  readonly noteText: string;
  readonly pdfs: readonly NotePdf[];
}

export interface StudySources {
  readonly notes: StudyNoteSource[];
  readonly characters: number;
}

/** Fails with what keeps these notes from becoming a quiz. */
export async function buildStudySources(
  noteIds: readonly string[],
  untitledTitle: string,
  signal: AbortSignal,
): Promise<StudyResult<StudySources>> {
  if (noteIds.length > STUDY_MAX_NOTES) return studyFailure('too_many_notes');
  const notes: StudyNoteSource[] = [];
  let characters = 0;
  for (const noteId of noteIds) {
    if (signal.aborted) return studyFailure('cancelled');
    // Comes before the note is read, because readPages prefers the text stored with the slides to
    // what the PDF itself yields.
    await recognizeSlideImagePages(getDataStore(), noteId);
    const note = await readNote(noteId);
    // A note that is gone is left out; if that leaves no text at all, the check after the loop
    // fails with no_source.
    if (!note) continue;
    const source = await sourceOf(noteId, note, untitledTitle);
    // One missing file stops the whole quiz rather than leaving out a part of the note.
    if (!source) return studyFailure('pdf_not_on_device');
    notes.push(source);
    characters += countCharacters(source);
  }
  if (characters === 0) return studyFailure('no_source');
  // Exactly 1,000,000 still passes.
  if (characters > MAX_SOURCE_CHARACTERS) return studyFailure('too_long');
  return { ok: true, value: { notes, characters } };
}

async function readNote(noteId: string): Promise<ReadNote | null> {
  const { lectureNotes, noteComponents } = DatabaseService.getInstance();
  try {
    // Has to come before the reads below, so that they find what it writes. If it fails, the note
    // is read as the database has it.
    await getMeetingNotesService().flushNote(noteId);
  } catch (error) {
    console.error('[Study] note flush failed:', error);
  }
  const note = await lectureNotes.getLectureNoteById(noteId);
  if (!note) return null;
  const components = await noteComponents.getNoteComponentsByNoteId(noteId);
  // Hours of speech take a moment at each step; others get their turn in between.
  await nextTurn();
  const transcript = findDisplayComponentByType(components, 'transcript');
  const body = findDisplayComponentByType(components, 'meeting_notes');
  return {
    title: note.title,
    transcript: readSegments(transcript?.content_text),
    noteText: body ? getNoteComponentPlainText(body).trim() : '',
    pdfs: findPdfs(components),
  };
}

function readSegments(content: string | null | undefined): StudyNoteSource['transcript'] {
  return flattenTranscriptSegments(parseTranscriptEntries(content)).flatMap(({ start, text }) => {
    const words = text.trim();
    // A start of 1234.6 becomes 1235; one that is NaN or negative becomes 0. Segments of blanks
    // alone are dropped.
    return words ? [{ start_ms: Math.max(0, Math.round(start) || 0), text: words }] : [];
  });
}

function findPdfs(components: readonly NoteComponent[]): NotePdf[] {
  // This order goes into the fingerprint of a note with several PDFs: another order would make an
  // unchanged note look changed.
  return sortSlidesComponents(components).map((component, index) => {
    const filePath = component.file?.file_path;
    return {
      component,
      title: truncateUtf16(getSlidesTitle(component, index), MAX_TITLE_LENGTH),
      filePath: filePath && existsSync(filePath) ? filePath : null,
    };
  });
}

/** Null while a PDF of the note isn't on this device. */
async function sourceOf(
  noteId: string,
  note: ReadNote,
  untitledTitle: string,
): Promise<StudyNoteSource | null> {
  const pdfs: NonNullable<StudyNoteSource['pdfs']> = [];
  for (const { component, title, filePath } of note.pdfs) {
    if (!filePath) return null;
    const [sha256, pages] = await Promise.all([hashFile(filePath), readPages(component, filePath)]);
    pdfs.push({ document_id: component.id, title, sha256, pages });
  }
  // With one PDF, its pages go into pdf_pages and pdfs is left out; with two or more, pdf_pages is
  // empty and pdfs holds the pages of each. No page is in both, or countCharacters would count it
  // twice.
  const hasSeveral = pdfs.length > 1;
  return {
    note_id: noteId,
    title: truncateUtf16(note.title?.trim() || untitledTitle, MAX_TITLE_LENGTH),
    content_hash: fingerprint(note, pdfs),
    transcript: note.transcript,
    note_text: note.noteText,
    pdf_pages: hasSeveral ? [] : (pdfs[0]?.pages ?? []),
    ...(hasSeveral && { pdfs }),
  };
}

/** Stored with the slides are also the words of pages that are pictures. */
async function readPages(component: NoteComponent, filePath: string): Promise<string[]> {
  try {
    const stored = parseSlidePages(await readStoredSlidesText(getDataStore(), component));
    // The file itself is read only where no stored pages could be parsed.
    return stored ?? (await readPdfPages(filePath));
  } catch (error) {
    // The rest of the note still makes a quiz.
    console.error('[Study] PDF text extraction failed:', error);
    return [];
  }
}

function countCharacters({ note_text, transcript, pdf_pages, pdfs = [] }: StudyNoteSource): number {
  const texts = [note_text, ...pdf_pages, ...pdfs.flatMap(({ pages }) => pages)];
  // Lengths are in UTF-16 units, and so is the limit they are held against.
  return [...texts, ...transcript.map(({ text }) => text)].reduce((sum, { length }) => sum + length, 0);
}

/**
 * Tells whether a note still says what a quiz was made from. The second form, for several PDFs, names itself; the two
 * are never compared.
 */
function fingerprint(
  { transcript, noteText }: Pick<ReadNote, 'transcript' | 'noteText'>,
  pdfs: readonly { document_id: string; sha256: string }[],
): string {
  // Titles and page texts stay out of the hash: renaming a note leaves it as it is, and a changed
  // PDF shows in its file's hash. The order of the three parts must stay too, or fingerprints made
  // earlier no longer match.
  const hash = (files: unknown) =>
    createHash('sha256')
      .update(JSON.stringify([transcript, noteText, files]))
      .digest('hex');
  // Null stands for no PDF and the bare file hash for one. With several, each hash is paired with
  // its document's id, so a document replaced by an identical file counts as a change there, but
  // not here.
  if (pdfs.length < 2) return hash(pdfs[0]?.sha256 ?? null);
  return `v2:${hash(pdfs.map(({ document_id, sha256 }) => [document_id, sha256]))}`;
}

/** By note; one that is gone, or whose PDFs aren't all on this device, has none. */
export async function readLocalFingerprints(noteIds: readonly string[]): Promise<Record<string, string>> {
  const fingerprints: Record<string, string> = {};
  for (const noteId of noteIds) {
    const note = await readNote(noteId);
    if (!note || note.pdfs.some(({ filePath }) => !filePath)) continue;
    // Must list the same documents in the same order as sourceOf does; both take them from
    // findPdfs.
    const pdfs: Parameters<typeof fingerprint>[1][number][] = [];
    for (const { component, filePath } of note.pdfs) {
      if (filePath) pdfs.push({ document_id: component.id, sha256: await hashFile(filePath) });
    }
    fingerprints[noteId] = fingerprint(note, pdfs);
  }
  return fingerprints;
}

/** The note's PDF of that id, or its only one; null when it isn't on this device. */
export async function findLocalPdf(noteId: string, documentId: string | null): Promise<string | null> {
  const pdfs = findPdfs(await DatabaseService.getInstance().noteComponents.getNoteComponentsByNoteId(noteId));
  const pdf = documentId ? pdfs.find(({ component }) => component.id === documentId) : pdfs[0];
  // Without an id, a note with two PDFs gives null, since nothing tells which one is meant.
  return pdf && (documentId || pdfs.length === 1) ? pdf.filePath : null;
}
