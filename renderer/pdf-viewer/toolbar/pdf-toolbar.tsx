/*
 * Draws the PDF viewer's toolbar and handles its keyboard shortcuts. The measured width decides
 * which of four items are buttons and which move into the menu; both forms are built from the same
 * item objects, so title, icon and action agree. Page and zoom controls read the viewer's state
 * and call its actions, and the result returns as new state. Text extraction and export sit in the
 * menu, and export waits for a successful save.
 */
import {
  ChevronLeft,
  ChevronRight,
  CircleAlert,
  CircleCheck,
  CircleDashed,
  Ellipsis,
  File,
  FileDown,
  Images,
  type LucideIcon,
  Maximize,
  Minus,
  Plus,
  Rows3,
  Save,
  ScanText,
  Search,
} from 'lucide-react';
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import type { SlidesPlace } from '../annotated-pdfs.ts';
import type { AnnotationSaveStatus } from '../annotation-save.ts';
import { isKeyOfPage, isTextEditingTarget } from '../viewer-keys.ts';
import { CONTINUOUS, type PdfViewerActions, type PdfViewerState, SINGLE_PAGE } from '../viewer-state.ts';
import { ExtractTextDialog } from './extract-text-dialog.tsx';
import { PageField } from './page-field.tsx';
import { ToolbarButton, ToolbarSeparator } from './toolbar-button.tsx';
import { annotationSaveStatusText, getCollapsedToolbarItems, type ToolbarItem } from './toolbar-items.ts';
import { useExportPdf } from './use-export-pdf.ts';
import { useExtractText } from './use-extract-text.ts';

/**
 * There is no icon for "saving": the undefined that this gives makes the button and the menu entry
 * show a spinner.
 */
const SAVE_ICONS: Partial<Record<AnnotationSaveStatus, LucideIcon>> = {
  idle: Save,
  pending: CircleDashed,
  saved: CircleCheck,
  error: CircleAlert,
};

interface PdfToolbarProps {
  state: PdfViewerState;
  actions: PdfViewerActions;
  place: SlidesPlace | undefined;
  /** A PDF is there to work with. */
  isEnabled: boolean;
  hasThumbnails: boolean;
  onToggleThumbnails: () => void;
  isFinding: boolean;
  onToggleFind: () => void;
  saveStatus: AnnotationSaveStatus;
  /** Answers whether all is in the file. */
  onSave: () => Promise<boolean>;
}

/**
 * One description for both places in which an item can appear, as a button or as a menu entry.
 */
interface Item {
  id: ToolbarItem;
  title: string;
  icon: LucideIcon | undefined;
  /**
   * Only the button shows this; the menu entry leaves it out.
   */
  isActive?: boolean;
  press: () => void;
}

export function PdfToolbar(props: PdfToolbarProps) {
  const { state, actions, place, isEnabled, saveStatus } = props;
  const { t } = useTranslation(['slideViewer', 'common']);
  // The element whose width is measured. It has to be the whole bar, as the widths that items are
  // checked against include what always stays.
  const bar = useRef<HTMLDivElement>(null);
  // The width is undefined on the first render, and then nothing is collapsed. At 460 pixels,
  // thumbnails and search fit (370 + 42 + 42 = 454), but save would need 486, so save and
  // scrollMode move into the menu.
  const collapsed = getCollapsedToolbarItems(useWidth(bar));
  const extraction = useExtractText(place);
  const exportPdf = useExportPdf(place);
  useToolbarKeys(props);

  const isContinuous = state.scrollMode === CONTINUOUS;
  // The order of the entries here is their order in the menu, while the order in which they
  // collapse is set in getCollapsedToolbarItems. The type check at the end demands an entry for
  // each ToolbarItem.
  const items = {
    thumbnails: {
      id: 'thumbnails',
      title: t('thumbnailView'),
      icon: Images,
      isActive: props.hasThumbnails,
      press: props.onToggleThumbnails,
    },
    search: {
      id: 'search',
      title: t('search'),
      icon: Search,
      isActive: props.isFinding,
      press: props.onToggleFind,
    },
    save: {
      id: 'save',
      title: t(annotationSaveStatusText[saveStatus]),
      icon: SAVE_ICONS[saveStatus],
      // The answer is dropped here because the save status already shows the outcome; the export
      // below does wait for it.
      press: () => void props.onSave(),
    },
    scrollMode: {
      id: 'scrollMode',
      title: t(isContinuous ? 'singlePage' : 'continuousScroll'),
      icon: isContinuous ? File : Rows3,
      // Title and icon name the mode that a press leads to, not the one that is on.
      press: () => actions.setScrollMode(isContinuous ? SINGLE_PAGE : CONTINUOUS),
    },
  } satisfies Record<ToolbarItem, Item>;
  /** The button that would show it has moved into the menu. */
  const hasHiddenFailure = saveStatus === 'error' && collapsed.has('save');
  // Gives false for a collapsed item, which React renders as nothing; the menu picks up the same
  // item by the same set.
  const button = (item: Item, className?: string) =>
    !collapsed.has(item.id) && (
      <ToolbarButton
        title={item.title}
        active={item.isActive ?? false}
        disabled={!isEnabled}
        onClick={item.press}
        className={cn(className)}
      >
        {item.icon ? <item.icon aria-hidden /> : <Spinner className="size-4" />}
      </ToolbarButton>
    );

  return (
    <div
      ref={bar}
      role="toolbar"
      aria-label={t('title')}
      className="@container flex h-10 shrink-0 items-center gap-0.5 overflow-hidden border-b px-2"
    >
      {button(items.thumbnails)}
      {!collapsed.has('thumbnails') && <ToolbarSeparator />}
      <ToolbarButton
        title={t('previousSlide')}
        disabled={!isEnabled || state.currentPage <= 1}
        onClick={actions.previousPage}
      >
        <ChevronLeft aria-hidden />
      </ToolbarButton>
      <PageField
        page={state.currentPage}
        pageCount={state.numPages}
        label={t('title')}
        onPage={actions.setPage}
      />
      <ToolbarButton
        title={t('nextSlide')}
        disabled={!isEnabled || state.currentPage >= state.numPages}
        onClick={actions.nextPage}
      >
        <ChevronRight aria-hidden />
      </ToolbarButton>
      <ToolbarSeparator />
      <ToolbarButton title={t('zoomOut')} disabled={!isEnabled} onClick={actions.zoomOut}>
        <Minus aria-hidden />
      </ToolbarButton>
      <span className="@max-[20rem]:hidden w-10 shrink-0 text-center text-muted-foreground text-xs tabular-nums">
        {Math.round(state.currentScale * 100)}%
      </span>
      <ToolbarButton title={t('zoomIn')} disabled={!isEnabled} onClick={actions.zoomIn}>
        <Plus aria-hidden />
      </ToolbarButton>
      <ToolbarButton
        title={t('fitToPage')}
        disabled={!isEnabled}
        onClick={() => actions.setScaleValue('page-fit')}
      >
        <Maximize aria-hidden />
      </ToolbarButton>
      {button(items.scrollMode)}
      <span className="min-w-0 flex-1" />
      {button(items.save, saveStatus === 'error' ? 'text-destructive' : 'text-muted-foreground')}
      {button(items.search)}
      <DropdownMenu>
        <DropdownMenuTrigger
          aria-label={hasHiddenFailure ? `${t('common:more')}: ${items.save.title}` : t('common:more')}
          title={hasHiddenFailure ? items.save.title : undefined}
          disabled={!isEnabled}
          className="grid size-7 shrink-0 place-content-center rounded-md outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring disabled:opacity-40"
        >
          {extraction.isExtracting ? (
            <Spinner className="size-4" />
          ) : hasHiddenFailure ? (
            <CircleAlert className="size-4 text-destructive" aria-hidden />
          ) : (
            <Ellipsis className="size-4" aria-hidden />
          )}
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          {Object.values(items)
            .filter(({ id }) => collapsed.has(id))
            .map(({ id, title, icon: Icon, press }) => (
              <DropdownMenuItem key={id} onSelect={press}>
                {Icon ? <Icon aria-hidden /> : <Spinner className="size-4" />}
                {title}
              </DropdownMenuItem>
            ))}
          {collapsed.size > 0 && <DropdownMenuSeparator />}
          <DropdownMenuItem onSelect={extraction.extract}>
            <ScanText aria-hidden />
            {t('extractText')}
          </DropdownMenuItem>
          <DropdownMenuItem
            onSelect={async () => {
              // A copy without what was last drawn would pass for a whole one.
              if (await props.onSave()) await exportPdf();
              else showErrorToast(t('saveFailed'));
            }}
          >
            <FileDown aria-hidden />
            {t('exportPdf')}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <ExtractTextDialog {...extraction.dialog} />
    </div>
  );
}

/**
 * Measures an element now and whenever its size changes. Undefined until the first measurement.
 */
function useWidth(element: RefObject<HTMLElement | null>): number | undefined {
  const [width, setWidth] = useState<number>();
  // A layout effect, so that the bar is measured and rendered again before the browser paints;
  // otherwise a narrow bar would flash its full set of buttons.
  useLayoutEffect(() => {
    if (!element.current) return;
    setWidth(element.current.clientWidth);
    // clientWidth includes the padding, which contentRect leaves out. Taking it here too keeps
    // later values comparable with the first one.
    const observer = new ResizeObserver(([entry]) =>
      setWidth(entry?.contentRect.width && element.current?.clientWidth),
    );
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [element]);
  return width;
}

/** The keys that the buttons name. */
function useToolbarKeys(props: PdfToolbarProps): void {
  // The listener is added once and reads the props through this ref, so it sees those of the
  // latest render without being added again.
  const latest = useRef(props);
  latest.current = props;
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const { isEnabled, actions, onToggleThumbnails } = latest.current;
      // Keys typed into a text must stay text: "g" or "-" would otherwise toggle the thumbnails or
      // zoom.
      if (!isEnabled || !isKeyOfPage(event) || event.altKey || isTextEditingTarget(event.target)) return;
      const hasCommand = event.ctrlKey || event.metaKey;
      // With Ctrl or Cmd only 0 is taken. "=" zooms in as well, as many keyboards have "+" on that
      // key with Shift. G also goes by its position, so it works with Caps Lock and in layouts
      // where that key types another letter.
      const action = hasCommand
        ? { '0': () => actions.setScaleValue('page-fit') }[event.key]
        : { '+': actions.zoomIn, '=': actions.zoomIn, '-': actions.zoomOut, g: onToggleThumbnails }[
            event.code === 'KeyG' ? 'g' : event.key
          ];
      // Keys without an action keep their default behaviour; preventDefault is only for those
      // handled here.
      if (!action) return;
      event.preventDefault();
      action();
    };
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, []);
}
