/** The parts of a note that can be shared, in the order in which they are offered. The cloud keeps their names. */
export const SHARE_COMPONENT_KEYS = [
  'transcript',
  'summary',
  'slides',
  'meeting_notes',
  'memo',
  'audio',
  'slideAnnotations',
] as const;
export type ShareComponentKey = (typeof SHARE_COMPONENT_KEYS)[number];
export type ShareComponentSelection = Record<ShareComponentKey, boolean>;

/** What is shared where nobody has chosen: neither the recording nor what is written on slides. */
export const DEFAULT_SHARE_SELECTION: ShareComponentSelection = {
  transcript: true,
  summary: true,
  slides: true,
  meeting_notes: true,
  memo: true,
  audio: false,
  slideAnnotations: false,
};

export const SHARE_VISIBILITIES = ['unlisted', 'public', 'private'] as const;
export type ShareVisibility = (typeof SHARE_VISIBILITIES)[number];

/** How every operation on shares says that it needs somebody who is signed in. */
export const SHARE_AUTH_ERROR = 'not_authenticated';

/** `synced`: only the cloud has the bytes. `missing`: nobody does, and only the name can be shared. */
export interface ShareableSlides {
  componentId: string;
  fileName: string;
  source: 'local' | 'synced' | 'missing';
  /** Of the user's own file, also where a tidier copy of it goes out. */
  sizeBytes?: number;
  fileRefId?: string;
}

export interface ShareableAudio {
  componentId: string;
  fileName: string;
  sizeBytes: number;
  durationSec: number | null;
}

export interface ShareableImage {
  /** Its file reference, by which texts name it. */
  id: string;
  mimeType: string;
  sizeBytes: number;
  source: 'local' | 'synced';
}

/** Absent for what stands on the first PDF of a note, 1 for the second, and so on. */
interface OnPdf {
  pdfIndex?: number;
  slideIndex: number;
}
export type SharedSlideMemo = OnPdf & { content: string };
export type SharedSlideComment = OnPdf & { text: string };

/** All of a note that could be shared. */
export interface ShareNoteData {
  noteId: string;
  noteTitle: string | null;
  components: {
    transcript: string | null;
    speakerNames: Record<string, string> | null;
    summary: string | null;
    slides: ShareableSlides | null;
    extraSlides: ShareableSlides[];
    meeting_notes: string | null;
    memo: string | null;
    audio: ShareableAudio | null;
    slideMemos: SharedSlideMemo[] | null;
    slideComments: SharedSlideComment[] | null;
    /** By their ids. */
    images: ShareableImage[];
  };
}

export type SharedSlides = { fileName: string } & ({ sizeBytes: number } | { fileMissing: true });

/** What the cloud is sent of a note. What isn't there isn't shared. */
export interface SharePayloadComponents {
  transcript?: string;
  speakerNames?: Record<string, string>;
  summary?: string;
  slides?: SharedSlides;
  extraSlides?: SharedSlides[];
  meeting_notes?: string;
  memo?: string;
  audio?: Omit<ShareableAudio, 'componentId'>;
  slideMemos?: SharedSlideMemo[];
  slideComments?: SharedSlideComment[];
  images?: Omit<ShareableImage, 'source'>[];
}

/** A link as the cloud has it. */
export interface ShareInfo {
  token: string;
  shareUrl: string;
  visibility: ShareVisibility;
  selectedComponents: ShareComponentSelection;
  noteTitle: string;
  /** Absent in links of earlier versions. */
  contentHash?: string;
  createdAt: string;
}

/** Files that didn't get there. The link works without them. */
export interface ShareUploadFailures {
  slidesUploadFailed: boolean;
  audioUploadFailed: boolean;
  imagesUploadFailed: boolean;
}

export interface ShareFailure {
  success: false;
  error: string;
  /** The cloud could not be asked; the error is no word of its own. */
  isConnectionLost?: true;
}

interface MadeShare extends ShareUploadFailures {
  success: true;
  shareToken: string;
  shareUrl: string;
  visibility: ShareVisibility;
}
export type ShareResult = (MadeShare & { contentHash: string }) | ShareFailure;
export type ShareUpdateResult = (MadeShare & { updatedAt: string }) | ShareFailure;

/** `error`: the cloud could not be asked, so there may well be a link. */
export interface FoundShare<Share> {
  exists: boolean;
  share: Share | null;
  error?: string;
}

export interface FolderShareInfo {
  folderShareToken: string;
  folderId: string;
  folderName: string;
  shareUrl: string;
  visibility: ShareVisibility;
  contentHash?: string;
  noteCount: number;
  createdAt: string;
  updatedAt?: string;
}

/** A folder in the list of what somebody shares. */
export interface ListedFolderShare {
  token: string;
  folderName: string;
  noteCount: number;
  shareUrl: string;
  visibility: ShareVisibility;
  createdAt: string;
}

export interface MyShares {
  shares: ShareInfo[];
  folders: ListedFolderShare[];
  error?: string;
}

export interface FolderShareProgress {
  rootFolderId: string;
  totalNotes: number;
  processedNotes: number;
  /** Absent once all are done. */
  currentNoteTitle?: string;
  accountId?: string | null;
}

export type FolderShareResult =
  | {
      success: true;
      folderShareToken: string;
      folderShareUrl?: string;
      visibility: ShareVisibility;
      totalNotes: number;
      sharedNotes: number;
      failedNoteIds?: string[];
      /** They hold nothing of what was chosen. */
      skippedNoteIds?: string[];
    }
  | ShareFailure;
