/*
 * Draws one note in a list on the home screen: its icon and title as a button that selects and
 * drags it, and its menus at the end. A row starts light, with at most a plain folder chip, and
 * mounts the menus once it has been activated. Renaming swaps the button for a field and turns
 * dragging off. The row reads selection, folders and icon state through selectors on the note and
 * sidebar contexts, and sends changes out through the actions it is given.
 */
import { useDraggable } from '@dnd-kit/core';
import { CircleAlert } from 'lucide-react';
import { memo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { AppOnlyArea } from '#renderer/foundation/app-only-area.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { useNotePart } from '#renderer/notes/note-provider.tsx';
import { type SidebarContextValue, useSidebarPart } from '#renderer/notes/sidebar-provider.tsx';
import type { NoteNode, SidebarTreeNode } from '#renderer/notes/tree-model.ts';
import { collectFolderOptions, type FolderOption } from '#renderer/sidebar/folders/folder-options.ts';
import { RenameField } from '#renderer/sidebar/rows/rename-field.tsx';
import { useRowActivation } from '#renderer/sidebar/rows/row-chrome.tsx';
import { resolveNoteIcon } from '#renderer/sidebar/rows/row-icons.tsx';
import type { DragData } from '#renderer/sidebar/tree/drag-and-drop.tsx';
import { getNoteDisplayName } from '#shared/notes/note-title.ts';
import type { HomeNoteRowActions } from './home-note-row-actions.ts';
import { FolderChip, NoteFolderMenu } from './note-folder-menu.tsx';
import { NoteRowMenu } from './note-row-menu.tsx';

/**
 * One shared array, because the options are remembered by the identity of the tree: a new empty
 * array at each call would never be found again.
 */
const NO_NODES: readonly SidebarTreeNode[] = [];

/** Worked out once for each tree, however many notes of it are listed. */
const optionsOfTrees = new WeakMap<readonly SidebarTreeNode[], FolderOption[]>();

/** The folders that the note can go to without leaving its space. */
function folderOptionsFor(node: NoteNode, { treeData, teamspaceTrees }: SidebarContextValue): FolderOption[] {
  const spaceId = node.originalData.channel_id;
  // Space and account must both match, so a tree of the same space under another account isn't
  // taken.
  const space = teamspaceTrees.find((tree) => tree.space.id === spaceId && tree.accountId === node.accountId);
  // A note without a space gets the folders of the personal tree. One whose space has no tree here
  // gets none, instead of personal folders that lie outside its space.
  const nodes = spaceId ? (space?.nodes ?? NO_NODES) : treeData;
  // Found by the identity of the array, not by its contents: a changed tree has to arrive as a new
  // array, or the old options would be returned. The map holds its keys weakly, so the options of
  // a replaced tree can be collected with it.
  const known = optionsOfTrees.get(nodes);
  if (known) return known;
  const options = collectFolderOptions(nodes);
  optionsOfTrees.set(nodes, options);
  return options;
}

/**
 * The comparison of memo is shallow, so a list has to pass the same actions object from one render
 * to the next; a new one draws its rows again.
 */
export const NoteRow = memo(function NoteRow({
  node,
  actions,
  enableDnd = false,
  pinFolderChip = false,
}: {
  node: NoteNode;
  actions: HomeNoteRowActions;
  enableDnd?: boolean;
  pinFolderChip?: boolean;
}) {
  const { t } = useTranslation('modal');
  const noteId = node.originalId;
  // The selector answers for this note alone: when the selection moves from one note to another,
  // the result changes only in the rows of those two.
  const isSelected = useNotePart(({ selectedNoteId }) => selectedNoteId === noteId);
  const selectNote = useNotePart((note) => note.selectNote);
  // Needed before the menus are mounted too, because the plain chip looks up its folder's name and
  // colour here.
  const folderOptions = useSidebarPart((sidebar) => folderOptionsFor(node, sidebar));
  // Null outside all folders, in which case the plain chip isn't drawn.
  const folderId = node.originalData.folder_id;
  const [isRenaming, setRenaming] = useState(false);
  // Its menus are most of what a row draws, and quick scrolling draws many rows.
  const [isTouched, setTouched] = useState(false);
  // The callback is there only until it has been called. Nothing sets isTouched back, so the menus
  // stay mounted after the pointer leaves, and an open menu doesn't vanish with it.
  const activation = useRowActivation(isTouched ? undefined : () => setTouched(true));
  // Handed to the rename field as its frame. The draggable's own ref sits on the button, which is
  // gone while renaming.
  const row = useRef<HTMLDivElement>(null);
  // Travels with the drag, so that a drop handler gets the whole node and not just an id.
  const data: DragData = { type: 'note', node };
  // Only the listeners are spread on the button, which is focusable and has its role already.
  // Dragging is off during a rename and in lists that don't ask for it.
  const { setNodeRef, listeners, isDragging } = useDraggable({
    id: `home-note-${noteId}`,
    data,
    disabled: !enableDnd || isRenaming,
  });
  // Serves the button and the label of the row's menu alike. The muted colour goes by node.name
  // instead, where a name of nothing but spaces counts as empty.
  const title = getNoteDisplayName(node.name, t('titleDefault'));
  return (
    <div
      ref={row}
      tabIndex={-1}
      {...activation}
      className={cn(
        'group/row flex h-10 items-center gap-1 rounded-md pr-1.5 outline-none hover:bg-accent/60 has-data-[state=open]:bg-accent/60',
        isSelected && 'bg-accent',
      )}
    >
      {isRenaming ? (
        <div className="flex min-w-0 flex-1 items-center gap-2.5 pl-3">
          <HomeNoteIcon noteId={noteId} />
          <RenameField
            node={node}
            frame={row}
            onSave={(name) => actions.onRenameNote(node, name)}
            onDone={() => setRenaming(false)}
          />
        </div>
      ) : (
        <button
          ref={setNodeRef}
          type="button"
          {...listeners}
          onClick={() => selectNote(noteId)}
          className={cn(
            'flex h-full min-w-0 flex-1 items-center gap-2.5 rounded-md pl-3 text-left text-sm outline-none focus-visible:ring-2 focus-visible:ring-ring',
            isDragging && 'opacity-50',
          )}
        >
          <HomeNoteIcon noteId={noteId} />
          <span
            className={cn(
              'min-w-0 flex-1 truncate',
              isSelected && 'font-semibold',
              !node.name.trim() && 'text-muted-foreground',
            )}
          >
            {title}
          </span>
        </button>
      )}
      {isTouched ? (
        <AppOnlyArea>
          <NoteFolderMenu
            noteId={noteId}
            currentFolderId={folderId}
            folderOptions={folderOptions}
            onMove={(id, folderId) => void actions.onMoveNote(id, folderId)}
            pinFolderChip={pinFolderChip}
          />
          <NoteRowMenu
            node={node}
            noteId={noteId}
            noteTitle={title}
            lectureDate={node.originalData.lecture_date}
            actions={actions}
            onStartRename={() => setRenaming(true)}
          />
        </AppOnlyArea>
      ) : (
        pinFolderChip &&
        folderId !== null && <FolderChip folder={folderOptions.find(({ id }) => id === folderId)} />
      )}
    </div>
  );
});

/**
 * Stands before the title and before the rename field alike, so the icon doesn't change when
 * renaming begins.
 */
function HomeNoteIcon({ noteId }: { noteId: string }) {
  const { t } = useTranslation('sidebar');
  // Each of the three selectors reduces a set of ids to a yes or no for this note. A gap in the
  // transcript comes first: its warning replaces the usual icon, whatever else the note has.
  const hasGap = useSidebarPart(({ transcriptGapNoteIds }) => transcriptGapNoteIds.has(noteId));
  const hasSlides = useSidebarPart(({ noteIdsWithSlides }) => noteIdsWithSlides.has(noteId));
  const hasTranscript = useSidebarPart(({ noteIdsWithTranscript }) => noteIdsWithTranscript.has(noteId));
  if (hasGap) {
    return (
      <CircleAlert
        role="img"
        aria-label={t('transcriptGapMarker')}
        className="size-4 shrink-0 text-warning"
        strokeWidth={1.75}
      />
    );
  }
  // This icon is hidden from screen readers, while the warning above has a label, since nothing
  // else in the row tells of the gap.
  const Icon = resolveNoteIcon(hasSlides, hasTranscript);
  return <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />;
}
