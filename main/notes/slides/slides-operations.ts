/*
 * Answers what windows ask about a note's slides: storing an uploaded PDF, giving its text, path
 * or bytes, saving an annotated version and exporting a copy. Expected failures are returned as
 * answers, while thrown errors are logged and turned into answers by one shared wrapper. Handlers
 * that depend on the app are built by functions that receive its needs; the others are plain
 * constants. Path, reading and export look their component up in the database on each call, and
 * take the note's last slides when no id is given.
 */
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { Operations } from '#bridge/contract/contract.ts';
import type { SlideTextRecognition } from '#bridge/contract/note-components.ts';
import type { Caller } from '#bridge/server/caller.ts';
import { getStoragePath } from '#main/database/paths.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import type { App } from '#main/foundation/app.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import { CodedError, type FailureAnswer, failureAnswer } from '#shared/coded-error.ts';
import type { NoteComponent } from '#shared/notes/note-component.ts';
import { DatabaseService } from '../database-service.ts';
import { saveFileCopyAs } from '../files/file-copies.ts';
import { extensionOf, lastPathPart, storeNewFile, titleOf } from '../files/stored-files.ts';
import type { OpenDocuments } from '../open-documents.ts';
import { markAnnotatedPdfForUpload, saveAnnotatedPdf, unseenSlides } from './annotated-pdf.ts';
import { copyPdfForOthers } from './pdf-copy.ts';
import { extractPdfTextFromFile, getSlidesTextForComponent } from './slides-text.ts';

export interface SlidesNeeds extends Pick<App, 'desktop' | 'windowOf'> {
  readonly openDocuments: OpenDocuments;
  /** Reads the text of pages that are only pictures, and stores it with the slides. */
  readonly recognizeSlideImagePages: (
    store: DataStore,
    noteId: string,
    onStart?: () => void,
    onlyComponentId?: string,
  ) => Promise<SlideTextRecognition>;
}

/** What windows ask about slides. Each answer is a record that tells success or the reason of a failure. */

type Calls = Operations['noteComponents'];
/**
 * Derived from the contract, with the caller put in front of the arguments, so a changed operation
 * shows up here as a type error.
 */
type Handler<Name extends keyof Calls> = (
  caller: Caller,
  ...args: Parameters<Calls[Name]>
) => Promise<ReturnType<Calls[Name]>>;
const NOT_FOUND = '슬라이드 파일을 찾을 수 없습니다.';

/** Turns a thrown error into a failed answer. */
function answering<Args extends unknown[], Result>(
  logLine: string,
  fallback: string,
  work: (...args: Args) => Promise<Result>,
): (...args: Args) => Promise<Result | FailureAnswer> {
  return async (...args) => {
    try {
      // The `await` is needed: if the promise were returned as it is, its rejection would pass the
      // `catch` by.
      return await work(...args);
    } catch (error) {
      console.error(logLine, error);
      return failureAnswer(error, fallback);
    }
  };
}

const componentsOf = (noteId: string) =>
  DatabaseService.getInstance().noteComponents.getNoteComponentsByNoteId(noteId);

/** The named slides, or the last ones of the note. */
function findSlides(components: readonly NoteComponent[], componentId?: string): NoteComponent | undefined {
  // Without an id the order of the list decides, and an empty id counts as none. An id that
  // belongs to a component of another type finds nothing.
  return components.findLast(
    ({ id, component_type }) => component_type === 'slides' && (!componentId || id === componentId),
  );
}

const saveSlidesFile = ({ openDocuments }: SlidesNeeds): Handler<'saveSlidesFile'> =>
  answering(
    '슬라이드 파일 저장 오류:',
    '파일 저장 중 오류가 발생했습니다.',
    async (_caller, { noteId, fileName, fileData }) => {
      // Refused by the name's extension, before the note is flushed or a file is stored.
      if (extensionOf(fileName) !== 'pdf') return failureAnswer('PDF 파일만 업로드 가능합니다.');
      // When flushing fails, the upload ends here and nothing has been stored yet.
      await openDocuments.flushNote(noteId);

      const name = lastPathPart(fileName);
      const newFile = { folder: getStoragePath('slides'), originalFileName: name, bytes: fileData };
      return storeNewFile(newFile, async (filePath) => {
        const component = await DatabaseService.getInstance().noteComponents.createNoteComponentWithFile(
          {
            note_id: noteId,
            component_type: 'slides',
            title: titleOf(name),
            content_text: await readPdfText(filePath),
          },
          filePath,
        );
        if (!component) return failureAnswer('슬라이드 컴포넌트 생성에 실패했습니다.');
        // Reached only once the component exists, so a failed upload isn't counted. The size is in
        // bytes.
        trackEvent('slide_uploaded', { note_id: noteId, file_size: fileData.length });
        return { success: true, filePath, component };
      });
    },
  );

/** Slides without a readable text are slides all the same. */
async function readPdfText(filePath: string): Promise<string> {
  try {
    const text = await extractPdfTextFromFile(filePath);
    console.log(`[SlideUpload] Extracted ${text.length} characters from PDF`);
    return text;
  } catch (error) {
    console.error('[SlideUpload] PDF text extraction failed:', error);
    // The component is created with an empty text, which `readStoredSlidesText` treats as not yet
    // extracted, so a later request for the text tries the PDF again.
    return '';
  }
}

const getSlidesText = ({ recognizeSlideImagePages }: SlidesNeeds): Handler<'getSlidesText'> =>
  answering(
    '슬라이드 텍스트 조회 오류:',
    '슬라이드 텍스트 조회 중 오류가 발생했습니다.',
    async (_caller, noteId, componentId, options) => {
      const store = getDataStore();
      // Has to finish before the text is read, since it stores what it recognises with the slides.
      // When it wasn't asked for, the empty object adds nothing to the answers below.
      const recognition = options?.recognizeImagePages
        ? await recognizeSlideImagePages(store, noteId, undefined, componentId)
        : {};
      // Caught here rather than in the wrapper, so that a failed extraction keeps its own message.
      // Null then means unreadable, as distinct from slides that weren't found or have no text.
      const slides = await getSlidesTextForComponent(store, noteId, componentId).catch((error) => {
        console.error('[getSlidesText] PDF text extraction failed:', error);
        return null;
      });
      if (!slides) return failureAnswer('Failed to extract text from PDF');
      if (!slides.found) return failureAnswer('No slides found');
      // The code lets a window tell slides without text from other failures, and the recognition
      // result goes along with it.
      if (!slides.text)
        return {
          ...failureAnswer(new CodedError('slides_without_text', 'No text available')),
          ...recognition,
        };
      return { success: true, text: slides.text, ...recognition };
    },
  );

const getSlidesPath: Handler<'getSlidesPath'> = answering(
  '슬라이드 경로 조회 오류:',
  '슬라이드 경로 조회 중 오류가 발생했습니다.',
  async (_caller, noteId) => {
    const component = findSlides(await componentsOf(noteId));
    if (!component) return failureAnswer(NOT_FOUND);
    const filePath = component.file?.file_path;
    // Slides without a file are a success too; the answer then has no `filePath` key at all.
    return { success: true, ...(filePath && { filePath }), component };
  },
);

const readSlidesFile: Handler<'readSlidesFile'> = answering(
  '슬라이드 파일 읽기 오류:',
  '슬라이드 파일 읽기 중 오류가 발생했습니다.',
  async (_caller, noteId, componentId) => {
    const known = findSlides(await componentsOf(noteId), componentId);
    if (!known) return failureAnswer(NOT_FOUND);
    if (!known.file) return failureAnswer('슬라이드 파일 경로가 유효하지 않습니다.');
    // Looks for a file that was moved inside the storage folders, and records its new place.
    if (!(await DatabaseService.getInstance().noteComponents.checkFileExists(known.id)))
      return failureAnswer(NOT_FOUND);

    // Read again because the check above may have recorded a new path, which `known` doesn't have.
    // Passing `known.id` keeps the choice fixed: if the call named no slides and others were added
    // meanwhile, a search without an id could return those.
    const component = findSlides(await componentsOf(noteId), known.id);
    const filePath = component?.file?.file_path;
    if (!component || !filePath || !existsSync(filePath)) return failureAnswer(NOT_FOUND);
    unseenSlides.delete(component.id);
    return { success: true, fileData: await readFile(filePath), component };
  },
);

const saveAnnotated: Handler<'saveAnnotatedPdf'> = answering(
  '어노테이션 PDF 저장 오류:',
  '어노테이션 PDF 저장 중 오류가 발생했습니다.',
  async (_caller, { noteId, componentId, fileData, uploadImmediately = false }) => {
    // The first five bytes have to spell `%PDF-`. Latin-1 turns each byte into one character, so
    // shorter or different data simply fails the comparison, and nothing is written.
    if (Buffer.from(fileData.subarray(0, 5)).toString('latin1') !== '%PDF-') {
      return failureAnswer('Invalid PDF payload (magic bytes)');
    }
    // The save comes first and its result is what gets marked, so a failed save marks nothing for
    // upload.
    markAnnotatedPdfForUpload(await saveAnnotatedPdf(noteId, componentId, fileData), uploadImmediately);
    return { success: true };
  },
);

const exportSlidesFile = ({ desktop, windowOf }: SlidesNeeds): Handler<'exportSlidesFile'> =>
  answering(
    '슬라이드 PDF 내보내기 오류:',
    '슬라이드 PDF 내보내기 중 오류가 발생했습니다.',
    async ({ sender }, noteId, componentId) => {
      const component = findSlides(await componentsOf(noteId), componentId);
      if (!component?.file) return failureAnswer('Slides component not found for this note');
      if (!existsSync(component.file.file_path)) return failureAnswer('Slides file not found');
      const name = { title: component.title, fallbackTitle: 'slides', extension: '.pdf' };
      // `copyPdfForOthers` serves as the copying step, so the chosen place receives the redrawn
      // PDF, or a plain copy when redrawing fails. The title names the file, with "slides" as its
      // fallback.
      return saveFileCopyAs(
        desktop.dialogs,
        windowOf(sender),
        component.file.file_path,
        name,
        copyPdfForOthers,
      );
    },
  );

export const createSlidesHandlers = (needs: SlidesNeeds) => ({
  saveSlidesFile: saveSlidesFile(needs),
  getSlidesText: getSlidesText(needs),
  getSlidesPath,
  readSlidesFile,
  saveAnnotatedPdf: saveAnnotated,
  exportSlidesFile: exportSlidesFile(needs),
});
