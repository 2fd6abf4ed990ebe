/*
 * Lists folders and dated notes as one flat run of lines and draws only those near the view.
 * `listLines` turns folders and date groups into typed lines, `HomeNoteList` knows how to draw
 * each kind, and `Lines` places them by absolute position inside the surrounding `Scroller`.
 * Heights come from the constants and are not measured, so they must match the CSS of the rows.
 * The memoised groups, lines and row actions keep their identity between renders, which spares the
 * virtualizer and the rows needless work.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useCallback, useContext, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Scroller, useOffsetIn } from '#renderer/kit/scroller.ts';
import { useNextRowFocus } from '#renderer/kit/use-next-row-focus.ts';
import { type FolderNode, groupNoteNodesByDate, type NoteNode } from '#renderer/notes/tree-model.ts';
import { useNoteRowActions } from '#renderer/sidebar/note-actions/note-row-actions.tsx';
import { NoteListOptionsButton } from '#renderer/sidebar/tree/options-button.tsx';
import { FolderRow } from './folder-row.tsx';
import type { HomeNoteRowActions } from './home-note-row-actions.ts';
import { NoteRow } from './note-row.tsx';

/**
 * Also passed on as the `variant` of `FolderRow`, so the two sets of names must stay the same.
 */
type FolderLayout = 'list' | 'grid';

/** What stands on one line of the page. */
type Line =
  | { kind: 'foldersHeading' | 'notesHeading'; key: string }
  | { kind: 'folders'; key: string; folders: readonly FolderNode[] }
  | { kind: 'date'; key: string; label: string }
  | { kind: 'note'; key: string; node: NoteNode };

/**
 * The 2 belongs with the `grid-cols-2` class in `drawLine`; with another number, the cards would
 * wrap or leave a gap.
 */
const FOLDERS_IN_A_LINE = { list: 1, grid: 2 };

/** With the space below them. */
const LINE_HEIGHTS: Record<Line['kind'], number> = {
  foldersHeading: 36,
  folders: 52,
  notesHeading: 44,
  date: 34,
  note: 40,
};
/**
 * Used in place of the 52 above, which fits the grid: a card of 44 px and 8 px below it. Rows in a
 * list are 40 px high and touch.
 */
const LISTED_FOLDER_HEIGHT = 40;

/** Drawn above and below what is seen, so that quick scrolling shows no gaps. */
const OVERSCAN_LINES = 6;

/**
 * The order is fixed: folders first, then the notes heading, then each date followed by its notes.
 * A heading for the folders appears in the grid only.
 */
function listLines(
  folders: readonly FolderNode[],
  groups: ReturnType<typeof groupNoteNodesByDate>,
  folderLayout: FolderLayout,
  showHeader: boolean,
): Line[] {
  const lines: Line[] = [];
  if (folders.length > 0 && folderLayout === 'grid') {
    lines.push({ kind: 'foldersHeading', key: 'folders' });
  }
  const count = FOLDERS_IN_A_LINE[folderLayout];
  for (let first = 0; first < folders.length; first += count) {
    // Five folders in a grid give lines of 2, 2 and 1, as `slice` stops at the end of the array.
    const those = folders.slice(first, first + count);
    // The first folder's id names the whole line. The loop condition ensures that there is one;
    // the fallback only satisfies the type checker.
    lines.push({ kind: 'folders', key: those[0]?.id ?? '', folders: those });
  }
  // Doesn't depend on there being notes: with folders alone, the heading and its options button
  // still show.
  if (showHeader) lines.push({ kind: 'notesHeading', key: 'notes' });
  for (const { date, label, notes } of groups) {
    // The prefix keeps the key of a date apart from those of notes and folders, since all lines
    // share one list of keys.
    lines.push({ kind: 'date', key: `date-${date}`, label });
    for (const node of notes) lines.push({ kind: 'note', key: node.id, node });
  }
  return lines;
}

/**
 * One level of an account's notes: its folders, then its notes by day. Only the lines near the view exist, so that the
 * page shows all notes of an account as soon as it shows ten. What scrolls it is the `Scroller` around it.
 */
export function HomeNoteList({
  folders,
  notes,
  onOpenFolder,
  folderLayout = 'list',
  showEmpty = false,
  enableDnd = false,
  showHeader = false,
  pinFolderChip = false,
}: {
  folders: readonly FolderNode[];
  notes: readonly NoteNode[];
  onOpenFolder: (folder: FolderNode) => void;
  folderLayout?: FolderLayout;
  /** Says so when there is nothing to list. */
  showEmpty?: boolean;
  enableDnd?: boolean;
  showHeader?: boolean;
  pinFolderChip?: boolean;
}) {
  const { t } = useTranslation('sidebar');
  const { t: tEmpty } = useTranslation('emptyState');
  const lookup = useTextLookup('sidebar');
  const { actions, dialogs } = useHomeNoteRowActions();
  // `lines` is derived from this result, so a new array here would rebuild the lines and all that
  // depends on them.
  const groups = useMemo(() => groupNoteNodesByDate(notes, lookup), [notes, lookup]);
  const lines = useMemo(
    () => listLines(folders, groups, folderLayout, showHeader),
    [folders, groups, folderLayout, showHeader],
  );

  // Comes after the hooks, whose number must not change between renders.
  if (folders.length === 0 && notes.length === 0) {
    if (!showEmpty) return null;
    return <p className="py-16 text-center text-muted-foreground text-sm">{tEmpty('emptyFolder')}</p>;
  }
  // Called only for the lines that the virtualizer asks for, so its cost doesn't grow with the
  // number of notes.
  const drawLine = (line: Line): ReactNode => {
    switch (line.kind) {
      case 'foldersHeading':
        return <h2 className="px-1 font-semibold text-sm leading-7">{t('foldersSection')}</h2>;
      case 'folders':
        return (
          <div className={folderLayout === 'grid' ? 'grid grid-cols-2 gap-2' : undefined}>
            {line.folders.map((folder) => (
              <FolderRow
                key={folder.id}
                node={folder}
                onOpen={onOpenFolder}
                variant={folderLayout}
                enableDnd={enableDnd}
              />
            ))}
          </div>
        );
      case 'notesHeading':
        return (
          <div className="flex items-center justify-between px-1 pt-2">
            <h2 className="font-semibold text-sm leading-7">{t('notesSection')}</h2>
            <NoteListOptionsButton className="size-7 text-muted-foreground opacity-100" />
          </div>
        );
      case 'date':
        return <h3 className="px-3 pt-3 font-medium text-muted-foreground text-xs">{line.label}</h3>;
      case 'note':
        return (
          <NoteRow node={line.node} actions={actions} enableDnd={enableDnd} pinFolderChip={pinFolderChip} />
        );
    }
  };
  return (
    <>
      <Lines lines={lines} folderLayout={folderLayout} drawLine={drawLine} />
      {dialogs}
    </>
  );
}

/**
 * Knows nothing of folders or notes beyond the height of their lines; what a line looks like is
 * left to `drawLine`.
 */
function Lines({
  lines,
  folderLayout,
  drawLine,
}: {
  lines: readonly Line[];
  folderLayout: FolderLayout;
  drawLine: (line: Line) => ReactNode;
}) {
  const scroller = useContext(Scroller);
  const list = useRef<HTMLDivElement>(null);
  // How far down the scrolled content the list begins, since other parts of the page can stand
  // above it. The virtualizer counts it into each `start`, and `top` takes it off again: 200 px
  // down, the first line starts at 200 and is placed at 0.
  const scrollMargin = useOffsetIn(scroller, list);
  const focusHandlers = useNextRowFocus(lines, list);
  // Keys follow the line and not its position, so a note added at the top doesn't make React reuse
  // the elements of other notes.
  const getItemKey = useCallback((index: number) => lines[index]?.key ?? index, [lines]);
  // Not just a first guess: no element is measured later, so a wrong height here makes lines
  // overlap or leaves gaps.
  const estimateSize = useCallback(
    (index: number) => {
      const kind = lines[index]?.kind ?? 'note';
      return kind === 'folders' && folderLayout === 'list' ? LISTED_FOLDER_HEIGHT : LINE_HEIGHTS[kind];
    },
    [lines, folderLayout],
  );
  // With `useFlushSync` off, scrolling updates go through React's normal scheduling instead of
  // being forced out synchronously.
  const virtualizer = useVirtualizer({
    count: lines.length,
    // Read when needed, so it may still be null on the first render, before the scrolling element
    // exists.
    getScrollElement: () => scroller,
    estimateSize,
    getItemKey,
    overscan: OVERSCAN_LINES,
    scrollMargin,
    useFlushSync: false,
  });
  return (
    <div ref={list} className="relative" style={{ height: virtualizer.getTotalSize() }} {...focusHandlers}>
      {virtualizer.getVirtualItems().map(({ index, key, start }) => {
        // May be undefined to the type checker, and such an index draws nothing.
        const line = lines[index];
        return (
          line && (
            <div
              key={key}
              data-index={index}
              className="absolute inset-x-0"
              style={{ top: start - scrollMargin }}
            >
              {drawLine(line)}
            </div>
          )
        );
      })}
    </div>
  );
}

/** Stays the same object while its members do: rows needn't be drawn again. */
function useHomeNoteRowActions(): { actions: HomeNoteRowActions; dialogs: ReactNode } {
  const { generateTitle, shareNote, renameNote, changeDate, moveNote, deleteNote, dialogs } =
    useNoteRowActions();
  // Holds the six functions under the names that the rows expect. `dialogs` is returned beside the
  // object and not in it, so opening a dialog doesn't by itself give the rows new props.
  const actions = useMemo<HomeNoteRowActions>(
    () => ({
      onGenerateTitle: generateTitle,
      onShareNote: shareNote,
      onRenameNote: renameNote,
      onChangeDate: changeDate,
      onMoveNote: moveNote,
      onDeleteNote: deleteNote,
    }),
    [generateTitle, shareNote, renameNote, changeDate, moveNote, deleteNote],
  );
  return { actions, dialogs };
}
