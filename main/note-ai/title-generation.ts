/*
 * Gives a note a title made from its stored transcript. The request passes a chain of checks
 * (note, present title, transcript, spoken text), and the first that fails decides the error code
 * in the answer. generateNoteTitle answers null at present, so a request that passes them all ends
 * with 'Failed to generate title' and nothing is saved. Callers get a result object in either case
 * and need no catch.
 */
import type { GenerateTitleOptions, GenerateTitleResult } from '#bridge/contract/lecture-notes.ts';
import { isExpectedAiUserActionError } from '#main/models/ai-error.ts';
import { isExtraAiDisabledError } from '#main/models/extra-ai.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { saveGeneratedNoteTitleIfUnnamed } from '#main/notes/library/title-editing.ts';
import { findDisplayComponentByType } from '#shared/notes/component-order.ts';
import { isUnnamedNoteTitle } from '#shared/notes/note-title.ts';
import { countTranscriptSpeakers } from '#shared/transcript/speakers.ts';
import { parseTranscriptEntries } from '#shared/transcript/stored.ts';
import { getOriginalText } from '#shared/transcript/text.ts';

export interface TitleRequest {
  quotaHandling: 'dialog' | 'silent';
  speakerCount?: number;
}

/** Null when there is no usable title. No language model is connected yet, so there never is one. */
export async function generateNoteTitle(
  _sourceText: string,
  _noteId: string,
  _request: TitleRequest,
): Promise<string | null> {
  return null;
}

const failure = (error: string): GenerateTitleResult => ({ success: false, error });

/** Names a note after what was said in it. Never fails. */
export async function generateTitle(
  noteId: string,
  { force = false, quotaHandling = 'dialog' }: GenerateTitleOptions = {},
): Promise<GenerateTitleResult> {
  const isSilent = quotaHandling === 'silent';
  try {
    const { lectureNotes, noteComponents } = DatabaseService.getInstance();
    const note = await lectureNotes.getLectureNoteById(noteId);
    if (!note) return failure('Note not found');
    // With force, a title given by the user does not stop the request; the same flag later picks
    // the way of saving.
    if (!force && !isUnnamedNoteTitle(note.title)) {
      console.log(`[GenerateTitle] Skipping - user has custom title: "${note.title}"`);
      return failure('CUSTOM_TITLE');
    }

    const transcripts = await noteComponents.getNoteComponentsByType(noteId, 'transcript');
    const content = findDisplayComponentByType(transcripts, 'transcript')?.content_text;
    if (!content) return failure('NO_TRANSCRIPT');
    // The parsed value is dropped. The call is there to give malformed text its own answer instead
    // of NO_TRANSCRIPT.
    try {
      JSON.parse(content);
    } catch (error) {
      if (!isSilent) console.error('[GenerateTitle] Failed to parse transcript:', error);
      return failure('Failed to parse transcript');
    }
    const entries = parseTranscriptEntries(content);
    const sourceText = entries
      .map(getOriginalText)
      .filter((text) => text.trim())
      .join(' ');
    // Blank entries were filtered out above, so a transcript of nothing but spaces ends here as
    // well.
    if (!sourceText) return failure('NO_TRANSCRIPT');

    const speakerCount = countTranscriptSpeakers(entries);
    const title = await generateNoteTitle(sourceText, noteId, {
      quotaHandling,
      ...(speakerCount !== undefined && { speakerCount }),
    });
    if (!title) return failure('Failed to generate title');

    // A forced title replaces whatever is there. Otherwise the save checks the name once more,
    // since the user may have named the note while the title was being made.
    if (force) {
      const updated = await lectureNotes.updateLectureNote(noteId, { title });
      return updated ? { success: true, title } : failure('Note not found');
    }
    const outcome = await saveGeneratedNoteTitleIfUnnamed(noteId, title);
    if (outcome === 'saved') return { success: true, title };
    return failure(outcome === 'note-not-found' ? 'Note not found' : 'CUSTOM_TITLE');
  } catch (error) {
    // Tested before the general branch, so this case gets its own code and is not logged.
    if (isExtraAiDisabledError(error)) return failure('EXTRA_AI_DISABLED');
    if (!isSilent && !isExpectedAiUserActionError(error))
      console.error('[GenerateTitle] Failed to generate title:', error);
    // A thrown value that is no Error, or an Error with an empty message, falls through to the
    // fixed text.
    return failure((error instanceof Error && error.message) || 'Unknown error occurred');
  }
}
