/*
 * Shows a note's PDFs as tabs with the chosen one in the viewer below, and lets the user add and
 * delete them. The list comes from a query; the active PDF is picked from it, and its bytes are
 * read separately. Once both are there, the parent hears which PDF is on screen, and hears null
 * when that no longer holds. An empty note, a failed read and the viewer each have their own view
 * under the header.
 */
import { useQuery } from '@tanstack/react-query';
import { FilePlus } from 'lucide-react';
import { lazy, type ReactNode, Suspense, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { TabSwitcher } from '#renderer/kit/tab-switcher.tsx';
import type { SlidesPlace } from '#renderer/pdf-viewer/annotated-pdfs.ts';
import type { LoadedSlides, PageRequest } from '#renderer/pdf-viewer/loaded-slides.ts';
import type { PdfViewerProps } from '#renderer/pdf-viewer/pdf-viewer.tsx';
import { ToolbarButton } from '#renderer/pdf-viewer/toolbar/toolbar-button.tsx';
import { AddPdfButton } from './add-pdf-button.tsx';
import { slidesRead } from './slides-read.ts';
import { useDeleteSlides } from './use-delete-slides.tsx';
import { usePdfBytes } from './use-pdf-bytes.ts';
import { SLIDES_FILE_ACCEPT, useSlidesUpload } from './use-slides-upload.ts';

/** The toolkit comes with it: a megabyte that only a note with slides needs. */
const PdfViewer = lazy(async () => ({
  default: (await import('#renderer/pdf-viewer/pdf-viewer.tsx')).PdfViewer,
}));

/**
 * Props that `SlideView` doesn't take out by name are spread on to `PdfViewer`, so a prop added
 * here reaches the viewer unless it is destructured there.
 */
export interface SlideViewProps {
  noteId: string;
  /** A row above the PDF, with the note's PDFs and `headerActions`. */
  showPdfHeader?: boolean;
  /** Where the window's own buttons lie over that row: "136px". */
  pdfHeaderLeftInset?: string | undefined;
  /**
   * Rendered at the right end of the header, and therefore not at all when `showPdfHeader` is
   * false.
   */
  headerActions?: ReactNode;
  /** From 1. */
  onCurrentPageChange?: (page: number) => void;
  /** Null while there is none on screen. */
  onSlidesLoaded?: (slides: LoadedSlides | null) => void;
  memoPages?: ReadonlySet<number>;
  /** A PDF's memos have become part of the note's memo. */
  onSlideMemosMigrated?: () => void;
  requestedPage?: PageRequest | null;
  commentLayer?: PdfViewerProps['commentLayer'];
}

/** The PDFs of a note, one of them on screen. */
export function SlideView({
  noteId,
  showPdfHeader = true,
  pdfHeaderLeftInset,
  headerActions,
  onSlidesLoaded,
  onSlideMemosMigrated,
  ...viewer
}: SlideViewProps) {
  const { t } = useTranslation('slideViewer');
  const accountId = useAccountId();
  // Undefined until the list is read. The message about an empty note waits for a list of length
  // 0, so it doesn't flash up during loading.
  const { data: all } = useQuery(slidesRead(accountId, noteId));
  // Id of a PDF to leave out although the list still has it; `useDeleteSlides` gets the setter. It
  // holds one id at a time.
  const [hidden, hide] = useState<string>();
  // Filtered before the active PDF is picked, so hiding the one on screen brings up another at
  // once.
  const slides = (all ?? []).filter(({ componentId }) => componentId !== hidden);
  const [active, choose] = useActiveSlides(slides);
  // Follows the active PDF; the id is undefined when the note has none.
  const { bytes, hasFailed } = usePdfBytes(accountId, noteId, active?.componentId);
  const { deleteSlides, confirmDialog } = useDeleteSlides({ noteId, hide, onSlideMemosMigrated });

  // Needs the bytes as well: a PDF that is chosen but still being read doesn't count as loaded.
  const shown = bytes && active;
  // Id and title are taken out as strings because the effect compares its dependencies by
  // identity. A new list with equal content then doesn't report the same PDF again.
  const componentId = shown?.componentId;
  const title = shown?.title;
  useEffect(() => {
    // Tests the title against undefined, as an empty title is still a loaded PDF. `onSlidesLoaded`
    // is a dependency too, so a callback that is new on each render would be called each time.
    onSlidesLoaded?.(componentId && title !== undefined ? { componentId, title } : null);
  }, [componentId, title, onSlidesLoaded]);

  // Set as soon as a PDF is active, so the viewer can get the place before the bytes.
  const place: SlidesPlace | undefined = active && { accountId, noteId, ...active };
  return (
    <section aria-label={t('title')} className="flex h-full min-h-0 flex-col bg-background">
      {showPdfHeader && (
        <header
          className="flex h-10 shrink-0 items-center gap-1 border-b px-2"
          style={{ paddingLeft: pdfHeaderLeftInset }}
        >
          <TabSwitcher
            variant="plain"
            className="min-w-0 overflow-x-auto [scrollbar-width:none]"
            tabs={slides.map((each) => ({
              key: each.componentId,
              label: each.title,
              closable: true,
              closeLabel: `${t('deleteSlide')}: ${each.title}`,
            }))}
            activeTab={active?.componentId ?? ''}
            onTabChange={choose}
            onTabClose={(id) => void deleteSlides(id)}
          />
          <AddPdf noteId={noteId} onAdded={choose} />
          <span className="flex-1" />
          {headerActions}
        </header>
      )}
      {all?.length === 0 ? (
        <div className="grid flex-1 place-content-center justify-items-center gap-3 text-muted-foreground text-sm">
          {t('noSlides')}
          <AddPdfButton noteId={noteId} />
        </div>
      ) : hasFailed ? (
        <p role="alert" className="grid flex-1 place-content-center text-muted-foreground text-sm">
          {t(active?.isHere === false ? 'notHereYet' : 'loadError')}
        </p>
      ) : (
        <Suspense fallback={<span className="flex-1" />}>
          <PdfViewer {...viewer} pdfData={bytes} place={place} />
        </Suspense>
      )}
      {confirmDialog}
    </section>
  );
}

/** The PDF that the user has chosen for as long as it is there, else the newest. */
function useActiveSlides<Slides extends LoadedSlides>(
  slides: readonly Slides[],
): [Slides | undefined, (componentId: string | undefined) => void] {
  // The user's choice, kept even while no PDF has that id. A PDF just added can thus be chosen
  // before the list contains it, and appears when it does.
  const [wanted, choose] = useState<string>();
  // The PDF shown most recently. With A and B and no choice made, B is shown as the last in the
  // list; when C arrives, B stays, and if B is deleted, C follows. It is set during rendering, and
  // the comparison of ids keeps that from looping.
  const [last, setLast] = useState<string>();
  const find = (id: string | undefined) => slides.find(({ componentId }) => componentId === id);
  const active = find(wanted) ?? find(last) ?? slides.at(-1);
  // One that is added elsewhere doesn't push it off the screen.
  if (active && active.componentId !== last) setLast(active.componentId);
  // Calling the setter with undefined drops the choice, and the PDF shown last stays.
  return [active, choose];
}

/**
 * The visible button stands in for a hidden file input and is disabled during an upload.
 * `SlideView` passes its setter as `onAdded`, so an id reported there becomes the chosen PDF.
 */
function AddPdf({ noteId, onAdded }: { noteId: string; onAdded: (componentId?: string) => void }) {
  const { t } = useTranslation('slideViewer');
  const { fileInputRef, isUploading, openFilePicker, handleFileChange } = useSlidesUpload(noteId, onAdded);
  return (
    <>
      <input ref={fileInputRef} type="file" accept={SLIDES_FILE_ACCEPT} onChange={handleFileChange} hidden />
      <ToolbarButton title={t('addPdf')} disabled={isUploading} onClick={openFilePicker}>
        {isUploading ? <Spinner className="size-4" /> : <FilePlus aria-hidden />}
      </ToolbarButton>
    </>
  );
}
