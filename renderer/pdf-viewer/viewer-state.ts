import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type AnnotationTool, CURSOR } from './annotation-tools.ts';

/** The toolkit's numbers for how pages follow each other. */
export const CONTINUOUS = 0;
export const SINGLE_PAGE = 3;
export type PageScrollMode = typeof CONTINUOUS | typeof SINGLE_PAGE;

/** What the toolbars show. */
export interface PdfViewerState {
  /** From 1. */
  readonly currentPage: number;
  readonly numPages: number;
  readonly currentScale: number;
  /** A preset's name, else the factor as a text. */
  readonly currentScaleValue: string;
  readonly scrollMode: PageScrollMode;
  readonly annotationEditorMode: AnnotationTool;
  readonly textFontSize: number;
  readonly isDocumentLoaded: boolean;
  /** Changes when the same PDF is opened again. */
  readonly pdfDocument: PDFDocumentProxy | null;
  readonly loadError?: string | undefined;
  readonly findMatchCount: number;
  readonly findCurrentMatch: number;
}

export const NO_DOCUMENT = {
  currentPage: 1,
  numPages: 0,
  annotationEditorMode: CURSOR,
  isDocumentLoaded: false,
  pdfDocument: null,
  loadError: undefined,
  findMatchCount: 0,
  findCurrentMatch: 0,
} satisfies Partial<PdfViewerState>;

export interface FindOptions {
  /** Empty for a new search, "again" for the next match of the same. */
  type?: '' | 'again';
  caseSensitive?: boolean;
  highlightAll?: boolean;
  findPrevious?: boolean;
}

export interface PdfViewerActions {
  setPage(page: number): void;
  nextPage(): void;
  previousPage(): void;
  zoomIn(): void;
  zoomOut(): void;
  setScaleValue(value: string): void;
  setScrollMode(mode: PageScrollMode): void;
  setAnnotationEditorMode(tool: AnnotationTool): void;
  setTextFontSize(size: number): void;
  /** Chosen by the user, not just entered by a click on a text. */
  isTextToolPinned(): boolean;
  moveSelectedTextBox(dx: number, dy: number): void;
  find(query: string, options?: FindOptions): void;
  clearFind(): void;
  savePdf(document?: PDFDocumentProxy | null): Promise<Uint8Array | undefined>;
  reloadDocument(bytes: Uint8Array): Promise<void>;
  getDocument(): PDFDocumentProxy | null;
  getAnnotationStorageHash(document?: PDFDocumentProxy | null): string;
}
