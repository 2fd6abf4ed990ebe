/*
 * Owns one page viewer of the toolkit: builds it, opens and closes documents in it, and turns its
 * events into a state that the interface subscribes to. build has to finish before a document can
 * be opened. Commands go from `actions` to the viewer, and what comes of them returns mostly as
 * bus events that end in #set. Opening, closing and teardown can overlap, so the code compares
 * turn numbers and captured references after it has waited. Changes of tool run through a
 * ToolSwitch, which waits for the toolkit's confirmation.
 */
import type { PDFDocumentProxy, PDFWorker } from 'pdfjs-dist';
import { AnnotationEditors } from './annotation-editors.ts';
import { type AnnotationTool, CURSOR, FREE_TEXT } from './annotation-tools.ts';
import { endStrokeAnywhere } from './end-stroke-anywhere.ts';
import { keepFitted } from './keep-fitted.ts';
import { letFocusGo } from './let-focus-go.ts';
import { NewerPdfs } from './newer-pdf.ts';
import { closePdf, openPdf } from './open-pdf.ts';
import { COMMENT_LAYER_CLASS } from './page-overlay.ts';
import { returnPdfWorker, takePdfWorker } from './pdf-workers.ts';
import { drawCurtain } from './reload-curtain.ts';
import { lastPageStorageKey, readLastPage, readStoredTextFontSize } from './remembered.ts';
import { ToolSwitch } from './tool-switch.ts';
import { ensurePdfWorker } from './toolkit-files.ts';
import { makeViewerParts, type ViewerParts } from './viewer-parts.ts';
import {
  CONTINUOUS,
  NO_DOCUMENT,
  type PageScrollMode,
  type PdfViewerActions,
  type PdfViewerState,
} from './viewer-state.ts';

/**
 * Zooming out divides by the same factor, so a step in and a step out cancel each other.
 */
const ZOOM_STEP = 1.1;
/** Until the wheel rests, the drawn pages are only stretched. */
const REDRAW_DELAY_MS = 200;
/**
 * The shortest time between two updates of the page shown while the user scrolls.
 */
const PAGE_PACE_MS = 150;

export interface PdfViewerCallbacks {
  /** An annotation may have changed. */
  onAnnotationChange?: () => void;
  /**
   * Called when the toolkit confirms the cursor and that is also the tool wanted.
   */
  onToolPutAway?: () => void;
  /** A save to wait for before a document goes. */
  onBeforeDocumentUnload?: () => Promise<unknown> | undefined;
}

/**
 * Shared by loading and unloading; unloading doesn't look at isCancelled.
 */
interface LoadOptions {
  preserveView?: boolean;
  flushPendingSave?: boolean;
  isCancelled?: () => boolean;
}

interface ToolRequest {
  editId?: string | null;
  mustEnterInEditMode?: boolean;
}

/**
 * The counts may be missing from an event; the last known ones then stay.
 */
interface FindCounts {
  matchesCount?: { current: number; total: number };
}

/** Drives the toolkit's page viewer, and keeps what the toolbars show of it. */
export class PdfViewerController {
  /**
   * Can be replaced at any time, so it is read at the moment of each call and never captured.
   */
  callbacks: PdfViewerCallbacks = {};
  readonly newerPdfs = new NewerPdfs();
  /**
   * The key for the next document that is opened afresh. The open one keeps its own in #loadedKey,
   * as this may already have moved on.
   */
  documentKey: string | undefined;
  /**
   * Replaced as a whole and never changed in place: subscribers notice a change by the new object.
   */
  state: PdfViewerState = {
    ...NO_DOCUMENT,
    currentScale: 1,
    currentScaleValue: 'auto',
    scrollMode: CONTINUOUS,
    textFontSize: readStoredTextFontSize(),
  };
  readonly #listeners = new Set<() => void>();
  /**
   * Lets a document's key be found after #loadedKey has been cleared. Weak, so it doesn't keep
   * closed documents in memory.
   */
  readonly #keys = new WeakMap<PDFDocumentProxy, string>();
  /**
   * Setting the property is only the request. The answer arrives as "annotationeditormodechanged"
   * and is passed to confirm.
   */
  readonly #tools = new ToolSwitch<ToolRequest>((mode, request) => {
    if (!this.#parts) return;
    // The type has only what the property answers.
    (this.#parts.viewer as { annotationEditorMode: unknown }).annotationEditorMode = { mode, ...request };
  });
  /**
   * Null before build has finished and after teardown, so whatever uses it has to check.
   */
  #parts: ViewerParts | null = null;
  #container: HTMLElement | null = null;
  #editors: AnnotationEditors | null = null;
  #worker: PDFWorker | null = null;
  #document: PDFDocumentProxy | null = null;
  /**
   * Undefined while nothing is open, which also keeps page changes from being stored under the
   * wrong document.
   */
  #loadedKey: string | undefined;
  /** Counts what was opened or closed: only the last counts, however long an earlier one takes. */
  #turn = 0;
  /** Takes away the picture of pages that are being opened again. */
  #openCurtain = () => {};
  /**
   * True when the text tool was chosen through the actions, false when it came on to edit one
   * annotation.
   */
  #isTextToolPinned = false;
  #isPointerDown = false;
  /**
   * The page last reported by the toolkit; state.currentPage may lag behind it.
   */
  #passingPage = 1;
  #pageTimer: ReturnType<typeof setTimeout> | undefined;

  get bus() {
    return this.#parts?.bus ?? null;
  }

  /**
   * An arrow function, like getState, because both are handed over without their object.
   */
  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  getState = () => this.state;

  /**
   * Without a real change, the state object stays the same and no listener is called.
   */
  #set(change: Partial<PdfViewerState>): void {
    const names = Object.keys(change) as (keyof PdfViewerState)[];
    if (names.every((name) => this.state[name] === change[name])) return;
    this.state = { ...this.state, ...change };
    for (const listener of this.#listeners) listener();
  }

  /** Makes the viewer in its two elements; `onReady` isn't called once the answer has been. */
  build(
    container: HTMLDivElement,
    pages: HTMLDivElement,
    imagesPath: string,
    onReady: (isReady: boolean) => void,
  ): () => void {
    // One signal ends this build: it stops a build that still waits for the worker and removes the
    // listeners.
    const ending = new AbortController();
    const make = async () => {
      await ensurePdfWorker();
      // The elements may have been taken away during the wait; nothing has been taken or made yet,
      // so there is nothing to undo.
      if (ending.signal.aborted) return;
      this.#worker = takePdfWorker();
      this.#container = container;
      this.#parts = makeViewerParts(container, pages, imagesPath, ending.signal);
      // Before onReady, which lets a document be opened: its first events must already find their
      // listeners.
      this.#listen(container, this.#parts, ending.signal);
      onReady(true);
    };
    make().catch((error) => console.error('Failed to build the PDF viewer:', error));
    return () => {
      onReady(false);
      // Begins at once: what is being written can only be read while the elements stand.
      const ended = this.#tearDown();
      // After the call above, whose synchronous part finishes the editing and detaches the
      // document, so the listeners are still there for that.
      ending.abort();
      ended.catch((error) => console.error('Failed to close the PDF viewer:', error));
    };
  }

  async #tearDown(): Promise<void> {
    // Captured before the wait, during which a new build may fill these fields with its own.
    const [parts, worker] = [this.#parts, this.#worker];
    await this.unloadCurrentDocument();
    parts?.viewer.cleanup();
    // Only after the document has been closed, since the document works through it.
    if (worker) returnPdfWorker(worker);
    // A newer build has taken over, and its parts must not be cleared.
    if (this.#parts !== parts) return;
    this.#parts = null;
    this.#editors = null;
    this.#worker = null;
    this.#container = null;
  }

  /**
   * Connects toolkit events and DOM events to the state. What is added here is bound to the
   * signal, so that aborting it removes the lot.
   */
  #listen(container: HTMLElement, { bus, viewer }: ViewerParts, signal: AbortSignal): void {
    const changed = () => this.callbacks.onAnnotationChange?.();
    this.#editors = new AnnotationEditors(bus, signal, {
      onChange: changed,
      showTextSize: (textFontSize) => this.#set({ textFontSize }),
    });
    const on = <Event>(name: string, listener: (event: Event) => void) => bus.on(name, listener, { signal });
    on<{ pageNumber: number }>('pagechanging', ({ pageNumber }) => this.#followPage(pageNumber));
    on<{ pagesCount: number }>('pagesloaded', ({ pagesCount }) =>
      this.#set({ numPages: pagesCount, isDocumentLoaded: true }),
    );
    // A named fit such as "page-width" is kept by its name; a free scale becomes text, so 1.25
    // gives "1.25".
    on<{ scale: number; presetValue?: string }>('scalechanging', ({ scale, presetValue }) =>
      this.#set({ currentScale: scale, currentScaleValue: presetValue ?? String(scale) }),
    );
    on<{ mode: AnnotationTool }>('annotationeditormodechanged', ({ mode }) => {
      // False means that the user has meanwhile chosen another tool, which confirm has just asked
      // for. The state already names that one, so it isn't set back.
      if (!this.#tools.confirm(mode)) return;
      this.#set({ annotationEditorMode: mode });
      if (mode === CURSOR) this.callbacks.onToolPutAway?.();
    });
    // The toolkit asks for the tool of an annotation that was pressed twice, or pressed with another tool.
    on<{ mode: AnnotationTool } & ToolRequest>(
      'switchannotationeditormode',
      ({ mode, editId, mustEnterInEditMode }) =>
        this.#edit(mode, { editId: editId ?? null, mustEnterInEditMode: mustEnterInEditMode === true }),
    );
    // Two events carry the counts, and both are needed: one as matches are found, the other as the
    // search changes its state.
    const count = ({ matchesCount }: FindCounts) => {
      if (!matchesCount) return;
      this.#set({ findMatchCount: matchesCount.total, findCurrentMatch: matchesCount.current });
    };
    on('updatefindmatchescount', count);
    on('updatefindcontrolstate', count);

    // Not passive, or preventDefault couldn't keep the browser from zooming the whole window.
    container.addEventListener('wheel', (event) => this.#zoomByWheel(event, viewer), {
      passive: false,
      signal,
    });
    container.addEventListener('click', (event) => this.#editSavedText(event), { signal });
    container.addEventListener(
      'input',
      ({ target }) => {
        changed();
        if (!(target instanceof HTMLInputElement) || target.type !== 'color') return;
        // Only the colour of a text box is remembered, not that of other annotations.
        if (target.closest('.freeTextEditor')) this.#editors?.rememberTextColor(target.value);
      },
      { signal },
    );
    // The toolkit doesn't tell of everything that is moved, drawn further or undone.
    const worked = () => {
      // May report a change where there was none; missing one would be worse, as it could go
      // unsaved.
      if (this.#tools.applied !== CURSOR) changed();
    };
    container.addEventListener('pointerdown', () => (this.#isPointerDown = true), { capture: true, signal });
    for (const name of ['pointerup', 'pointercancel'] as const) {
      // On the window, because the pointer may be released outside of the container. The flag
      // leaves out presses that began elsewhere.
      const release = () => {
        if (!this.#isPointerDown) return;
        this.#isPointerDown = false;
        worked();
      };
      // First of all: whoever drags something keeps the event to himself.
      window.addEventListener(name, release, { capture: true, signal });
    }
    window.addEventListener('keyup', worked, { signal });
    keepFitted(container, viewer, signal);
    endStrokeAnywhere(container, signal);
    letFocusGo(container, () => this.#finishStrokes(), signal);
  }

  /** While the user scrolls, pages pass many a second: what shows them, or what belongs to them, follows more calmly. */
  #followPage(page: number): void {
    this.#passingPage = page;
    // If pages 3, 4 and 5 pass within 150 ms, 3 is shown at once, 4 and 5 are only noted, and 5 is
    // shown when the timer ends.
    if (this.#pageTimer !== undefined) return;
    this.#showPage();
    this.#pageTimer = setTimeout(() => {
      this.#pageTimer = undefined;
      // Starts another interval if the page has moved on; otherwise the next event is shown
      // without delay.
      if (this.#passingPage !== this.state.currentPage) this.#followPage(this.#passingPage);
    }, PAGE_PACE_MS);
  }

  #showPage(): void {
    const page = this.#passingPage;
    this.#set({ currentPage: page });
    if (this.#loadedKey) localStorage.setItem(lastPageStorageKey(this.#loadedKey), String(page));
  }

  #zoomByWheel(event: WheelEvent, viewer: ViewerParts['viewer']): void {
    // A plain wheel is left to scroll.
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    // The origin counts from the container's corner: a pointer at 300 in a container that begins
    // at 100 gives 200. With it, the zoom centres on the pointer.
    const { left, top } = (event.currentTarget as HTMLElement).getBoundingClientRect();
    viewer.updateScale({
      scaleFactor: event.deltaY < 0 ? ZOOM_STEP : 1 / ZOOM_STEP,
      origin: [event.clientX - left, event.clientY - top],
      drawingDelay: REDRAW_DELAY_MS,
    });
  }

  /** A click on a text that is saved in the page opens it again. */
  #editSavedText({ target }: Event): void {
    // With another tool on, the click belongs to that tool.
    if (this.#tools.applied !== CURSOR || !(target instanceof Element)) return;
    const editId = target.closest('.freeTextAnnotation')?.getAttribute('data-annotation-id');
    if (editId) this.#edit(FREE_TEXT, { editId, mustEnterInEditMode: false });
  }

  /**
   * Asks even if the tool is already on, since the request names a particular annotation to open.
   */
  #edit(tool: AnnotationTool, request: ToolRequest): void {
    this.#isTextToolPinned = false;
    this.#tools.chooseAtOnce(tool, request);
  }

  /** Opens what the viewer should show. The answer supersedes it. */
  follow(pdfData: Uint8Array | undefined): () => void {
    let isCancelled = false;
    let opened: PDFDocumentProxy | undefined;
    const show = async () => {
      if (!pdfData) return this.unloadCurrentDocument();
      opened = await this.loadPdfDocument(pdfData, { isCancelled: () => isCancelled });
      // Cancelled while it was loading: the cleanup ran before `opened` was set, so closing falls
      // to this side.
      if (isCancelled) discard();
    };
    const discard = () => {
      // The current document is left alone; unloadCurrentDocument closes it once its save has
      // ended.
      if (opened && opened !== this.#document) void closePdf(opened);
    };
    show().catch((error) => {
      if (!isCancelled) console.error('Failed to load PDF document:', error);
    });
    return () => {
      isCancelled = true;
      discard();
    };
  }

  async loadPdfDocument(
    bytes: Uint8Array,
    { preserveView = false, flushPendingSave = true, isCancelled = () => false }: LoadOptions = {},
  ): Promise<PDFDocumentProxy | undefined> {
    // Captured so that a teardown or a new build during the waits below can be noticed.
    const parts = this.#parts;
    const worker = this.#worker;
    if (!parts || !worker) return undefined;
    const { viewer, links } = parts;
    // A reload stays with the open document's key, even if documentKey already names the next one.
    // This and the view below must be read before unloading, which clears them.
    const key = preserveView ? this.#loadedKey : this.documentKey;
    const scale = preserveView ? viewer.currentScaleValue : 'page-width';
    const page = preserveView ? viewer.currentPageNumber : readLastPage(key);
    const scrollMode = this.state.scrollMode;
    const place = preserveView ? this.#placeInPage(viewer) : undefined;
    const openCurtain = preserveView && this.#container ? drawCurtain(this.#container) : undefined;
    if (openCurtain) this.#openCurtain = openCurtain;

    const unloading = this.unloadCurrentDocument({ flushPendingSave, preserveView });
    // unloadCurrentDocument raises #turn before its first wait, so this is the number of this very
    // load. Read after the await, it could already be that of a later one.
    const turn = this.#turn;
    await unloading;
    const isGone = () => isCancelled() || this.#parts !== parts || this.#turn !== turn;
    if (isGone()) return undefined;
    try {
      const document = await openPdf(bytes, worker);
      // Overtaken while opening: this document never became the current one, so no one else would
      // close it.
      if (isGone()) {
        await closePdf(document);
        return undefined;
      }
      if (document.numPages === 0) {
        await closePdf(document);
        throw new Error('The PDF has no pages');
      }
      this.#document = document;
      this.#loadedKey = key;
      if (key) this.#keys.set(document, key);
      document.annotationStorage.onSetModified = (() => this.callbacks.onAnnotationChange?.()) as never;
      // Before the viewer draws: at another scale it would draw everything twice.
      const restore = () => {
        // The event comes later, when another document may already have taken this one's place.
        if (isGone() || this.#document !== document) return;
        this.#set({ pdfDocument: document });
        viewer.currentScaleValue = scale;
        if (scrollMode !== CONTINUOUS) viewer.scrollMode = scrollMode;
        // The new file may be shorter: a remembered page 12 of a document with 8 pages becomes 8.
        viewer.currentPageNumber = Math.min(page, document.numPages);
        // Last, because the place is measured from the top of the page set just before.
        if (place !== undefined) this.#scrollTo(viewer, place);
      };
      // Registered before setDocument, so that the event can't be missed.
      parts.bus.on('pagesinit', restore, { once: true });
      // One frame after the first page is drawn, so the picture doesn't give way to an empty page.
      if (openCurtain) parts.bus.on('pagerendered', () => requestAnimationFrame(openCurtain), { once: true });
      viewer.setDocument(document);
      links.setDocument(document);
      parts.finder.setDocument(document);
      return document;
    } catch (error) {
      openCurtain?.();
      // A load that was overtaken must not put its error over the newer document.
      if (isGone()) return undefined;
      console.error('Failed to load PDF document:', error);
      this.#set({
        ...NO_DOCUMENT,
        loadError: error instanceof Error ? error.message : String(error),
      });
      return undefined;
    }
  }

  /** How far the view stands below the top of its page. */
  #placeInPage(viewer: ViewerParts['viewer']): number | undefined {
    // Pages are numbered from 1, page views from 0.
    const page = viewer.getPageView(viewer.currentPageNumber - 1)?.div as HTMLElement | undefined;
    // With the page's top at 2000 and the view at 2300 this is 300, which #scrollTo adds to the
    // top of the page after the reload. Negative if the page begins further down.
    return page && this.#container ? this.#container.scrollTop - page.offsetTop : undefined;
  }

  #scrollTo(viewer: ViewerParts['viewer'], place: number): void {
    const page = viewer.getPageView(viewer.currentPageNumber - 1)?.div as HTMLElement | undefined;
    if (page && this.#container) this.#container.scrollTop = page.offsetTop + place;
  }

  /** The document stays alive, without its viewer, until its pending save has ended. */
  async unloadCurrentDocument({
    flushPendingSave = true,
    preserveView = false,
  }: LoadOptions = {}): Promise<void> {
    // Has to come before any await: loadPdfDocument reads the number right after this call.
    this.#turn++;
    const document = this.#document;
    // Before detaching, which takes away the pages that hold the open editors.
    if (flushPendingSave) this.finishEditing();
    this.#detach();
    // What is opened again in a moment stays in the toolbars, the thumbnails and the comments.
    if (preserveView) this.#resetTools();
    else {
      this.resetDocumentState();
      this.#openCurtain();
    }
    if (!document) return;
    try {
      // The save still needs the document, so closing waits for it. Without the flush, nothing is
      // waited for.
      if (flushPendingSave) await waitFor(this.callbacks.onBeforeDocumentUnload?.());
    } finally {
      document.annotationStorage.onSetModified = null;
      // Another unload may have closed it during the wait. Clearing the field before closing makes
      // sure that one of them does it.
      if (this.#document === document) {
        this.#document = null;
        await closePdf(document);
      }
    }
  }

  #detach(): void {
    // A page that was waiting for the timer is stored now, while #loadedKey still says where;
    // otherwise the last page before closing would be lost.
    if (this.#pageTimer !== undefined) {
      clearTimeout(this.#pageTimer);
      this.#pageTimer = undefined;
      this.#showPage();
    }
    this.#loadedKey = undefined;
    const none = null as never;
    this.#parts?.viewer.setDocument(none);
    this.#parts?.links.setDocument(none);
    this.#parts?.finder.setDocument(none);
  }

  resetDocumentState(): void {
    this.#resetTools();
    this.#set(NO_DOCUMENT);
  }

  #resetTools(): void {
    // Also forgets a request without an answer, which would otherwise hold back the first tool
    // chosen for the next document.
    this.#tools.reset();
    this.#isTextToolPinned = false;
    this.#set({ annotationEditorMode: CURSOR });
  }

  /** The key under which a document was opened. */
  keyOf(document: PDFDocumentProxy): string | undefined {
    return this.#keys.get(document);
  }

  /** What is drawn and written so far becomes part of the next save; false while the user is drawing. */
  takeUnfinished(): boolean {
    // A stroke in progress would be cut in two if it were finished here.
    if (this.#isPointerDown) return false;
    this.#finishStrokes();
    this.#editors?.takeWrittenText();
    return true;
  }

  #finishStrokes(): void {
    this.#editors?.finishStrokes(this.#document?.numPages ?? 0);
  }

  /** Also a text that still has the caret. */
  finishEditing(): void {
    this.#editors?.finish(this.#document?.numPages ?? 0);
  }

  /** The toolkit gives the focus back to an annotation whose page it draws anew, and with it the tool to the user. */
  #leaveAnnotation(): void {
    // Takes in the open work first, then moves the focus from the annotation to the container
    // without scrolling.
    this.takeUnfinished();
    if (window.document.activeElement?.closest('.annotationEditorLayer'))
      this.#container?.focus({ preventScroll: true });
  }

  /** Whether opening the document anew would take something out of the user's hands. */
  isInUse(): boolean {
    // The tool shown and the tool confirmed differ while a change is under way; both have to be
    // the cursor.
    if (this.#isPointerDown || this.state.annotationEditorMode !== CURSOR || this.#tools.applied !== CURSOR)
      return true;
    if (this.state.findMatchCount > 0) return true;
    // A comment that is being written goes with its page.
    if (this.#container?.querySelector(`.${COMMENT_LAYER_CLASS} [data-state="open"]`)) return true;
    const isInPages = (node: Node | null) => !!node && !!this.#container?.contains(node);
    const selection = window.getSelection();
    if (selection && !selection.isCollapsed && isInPages(selection.anchorNode)) return true;
    const focused = window.document.activeElement;
    // Focus on the container itself doesn't count, as #leaveAnnotation puts it there. Within the
    // pages only form fields do.
    return focused !== this.#container && isInPages(focused) && !!focused?.matches('input, textarea, select');
  }

  readonly actions: PdfViewerActions = {
    // A page out of range is ignored, not limited; with no document, numPages leaves no valid
    // page.
    setPage: (page) => {
      if (this.#parts && page >= 1 && page <= this.state.numPages)
        this.#parts.viewer.currentPageNumber = page;
    },
    nextPage: () => void this.#parts?.viewer.nextPage(),
    previousPage: () => void this.#parts?.viewer.previousPage(),
    zoomIn: () => this.#parts?.viewer.updateScale({ scaleFactor: ZOOM_STEP }),
    zoomOut: () => this.#parts?.viewer.updateScale({ scaleFactor: 1 / ZOOM_STEP }),
    setScaleValue: (value) => {
      if (this.#parts) this.#parts.viewer.currentScaleValue = value;
    },
    setScrollMode: (scrollMode: PageScrollMode) => {
      if (!this.#parts) return;
      this.#parts.viewer.scrollMode = scrollMode;
      // Set here directly; loadPdfDocument reads it to give the next document the same mode.
      this.#set({ scrollMode });
    },
    setAnnotationEditorMode: (tool) => {
      this.#isTextToolPinned = tool === FREE_TEXT;
      // Before the tool changes, so that unfinished strokes and text are still taken in.
      if (tool === CURSOR) this.#leaveAnnotation();
      // The toolbar shows the choice at once, ahead of the toolkit's confirmation.
      this.#set({ annotationEditorMode: tool });
      if (this.#parts) this.#tools.choose(tool);
    },
    setTextFontSize: (size) => this.#editors?.setTextSize(size),
    isTextToolPinned: () => this.#isTextToolPinned,
    moveSelectedTextBox: (dx, dy) => this.#editors?.moveSelected(dx, dy),
    // An empty type starts a new search; "again" moves to the next match, or to the previous one
    // with findPrevious.
    find: (query, { type = '', caseSensitive = false, highlightAll = true, findPrevious = false } = {}) =>
      this.bus?.dispatch('find', {
        source: this,
        type,
        query,
        caseSensitive,
        entireWord: false,
        highlightAll,
        findPrevious,
        matchDiacritics: false,
      }),
    clearFind: () => {
      this.bus?.dispatch('findbarclose', { source: this });
      // isInUse takes a match count above 0 as a search in progress, so it has to go back to 0.
      this.#set({ findMatchCount: 0, findCurrentMatch: 0 });
    },
    // Gives undefined both without a document and after a failure, so the caller has to check. A
    // document can be passed in to save one that is no longer current.
    savePdf: async (document = this.#document) => {
      try {
        return document ? await this.newerPdfs.save(document) : undefined;
      } catch (error) {
        console.error('Failed to save PDF:', error);
        return undefined;
      }
    },
    reloadDocument: async (bytes) => {
      // Neither finishes open editing nor waits for a save, so a caller that wants to keep
      // unfinished work calls takeUnfinished first.
      await this.loadPdfDocument(bytes, { flushPendingSave: false, preserveView: true });
    },
    getDocument: () => this.#document,
    // Compare two results to see whether the annotations have changed in between; empty without a
    // document.
    getAnnotationStorageHash: (document = this.#document) =>
      document?.annotationStorage.serializable.hash ?? '',
  };
}

/**
 * Never rejects: a failed save is logged, and the document is closed all the same.
 */
async function waitFor(save: Promise<unknown> | undefined): Promise<void> {
  try {
    await save;
  } catch (error) {
    console.error('Failed to save the annotations before the PDF was closed:', error);
  }
}
