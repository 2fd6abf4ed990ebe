/*
 * Lays out the bar of tools that goes with the full transcript, and holds no state of its own:
 * what it shows and does comes in through props. The optional handlers decide which controls
 * exist, so one bar serves both the floating panel and the page's side panel. Its order shifts
 * with the width of the container, not of the window. The drag bindings sit on the whole bar,
 * which relies on `usePanelGestures` to ignore presses on its buttons.
 */
import { ChevronsDownUp, ChevronsUpDown, Copy, GripVertical, PictureInPicture2, Search } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { DropdownMenu, DropdownMenuTrigger } from '#renderer/kit/dropdown-menu.tsx';
import { ToolButton } from '#renderer/kit/tool-button.tsx';
import { RecordingMoreMenu } from '#renderer/recording/controls/recording-more-menu.tsx';
import type { DragBindings } from './use-panel-gestures.ts';

/** What can be done with the whole transcript, and with the panel that shows it. */
export function VoiceTranscriptDeskHeader({
  status,
  recording,
  recordingId,
  copyMenu,
  isSearchOpen,
  onToggleSearch,
  dragBindings,
  onGrow,
  onShrink,
  isPoppedOut = false,
  onPopOut,
}: {
  /** The player, or the running recording. */
  status: ReactNode;
  /** How the note's recording goes on. */
  recording: ReactNode;
  /**
   * Goes only to the recording's "more" menu.
   */
  recordingId: string | null;
  /**
   * Rendered inside `DropdownMenu` next to its trigger, so it has to be the menu's content.
   */
  copyMenu: ReactNode;
  /**
   * The caller owns this state; here it only sets the button's `aria-pressed`.
   */
  isSearchOpen: boolean;
  onToggleSearch: () => void;
  /**
   * Without it there is no grip, and touch and text selection keep their normal behaviour on the
   * bar.
   */
  dragBindings: DragBindings | undefined;
  /**
   * Left undefined where there is nothing to grow to: the floating panel passes it only when
   * docked right or bottom and not yet maximized.
   */
  onGrow: (() => void) | undefined;
  /**
   * Undefined removes the button, as in the side panel.
   */
  onShrink: (() => void) | undefined;
  /**
   * Has no effect without `onPopOut`, whose button it highlights.
   */
  isPoppedOut: boolean | undefined;
  onPopOut: (() => void) | undefined;
}) {
  const { t } = useTranslation('transcript');
  return (
    <div
      {...dragBindings}
      className={cn(
        'flex shrink-0 flex-wrap items-center gap-x-1 border-t px-2 py-1.5',
        dragBindings && 'cursor-move touch-none select-none',
      )}
    >
      {/* In a narrow panel the player has a line of its own. */}
      <div className="-order-1 flex min-w-0 basis-full items-center @2xl:order-none @2xl:flex-1 @2xl:basis-0">
        {status}
      </div>
      {dragBindings && (
        // Not on the whole bar: its buttons would show it too.
        <span className="shrink-0 @2xl:-order-1" title={t('panelDragHandle')}>
          <GripVertical className="size-4 text-muted-foreground/60" aria-hidden />
        </span>
      )}
      {/* Where there is little room its icon has to do. */}
      <span className="flex items-center @max-md:[&>div>button:first-child]:w-8 @max-md:[&>div>button:first-child]:justify-start @max-md:[&>div>button:first-child]:overflow-hidden">
        {recording}
      </span>
      <span className="flex-1 @2xl:hidden" />
      <ToolButton label={t('searchTooltip')} aria-pressed={isSearchOpen} onClick={onToggleSearch}>
        <Search aria-hidden />
      </ToolButton>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <ToolButton label={t('copy')}>
            <Copy aria-hidden />
          </ToolButton>
        </DropdownMenuTrigger>
        {copyMenu}
      </DropdownMenu>
      <RecordingMoreMenu recordingId={recordingId} className="size-7 text-muted-foreground" />
      {onPopOut && (
        <ToolButton
          label={t('popOutPanel')}
          aria-pressed={isPoppedOut}
          className={cn(isPoppedOut && 'bg-accent text-accent-foreground')}
          onClick={onPopOut}
        >
          <PictureInPicture2 aria-hidden />
        </ToolButton>
      )}
      {onGrow && (
        <ToolButton label={t('expandPanel')} onClick={onGrow}>
          <ChevronsUpDown aria-hidden />
        </ToolButton>
      )}
      {onShrink && (
        <ToolButton label={t('collapsePanel')} onClick={onShrink}>
          <ChevronsDownUp aria-hidden />
        </ToolButton>
      )}
    </div>
  );
}
