import {
  type FocusEvent,
  type KeyboardEvent,
  useCallback,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { isMac } from '#renderer/kit/keyboard-shortcut.tsx';
import { isInOverlay, whenFocusIsFree } from '#renderer/kit/return-focus.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { useSidebarTreeController } from './tree-controller.tsx';
import type { NodeRow, TreeRow } from './tree-rows.ts';

/** Letters typed this soon after each other look for one name. */
const TYPE_AHEAD_MS = 700;

/** What a row's element carries, so that it can be found. */
export const rowElementId = (nodeId: string) => `sidebar-row-${nodeId}`;

/** False while the row isn't drawn. */
function focusElement(nodeId: string): boolean {
  const element = document.getElementById(rowElementId(nodeId));
  element?.focus({ preventScroll: true });
  element?.scrollIntoView({ block: 'nearest' });
  return element !== null;
}

/**
 * One row of the tree can be reached with Tab; the arrow keys lead from it to the others, also to those that aren't
 * drawn yet. The rows come in the order in which they are seen, whatever list they stand in.
 */
export function useTreeKeys(rows: readonly TreeRow[], selectedNoteId: string | null) {
  const controller = useSidebarTreeController();
  const { expandedFolderIds, setFolderExpanded } = useSidebar();
  const [currentId, setCurrentId] = useState<string | null>(null);
  /** The current row gets the focus as soon as it is drawn. */
  const wantsFocus = useRef(false);
  const hadFocus = useRef(false);
  const lastIndex = useRef(0);
  const typed = useRef({ text: '', at: 0 });

  const nodeRows = useMemo(() => rows.filter((row): row is NodeRow => row.kind === 'node'), [rows]);
  /** Made when the first asks: a window that opens shows thousands of rows, and no key was pressed in them. */
  const indexOf = useMemo(() => {
    let indexes: Map<string, number> | undefined;
    return (nodeId: string) => {
      indexes ??= new Map(nodeRows.map((row, index) => [row.key, index]));
      return indexes.get(nodeId);
    };
  }, [nodeRows]);
  const selectedRowId = useMemo(
    () =>
      selectedNoteId === null
        ? undefined
        : nodeRows.find(({ node }) => node.type === 'note' && node.originalId === selectedNoteId)?.key,
    [nodeRows, selectedNoteId],
  );
  const isCurrentShown = currentId !== null && indexOf(currentId) !== undefined;
  const tabStopId = isCurrentShown ? currentId : (selectedRowId ?? nodeRows[0]?.key ?? null);

  const nodeRowsNow = useRef(nodeRows);
  nodeRowsNow.current = nodeRows;
  const tabStopNow = useRef(tabStopId);
  tabStopNow.current = tabStopId;

  const focusRow = useCallback((row: NodeRow | undefined) => {
    if (!row) return;
    setCurrentId(row.key);
    wantsFocus.current = !focusElement(row.key);
  }, []);

  useLayoutEffect(() => {
    if (isCurrentShown) lastIndex.current = indexOf(currentId) ?? 0;
    else if (currentId !== null && hadFocus.current) {
      // The row was deleted or hidden under the user's hands: go on from where it was.
      return whenFocusIsFree(() => focusRow(nodeRows[Math.min(lastIndex.current, nodeRows.length - 1)]));
    }
    return undefined;
  }, [isCurrentShown, currentId, indexOf, nodeRows, focusRow]);

  useLayoutEffect(() => {
    if (wantsFocus.current && currentId !== null) wantsFocus.current = !focusElement(currentId);
  });

  // A new folder was named, or not: the keyboard goes on from the row that it had before.
  const isAddingFolder = controller.addingFolderParentId !== null;
  useLayoutEffect(() => {
    if (isAddingFolder || !hadFocus.current || document.activeElement !== document.body) return;
    focusRow(nodeRowsNow.current.find((row) => row.key === tabStopNow.current));
  }, [isAddingFolder, focusRow]);

  const findTyped = (letter: string, from: number) => {
    const now = performance.now();
    const isContinued = now - typed.current.at < TYPE_AHEAD_MS;
    typed.current = { text: (isContinued ? typed.current.text : '') + letter.toLowerCase(), at: now };
    const { text } = typed.current;
    // The first letter looks further on, the next ones may stay where they are.
    const start = from + (isContinued ? 0 : 1);
    for (let step = 0; step < nodeRows.length; step++) {
      const row = nodeRows[(start + step) % nodeRows.length];
      if (row?.node.name.toLowerCase().startsWith(text)) return row;
    }
    return undefined;
  };

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const element = event.target as HTMLElement;
    const nodeId = element.dataset.nodeId;
    const index = nodeId === undefined ? undefined : indexOf(nodeId);
    const row = index === undefined ? undefined : nodeRows[index];
    // Fields, buttons and menus inside the rows have keys of their own.
    if (!row || index === undefined) return;
    const { node, level } = row;
    const isOpen = node.type === 'folder' && expandedFolderIds.has(node.id);

    const deletes = event.key === 'Delete' || (isMac() && event.metaKey && event.key === 'Backspace');
    if (!deletes && (event.ctrlKey || event.metaKey || event.altKey)) return;
    const act = (action: () => void) => {
      event.preventDefault();
      action();
    };
    if (deletes) {
      return act(() =>
        node.type === 'folder' ? controller.onFolderDelete(node.id) : controller.onNoteDelete(node.id),
      );
    }
    switch (event.key) {
      case 'ArrowDown':
        return act(() => focusRow(nodeRows[index + 1]));
      case 'ArrowUp':
        return act(() => focusRow(nodeRows[index - 1]));
      case 'Home':
        return act(() => focusRow(nodeRows[0]));
      case 'End':
        return act(() => focusRow(nodeRows.at(-1)));
      case 'ArrowRight':
        return act(() => {
          if (node.type === 'folder' && !isOpen) setFolderExpanded(node.id, true);
          else if (node.children.length > 0) focusRow(nodeRows[index + 1]);
        });
      case 'ArrowLeft':
        return act(() => {
          if (isOpen) setFolderExpanded(node.id, false);
          else if (level > 0) focusRow(nodeRows.slice(0, index).findLast((each) => each.level < level));
        });
      case 'Enter':
      case ' ':
        return act(() => element.querySelector<HTMLElement>('[data-sidebar="menu-button"]')?.click());
      case 'F2':
        return act(() =>
          node.type === 'folder'
            ? controller.onStartFolderRename(node.id)
            : controller.onStartNoteRename(node.id),
        );
    }
    if (event.key.length === 1) act(() => focusRow(findTyped(event.key, index)));
  };

  const onFocus = ({ target }: FocusEvent<HTMLElement>) => {
    hadFocus.current = true;
    const { nodeId } = target.dataset;
    if (nodeId !== undefined) setCurrentId(nodeId);
  };
  const onBlur = ({ relatedTarget }: FocusEvent<HTMLElement>) => {
    // A menu or a question about the row hands the focus back.
    if (relatedTarget && !isInOverlay(relatedTarget)) hadFocus.current = false;
  };
  return { tabStopId, selectedRowId, keyHandlers: { onKeyDown, onFocus, onBlur } };
}
