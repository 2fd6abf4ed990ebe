/*
 * Fills in the text of slide pages that are pictures. For each slides component of a note, pages
 * with few letters are picked from the stored text, narrowed to those with a large picture, read
 * in a helper process and merged into the text as it is stored by then. A fingerprint of text and
 * languages, kept in the settings, marks a finished attempt and has to be taken from the text
 * after the merge. Two maps in memory let calls at the same time share one scan and one read.
 * Nothing is remembered for a read that was stopped or failed, so a later call tries again.
 */
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { getAudioRecordingService } from '#main/audio/encoding/live-encoder.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import {
  formatSlidePages,
  parseSlidePages,
  readStoredSlidesText,
  sortSlidesComponents,
} from '#main/notes/slides/slides-text.ts';
import { lectureLanguage } from '#main/speech/transcription-mode.ts';
import { textRecognition } from '#platform/text-recognition/tesseract.ts';
import type { NoteComponent } from '#shared/notes/note-component.ts';
import { IMAGE_PAGE_MAX_CHARS } from './constants.ts';
import { type ReadPages, readSlidePagesInHelper } from './page-reader.ts';
import { isLatinScript, type LanguageHints, slideRecognitionLanguages } from './recognition-languages.ts';

/**
 * Scanned slides and pictures of text: what they say is read once and stored with the other text of the slides. Never
 * while something is recorded, which needs the processor.
 */

export interface SlideTextRecognition {
  languageUnavailable: boolean;
  skippedWhileRecording: boolean;
  /** The first language that could not be read. */
  unavailableLanguage?: string;
}

/**
 * 'done' also covers a component with nothing to read. 'recording' stands for every reason that
 * mustStop knows, including an account that is being left.
 */
type ComponentOutcome = 'done' | 'recording' | { languageUnavailable: string };

/** By slides component: its image pages, as of one state of its text. */
const scans = new Map<string, { fingerprint: string; pages: Promise<number[]> }>();
/**
 * By slides component: the read in progress, which later callers join. The entry goes when the
 * read settles, whether it succeeded or not.
 */
const runningReads = new Map<string, Promise<{ stopped: boolean }>>();

/** A recording needs the processor, and whoever signs out would wait for hundreds of pages. */
const mustStop = () =>
  getAudioRecordingService().isActive() || getAccountOperationContext()?.leaving?.aborted === true;

/** `onStart` is called once, before the first page is read, and only when there is one. */
export async function recognizeSlideImagePages(
  store: DataStore,
  noteId: string,
  onStart: () => void = () => {},
  onlyComponentId?: string,
): Promise<SlideTextRecognition> {
  const hints: LanguageHints = {
    lectureLanguage: lectureLanguage(),
    displayLanguage: settingsStorage.get('settings', 'language'),
  };
  let hasStarted = false;
  const startOnce = () => {
    if (!hasStarted) onStart();
    hasStarted = true;
  };
  const result: SlideTextRecognition = { languageUnavailable: false, skippedWhileRecording: false };
  const components = await new NoteComponentsRepository(store).getNoteComponentsByNoteId(noteId);
  for (const component of sortSlidesComponents(components)) {
    if (onlyComponentId && component.id !== onlyComponentId) continue;
    // A component that fails is logged and doesn't keep the others from their turn; the result
    // doesn't show it.
    try {
      const outcome = await recognizeComponent(store, component, hints, startOnce);
      if (outcome === 'recording') result.skippedWhileRecording = true;
      else if (outcome !== 'done') {
        result.languageUnavailable = true;
        result.unavailableLanguage ??= outcome.languageUnavailable;
      }
    } catch (error) {
      console.error('[slideTextRecognition] recognition failed:', error);
    }
  }
  return result;
}

/**
 * The checks go from cheap to costly: the file, the fingerprint, the letters of each page, the
 * pictures in the PDF, the languages, and at last the helper. `onStart` comes after all of them,
 * when there is certainly something to read.
 */
export async function recognizeComponent(
  store: DataStore,
  component: NoteComponent,
  hints: LanguageHints,
  onStart: () => void,
): Promise<ComponentOutcome> {
  const filePath = component.file?.file_path;
  if (!filePath || !existsSync(filePath)) return 'done';
  const text = await readStoredSlidesText(store, component);
  const pages = parseSlidePages(text);
  // The languages are part of it, so another lecture or display language leads to a new attempt on
  // the same text.
  const fingerprint = attemptFingerprint(text, hints);
  if (!pages || settingsStorage.get('slideTextAttempts', component.id) === fingerprint) return 'done';

  // Page numbers start at 1: the third page with 12 letters gives [3], with 80 letters it gives
  // nothing.
  const candidates = pages.flatMap((page, index) =>
    readableLength(page) < IMAGE_PAGE_MAX_CHARS ? [index + 1] : [],
  );
  if (candidates.length === 0) return 'done';
  const imagePages = await scanImagePagesOnce(component.id, fingerprint, async () => {
    // Imported here so that pdf-lib is loaded only once some page has too little text.
    const { findImagePages } = await import('./image-pages.ts');
    return findImagePages(filePath, candidates, pages.length);
  });
  if (imagePages.length === 0) {
    // Remembered although nothing was read, so that later calls end at the fingerprint and don't
    // look into the file again.
    rememberAttempt(component.id, fingerprint);
    return 'done';
  }
  if (mustStop()) return 'recording';

  const languages = slideRecognitionLanguages({ pages, ...hints });
  const likeliest = languages[0] as string;
  const readable = await supportedOf(languages);
  // `readable` keeps the order of `languages`, so its first entry is the likeliest language if
  // that is supported. With only English installed, ['ja', 'en'] ends here and names 'ja', while
  // ['sv', 'en'] goes on and reads Swedish with the English letters.
  const isReadable = readable[0] === likeliest || isLatinScript(likeliest);
  if (readable.length === 0 || !isReadable) return { languageUnavailable: likeliest };

  onStart();
  // Nothing is awaited between this lookup and the `set` below, so two callers can't both start a
  // read. One that joins gets the languages of the caller that started it.
  let read = runningReads.get(component.id);
  if (!read) {
    read = readComponent(store, { component, filePath, text, pages, imagePages, languages: readable, hints });
    runningReads.set(component.id, read);
    const forget = () => runningReads.delete(component.id);
    // Given for both outcomes, so that a failed read leaves no unhandled rejection on this branch;
    // the callers get the error from their own `await`.
    read.then(forget, forget);
  }
  return (await read).stopped ? 'recording' : 'done';
}

async function supportedOf(languages: readonly string[]): Promise<string[]> {
  const isSupported = await Promise.all(languages.map((one) => textRecognition.isLanguageSupported(one)));
  return languages.filter((_, index) => isSupported[index]);
}

/** Callers at the same time share one look at the file. */
export function scanImagePagesOnce(
  componentId: string,
  fingerprint: string,
  scan: () => Promise<number[]>,
): Promise<number[]> {
  const known = scans.get(componentId);
  // Another fingerprint means that the text or the languages have changed. The new scan then
  // replaces the old one, so there is one entry for each component.
  if (known?.fingerprint === fingerprint) return known.pages;
  const pages = scan();
  // The promise is stored before it settles, which is what lets a second caller find it while the
  // file is still being read.
  scans.set(componentId, { fingerprint, pages });
  return pages;
}

/**
 * One state of a component to work from: `pages` is `text` taken apart, `imagePages` counts from
 * 1, and `languages` holds only those that can be read. The hints are there for the new
 * fingerprint.
 */
interface ComponentRead {
  component: NoteComponent;
  filePath: string;
  text: string;
  pages: readonly string[];
  imagePages: readonly number[];
  languages: string[];
  hints: LanguageHints;
}

async function readComponent(store: DataStore, job: ComponentRead): Promise<{ stopped: boolean }> {
  const { component, hints } = job;
  const { texts, complete, stopped } = await readTwice(job);

  // Others may have written the text meanwhile.
  const components = new NoteComponentsRepository(store);
  const stored = (await components.getNoteComponentById(component.id))?.content_text?.trim() || job.text;
  const storedPages = parseSlidePages(stored);
  // `texts` is keyed by page number, so the stored text is built upon only if it has as many pages
  // as the text that was read for.
  const pages = storedPages?.length === job.pages.length ? storedPages : job.pages;
  // Recognised text replaces a page only if it has more letters and digits: 40 against 12 wins, 5
  // against 12 does not, and neither does a tie. A page that was not read counts as empty and
  // stays as it is.
  const mended = pages.map((page, index) => {
    const recognized = texts.get(index + 1) ?? '';
    return readableLength(recognized) > readableLength(page) ? recognized : page;
  });
  const hasChanged = mended.some((page, index) => page !== pages[index]);
  const text = hasChanged ? formatSlidePages(mended).trim() : stored;
  if (hasChanged) await components.updateNoteComponent(component.id, { content_text: text });
  // Taken from the text as it is now stored: the fingerprint of `job.text` would not match on the
  // next call after a change, and the pages would be read again.
  if (complete) rememberAttempt(component.id, attemptFingerprint(text, hints));
  return { stopped };
}

/** A helper that fails gets one more chance, with the pages that are left. */
async function readTwice({ filePath, imagePages, languages }: ComponentRead): Promise<ReadPages> {
  const first = await readSlidePagesInHelper(filePath, imagePages, languages, mustStop);
  if (first.complete || first.stopped) return first;
  // If pages 2, 3 and 4 were asked for and only 2 has a text, the second helper gets 3 and 4. A
  // page that was read as empty text counts as read.
  const unread = imagePages.filter((page) => !first.texts.has(page));
  const second = await readSlidePagesInHelper(filePath, unread, languages, mustStop);
  // Whether all is read depends on the second run alone, since it was given everything that the
  // first had left.
  return { ...second, texts: new Map([...first.texts, ...second.texts]) };
}

/** Letters and digits: the rest of a page's text may be bullets and rules. */
function readableLength(text: string): number {
  // '• 12 m' counts 3. Without a match the result is null, which counts as 0.
  return text.match(/[\p{L}\p{N}]/gu)?.length ?? 0;
}

function attemptFingerprint(text: string, { lectureLanguage, displayLanguage }: LanguageHints): string {
  // As a JSON array the three values keep their borders; simply joined, 'ab' and 'c' would give
  // the same hash as 'a' and 'bc'.
  return createHash('sha256')
    .update(JSON.stringify([text, lectureLanguage, displayLanguage]))
    .digest('hex');
}

/**
 * There is one fingerprint for each component, and a new one takes the place of the old.
 */
function rememberAttempt(componentId: string, fingerprint: string): void {
  settingsStorage.set('slideTextAttempts', componentId, fingerprint);
}
