/*
 * Draws one row of the sidebar's tree, a folder or a note, with its click, drag, rename and menus.
 * `TreeItem` makes the drag record and sends folders through a layer that also registers them as
 * drop targets; both kinds then meet in `DraggableItem`, which places the row and hands stable
 * drag props to the memoised `TreeItemContent`. That one takes what is selected, open, locked or
 * being renamed from the shared contexts, and sends clicks back to them. Its own state is only
 * whether the row has been touched, and the button at the row's end is drawn from then on.
 */
import { useDraggable, useDroppable } from '@dnd-kit/core';
import {
  type CSSProperties,
  createContext,
  type MouseEvent,
  memo,
  type RefObject,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { ContentMoveMenuItems } from '#renderer/accounts/content-moves.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { ContextMenuContent } from '#renderer/kit/context-menu.tsx';
import type { MenuSurface } from '#renderer/kit/menu-surface.ts';
import { SidebarMenuButton, SidebarMenuItem } from '#renderer/kit/sidebar.tsx';
import { useNotePart } from '#renderer/notes/note-provider.tsx';
import { useSidebarPart } from '#renderer/notes/sidebar-provider.tsx';
import type { FolderNode, NoteNode, SidebarTreeNode } from '#renderer/notes/tree-model.ts';
import { FolderActionMenuItems } from '../folders/folder-menu.tsx';
import { FolderRowCount } from '../folders/folder-row-count.tsx';
import { useGenerateTitle } from '../note-actions/use-generate-title.ts';
import type { DragData } from '../tree/drag-and-drop.tsx';
import { useSidebarTreeController, useSidebarTreeControllerPart } from '../tree/tree-controller.tsx';
import { indentOf } from '../tree/tree-rows.ts';
import { rowElementId } from '../tree/use-tree-keys.ts';
import { DecryptedText } from './decrypted-text.tsx';
import { RenameField } from './rename-field.tsx';
import { MaybeRowChrome } from './row-chrome.tsx';
import { FolderIcon, NoteIcon } from './row-icons.tsx';
import { NoteContextMenuContent, NoteRowActions, TreeItemAction } from './row-menus.tsx';
import { type DragHandleProps, useStableDragHandleProps } from './use-stable-drag-handle-props.ts';

/** The row's frame is what the keyboard and screen readers meet, not the part of it that is dragged. */
const NOT_A_CONTROL = {
  role: 'presentation',
  tabIndex: undefined,
  'aria-roledescription': undefined,
  'aria-describedby': undefined,
  'aria-disabled': undefined,
};

/** What notes without a title are called. One look-up serves all rows: one in each would slow scrolling down. */
export const UntitledName = createContext('');

interface RowProps {
  node: SidebarTreeNode;
  /** 0 at the top. */
  level: number;
  /** The drop target under the pointer. */
  overId: string | null;
  /** The caller has put the row into a list item of its own. */
  isNested?: boolean;
  /** Whether Tab leads to this row. */
  isTabStop?: boolean;
  /** Counted from 1, among its siblings. */
  position?: number;
  siblingCount?: number;
}

/**
 * `offset` is the row's distance from the top in pixels, for a list that places its rows itself.
 * Without it the row stays in the normal flow.
 */
type ItemProps = RowProps & { offset?: number };

/** One folder or note; what is in an open folder follows as rows of its own. */
export const TreeItem = memo(TreeItemComponent);

function TreeItemComponent(props: ItemProps) {
  const { node } = props;
  // One record serves the row as what is dragged and as what takes the drop.
  const data = useMemo<DragData>(() => ({ type: node.type, node }), [node]);
  // Two components, because a hook can't be called for one kind of node only: `FolderItem` calls
  // `useDroppable`, and a note's row goes past it.
  return node.type === 'folder' ? (
    <FolderItem {...props} data={data} />
  ) : (
    <DraggableItem {...props} data={data} />
  );
}

/** Only folders take drops. Registering the thousands of notes too would make scrolling slow. */
function FolderItem(props: ItemProps & { data: DragData }) {
  // The id must be `node.id`, since the content compares that with `overId` to colour the folder
  // under the pointer.
  const { setNodeRef } = useDroppable({ id: props.node.id, data: props.data });
  return <DraggableItem {...props} setTarget={setNodeRef} />;
}

/**
 * `offset`, `data` and `setTarget` are split off and don't reach the content. A row that only
 * moves, say from an offset of 28 to 56, thus leaves the memoised content as it is.
 */
function DraggableItem({
  offset,
  data,
  setTarget,
  ...row
}: ItemProps & { data: DragData; setTarget?: (element: HTMLElement | null) => void }) {
  const { node, isNested = false } = row;
  const { attributes, listeners, isDragging, setNodeRef: setDragged } = useDraggable({ id: node.id, data });
  const dragHandleProps = useStableDragHandleProps(attributes, listeners);
  // One element serves as what is dragged and, for a folder, as the drop target. The callback has
  // to stay the same function between draws: React calls a changed ref with `null` and then with
  // the element again, so the drag kit would lose and regain the row each time.
  const setElement = useCallback(
    (element: HTMLElement | null) => {
      setDragged(element);
      setTarget?.(element);
    },
    [setDragged, setTarget],
  );
  const style: CSSProperties = { opacity: isDragging ? 0.5 : 1 };
  const content = <TreeItemContent {...row} dragHandleProps={dragHandleProps} />;
  // The caller's list item is already around a nested row, so a plain `div` is enough, and
  // `offset` has no effect.
  if (isNested) {
    return (
      <div ref={setElement} style={style}>
        {content}
      </div>
    );
  }
  // Compared with `undefined` because 0 is a real offset: the row at the very top has to be placed
  // too.
  if (offset !== undefined) Object.assign(style, { position: 'absolute', insetInline: 0, top: offset });
  return (
    <SidebarMenuItem ref={setElement} role="none" style={style}>
      {content}
    </SidebarMenuItem>
  );
}

/**
 * A second memo below the one of `TreeItem`: the drag hook can redraw `DraggableItem` by itself
 * during a drag, and this skips the costly part as long as its props are the same. New objects or
 * functions passed in on every draw would undo that.
 */
export const TreeItemContent = memo(function TreeItemContent({
  node,
  level,
  overId,
  isTabStop = false,
  position,
  siblingCount,
  dragHandleProps,
}: RowProps & { dragHandleProps: DragHandleProps }) {
  // Goes to true once and isn't set back, so the button, once there, stays while the pointer comes
  // and goes; styles alone show and hide its icon.
  const [isTouched, setIsTouched] = useState(false);
  const frame = useRef<HTMLDivElement>(null);

  const isFolder = node.type === 'folder';
  // The controller keeps one id for folders and one for notes, so the row compares the one for its
  // own kind.
  const isRenaming = useSidebarTreeControllerPart(
    ({ renamingFolderId, renamingNoteId }) => (isFolder ? renamingFolderId : renamingNoteId) === node.id,
  );
  const onOpenFolder = useSidebarTreeControllerPart((controller) => controller.onOpenFolder);
  // Selection and the transfer lock go by `originalId`, while renaming, folding and the drop
  // target go by `node.id`. Keep the two apart when adding a check.
  const isSelected = useNotePart(({ selectedNoteId }) => !isFolder && node.originalId === selectedNoteId);
  const selectNote = useNotePart((note) => note.selectNote);
  const clearSelection = useNotePart((note) => note.clearSelection);
  const isOpen = useSidebarPart(({ expandedFolderIds }) => isFolder && expandedFolderIds.has(node.id));
  // The set may be absent while the locks aren't known yet; `=== true` then makes the row count as
  // not locked.
  const isLocked = useSidebarPart(
    ({ transferLockedNoteIds }) => !isFolder && transferLockedNoteIds?.has(node.originalId) === true,
  );
  const toggleFolderExpanded = useSidebarPart((sidebar) => sidebar.toggleFolderExpanded);
  const untitledName = useContext(UntitledName);
  // A name of blanks only counts as none and gives way to the shared name for untitled notes. The
  // result is also what screen readers hear for the row.
  const title = node.name.trim() || untitledName;

  // `event.detail` is the number of the press. A double one on a note that isn't selected sends 1,
  // which selects it, and then 2, which is dropped; otherwise the second would find the note
  // selected and clear it.
  const open = (event: MouseEvent) => {
    // The second press of a double one would close again what the first has opened.
    if (isRenaming || event.detail > 1) return;
    // Pressing a folder opens it through the controller, and only its icon toggles the folding
    // directly. For a note, the account goes along when the node has that key at all, so `null` is
    // passed on, while a node without the key gives `selectNote` the id alone.
    if (isFolder) onOpenFolder(node.id);
    else if (isSelected) clearSelection();
    else selectNote(node.originalId, ...('accountId' in node ? [node.accountId] : []));
  };

  // `NOT_A_CONTROL` is spread after the drag props because the later spread wins: it takes back
  // the role and tab stop that the drag kit sets, which belong to the frame. While the row is
  // renamed the drag props are left off, so that pressing or typing in the field can't start a
  // drag. `level` counts from 0 but `aria-level` from 1, so a row at the top gets 1.
  return (
    <MaybeRowChrome
      ref={frame}
      active={isTouched}
      onActivate={() => setIsTouched(true)}
      contextMenuContent={
        isFolder ? (
          <ContextMenuContent className="min-w-44">
            <FolderMenu surface="context" node={node} />
          </ContextMenuContent>
        ) : (
          <NoteMenu surface="context" node={node} />
        )
      }
      id={rowElementId(node.id)}
      data-node-id={node.id}
      role="treeitem"
      aria-label={title}
      aria-level={level + 1}
      aria-posinset={position}
      aria-setsize={siblingCount}
      aria-expanded={isFolder ? isOpen : undefined}
      aria-selected={isSelected}
      tabIndex={isTabStop ? 0 : -1}
      className={cn(
        'group/note-row relative scroll-my-8 rounded-md outline-none focus-visible:ring-2 focus-visible:ring-ring',
        !isFolder && 'sidebar-title-fade-row--note',
      )}
    >
      <SidebarMenuButton
        asChild
        isActive={isSelected}
        className={cn(
          'h-7 gap-2 pr-2 group-has-data-[state=open]/note-row:bg-sidebar-accent',
          isFolder && overId === node.id && 'bg-primary/15 ring-1 ring-primary hover:bg-primary/15',
          isLocked && 'opacity-50',
        )}
      >
        {/* biome-ignore lint/a11y: the tree hears the keys of all its rows */}
        <div
          {...(isRenaming ? {} : dragHandleProps)}
          {...NOT_A_CONTROL}
          onClick={open}
          style={{ paddingLeft: 8 + indentOf(level) }}
        >
          {isFolder ? (
            <FolderIcon node={node} isOpen={isOpen} onToggle={() => toggleFolderExpanded(node.id)} />
          ) : (
            <NoteIcon noteId={node.originalId} isLocked={isLocked} isInFolder={level > 0} />
          )}
          {isRenaming ? (
            <TreeRenameField node={node} frame={frame} />
          ) : (
            <RowTitle node={node} title={title} isTouched={isTouched} />
          )}
          {isFolder && !isRenaming && (
            <FolderRowCount folderId={node.originalId} fallbackCount={node.children.length} />
          )}
        </div>
      </SidebarMenuButton>
      {isTouched &&
        !isRenaming &&
        (isFolder ? (
          <TreeItemAction title={title} isReachable={isTabStop}>
            <FolderMenu surface="dropdown" node={node} />
          </TreeItemAction>
        ) : (
          <NoteMenu surface="dropdown" node={node} isReachable={isTabStop} />
        ))}
    </MaybeRowChrome>
  );
});

function TreeRenameField({
  node,
  frame,
}: {
  node: SidebarTreeNode;
  frame: RefObject<HTMLDivElement | null>;
}) {
  // Takes the whole controller, where the row's content takes single parts of it. This is mounted
  // only while its row is being renamed.
  const { onFolderUpdate, onNoteUpdate, onRenamingComplete } = useSidebarTreeController();
  return (
    <RenameField
      node={node}
      frame={frame}
      onSave={(name) =>
        node.type === 'folder' ? onFolderUpdate(node.id, name) : onNoteUpdate(node.id, name)
      }
      onDone={onRenamingComplete}
    />
  );
}

/** Names that end this close to the end of their place are partly faded. */
const FADE_PX = 36;

function RowTitle({ node, title, isTouched }: { node: SidebarTreeNode; title: string; isTouched: boolean }) {
  const element = useRef<HTMLSpanElement>(null);
  // Gives the name a tooltip only when it doesn't fit. Measuring forces the browser to lay out the
  // page, so it waits until the row is touched instead of running for each row that scrolls by.
  useEffect(() => {
    if (!isTouched || !element.current) return;
    // A range measures the text itself; the span is stretched to fill its place, however short the
    // name is.
    const name = document.createRange();
    name.selectNodeContents(element.current);
    // In a place 200 pixels wide a name may take up to 164: one of 160 is whole, one of 170 runs
    // into the fade and gets the tooltip.
    const isWhole = name.getBoundingClientRect().width <= element.current.clientWidth - FADE_PX;
    // Set in both cases, so that a name that became shorter loses the tooltip of the longer one.
    element.current.title = isWhole ? '' : title;
  }, [isTouched, title]);

  const isNew = useSidebarPart(
    ({ newlyGeneratedNoteIds }) => node.type === 'note' && newlyGeneratedNoteIds.has(node.originalId),
  );
  // The system is asked about motion only for a note that has just been named, as `&&` stops
  // earlier for the others. When the note leaves the set, the plain title takes over.
  const moves = isNew && !matchMedia('(prefers-reduced-motion: reduce)').matches;
  return (
    <span
      ref={element}
      className={cn('sidebar-title-fade min-w-0 flex-1', node.name.trim() === '' && 'text-muted-foreground')}
    >
      {moves ? (
        <DecryptedText
          text={title}
          animateOn="view"
          sequential
          speed={30}
          encryptedClassName="text-primary"
        />
      ) : (
        title
      )}
    </span>
  );
}

/**
 * One list for both surfaces. The folder's actions go by `node.id`, but its keywords are looked up
 * by account and `originalId`.
 */
function FolderMenu({ surface, node }: { surface: MenuSurface; node: FolderNode }) {
  const controller = useSidebarTreeController();
  return (
    <>
      <ContentMoveMenuItems surface={surface} node={node} />
      <FolderActionMenuItems
        surface={surface}
        folderId={node.id}
        currentHue={node.originalData.color_hue}
        onAddFolderToFolder={controller.onAddFolderToFolder}
        onAddNoteToFolder={controller.onAddNoteToFolder}
        onStartFolderRename={controller.onStartFolderRename}
        onShareFolder={controller.onShareFolder}
        keywordsTarget={{ accountId: node.accountId, folderId: node.originalId }}
        onSetFolderColor={controller.onSetFolderColor}
        onFolderDelete={controller.onFolderDelete}
      />
    </>
  );
}

/**
 * Gathers the note's data and the controller's callbacks once, so that both surfaces offer the
 * same entries with the same effect. `isReachable` matters to the dropdown only, as the context
 * menu has no button.
 */
function NoteMenu({
  surface,
  node,
  isReachable,
}: {
  surface: MenuSurface;
  node: NoteNode;
  isReachable?: boolean;
}) {
  const controller = useSidebarTreeController();
  const generateTitle = useGenerateTitle();
  const { originalId, accountId } = node;
  // `accountId` is set only when the node has the key, because `NoteMenuItems` treats an absent
  // account differently from `null`.
  const note = {
    ...('accountId' in node ? { accountId } : {}),
    nodeId: node.id,
    noteId: originalId,
    noteTitle: node.name,
    spaceId: node.originalData.channel_id,
    lectureDate: node.originalData.lecture_date,
    onGenerateTitle: () => void generateTitle(originalId, accountId),
    onStartNoteRename: controller.onStartNoteRename,
    onShareNote: controller.onShareNote,
    onChangeDate: controller.onChangeDate,
    onNoteDelete: controller.onNoteDelete,
  };
  // Goes in as children, which `NoteMenuItems` puts after its own entries and before the separator
  // and the delete entry.
  const moves = <ContentMoveMenuItems surface={surface} node={node} />;
  return surface === 'context' ? (
    <NoteContextMenuContent {...note}>{moves}</NoteContextMenuContent>
  ) : (
    <NoteRowActions {...note} isReachable={isReachable}>
      {moves}
    </NoteRowActions>
  );
}
