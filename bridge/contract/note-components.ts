import * as v from 'valibot';
import type { FailureAnswer } from '#shared/coded-error.ts';
import {
  NOTE_COMPONENT_TYPES,
  type NoteComponent,
  type NoteComponentRevision,
  type NoteComponentRow,
  type NoteComponentStats,
  type NoteContentVersion,
  type SavedComponentText,
} from '#shared/notes/note-component.ts';
import type { SummaryStartResult, SummaryStreamEvents } from '#shared/notes/summary.ts';
import { SUMMARY_SOURCES } from '#shared/texts/summary-texts.ts';
import { accountDomain, bytes, columns, named, operation, screenDomain, unchecked } from './operation.ts';

const id = named('id', v.string());
const noteId = named('noteId', v.string());
const slidesId = named('slidesId', v.string());
const type = v.picklist(NOTE_COMPONENT_TYPES);
const text = v.optional(v.nullable(v.string()));
const filePath = named('filePath', v.string());
/** The `updated_hlc` of the row that the caller read; a row changed since fails with "SUMMARY_CONTENT_CONFLICT". */
const revision = named('updated_hlc', v.string());

const newComponent = columns({
  note_id: noteId,
  component_type: type,
  title: v.string(),
  content_text: text,
  metadata: text,
  display_order: v.optional(v.number()),
  file_inode: text,
  file_ref_id: text,
  user_id: text,
});
export type NewNoteComponent = v.InferInput<typeof newComponent>;

const updates = columns({
  title: v.optional(v.string()),
  content_text: text,
  metadata: text,
  display_order: v.optional(v.number()),
  file_inode: text,
  file_ref_id: text,
});
export type NoteComponentUpdates = v.InferInput<typeof updates>;

const summaryRequest = v.object({
  noteId,
  /** Which parts of the note the summary is made from. */
  contexts: v.object(v.entriesFromList(SUMMARY_SOURCES, v.boolean())),
  customPrompt: v.optional(v.string()),
  additionalInstruction: v.optional(v.string()),
  /** The name of a language. */
  outputLanguage: v.optional(v.string()),
  detailed: v.optional(v.literal(true)),
});
export type SummaryRequest = v.InferInput<typeof summaryRequest>;

const audioFile = v.object({
  noteId: v.optional(noteId),
  fileName: v.string(),
  fileData: bytes,
  createNewNote: v.optional(v.boolean()),
});
export type AudioFileUpload = v.InferInput<typeof audioFile>;

const annotatedPdf = v.object({
  noteId,
  componentId: id,
  fileData: bytes,
  uploadImmediately: v.optional(v.boolean()),
});

export interface SlideTextRecognition {
  languageUnavailable?: boolean;
  skippedWhileRecording?: boolean;
  unavailableLanguage?: string;
}

type ComponentInFolder = NoteComponentRow & { note_title: string | null; folder_name: string };
export type AudioUploadResult =
  { success: true; noteId: string; filePath: string; component: NoteComponentRow } | FailureAnswer;

export const noteComponents = accountDomain<NoteComponentsEvents>().operations({
  create: operation([newComponent]).answers<NoteComponentRow | null>({ lastSave: true }),
  /** The path must lie in the account's storage folders or come from a dialog or a drop. */
  createWithFile: operation([newComponent, v.optional(filePath)]).answers<NoteComponentRow | null>(),
  getById: operation([id]).answers<NoteComponentRow | null>(),
  getByNoteId: operation([noteId]).answers<NoteComponent[]>(),
  getByType: operation([noteId, type]).answers<NoteComponentRow[]>(),
  getRevisions: operation([noteId]).answers<NoteComponentRevision[]>(),
  getAll: operation([]).answers<ComponentInFolder[]>(),
  search: operation([named('query', v.string())]).answers<ComponentInFolder[]>(),
  update: operation([id, updates, v.optional(revision)]).answers<NoteComponentRow | null>({ lastSave: true }),
  /**
   * An `update` whose answer doesn't bring the text back: long ones are saved several times a second. With the text that
   * the writer knew before, what others wrote since stays; only then the answer holds the text.
   */
  saveText: operation([id, v.string(), v.optional(v.string())]).answers<SavedComponentText | null>({
    lastSave: true,
    insideOnly: true,
  }),
  getContentHistory: operation([id]).answers<NoteContentVersion[]>(),
  getMarkdown: operation([id]).answers<{ markdown: string; updated_hlc: string }>(),
  /** Takes the markdown and the revision that the caller read. */
  writeMarkdown: operation([
    id,
    named('markdown', unchecked<string>()),
    named('updated_hlc', unchecked<string>()),
  ]).answers<NoteComponentRow>({
    lastSave: true,
  }),
  updateFile: operation([id, filePath]).answers<NoteComponentRow | null>(),
  delete: operation([id]).answers<boolean>(),
  deleteAll: operation([noteId]).answers<boolean>({ insideOnly: true }),
  /** Into the same note unless another one is named. */
  duplicate: operation([id, v.optional(noteId)]).answers<NoteComponentRow | null>(),
  getStats: operation([]).answers<NoteComponentStats>(),
  checkFileExists: operation([id]).answers<boolean>(),
  cleanupBrokenFileLinks: operation([]).answers<number>(),

  saveSlidesFile: operation([v.object({ noteId, fileName: v.string(), fileData: bytes })]).answers<
    { success: true; filePath: string; component: NoteComponentRow } | FailureAnswer
  >(),
  getSlidesText: operation([
    noteId,
    v.optional(slidesId),
    v.optional(v.object({ recognizeImagePages: v.optional(v.boolean()) })),
  ]).answers<
    ({ success: true; text: string } & SlideTextRecognition) | (FailureAnswer & SlideTextRecognition)
  >(),
  getSlidesPath: operation([noteId]).answers<
    { success: true; filePath?: string; component: NoteComponent } | FailureAnswer
  >(),
  saveAudioFile: operation([audioFile]).answers<AudioUploadResult>(),
  readSlidesFile: operation([noteId, v.optional(slidesId)]).answers<
    { success: true; fileData: Uint8Array; component: NoteComponent } | FailureAnswer
  >({ answersBytes: true }),
  saveAnnotatedPdf: operation([annotatedPdf]).answers<{ success: true } | FailureAnswer>({ lastSave: true }),
  exportSlidesFile: operation([noteId, slidesId]).answers<{ success: true; canceled?: true } | FailureAnswer>(
    {
      windowOnly: true,
    },
  ),

  /** Starts a summary and answers at once; its text comes as events. */
  streamSummary: operation([summaryRequest]).answers<SummaryStartResult>(),
  dismissSummaryNotification: operation([unchecked<string>()]).answers<void>(),
});

export interface NoteComponentsEvents extends SummaryStreamEvents {
  /** Only to the window that sent the file. */
  audioUploadProgress: { accountId: string | null; noteId: string; progress: number };
  /** The recording or the slides are on this device now, or are others than before: another device has sent them. */
  fileArrived: { accountId: string; noteId: string; componentId: string };
}

/** The interface's word for "slide". */
const slideWord = named('slideWord', v.string());

export const slideMemos = screenDomain().operations({
  hasMemos: operation([noteId, slidesId]).answers<boolean>(),
  moveIntoNoteMemo: operation([noteId, slidesId, slideWord]).answers<{ success: true }>(),
  deleteForSlides: operation([noteId, slidesId]).answers<{ success: true }>(),
});
