import { setImmediate as nextTurn } from 'node:timers/promises';
import type { SummaryRequest } from '#bridge/contract/note-components.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { getMeetingNotesService } from '#main/documents/registry.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import {
  formatSlidesTextSections,
  getSlidesTextSectionsFromComponents,
} from '#main/notes/slides/slides-text.ts';
import { getNoteComponentPlainText } from '#shared/notes/component-text.ts';
import type { NoteComponent, NoteComponentType } from '#shared/notes/note-component.ts';
import { extractPlainTextFromRichText } from '#shared/rich-text/plain-text.ts';
import { formatTranscriptComponentForLLM } from '#shared/transcript/for-models.ts';

type SummaryContexts = SummaryRequest['contexts'];

/** All that a summary is made from; blank when the chosen parts of the note hold nothing. */
export async function buildSourceTextFromDb(
  store: DataStore,
  noteId: string,
  contexts: SummaryContexts,
): Promise<string> {
  const components = await new NoteComponentsRepository(store).getNoteComponentsByNoteId(noteId);
  const textsOf = (type: NoteComponentType, read: (component: NoteComponent) => string) =>
    components
      .filter(({ component_type }) => component_type === type)
      .map(read)
      .filter(Boolean)
      .join('\n\n');
  const sources: [keyof SummaryContexts, string, () => string | Promise<string>][] = [
    ['transcript', 'Transcript', () => textsOf('transcript', formatTranscriptComponentForLLM)],
    ['memo', 'Memo', () => textsOf('memo', getNoteComponentPlainText)],
    ['meeting_notes', 'Note', () => readBody(noteId)],
    ['slide', 'Slide Content', () => readSlides(store, components)],
  ];

  const sections: string[] = [];
  for (const [context, heading, read] of sources) {
    // Hours of speech take a moment at each step; others get their turn in between.
    await nextTurn();
    const text = contexts[context] ? (await read()).trim() : '';
    if (text) sections.push(`## ${heading}\n\n${text}`);
  }
  await nextTurn();
  const source = sections.join('\n\n---\n\n');
  console.log(`[streamSummary] Source text length: ${source.length} characters`);
  return source;
}

/** A PDF that can't be read is left out: the rest of the note is worth a summary all the same. */
async function readSlides(store: DataStore, components: readonly NoteComponent[]): Promise<string> {
  return formatSlidesTextSections(await getSlidesTextSectionsFromComponents(store, components));
}

/** What the note says now, also where it is open and not stored yet. */
async function readBody(noteId: string): Promise<string> {
  return extractPlainTextFromRichText(await getMeetingNotesService().getContent(noteId));
}
