/*
 * Puts together the PDF view with its toolbar, thumbnails, find bar, annotation tools and an
 * optional comment layer, and keeps annotations flowing into the file. The viewer hook owns the
 * document and its state, while the saving hook owns one autosave for the component's whole life.
 * They need each other: the viewer takes the saving callbacks, and the saving part is then
 * connected to the viewer's controller during the same render. Effects report the page, answer
 * page requests and let saved or newer versions be shown at the right moment.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type ReactNode, type RefObject, useEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { usePendingSave } from '#renderer/documents/pending-saves.ts';
import { safeLinkAddress } from '#renderer/editor/safe-address.ts';
import { useSearchShortcut } from '#renderer/foundation/find/find-shortcut.ts';
import { cn } from '#renderer/kit/class-names.ts';
import {
  isBeingSaved,
  onNewerPdf,
  onPdfSaved,
  rememberClosing,
  retryUnsavedPdf,
  type SlidesPlace,
  writeAnnotatedPdf,
} from './annotated-pdfs.ts';
import { AnnotationAutosave, type AnnotationSaveStatus } from './annotation-save.ts';
import { CURSOR } from './annotation-tools.ts';
import type { PageRequest } from './loaded-slides.ts';
import { PdfAnnotationToolbar } from './pdf-annotation-toolbar.tsx';
import { PdfThumbnailSidebar } from './pdf-thumbnail-sidebar.tsx';
import { PdfFindBar } from './toolbar/pdf-find-bar.tsx';
import { PdfToolbar } from './toolbar/pdf-toolbar.tsx';
import './pdf-viewer.css';
import { getImagesPathCached } from './toolkit-files.ts';
import { offerToSaveAgain } from './unsaved-pdf-notice.tsx';
import { usePdfViewer } from './use-pdf-viewer.ts';
import type { PdfViewerController } from './viewer-controller.ts';
import { useOthersLeftAlone, useViewerKeys } from './viewer-keys.ts';

/** Where a layer over the pages has its place: it listens to the bus for pages that were drawn. */
export interface CommentLayerPlace {
  eventBusRef: RefObject<PdfViewerController['bus']>;
  viewerDivRef: RefObject<HTMLDivElement | null>;
  isDocumentLoaded: boolean;
  /**
   * The layer is rendered whether this is on or off, so it has to look here before it takes clicks
   * for comments.
   */
  commentMode: boolean;
}

export interface PdfViewerProps {
  /** The PDF to show; none while it is being read. */
  pdfData: Uint8Array | undefined;
  /** Where it belongs. Its annotations are saved there, also after another PDF has taken its place. */
  place: SlidesPlace | undefined;
  /** Hidden, it takes no keys. */
  isVisible?: boolean;
  /**
   * Compared by identity: asking for the same page a second time takes a new object.
   */
  requestedPage?: PageRequest | null | undefined;
  /**
   * Called only once a document is loaded, so a page number from before that is not reported.
   */
  onCurrentPageChange?: ((page: number) => void) | undefined;
  /** Pages with a memo of their own. */
  memoPages?: ReadonlySet<number> | undefined;
  /** Comments on the pages; without them there is no comment tool. */
  commentLayer?: ((place: CommentLayerPlace) => ReactNode) | undefined;
}

/**
 * One shared set, since a new one on each render would defeat the memo of the thumbnail sidebar.
 */
const NO_PAGES: ReadonlySet<number> = new Set();

/** Shows a PDF to read, mark, write and draw on. */
export function PdfViewer(props: PdfViewerProps) {
  const {
    pdfData,
    place,
    isVisible = true,
    requestedPage,
    onCurrentPageChange,
    memoPages = NO_PAGES,
  } = props;
  const { t } = useTranslation('slideViewer');
  const imagesPath = useImagesPath();
  const area = useRef<HTMLDivElement>(null);
  const [commentMode, setCommentMode] = useState(false);
  const [hasThumbnails, setThumbnails] = useState(false);
  const [isFinding, setFinding] = useState(false);
  const saving = useAnnotationSaving(props, commentMode);
  const { state, actions, controller, containerRef, viewerDivRef, eventBusRef } = usePdfViewer({
    pdfData,
    imagesPath,
    callbacks: saving.callbacks,
    documentKey: place?.componentId,
  });
  // Closes the circle: the callbacks went into usePdfViewer before its controller existed. Until
  // this call the saving part has no viewer and falls back to answers such as null or undefined.
  saving.connect(controller);
  usePendingSave(saving.saveNow);

  const { annotationEditorMode: tool, currentPage, isDocumentLoaded } = state;
  // Gates the keys, search, toolbar, thumbnails and annotation tools together, so a document that
  // failed to load offers none of them.
  const isOpen = isDocumentLoaded && !state.loadError;
  useEffect(() => {
    // Comment mode counts as being in use, so reopening the saved file may have waited for its
    // end. The saving object is new with each status, so this is also tried after every change of
    // status while comment mode is off.
    if (!commentMode) saving.reopenSaved();
  }, [commentMode, saving]);
  useEffect(() => {
    // Depends on the function rather than on the whole saving object, which would run it again
    // with each status.
    if (isDocumentLoaded) saving.showOpened();
  }, [isDocumentLoaded, saving.showOpened]);
  // The function it answers with is the cleanup that ends both subscriptions.
  useEffect(() => saving.followLaterSaves(), [saving.followLaterSaves]);
  useEffect(() => {
    if (isDocumentLoaded) onCurrentPageChange?.(currentPage);
  }, [currentPage, isDocumentLoaded, onCurrentPageChange]);
  const answered = useRef<PageRequest>(null);
  useEffect(() => {
    // Once: another PDF, or this one opened again, has a page of its own.
    if (!requestedPage || !isDocumentLoaded || answered.current === requestedPage) return;
    // A request for page 5 that comes early waits here until the document is loaded, then is noted
    // and carried out once. When the same document loads again, the same object is skipped and the
    // reader's place isn't overridden.
    answered.current = requestedPage;
    actions.setPage(requestedPage.page);
  }, [requestedPage, isDocumentLoaded, actions]);

  // Stays undefined without a comment layer, which tells the keys and the annotation toolbar that
  // there is nothing to toggle.
  const toggleCommentMode = props.commentLayer
    ? () => {
        // Entering comment mode puts the annotation tool away first, so that a click on a page
        // doesn't mean two things. Leaving it doesn't touch the tool.
        if (!commentMode) actions.setAnnotationEditorMode(CURSOR);
        setCommentMode(!commentMode);
      }
    : undefined;
  const clearCommentMode = () => setCommentMode(false);
  useViewerKeys({
    isEnabled: isVisible && pdfData !== undefined && isOpen,
    state,
    actions,
    toggleCommentMode,
    clearCommentMode,
  });
  useOthersLeftAlone(tool !== CURSOR, (node) => area.current?.contains(node) ?? false);

  // Clears the search along with the bar; hiding the bar alone would leave the search itself in
  // place.
  const closeFind = () => {
    setFinding(false);
    actions.clearFind();
  };
  const toggleFind = () => (isFinding ? closeFind() : setFinding(true));
  useSearchShortcut({ scope: area, toggle: toggleFind, close: closeFind, enabled: isVisible && isOpen });

  return (
    <div className="orvo-pdf-viewer flex min-h-0 flex-1 flex-col">
      <PdfToolbar
        state={state}
        actions={actions}
        place={place}
        isEnabled={isVisible && isOpen}
        hasThumbnails={hasThumbnails}
        onToggleThumbnails={() => setThumbnails(!hasThumbnails)}
        isFinding={isFinding}
        onToggleFind={toggleFind}
        saveStatus={saving.status}
        onSave={saving.saveNow}
      />
      <div className="flex min-h-0 flex-1">
        {hasThumbnails && isOpen && (
          <PdfThumbnailSidebar
            pdfDocument={state.pdfDocument}
            currentPage={currentPage}
            onPageClick={actions.setPage}
            memoPages={memoPages}
          />
        )}
        <div
          ref={area}
          className="orvo-pdf-area group/pdf relative min-w-0 flex-1 bg-muted"
          style={
            { '--orvo-text-box-placeholder': JSON.stringify(t('textBoxPlaceholder')) } as React.CSSProperties
          }
        >
          {isFinding && isOpen && <PdfFindBar state={state} actions={actions} onClose={closeFind} />}
          {/* Below the find bar, which would hide a match at the top. */}
          <div className={cn('absolute inset-x-0 bottom-0', isFinding && isOpen ? 'top-11' : 'top-0')}>
            <div
              ref={containerRef}
              // The window's language chooses letters of another width than those that texts are measured with.
              lang=""
              // biome-ignore lint/a11y/noNoninteractiveTabindex: it is scrolled by the keyboard
              tabIndex={0}
              className="absolute inset-0 overflow-auto outline-none"
              onClickCapture={openLink}
            >
              <div ref={viewerDivRef} className="pdfViewer" />
            </div>
          </div>
          {state.loadError && (
            <p
              role="alert"
              className="absolute inset-0 grid place-content-center text-muted-foreground text-sm"
            >
              {t('loadError')}
            </p>
          )}
          {props.commentLayer?.({ eventBusRef, viewerDivRef, isDocumentLoaded, commentMode })}
          {isOpen && (
            <PdfAnnotationToolbar
              state={state}
              actions={actions}
              viewerRef={area}
              commentMode={commentMode}
              onToggleCommentMode={toggleCommentMode}
              onClearCommentMode={clearCommentMode}
            />
          )}
        </div>
      </div>
    </div>
  );
}

function useImagesPath(): string | undefined {
  const [path, setPath] = useState<string>();
  // The void keeps the promise from becoming the effect's return value, which React expects to be
  // a cleanup function or nothing.
  useEffect(() => void getImagesPathCached().then(setPath), []);
  return path;
}

/** Links of a document to elsewhere open in the user's browser, not in this window. */
function openLink(event: React.MouseEvent): void {
  // A click often lands on an element inside the link, so the link is looked for upward from
  // there.
  const link = event.target instanceof Element && event.target.closest('a[href]');
  // Links within the document begin with # and are left to the viewer.
  if (!link || link.getAttribute('href')?.startsWith('#')) return;
  const url = new URL((link as HTMLAnchorElement).href, window.location.href);
  if (url.origin === window.location.origin) return;
  // Stopped before the address is checked: one that safeLinkAddress gives nothing for opens
  // nowhere, neither here nor in the browser.
  event.preventDefault();
  const address = safeLinkAddress(url.href);
  if (address) void api.app.openExternal(address);
}

/** The annotations' way into the file. */
function useAnnotationSaving({ place }: PdfViewerProps, commentMode: boolean) {
  const [status, setStatus] = useState<AnnotationSaveStatus>('idle');
  // The saving object below is built once and would otherwise see the comment mode of the first
  // render for good.
  const latest = useRef({ commentMode });
  latest.current = { commentMode };
  // Collects the place of each PDF this component has shown, by componentId. A save that ends
  // after the next PDF has arrived still finds where its own document belongs.
  const places = useRef(new Map<string, SlidesPlace>());
  if (place) places.current.set(place.componentId, place);

  // Built once with no dependencies, so the autosave keeps its state and the functions keep their
  // identity over all renders. Whatever changes has to be read through viewer, latest or places.
  const saving = useMemo(() => {
    let viewer: PdfViewerController | undefined;
    // Goes by the document's own key and not by the current place: while the props already name
    // the next PDF, the old document still leads to its own place.
    const placeOf = (document: PDFDocumentProxy) => places.current.get(viewer?.keyOf(document) ?? '');
    const autosave = new AnnotationAutosave<PDFDocumentProxy, SlidesPlace>({
      getDocument: () => viewer?.actions.getDocument() ?? null,
      placeOf,
      getHash: (document) => viewer?.actions.getAnnotationStorageHash(document) ?? '',
      savePdf: async (document) => viewer?.actions.savePdf(document),
      keepNewer: (document, bytes) => viewer?.newerPdfs.take(document, bytes),
      async write(...annotated) {
        await writeAnnotatedPdf(...annotated);
        // Reached only when the write succeeded; a failed write throws past it to the autosave,
        // and the newer version stays unconfirmed.
        viewer?.newerPdfs.confirm();
      },
      reload: async (bytes) => viewer?.actions.reloadDocument(bytes),
      // Asked at the time of the call. Either comment mode or the viewer's own work is enough to
      // count as use.
      isInUse: () => latest.current.commentMode || (viewer?.isInUse() ?? false),
      takeUnfinished: () => viewer?.takeUnfinished() ?? true,
      onStatus: setStatus,
    });
    // The place of the document that is open in the viewer, which can lag behind the place in the
    // props while another PDF loads.
    const placeOfOpen = () => {
      const document = viewer?.actions.getDocument();
      return document ? placeOf(document) : undefined;
    };
    // Answers nothing and logs a failure itself, so effects and callbacks can call it without
    // waiting.
    const reopenSaved = () =>
      void autosave
        .reopenSaved()
        .catch((error) => console.error('Failed to reopen the annotated PDF:', error));
    return {
      connect(controller: PdfViewerController) {
        viewer = controller;
      },
      callbacks: {
        onAnnotationChange: autosave.onAnnotationChange,
        onToolPutAway: reopenSaved,
        onBeforeDocumentUnload() {
          // Looked up first, while the document being closed is still the open one.
          const target = placeOfOpen();
          const save = autosave.flushAnnotationsBeforeUnload();
          if (!save || !target) return save;
          // This branch only adds the offer to save again. The caller gets the original promise
          // and still sees the failure.
          save.catch(() => offerToSaveAgain(target.componentId));
          rememberClosing(target.componentId, save);
          return save;
        },
      },
      /** All of it, also a text that still has the caret. Answers whether the file has it. */
      async saveNow(): Promise<boolean> {
        // Has to come before the flush, or a text that is still being typed would be missing from
        // what is saved.
        viewer?.finishEditing();
        // Taken before the first await, after which another PDF may be open.
        const target = placeOfOpen();
        try {
          await autosave.flushAnnotationsBeforeUnload();
          // The PDF may have been opened with drawings that its file doesn't have yet.
          if (target) await retryUnsavedPdf(target.componentId);
          return true;
        } catch (error) {
          console.error('Failed to save the annotations:', error);
          return false;
        }
      },
      reopenSaved,
      showOpened() {
        const target = placeOfOpen();
        // Passes on whether a save of this same PDF is still under way, for instance one begun
        // when it was last closed.
        if (target) autosave.showOpened(isBeingSaved(target.componentId));
      },
      followLaterSaves() {
        // Looks up the open document at each event, so one pair of subscriptions serves every PDF
        // shown in turn. With none open nothing matches and the event is ignored.
        const isOpen = (componentId: string) => componentId === placeOfOpen()?.componentId;
        const stops = [
          onPdfSaved((componentId) => {
            if (isOpen(componentId)) autosave.showSavedLater();
          }),
          onNewerPdf((componentId, bytes) => {
            if (!isOpen(componentId)) return;
            autosave
              .takeNewer(bytes)
              .catch((error) => console.error('Failed to show what was drawn elsewhere:', error));
          }),
        ];
        return () => {
          for (const stop of stops) stop();
        };
      },
    };
  }, []);
  // A new object only when the status changes; the functions in it stay the same ones, so effects
  // may depend on them singly.
  return useMemo(() => ({ ...saving, status }), [saving, status]);
}
