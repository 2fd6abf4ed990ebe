/*
 * Turns slide PDFs into one text with a marker line after each page, splits such text back into
 * pages, and joins the slides of a note. Text stored with a component is used first; otherwise the
 * PDF is read and the result saved. Readers of several slides share one loop over the sorted
 * components and differ only in what a failure does: it is logged and passed over, or it ends the
 * whole reading.
 */
import { existsSync } from 'node:fs';
import type { DataStore } from '#main/database/store/data-store.ts';
import type { NoteComponent } from '#shared/notes/note-component.ts';
import { NoteComponentsRepository } from '../components/note-components-repository.ts';
import { readPdfPages } from './pdf-text.ts';

/**
 * Slides as text: taken from the PDF once, then kept with the component, each page followed by a line that names it.
 */

const PAGE_MARKER = /^-- (\d+) of (\d+) --$/gm;
/**
 * The page count comes from the text itself and sets the size of an array, so a stray line like
 * `-- 1 of 999999999 --` must not be taken at its word.
 */
const MAX_PAGES = 5000;

/** Null when the text doesn't tell its pages. */
export function parseSlidePages(text: string): string[] | null {
  // The pattern is shared and global. `matchAll` and `replace` carry no position over to the next
  // call, whereas `test` or `exec` would.
  const markers = [...text.matchAll(PAGE_MARKER)];
  // The last marker's total counts for the whole text; without markers it is 0 and the answer is
  // null.
  const count = Number(markers.at(-1)?.[2] ?? 0);
  if (count < 1 || count > MAX_PAGES) return null;
  const pages = new Array<string>(count).fill('');
  let start = 0;
  for (const { 0: marker, 1: number, index } of markers) {
    const page = Number(number);
    // A marker out of range stores nothing, but `start` still moves past it. Pages without a
    // marker stay empty, a repeated number overwrites the earlier text, and anything after the
    // last marker is dropped.
    if (page >= 1 && page <= count) pages[page - 1] = text.slice(start, index).trim();
    start = index + marker.length;
  }
  return pages;
}

export function hasSlideText(text: string): boolean {
  // Two pages of pictures leave only `-- 1 of 2 --` and `-- 2 of 2 --`; without these just white
  // space remains, so the answer is false.
  return text.replace(PAGE_MARKER, '').trim() !== '';
}

export function formatSlidePages(pages: readonly string[]): string {
  // The marker needs a line of its own, or `PAGE_MARKER` won't find it again. No pages give an
  // empty string.
  return pages.map((text, index) => `${text}\n\n-- ${index + 1} of ${pages.length} --\n\n`).join('');
}

export async function extractPdfTextFromFile(filePath: string): Promise<string> {
  return formatSlidePages(await readPdfPages(filePath));
}

export const isSlidesComponent = ({ component_type }: Pick<NoteComponent, 'component_type'>) =>
  component_type === 'slides';

export function sortSlidesComponents(components: readonly NoteComponent[]): NoteComponent[] {
  // `filter` makes a new array, so sorting leaves the caller's list alone. Ids settle equal
  // positions, which keeps numbered titles the same from call to call.
  return components
    .filter(isSlidesComponent)
    .sort((a, b) => a.display_order - b.display_order || (a.id < b.id ? -1 : 1));
}

export function getSlidesTitle({ file, title }: NoteComponent, index: number): string {
  // Index 1 without a file name or title gives "Slides 2". Line breaks become spaces because the
  // title is used as a one-line heading.
  return (file?.file_name.trim() || title.trim() || `Slides ${index + 1}`).replace(/\s+/g, ' ');
}

/** Also when it tells no more than where the pages end. */
export async function readStoredSlidesText(store: DataStore, component: NoteComponent): Promise<string> {
  const stored = component.content_text?.trim();
  if (stored) return stored;
  const path = component.file?.file_path;
  // Nothing is stored for a missing file, so a later call reads it if it is back.
  if (!path || !existsSync(path)) return '';
  const text = await extractPdfTextFromFile(path);
  // Text that consists only of page markers is stored as well, which spares picture-only PDFs a
  // new extraction each time.
  if (text)
    await new NoteComponentsRepository(store).updateNoteComponent(component.id, { content_text: text });
  return text.trim();
}

/** Empty for slides that are only pictures. */
export async function getSlidesComponentText(store: DataStore, component: NoteComponent): Promise<string> {
  const text = await readStoredSlidesText(store, component);
  return hasSlideText(text) ? text : '';
}

export interface SlideTextSection {
  componentId: string | null;
  title: string;
  text: string;
}

/** The slides that hold text. One that can't be read doesn't keep the others back. */
export function getSlidesTextSectionsFromComponents(
  store: DataStore,
  components: readonly NoteComponent[],
): Promise<SlideTextSection[]> {
  return readSections(store, components, (error) =>
    console.error('[slidesTextService] PDF text extraction failed:', error),
  );
}

async function readSections(
  store: DataStore,
  components: readonly NoteComponent[],
  onFailure: (error: unknown) => void,
): Promise<SlideTextSection[]> {
  const sections: SlideTextSection[] = [];
  // The index counts slides that are skipped too: if the first of two has no text, the second is
  // still "Slides 2".
  for (const [index, component] of sortSlidesComponents(components).entries()) {
    try {
      const text = (await getSlidesComponentText(store, component)).trim();
      if (text) sections.push({ componentId: component.id, title: getSlidesTitle(component, index), text });
    } catch (error) {
      // When this callback throws, the loop ends and the sections gathered so far are lost.
      onFailure(error);
    }
  }
  return sections;
}

export function formatSlidesTextSections(sections: readonly SlideTextSection[]): string {
  // A single section goes without a heading, and none gives an empty string.
  if (sections.length < 2) return sections[0]?.text.trim() ?? '';
  return sections.map(({ title, text }) => `### ${title}\n\n${text.trim()}`).join('\n\n');
}

/** Fails when some slides can't be read: whoever wants all of them would else miss a part without a word. */
export async function getCombinedSlidesTextFromComponents(
  store: DataStore,
  components: readonly NoteComponent[],
): Promise<string> {
  const sections = await readSections(store, components, (error) => {
    throw error;
  });
  return formatSlidesTextSections(sections);
}

export async function getCombinedSlidesTextForNote(store: DataStore, noteId: string): Promise<string> {
  const components = await new NoteComponentsRepository(store).getNoteComponentsByNoteId(noteId);
  return getCombinedSlidesTextFromComponents(store, components);
}

/** The text of one slides component, or of all slides of the note. */
export async function getSlidesTextForComponent(
  store: DataStore,
  noteId: string,
  componentId?: string,
): Promise<{ found: boolean; text: string }> {
  const components = await new NoteComponentsRepository(store).getNoteComponentsByNoteId(noteId);
  const slides = sortSlidesComponents(components);
  if (!componentId) {
    return { found: slides.length > 0, text: await getCombinedSlidesTextFromComponents(store, slides) };
  }
  // Searches only this note's slides, so the id of another note's component or of another type
  // isn't found.
  const component = slides.find(({ id }) => id === componentId);
  return component
    ? { found: true, text: await getSlidesComponentText(store, component) }
    : { found: false, text: '' };
}
