/*
 * Turns the text of a transcript into a title with the model for small tasks, and offers this in
 * two layers. generateNoteTitle only makes a title: it builds the prompt, asks the model and
 * cleans the answer. generateTitle wraps it for one stored note, with the checks before, the save
 * after, and an error code for whatever goes wrong. How loudly failures are reported depends on
 * quotaHandling, which is passed through both layers.
 */
import type { GenerateTitleOptions, GenerateTitleResult } from '#bridge/contract/lecture-notes.ts';
import { getExtraAiModel, isExtraAiDisabledError } from '#main/models/extra-ai.ts';
import { isExpectedAiUserActionError, isQuotaExceededError } from '#main/models/failures/ai-error.ts';
import { getOrvoRequestOptions, type QuotaHandling } from '#main/models/request-options.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { saveGeneratedNoteTitleIfUnnamed } from '#main/notes/library/title-editing.ts';
import { failureAnswer } from '#shared/coded-error.ts';
import { findDisplayComponentByType } from '#shared/notes/component-order.ts';
import { isUnnamedNoteTitle } from '#shared/notes/note-title.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { countTranscriptSpeakers } from '#shared/transcript/speakers.ts';
import { parseTranscriptEntries } from '#shared/transcript/stored.ts';
import { getOriginalText } from '#shared/transcript/text.ts';
import { getSummaryOutputLanguage } from '../summaries/summary-choices.ts';
import { cleanGeneratedTitle } from './clean-title.ts';
import { TitlePromptBuilder } from './title-prompt.ts';

export interface TitleRequest {
  quotaHandling?: QuotaHandling;
  /**
   * Undefined or 0 leaves the hint about speakers out of the prompt.
   */
  speakerCount?: number | undefined;
}

/** Null when there is no usable title. Fails only on what the user is told of: a spent quota, small tasks turned off. */
export async function generateNoteTitle(
  sourceText: string,
  noteId: string,
  { quotaHandling = 'dialog', speakerCount }: TitleRequest = {},
): Promise<string | null> {
  // Getting the model and building the prompt are inside the try as well, so their failures follow
  // the same rule as those of the request.
  try {
    const model = getExtraAiModel();
    // The builder refuses to build without a language, so a description stands in when no output
    // language is set.
    const { system, user } = new TitlePromptBuilder()
      .withSource(sourceText)
      .withOutputLanguage(getSummaryOutputLanguage() ?? 'the predominant language of the source')
      .withSpeakerCount(speakerCount)
      .build();
    // Loaded at the first request for a title rather than at startup; later calls get the same
    // module from the cache.
    const { generateText } = await import('ai');
    const { text } = await generateText({
      model,
      system,
      messages: [{ role: 'user', content: user }],
      ...getOrvoRequestOptions({ noteId, purpose: 'note_title', quotaHandling }),
    });
    const title = cleanGeneratedTitle(text);
    // An answer of blank lines or bare special tokens is empty after cleaning and counts as no
    // title.
    if (!title) return null;
    console.log(`[ExtraAI] Generated note title: ${title}`);
    return title;
  } catch (error) {
    // In silent mode every failure becomes null. Otherwise the two kinds that the user can act on
    // are passed to the caller, and the rest, such as a lost connection, still become null.
    if (quotaHandling !== 'silent' && (isExtraAiDisabledError(error) || isQuotaExceededError(error)))
      throw error;
    return null;
  }
}

/** What was said, without times and speakers. */
export function titleSourceOf(entries: readonly TranscriptEntry[]): string {
  // Entries without visible text are dropped before joining, so 'Heat flows.', ' ' and 'Cold too.'
  // give 'Heat flows. Cold too.' without a gap. If all are blank the result is empty, which
  // callers take as nothing to name.
  return entries
    .map(getOriginalText)
    .filter((text) => text.trim())
    .join(' ');
}

/** Names a note after what was said in it. Never fails. */
export async function generateTitle(
  noteId: string,
  { force = false, quotaHandling = 'dialog' }: GenerateTitleOptions = {},
): Promise<GenerateTitleResult> {
  const isSilent = quotaHandling === 'silent';
  try {
    const { lectureNotes, noteComponents } = DatabaseService.getInstance();
    const note = await lectureNotes.getLectureNoteById(noteId);
    if (!note) return failureAnswer('Note not found');
    if (!force && !isUnnamedNoteTitle(note.title)) {
      console.log(`[GenerateTitle] Skipping - user has custom title: "${note.title}"`);
      return failureAnswer('CUSTOM_TITLE');
    }

    const transcripts = await noteComponents.getNoteComponentsByType(noteId, 'transcript');
    const content = findDisplayComponentByType(transcripts, 'transcript')?.content_text;
    if (!content) return failureAnswer('NO_TRANSCRIPT');
    // Only the success of parsing matters here; the entries are read from the same text below.
    try {
      JSON.parse(content);
    } catch (error) {
      if (!isSilent) console.error('[GenerateTitle] Failed to parse transcript:', error);
      return failureAnswer('Failed to parse transcript');
    }
    const entries = parseTranscriptEntries(content);
    const sourceText = titleSourceOf(entries);
    if (!sourceText) return failureAnswer('NO_TRANSCRIPT');

    const speakerCount = countTranscriptSpeakers(entries);
    const title = await generateNoteTitle(sourceText, noteId, { quotaHandling, speakerCount });
    if (!title) return failureAnswer('Failed to generate title');

    // The forced way writes without looking at the present title, and an update that finds no note
    // is answered like a missing note.
    if (force) {
      const updated = await lectureNotes.updateLectureNote(noteId, { title });
      return updated ? { success: true, title } : failureAnswer('Note not found');
    }
    // The title was checked before the model was asked, and the user may have typed one since.
    // This save looks again, and a name given in between wins with CUSTOM_TITLE.
    const outcome = await saveGeneratedNoteTitleIfUnnamed(noteId, title);
    if (outcome === 'saved') return { success: true, title };
    return failureAnswer(outcome === 'note-not-found' ? 'Note not found' : 'CUSTOM_TITLE');
  } catch (error) {
    // Reached when generateNoteTitle rethrows, which it does only outside silent mode. A spent
    // quota arrives here too and is answered through the last line.
    if (isExtraAiDisabledError(error)) return failureAnswer('EXTRA_AI_DISABLED');
    if (!isSilent && !isExpectedAiUserActionError(error))
      console.error('[GenerateTitle] Failed to generate title:', error);
    return failureAnswer(error, 'Unknown error occurred');
  }
}
