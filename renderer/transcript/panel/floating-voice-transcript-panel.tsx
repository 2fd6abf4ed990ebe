import {
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useReducer,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { lastInputWasPointer } from '#renderer/kit/last-input.ts';
import { whenFocusIsFree } from '#renderer/kit/return-focus.ts';
import { usePlayedTranscript } from '../playback/use-played-transcript.ts';
import { hasTranscriptFocus } from '../transcript-focus.ts';
import { MinimizedVoiceRow } from './minimized-voice-row.tsx';
import {
  clampFreeFrame,
  collapseToRow,
  DOCK_MARGIN,
  type DockedSpace,
  defaultState,
  displayedFrame,
  dockAgain,
  dockFrame,
  type Frame,
  frameForDock,
  type NoteBounds,
  type PanelDock,
  type ResizeDirection,
  readStoredState,
  storeState,
  type TranscriptPanelPlacement,
  UNDOCKED,
  undock,
} from './panel-geometry.ts';
import { usePanelGestures } from './use-panel-gestures.ts';
import { VoiceTranscriptDesk } from './voice-transcript-desk.tsx';

/** Each with the strip along the panel's edge that it takes hold of. */
export const FREE_HANDLES: Readonly<Record<ResizeDirection, string>> = {
  n: 'inset-x-3 top-0 h-1.5 cursor-ns-resize',
  s: 'inset-x-3 bottom-0 h-1.5 cursor-ns-resize',
  w: 'inset-y-3 left-0 w-1.5 cursor-ew-resize',
  e: 'inset-y-3 right-0 w-1.5 cursor-ew-resize',
  nw: 'top-0 left-0 size-3 cursor-nwse-resize',
  ne: 'top-0 right-0 size-3 cursor-nesw-resize',
  sw: 'bottom-0 left-0 size-3 cursor-nesw-resize',
  se: 'right-0 bottom-0 size-3 cursor-nwse-resize',
};
const DOCK_HANDLE: Readonly<Record<PanelDock, ResizeDirection>> = { left: 'e', right: 'w', bottom: 'n' };

const at = ({ x, y, width, height }: Frame) => ({ left: x, top: y, width, height });

/** Lower than this, the panel and a text to read don't fit one above the other. */
const LOW_WINDOW = 800;

/** The transcript of the open note, over the page. Its place is the same for all notes. */
export function FloatingVoiceTranscriptPanel({
  noteId,
  givesWay,
  noteBounds,
  sidePlace,
  onDockedSpaceChange,
}: {
  noteId: string;
  /** Something else is read now: in a low window the panel is only its row, until the user gives it a place. */
  givesWay: boolean;
  noteBounds: NoteBounds | undefined;
  /** In the page's side panel, while that is open: a panel that is docked at the right stands there. */
  sidePlace: HTMLElement | null;
  onDockedSpaceChange: (space: DockedSpace) => void;
}) {
  const { t } = useTranslation('transcript');
  const transcript = usePlayedTranscript(noteId);

  const [unchosen] = useState(() => (readStoredState() ? undefined : defaultState()));
  const [chosen, setPlacement] = useState(() => unchosen ?? readStoredState() ?? defaultState());
  const isAside = givesWay && chosen === unchosen && window.innerHeight < LOW_WINDOW;
  const placement = useMemo(() => (isAside ? { ...chosen, minimized: true } : chosen), [chosen, isAside]);
  const { dock, minimized, maximized } = placement;
  const { preview, activeHandle, dragBindings, resizeBindings } = usePanelGestures(
    placement,
    noteBounds,
    setPlacement,
  );
  useStoredPlacement(chosen);
  useEffect(() => {
    // Somebody was led to a moment of it, which a minimized panel couldn't show.
    if (hasTranscriptFocus(noteId)) setPlacement((now) => ({ ...now, minimized: false }));
  }, [noteId]);
  useRedrawOnWindowResize();

  const full = displayedFrame(placement, noteBounds);
  const frame = preview ? preview.freeFrame : full;
  const shown = minimized ? collapseToRow(frame, preview ? null : dock) : frame;
  const isAtSide = dock === 'right' && sidePlace !== null;
  const bottom = dock === 'bottom' && !preview ? shown.height + DOCK_MARGIN : 0;
  const right = dock === 'right' && !preview && !minimized && !isAtSide ? shown.width + DOCK_MARGIN : 0;
  useLayoutEffect(
    () => onDockedSpaceChange({ dock, bottom, right }),
    [onDockedSpaceChange, dock, bottom, right],
  );
  useEffect(() => () => onDockedSpaceChange(UNDOCKED), [onDockedSpaceChange]);

  const panel = useRef<HTMLElement>(null);
  const grow = useCallback(() => {
    setPlacement((now) =>
      now.minimized || isAside ? { ...now, minimized: false } : { ...now, maximized: true },
    );
    keepKeyboard(panel);
  }, [isAside]);
  const shrink = useCallback(() => {
    setPlacement((now) => (now.maximized ? { ...now, maximized: false } : { ...now, minimized: true }));
    keepKeyboard(panel);
  }, []);
  const popOut = useCallback(() => {
    keepKeyboard(panel);
    setPlacement((now) => {
      if (!now.dock) return dockAgain(now);
      const docked = displayedFrame(now, noteBounds);
      // Clear of the edge, so that it is seen to float.
      const free = { ...docked, x: docked.x - DOCK_MARGIN, y: docked.y - 2 * DOCK_MARGIN };
      return undock(now, clampFreeFrame(free));
    });
  }, [noteBounds]);
  const canGrow = !maximized && (dock === 'right' || dock === 'bottom');

  if (isAtSide) {
    const desk = <VoiceTranscriptDesk noteId={noteId} transcript={transcript} onPopOut={popOut} />;
    return createPortal(desk, sidePlace);
  }

  return (
    <>
      {preview?.candidate && (
        <div
          aria-hidden
          className="fixed z-30 rounded-xl border-2 border-primary/40 bg-primary/10"
          style={at(
            dockFrame(preview.candidate, frameForDock(preview.candidate, placement.frame), noteBounds),
          )}
        />
      )}
      <section
        ref={panel}
        aria-label={t('transcriptTab')}
        data-transcript-panel
        className="no-drag fixed z-30 rounded-xl bg-card text-card-foreground shadow-overlay"
        style={at(shown)}
      >
        {minimized ? (
          <MinimizedVoiceRow
            currentNoteId={noteId}
            transcript={transcript}
            dragBindings={dragBindings}
            onExpand={grow}
          />
        ) : (
          <VoiceTranscriptDesk
            noteId={noteId}
            transcript={transcript}
            dragBindings={dragBindings}
            onGrow={canGrow ? grow : undefined}
            onShrink={shrink}
            isPoppedOut={!dock}
            onPopOut={popOut}
          />
        )}
        {!minimized &&
          (dock ? [DOCK_HANDLE[dock]] : (Object.keys(FREE_HANDLES) as ResizeDirection[])).map((direction) => (
            <div
              key={direction}
              {...resizeBindings(direction)}
              className={cn(
                'absolute touch-none rounded-full',
                FREE_HANDLES[direction],
                activeHandle === direction && 'bg-primary/40',
              )}
            />
          ))}
      </section>
    </>
  );
}

/** The button that was pressed may be gone with the panel's old size. The last one always changes the size again. */
function keepKeyboard(panel: RefObject<HTMLElement | null>): void {
  if (lastInputWasPointer()) return;
  whenFocusIsFree(() => [...(panel.current?.querySelectorAll('button') ?? [])].at(-1)?.focus());
}

/** Only what the user has chosen: a first place that fits this window needn't fit the next. */
function useStoredPlacement(placement: TranscriptPanelPlacement): void {
  const [first] = useState(placement);
  useEffect(() => {
    if (placement !== first) storeState(placement);
  }, [placement, first]);
}

/** The panel's frame follows from the window's size. */
function useRedrawOnWindowResize(): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    addEventListener('resize', redraw);
    return () => removeEventListener('resize', redraw);
  }, []);
}
