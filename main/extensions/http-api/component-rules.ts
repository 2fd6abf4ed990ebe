/*
 * Checks the arguments of calls from outside before the operation on a note's component runs. Each
 * exported check takes the operation's list of arguments, returns when the call may go on, and
 * otherwise ends in `refuse` with a message that names another way. Some do more than check: new
 * rich text is rewritten in place with its pictures marked, a file named by the caller is allowed
 * for notes, and a transcript's old text is recorded before it is overwritten. Components are read
 * fresh from the database in each check.
 */
import { open, realpath } from 'node:fs/promises';
import path from 'node:path';
import { recordOverwrittenNoteContent } from '#main/notes/components/content-history.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { allowPickedFile } from '#main/notes/files/own-files.ts';
import type { NoteComponentRow, NoteComponentType } from '#shared/notes/note-component.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import {
  isRichTextComponentType,
  parseStoredRichText,
  serializeStoredRichText,
  tryParseStoredRichText,
} from '#shared/rich-text/stored.ts';
import { markNewPictures } from '#shared/rich-text/unreviewed-pictures.ts';
import { refuse } from './refusal.ts';

/** What programs from outside may do to the parts of notes. Runs in the account that the call is for. */

const AUDIO_PAIR: Readonly<Record<string, string>> = { recording: 'transcript', transcript: 'recording' };
const FILE_FIELDS = ['file_inode', 'file_ref_id'];
/**
 * Compared with the extension in lower case, so `Talk.MP4` passes too.
 */
const FILMS = ['.mp4', '.m4v', '.mov', '.webm', '.mkv', '.avi'];
const PDF_START = '%PDF-';

/**
 * An id that is no string gives null, as if there were no such component.
 */
const readComponent = (id: unknown) =>
  typeof id === 'string' ? DatabaseService.getInstance().noteComponents.getNoteComponentById(id) : null;

export async function checkNewComponent([component, filePath]: readonly unknown[]): Promise<void> {
  const fields = isPlainObject(component) ? component : {};
  const { component_type: type } = fields;
  // `hasOwn` keeps a type such as `constructor` from matching what every object inherits.
  if (typeof type === 'string' && Object.hasOwn(AUDIO_PAIR, type)) {
    refuse(
      'Recordings and transcripts come from recording, transcription:transcribe-audio-files (or transcription:transcribe-audio-file-to-note) or re-transcribing, which keep them in step.',
    );
  }
  // It could be any file that some note has, a recording, too.
  if (FILE_FIELDS.some((field) => fields[field])) {
    refuse("A part's file is named by its path: noteComponents:createWithFile.");
  }
  if (filePath) await takeNamedFile(filePath);
  await checkOnlyOne(type, fields.note_id);
  if (!isRichTextComponentType(String(type))) return;
  const text = newTextOf(fields);
  // A missing, null or empty text passes; only text that is there must be the editor's JSON.
  if (text && !tryParseStoredRichText(text)) {
    refuse(
      `A ${type} stores the editor's JSON: create it without content_text, then write Markdown into it with noteComponents:writeMarkdown.`,
    );
  }
  // A new component has no earlier text to compare its pictures with.
  markPictures(fields, null);
}

/** Of some parts a note shows just one: a second would stay unseen, or hide what the user wrote. */
const SHOWN_ONCE: readonly unknown[] = ['meeting_notes', 'summary'] satisfies NoteComponentType[];

async function checkOnlyOne(type: unknown, noteId: unknown): Promise<void> {
  if (!SHOWN_ONCE.includes(type) || typeof noteId !== 'string') return;
  const { noteComponents } = DatabaseService.getInstance();
  const [there] = await noteComponents.getNoteComponentsByType(noteId, type as NoteComponentType);
  if (there) {
    refuse(
      `The note has its ${type} already, with the id ${there.id}: read it with noteComponents:getMarkdown, and write into it with noteComponents:writeMarkdown.`,
    );
  }
}

export async function checkDuplicate([id, noteId]: readonly unknown[]): Promise<void> {
  await checkAudioPair([id]);
  const component = await readComponent(id);
  // Without a target note the copy goes into the component's own. A summary duplicated there meets
  // itself as the one already shown, and is refused.
  await checkOnlyOne(component?.component_type, noteId ?? component?.note_id);
}

export async function checkFileUpdate([id, filePath]: readonly unknown[]): Promise<void> {
  await checkAudioPair([id]);
  await takeNamedFile(filePath);
}

/**
 * An unknown id passes here, as does any type outside the pair.
 */
export async function checkAudioPair([id]: readonly unknown[]): Promise<void> {
  const type = (await readComponent(id))?.component_type;
  const other = type && AUDIO_PAIR[type];
  if (!other) return;
  refuse(
    `A ${type} stays paired with the note's ${other}: move, duplicate or delete the whole note instead (deleting a note moves it to the trash).`,
  );
}

/** Whoever calls has chosen the file, as a user does in a dialog. What notes show must not be any other file, though. */
async function takeNamedFile(named: unknown): Promise<void> {
  if (typeof named !== 'string' || !path.isAbsolute(named)) refuse('Name the file by its full path.');
  // Links are followed first, so extension and content are judged on the real file, and that path
  // is the one allowed. A link `talk.pdf` to `notes.txt` is judged as `.txt` and refused.
  const file = await realpath(named).catch(() => refuse(`There is no such file: ${named}`));
  const isFilm = FILMS.includes(path.extname(file).toLowerCase());
  // Films are known by extension alone; a PDF must also begin like one.
  if (!isFilm && !(await isPdf(file))) refuse('From outside Orvo, notes take PDFs and films.');
  await allowPickedFile(file);
}

async function isPdf(file: string): Promise<boolean> {
  if (path.extname(file).toLowerCase() !== '.pdf') return false;
  // `await using` closes the file when the function ends, also when reading fails.
  await using handle = await open(file);
  const { buffer, bytesRead } = await handle.read(Buffer.alloc(PDF_START.length), 0, PDF_START.length, 0);
  // Only the bytes that were read are compared: a file of three bytes gives three characters,
  // which can't equal the five of `PDF_START`.
  return buffer.toString('latin1', 0, bytesRead) === PDF_START;
}

export async function checkComponentUpdate([id, updates, updatedHlc]: readonly unknown[]): Promise<void> {
  if (typeof id !== 'string' || typeof updatedHlc !== 'string') {
    refuse(
      'noteComponents:update takes [id, updates, updated_hlc] from outside Orvo: pass the updated_hlc of the row you read. SUMMARY_CONTENT_CONFLICT means it changed since; read it again and retry.',
    );
  }
  if (!isPlainObject(updates)) refuse('noteComponents:update takes an object of changes.');
  const component = await readComponent(id);
  // The operation answers for a part that isn't there.
  if (!component) return;
  const { component_type: type } = component;
  if (type === 'recording') {
    refuse(
      'A recording changes only by recording, importing or re-transcribing in Orvo, which keep its transcript in step.',
    );
  }
  // Stricter than for a new component: `in` also catches a field set to null, which would take the
  // file away.
  if (FILE_FIELDS.some((field) => field in updates)) {
    refuse("A part's file changes only through Orvo's own features.");
  }
  const text = newTextOf(updates);
  // Called even when no text is given, because a transcript also limits which other fields may
  // change.
  if (type === 'transcript') await checkTranscriptUpdate(component, updates, updatedHlc);
  else if (text !== undefined && isRichTextComponentType(type)) {
    if (!tryParseStoredRichText(text)) {
      refuse(`A ${type} stores the editor's JSON: write Markdown with noteComponents:writeMarkdown.`);
    }
    markPictures(updates, component.content_text);
  }
}

/** In the text that the call brings, before it is written. */
function markPictures(fields: Record<string, unknown>, before: string | null): void {
  const { content_text: given } = fields;
  const text = typeof given === 'string' ? tryParseStoredRichText(given) : undefined;
  if (!text) return;
  // Put back into the caller's own object: the operation must be given this same object, or it
  // would write the text without the marks.
  fields.content_text = serializeStoredRichText(markNewPictures(text, parseStoredRichText(before)));
}

/** Null takes the text away, as an empty one does. */
const newTextOf = ({ content_text: text }: Record<string, unknown>) =>
  text === undefined ? undefined : String(text ?? '');

async function checkTranscriptUpdate(
  component: NoteComponentRow,
  updates: Record<string, unknown>,
  updatedHlc: string,
): Promise<void> {
  if (Object.keys(updates).some((field) => field !== 'content_text' && field !== 'title')) {
    refuse(
      'From outside Orvo a transcript takes only content_text and title. Rename speakers with speakerProfiles:renameSpeakerForNote.',
    );
  }
  const text = newTextOf(updates);
  // A change of the title alone needs no look at the sentences.
  if (text === undefined) return;
  const next = sentencesOf(text);
  if (!next) {
    refuse('A transcript content_text must be a JSON array of entries with segments (see orvo guide).');
  }
  const stored = sentencesOf(component.content_text);
  if (stored) {
    // Sentences are compared by position. With `[0,1200]` and `[1200,3000]` stored, a text that
    // leaves out the second, swaps them or moves an end is refused. Emptying the whole text counts
    // as none against two, so it is refused as well.
    if (stored.length !== next.length || stored.some(({ time }, index) => time !== next[index]?.time)) {
      refuse(
        'Keep every sentence, with its start and end as they are: they point into the recording, so clicking the sentence plays its audio. Change text, translatedText or speaker; sentences are deleted only in Orvo.',
      );
    }
    // Only going from some text to none is refused; a sentence that was empty before may stay so
    // or be filled.
    if (stored.some(({ isSaid }, index) => isSaid && !next[index]?.isSaid)) {
      refuse('Emptying a sentence deletes it, and sentences are deleted only in Orvo.');
    }
  }
  // Else the write fails, and overwrites nothing.
  if (component.updated_hlc === updatedHlc) {
    await recordOverwrittenNoteContent(component, text, { always: true });
  }
}

interface Sentence {
  readonly time: string;
  readonly isSaid: boolean;
}

/** Null where the text is no transcript. */
function sentencesOf(text: string | null): Sentence[] | null {
  let entries: unknown;
  try {
    // Null and empty text count as a transcript without sentences, not as a broken one.
    entries = JSON.parse(text || '[]');
  } catch {
    return null;
  }
  if (!Array.isArray(entries)) return null;
  const sentences = entries.map((entry: unknown): Sentence[] | null => {
    if (!isPlainObject(entry)) return null;
    const { segments, originalText, relativeStart } = entry;
    // An entry with segments gives one sentence for each; one without them is a single sentence,
    // timed by its `relativeStart`.
    if (Array.isArray(segments)) return segments.map(sentenceOf);
    if (typeof originalText !== 'string') return null;
    return [{ time: JSON.stringify(relativeStart) ?? '', isSaid: originalText !== '' }];
  });
  // One entry of another shape makes the whole text no transcript, so nothing is compared halfway.
  return sentences.every((one) => one !== null) ? sentences.flat() : null;
}

function sentenceOf(segment: { start?: unknown; end?: unknown; text?: unknown } | null): Sentence {
  // As text, times compare with `!==`: start 0 and end 1200 give `[0,1200]`. A missing time is
  // written as null, so leaving it out and sending null are the same.
  return { time: JSON.stringify([segment?.start, segment?.end]), isSaid: Boolean(segment?.text) };
}
