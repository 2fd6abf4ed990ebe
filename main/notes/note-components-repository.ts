/*
 * Defines the shapes in which note components, slide memos and files to be disposed of are passed
 * around, and a repository class bound to one data store. The constructor settles that store and
 * builds the file metadata repository on the same one, so both work on the same data. An error
 * type of its own lets callers tell remaining slide memos from other failures and carries the id
 * of the slides concerned.
 */
import type { DataStore } from '#main/database/data-store.ts';
import { getDataStore } from '#main/database/swappable-data-store.ts';
import type {
  NewNoteComponent,
  NoteComponent,
  NoteComponentRow,
  NoteComponentStats,
  NoteComponentType,
  NoteComponentUpdates,
} from '#shared/note-component.ts';
import type { FileDisposalOptions } from './file-disposal.ts';
import { FileMetadataRepository } from './file-metadata-repository.ts';

/**
 * One entry for each inode; the path is optional, so a reader of the plan must cope with an inode
 * alone.
 */
export type FileDisposalPlan = { inode: string; filePath?: string }[];

/** What the writer read; a row changed since then fails the write with "SUMMARY_CONTENT_CONFLICT". */
export interface ExpectedComponent {
  /**
   * Null and absent are different here. Null is a value that was read, an empty column; a field
   * left out says nothing about what the row held.
   */
  readonly contentText?: string | null;
  readonly metadata?: string | null;
  readonly updatedHlc?: string;
}

/**
 * Id and text travel together, so a memo can be compared with the text it had when it was read and
 * not only be found by its id.
 */
export interface SlideMemoAsRead {
  readonly id: string;
  readonly contentText: string | null;
}

/**
 * A note may lack a title, so `note_title` can be null, while `folder_name` must be filled in for
 * each row.
 */
export type NoteComponentInFolder = NoteComponentRow & { note_title: string | null; folder_name: string };

/**
 * A null `content_text` on slides or a transcript does not mean that they are empty, since the
 * text is given for meeting notes only. The type must be looked at first.
 */
export interface StudySourceRow {
  note_id: string;
  component_type: 'slides' | 'meeting_notes' | 'transcript';
  /** Filled for `meeting_notes` only. */
  content_text: string | null;
}

/** Slides stay while one of their memos holds text. */
export class SlideMemosRemainError extends Error {
  /**
   * Kept as a field of its own so that a handler need not take the id out of the message.
   */
  readonly slidesComponentId: string;

  constructor(slidesComponentId: string) {
    super(`Slide memos remain on slides ${slidesComponentId}`);
    // Without this line the name would be the inherited `Error`, and logs would not show which
    // kind it is.
    this.name = 'SlideMemosRemainError';
    this.slidesComponentId = slidesComponentId;
  }
}

export class NoteComponentsRepository {
  readonly store: DataStore;
  readonly fileMetadata: FileMetadataRepository;

  /**
   * The default is evaluated at each construction, not when the module loads. An instance keeps
   * the store it got then, even if `getDataStore` would later return another one; pass a store to
   * tie the repository to a certain library.
   */
  constructor(store: DataStore = getDataStore()) {
    this.store = store;
    this.fileMetadata = new FileMetadataRepository(store);
  }

  createsSyncedFileRef(_type: string): boolean {
    throw new Error('not written yet');
  }

  fileRefKindForComponentType(_type: string): string {
    throw new Error('not written yet');
  }

  async buildFileDisposalPlan(
    _components: readonly Pick<NoteComponentRow, 'file_inode'>[],
  ): Promise<FileDisposalPlan> {
    throw new Error('not written yet');
  }

  async ensureFileRefForFile(
    _componentType: string,
    _fileInode: string,
    _noteId: string,
    _userId: string | null,
    _store: DataStore = this.store,
  ): Promise<string> {
    throw new Error('not written yet');
  }

  async tombstoneFileRefIfUnreferenced(_fileRefId: string | null): Promise<void> {
    throw new Error('not written yet');
  }

  async createNoteComponent(_component: NewNoteComponent): Promise<NoteComponentRow | null> {
    throw new Error('not written yet');
  }

  async createNoteComponentWithFile(
    _component: NewNoteComponent,
    _filePath?: string,
  ): Promise<NoteComponentRow | null> {
    throw new Error('not written yet');
  }

  async getFileRefForShare(_fileRefId: string): Promise<{
    original_name: string | null;
    size_bytes: number | null;
    r2_key: string;
    mime_type: string | null;
  } | null> {
    throw new Error('not written yet');
  }

  async getNoteComponentById(_id: string): Promise<NoteComponentRow | null> {
    throw new Error('not written yet');
  }

  async getFileReferenceCount(_inode: string): Promise<number> {
    throw new Error('not written yet');
  }

  async getNoteComponentsByNoteId(_noteId: string): Promise<NoteComponent[]> {
    throw new Error('not written yet');
  }

  async getNoteComponentsByType(_noteId: string, _type: NoteComponentType): Promise<NoteComponentRow[]> {
    throw new Error('not written yet');
  }

  async getNoteIdsWithTranscript(): Promise<string[]> {
    throw new Error('not written yet');
  }

  async getNoteIdsWithSlides(): Promise<string[]> {
    throw new Error('not written yet');
  }

  async getStudySourceRows(): Promise<StudySourceRow[]> {
    throw new Error('not written yet');
  }

  async getAllNoteComponents(): Promise<NoteComponentInFolder[]> {
    throw new Error('not written yet');
  }

  async searchNoteComponents(_query: string): Promise<NoteComponentInFolder[]> {
    throw new Error('not written yet');
  }

  async updateNoteComponent(
    _id: string,
    _updates: NoteComponentUpdates,
    _expected?: ExpectedComponent,
  ): Promise<NoteComponentRow | null> {
    throw new Error('not written yet');
  }

  async updateNoteComponentFile(_id: string, _newFilePath: string): Promise<NoteComponentRow | null> {
    throw new Error('not written yet');
  }

  /** Slides with a memo that holds text fail with `SlideMemosRemainError`. */
  async deleteNoteComponent(_id: string, _options: FileDisposalOptions = {}): Promise<boolean> {
    throw new Error('not written yet');
  }

  async slidesDependentsOrRefuse(_slides: Pick<NoteComponentRow, 'id' | 'note_id'>): Promise<{
    slideCommentIds: string[];
    emptySlideMemos: SlideMemoAsRead[];
  }> {
    throw new Error('not written yet');
  }

  async deleteAllNoteComponents(_noteId: string, _options: FileDisposalOptions = {}): Promise<boolean> {
    throw new Error('not written yet');
  }

  async deleteSlideMemos(_memos: readonly SlideMemoAsRead[]): Promise<void> {
    throw new Error('not written yet');
  }

  async duplicateNoteComponent(
    _id: string,
    _targetNoteId?: string,
    _overrides?: { metadata?: string | null },
  ): Promise<NoteComponentRow | null> {
    throw new Error('not written yet');
  }

  async getNoteComponentStats(): Promise<NoteComponentStats> {
    throw new Error('not written yet');
  }

  getMimeTypeFromExtension(_extension: string): string {
    throw new Error('not written yet');
  }

  async checkFileExists(_id: string): Promise<boolean> {
    throw new Error('not written yet');
  }

  async cleanupBrokenFileLinks(): Promise<number> {
    throw new Error('not written yet');
  }
}
