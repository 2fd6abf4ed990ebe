import type {
  NewNoteComponent,
  NoteComponent,
  NoteComponentRow,
  NoteComponentStats,
  NoteComponentType,
  NoteComponentUpdates,
  NoteContentVersion,
} from '#shared/notes/note-component.ts';
import type { SummaryRequest, SummaryStartResult, SummaryStreamEvents } from '#shared/notes/summary.ts';

type Failure = { success: false; error: string };

export interface SlideTextRecognition {
  languageUnavailable?: boolean;
  skippedWhileRecording?: boolean;
  unavailableLanguage?: string;
}

export interface NoteComponentsOperations {
  create(component: NewNoteComponent): NoteComponentRow | null;
  /** The path must lie in the account's storage folders or come from a dialog or a drop. */
  createWithFile(component: NewNoteComponent, filePath?: string): NoteComponentRow | null;
  getById(id: string): NoteComponentRow | null;
  getByNoteId(noteId: string): NoteComponent[];
  getByType(noteId: string, type: NoteComponentType): NoteComponentRow[];
  getAll(): (NoteComponentRow & { note_title: string | null; folder_name: string })[];
  search(query: string): (NoteComponentRow & { note_title: string | null; folder_name: string })[];
  /** With the revision that the caller read, a changed row fails with "SUMMARY_CONTENT_CONFLICT". */
  update(id: string, updates: NoteComponentUpdates, expectedUpdatedHlc?: string): NoteComponentRow | null;
  getContentHistory(id: string): NoteContentVersion[];
  getMarkdown(id: string): { markdown: string; updated_hlc: string };
  writeMarkdown(id: string, markdown: string, updatedHlc: string): NoteComponentRow;
  updateFile(id: string, newFilePath: string): NoteComponentRow | null;
  delete(id: string): boolean;
  deleteAll(noteId: string): boolean;
  duplicate(id: string, targetNoteId?: string): NoteComponentRow | null;
  getStats(): NoteComponentStats;
  checkFileExists(id: string): boolean;
  cleanupBrokenFileLinks(): number;

  saveSlidesFile(file: {
    noteId: string;
    fileName: string;
    fileData: Uint8Array;
  }): { success: true; filePath: string; component: NoteComponentRow } | Failure;
  getSlidesText(
    noteId: string,
    slidesComponentId?: string,
    options?: { recognizeImagePages?: boolean },
  ): ({ success: true; text: string } & SlideTextRecognition) | (Failure & SlideTextRecognition);
  getSlidesPath(noteId: string): { success: true; filePath?: string; component: NoteComponent } | Failure;
  saveAudioFile(file: {
    noteId?: string;
    fileName: string;
    fileData: Uint8Array;
    createNewNote?: boolean;
  }): { success: true; noteId: string; filePath: string; component: NoteComponentRow } | Failure;
  readSlidesFile(
    noteId: string,
    slidesComponentId?: string,
  ): { success: true; fileData: Uint8Array; component: NoteComponent } | Failure;
  saveAnnotatedPdf(file: {
    noteId: string;
    componentId: string;
    fileData: Uint8Array;
    uploadImmediately?: boolean;
  }): { success: true } | Failure;
  exportSlidesFile(noteId: string, componentId: string): { success: true; canceled?: true } | Failure;

  /** Starts a summary and answers at once; its text comes as events. */
  streamSummary(request: SummaryRequest): SummaryStartResult;
  dismissSummaryNotification(noteId: string): void;
}

export interface NoteComponentsEvents extends SummaryStreamEvents {
  /** Only to the window that sent the file. */
  audioUploadProgress: { accountId: string | null; noteId: string; progress: number };
}

export interface SlideMemosOperations {
  hasMemos(noteId: string, slidesComponentId: string): boolean;
  /** `slideWord` is the interface's word for "slide". */
  moveIntoNoteMemo(noteId: string, slidesComponentId: string, slideWord: string): { success: true };
  deleteForSlides(noteId: string, slidesComponentId: string): { success: true };
}
