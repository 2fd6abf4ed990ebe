import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { getMeetingNotesService } from '#main/documents/registry.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import {
  formatSlidesTextSections,
  getSlidesTextSectionsFromComponents,
} from '#main/notes/slides/slides-text.ts';
import { getNoteComponentPlainText } from '#shared/notes/component-text.ts';
import { extractPlainTextFromRichText } from '#shared/rich-text/plain-text.ts';
import { formatTranscriptComponentForLLM } from '#shared/transcript/for-models.ts';

/** What a note says, by its parts; by these names, and in this order, models get to know them. */
export interface NoteContent {
  transcript: string;
  summary: string;
  user_memo: string;
  meeting_notes: string;
  slide_content: string;
}

/** The note's texts as they are now, also of one that is open and not stored yet. */
export async function collectNoteContent(noteId: string): Promise<NoteContent> {
  const components = await DatabaseService.getInstance().noteComponents.getNoteComponentsByNoteId(noteId);
  const ofType = (type: string) =>
    components.filter((component) => component.component_type === type && component.content_text);
  const textsOf = (type: string) => ofType(type).map(getNoteComponentPlainText).join('\n').trim();
  const transcript = ofType('transcript').at(-1);
  const body = await getMeetingNotesService().getContent(noteId);
  // By sections: one broken PDF would else fail every question about the note.
  const slides = await getSlidesTextSectionsFromComponents(getDataStore(), components);
  return {
    transcript: transcript ? formatTranscriptComponentForLLM(transcript).trim() : '',
    summary: textsOf('summary'),
    user_memo: textsOf('memo'),
    meeting_notes: extractPlainTextFromRichText(body).trim(),
    slide_content: formatSlidesTextSections(slides).trim(),
  };
}
