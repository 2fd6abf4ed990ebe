/*
 * Draws the floating bar of annotation tools and, where commenting is possible, a button for
 * comments. The mode comes in through `state` and goes out through `actions`; nothing about it is
 * kept here. While a tool is in use, the toolkit's own toolbars are placed beside this bar, and
 * the text tool adds a handle for resizing. Leaving a text box can also end the text tool, unless
 * it is pinned.
 */
import { type LucideIcon, MessageCircle } from 'lucide-react';
import { type RefObject, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { KeyboardShortcut } from '#renderer/kit/keyboard-shortcut.tsx';
import { Separator } from '#renderer/kit/separator.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import {
  CURSOR,
  FREE_TEXT,
  getNextPdfAnnotationMode,
  PDF_ANNOTATION_TOOLS,
  PDF_COMMENT_SHORTCUT,
} from './annotation-tools.ts';
import { useEditToolbarPlacement } from './edit-toolbar-placement.ts';
import { PdfTextResizeHandle } from './text-resize-handle.tsx';
import { getPdfFreeTextEditor } from './viewer-keys.ts';
import type { PdfViewerActions, PdfViewerState } from './viewer-state.ts';

interface PdfAnnotationToolbarProps {
  state: PdfViewerState;
  actions: PdfViewerActions;
  /** The element of the page area. */
  viewerRef: RefObject<HTMLElement | null>;
  commentMode: boolean;
  /** Absent where nobody can comment. */
  onToggleCommentMode?: (() => void) | undefined;
  /**
   * Runs at every press of a tool button, also when comment mode is off, so it must do no harm
   * then.
   */
  onClearCommentMode: () => void;
}

/** The tools, floating over the pages while the user is there. */
export function PdfAnnotationToolbar({
  state,
  actions,
  viewerRef,
  commentMode,
  onToggleCommentMode,
  onClearCommentMode,
}: PdfAnnotationToolbarProps) {
  const { t } = useTranslation('slideViewer');
  // Points to the inner box, not to the wrapper that slides in. The placement measures this box
  // and reads the shift from its parent, so the wrapper must stay its direct parent.
  const toolbar = useRef<HTMLDivElement>(null);
  // Follows the editor mode itself, not `tool` below: comment mode alone doesn't stop the placing.
  useEditToolbarPlacement(viewerRef, toolbar, state.annotationEditorMode !== CURSOR);
  useLeavingTextBox(viewerRef, state.annotationEditorMode === FREE_TEXT, actions);
  // In comment mode no tool button looks pressed, and the resize handle goes as well, whatever the
  // editor mode is.
  const tool = commentMode ? undefined : state.annotationEditorMode;
  return (
    <>
      <div
        className={cn(
          'pointer-events-none absolute inset-x-0 bottom-4 z-10 flex translate-y-1 justify-center opacity-0 transition-[opacity,translate] duration-150',
          'group-focus-within/pdf:translate-y-0 group-focus-within/pdf:opacity-100 group-hover/pdf:translate-y-0 group-hover/pdf:opacity-100',
        )}
      >
        <div
          ref={toolbar}
          role="toolbar"
          aria-label={t('annotationTools')}
          className="pointer-events-auto flex items-center gap-0.5 rounded-lg bg-popover p-1 text-popover-foreground shadow-overlay"
        >
          {PDF_ANNOTATION_TOOLS.map(({ tool: own, icon, labelKey, shortcut }) => (
            <AnnotationToolButton
              key={shortcut}
              active={tool === own}
              icon={icon}
              label={t(labelKey)}
              shortcut={shortcut}
              onClick={() => {
                onClearCommentMode();
                // With ink (15) in use, pressing ink gives the cursor (0), while pressing
                // highlight gives 9.
                actions.setAnnotationEditorMode(getNextPdfAnnotationMode(state.annotationEditorMode, own));
              }}
            />
          ))}
          {onToggleCommentMode && (
            <>
              <Separator orientation="vertical" className="mx-1 data-[orientation=vertical]:h-5" />
              <AnnotationToolButton
                active={commentMode}
                icon={MessageCircle}
                label={t('commentMode')}
                shortcut={PDF_COMMENT_SHORTCUT}
                onClick={onToggleCommentMode}
              />
            </>
          )}
        </div>
      </div>
      {tool === FREE_TEXT && (
        <PdfTextResizeHandle
          viewerRef={viewerRef}
          size={state.textFontSize}
          onResize={actions.setTextFontSize}
          onMove={actions.moveSelectedTextBox}
        />
      )}
    </>
  );
}

/**
 * The shortcut is only shown and announced here; this button doesn't listen for the key. `active`
 * both colours the button and tells screen readers that it is pressed.
 */
export function AnnotationToolButton({
  active,
  icon: Icon,
  label,
  shortcut,
  onClick,
}: {
  active: boolean;
  icon: LucideIcon;
  label: string;
  shortcut: string;
  onClick: () => void;
}) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <button
          type="button"
          aria-label={`${label} (${shortcut})`}
          aria-keyshortcuts={shortcut}
          aria-pressed={active}
          onClick={onClick}
          className={cn(
            'grid size-8 place-content-center rounded-md outline-none transition-colors focus-visible:ring-2 focus-visible:ring-ring',
            active ? 'bg-primary text-primary-foreground' : 'hover:bg-accent hover:text-accent-foreground',
          )}
        >
          <Icon className="size-4" aria-hidden />
        </button>
      </TooltipTrigger>
      <TooltipContent side="top" sideOffset={6} className="flex items-center gap-2">
        {label}
        <KeyboardShortcut keys={[shortcut]} variant="outline" />
      </TooltipContent>
    </Tooltip>
  );
}

/** Who only clicked into a saved text to change it has the cursor again after it. */
function useLeavingTextBox(
  viewerRef: RefObject<HTMLElement | null>,
  isTextTool: boolean,
  actions: PdfViewerActions,
): void {
  // Listens only while the text tool is in use. Another `actions` object sets the listeners up
  // anew and drops a check that is still waiting, so callers do best to keep it the same between
  // renders.
  useEffect(() => {
    const area = viewerRef.current;
    if (!area || !isTextTool) return;
    let frame = 0;
    const lookAgain = () => {
      // One press can bring both a lost focus and a press elsewhere; the later one replaces the
      // waiting check, so the mode is decided once.
      cancelAnimationFrame(frame);
      // While `focusout` runs, the next element doesn't have the focus yet. A frame later
      // `activeElement` tells whether the user went on to another text box or left.
      frame = requestAnimationFrame(() => {
        // A pinned text tool stays for the next box, and so does the mode while any text box has
        // the focus.
        if (actions.isTextToolPinned() || getPdfFreeTextEditor(document.activeElement)) return;
        actions.setAnnotationEditorMode(CURSOR);
      });
    };
    const leave = ({ target }: Event) => {
      // The event bubbles up from everything in the area, so only focus lost by a text box counts.
      if (getPdfFreeTextEditor(target)) lookAgain();
    };
    // A box that is only selected doesn't always have the focus to lose.
    const pressElsewhere = ({ target }: Event) => {
      if (!getPdfFreeTextEditor(target)) lookAgain();
    };
    area.addEventListener('focusout', leave);
    area.addEventListener('pointerdown', pressElsewhere);
    return () => {
      area.removeEventListener('focusout', leave);
      area.removeEventListener('pointerdown', pressElsewhere);
      // Without this, a check still waiting could switch to the cursor after the user has already
      // chosen another tool.
      cancelAnimationFrame(frame);
    };
  }, [viewerRef, isTextTool, actions]);
}
