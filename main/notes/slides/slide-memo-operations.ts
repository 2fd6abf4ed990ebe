/*
 * Tells whether slides have memos worth keeping, moves those memos into the note's body, or
 * deletes them. A move reads the note's components, turns the memos into blocks, appends them
 * through the open documents and reads the database again before it deletes anything. That order
 * matters: a failure before the deletion leaves the memos in place, and a repeated move recognises
 * blocks that have already arrived.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { loadRichTextMarkdown } from '#main/foundation/rich-text-markdown.ts';
import type { NoteComponent } from '#shared/notes/note-component.ts';
import { findNoteMemoComponent } from '#shared/notes/note-memo.ts';
import { listSlideMemos, slideMemoIsWorthKeeping } from '#shared/notes/slide-annotations.ts';
import {
  extractPlainTextFromRichText,
  extractPlainTextFromStoredRichText,
} from '#shared/rich-text/plain-text.ts';
import { storedContentToRichText } from '#shared/rich-text/stored.ts';
import { type RichTextNode, richTextHasNothingToKeep, stripNodeIdentity } from '#shared/rich-text/value.ts';
import type { SlideMemoAsRead } from '../components/component-deletion.ts';
import { DatabaseService } from '../database-service.ts';
import type { OpenDocuments } from '../open-documents.ts';

export interface SlideMemoSection {
  slideIndex: number;
  heading: string;
  content: RichTextNode[];
}

/** Stands between the memos of two slides. */
const divider = (): RichTextNode => ({ type: 'hr', children: [{ text: '' }] });
const headingNode = (text: string): RichTextNode => ({ type: 'h3', children: [{ text }] });

/**
 * Memos with nothing to keep go first, so that `index` counts only the remaining ones and no
 * divider stands at the start. Slides 10, 3 (blank) and 2 become heading 2, its content, a
 * divider, heading 10 and its content. Sorting touches the array that `filter` made, not the
 * caller's.
 */
export function slideMemoSectionsToBlocks(sections: readonly SlideMemoSection[]): RichTextNode[] {
  return sections
    .filter(({ content }) => !richTextHasNothingToKeep(content))
    .sort((a, b) => a.slideIndex - b.slideIndex)
    .flatMap(({ heading, content }, index) => [
      ...(index > 0 ? [divider()] : []),
      headingNode(heading),
      // The memo's blocks get new ids in the document that they move into.
      ...content.map(stripNodeIdentity),
    ]);
}

/** The notes that users write beside single slides, before the slides are deleted. */
export function setupSlideMemoHandlers({ openDocuments }: { openDocuments: OpenDocuments }): void {
  createDomainHandlers('slideMemos', {
    hasMemos: async (_caller, noteId, slidesId) =>
      listSlideMemos(await componentsOf(noteId), slidesId).some(({ component }) =>
        slideMemoIsWorthKeeping(component.content_text),
      ),
    moveIntoNoteMemo: (_caller, noteId, slidesId, slideWord) =>
      moveIntoNoteMemo(openDocuments, noteId, slidesId, slideWord),
    // Takes all memos of these slides, also those that `hasMemos` would count as worth keeping.
    deleteForSlides: async (_caller, noteId, slidesId) => {
      await deleteMemos(
        listSlideMemos(await componentsOf(noteId), slidesId).map(({ component }) => component),
      );
      return { success: true };
    },
  });
}

const componentsOf = (noteId: string) =>
  DatabaseService.getInstance().noteComponents.getNoteComponentsByNoteId(noteId);

function deleteMemos(memos: readonly NoteComponent[]): Promise<void> {
  // Each id goes with the text that this operation read, so an edit made since then differs from
  // what is passed.
  const asRead: SlideMemoAsRead[] = memos.map(({ id, content_text }) => ({ id, contentText: content_text }));
  return DatabaseService.getInstance().noteComponents.deleteSlideMemos(asRead);
}

async function moveIntoNoteMemo(
  openDocuments: OpenDocuments,
  noteId: string,
  slidesComponentId: string,
  slideWord: string,
): Promise<{ success: true }> {
  const components = await componentsOf(noteId);
  const memos = listSlideMemos(components, slidesComponentId);
  if (memos.length === 0) return { success: true };

  // The slides may be absent from the list; the heading then reads "Slides - Slide 2" for slide 2
  // and the word "Slide".
  const slides = components.find(
    ({ id, component_type }) => id === slidesComponentId && component_type === 'slides',
  );
  const blocks = slideMemoSectionsToBlocks(
    memos.map(({ component, slideIndex }) => ({
      slideIndex,
      heading: `${slides?.title ?? 'Slides'} - ${slideWord} ${slideIndex}`,
      content: storedContentToRichText(component.content_text),
    })),
  );
  // Takes the list as an argument because it runs on two readings: the one from before the append
  // and a new one after it.
  const bodyIn = (all: readonly NoteComponent[]) => findNoteMemoComponent(all)?.content_text;
  // A crash may have come between the two steps of an earlier move. In markdown pictures and formulas count too.
  const { richTextValueToMarkdown } = await loadRichTextMarkdown();
  // Looks for all blocks as one unbroken run. If one memo was added or changed since the earlier
  // move, the run isn't found and all of them are appended again.
  const isThere = richTextValueToMarkdown(storedContentToRichText(bodyIn(components))).includes(
    richTextValueToMarkdown(blocks).trim(),
  );
  if (blocks.length > 0 && !isThere) {
    await openDocuments.appendUserContent(noteId, blocks, { separator: [divider()] });
    // The memos are deleted next, so their text has to be seen where it went.
    const text = extractPlainTextFromStoredRichText(bodyIn(await componentsOf(noteId)));
    if (!text.includes(extractPlainTextFromRichText(blocks))) {
      throw new Error('The slide memos did not reach the saved note body; they were kept.');
    }
  }
  // This is the whole list, so memos that were blank and gave no blocks are deleted too.
  await deleteMemos(memos.map(({ component }) => component));
  return { success: true };
}
