import {
  type Active,
  type CollisionDetection,
  DndContext,
  type DragEndEvent,
  DragOverlay,
  MeasuringStrategy,
  type Modifier,
  type Over,
  PointerSensor,
  pointerWithin,
  useDndMonitor,
  useDroppable,
  useSensor,
  useSensors,
} from '@dnd-kit/core';
import { FileText, Folder } from 'lucide-react';
import { createContext, type ReactNode, useCallback, useContext, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { SILENT_DRAG } from '#renderer/kit/silent-drag.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import type { SidebarTreeNode } from '#renderer/notes/tree-model.ts';
import { getNoteDisplayName } from '#shared/notes/note-title.ts';
import { type DropTarget, planDrop, ROOT_DROP_ZONE_ID } from './drop-target.ts';

/** What rows hand to `useDraggable` and `useDroppable`. */
export interface DragData {
  type: SidebarTreeNode['type'];
  node: SidebarTreeNode;
}

/** A press that moves less than this is a click. */
const ACTIVATION_DISTANCE_PX = 10;

/** Rows that scroll into view while dragging are found this soon. */
const MEASURE_INTERVAL_MS = 200;

/** The chip follows the pointer, not the corner of the wide row that was taken. */
const besidePointer: Modifier = ({ activatorEvent, activeNodeRect, transform }) => {
  if (!(activatorEvent instanceof PointerEvent) || !activeNodeRect) return transform;
  return {
    ...transform,
    x: transform.x + activatorEvent.clientX - activeNodeRect.left + 12,
    y: transform.y + activatorEvent.clientY - activeNodeRect.top + 8,
  };
};

/** The place for the top level lies over the rows and stays while they scroll: where it is seen counts. */
function isOverRootZone({
  droppableContainers,
  pointerCoordinates,
}: Parameters<CollisionDetection>[0]): boolean {
  const zone = droppableContainers.find(({ id }) => id === ROOT_DROP_ZONE_ID)?.node.current;
  if (!zone || !pointerCoordinates) return false;
  const { x, y } = pointerCoordinates;
  const { left, right, top, bottom } = zone.getBoundingClientRect();
  return left <= x && x < right && top <= y && y < bottom;
}

const nodeOf = (active: Active) => (active.data.current as DragData | undefined)?.node;

const targetOf = (over: Over): DropTarget => ({
  id: String(over.id),
  data: over.data.current as DropTarget['data'],
});

/** Lets the notes and folders of one account be dragged into folders and out of them. */
export function SidebarDndProvider({ children }: { children: ReactNode }) {
  const { t } = useTranslation('sidebar');
  const { treeData, teamspaceTrees, refreshTreeData } = useSidebar();
  const [chip, setChip] = useState<SidebarTreeNode | null>(null);
  // As it was when the drag started: what is moved doesn't change when the notes are read again meanwhile.
  const dragged = useRef<{ id: string; node: SidebarTreeNode } | null>(null);
  // The rows needn't run on under the place that was being looked for.
  const isOverZone = useRef(false);
  const findTarget = useCallback<CollisionDetection>((args) => {
    isOverZone.current = isOverRootZone(args);
    return isOverZone.current ? [{ id: ROOT_DROP_ZONE_ID }] : pointerWithin(args);
  }, []);
  const sensors = useSensors(
    useSensor(PointerSensor, { activationConstraint: { distance: ACTIVATION_DISTANCE_PX } }),
  );

  const take = (active: Active) => {
    const node = nodeOf(active);
    dragged.current = node ? { id: String(active.id), node } : null;
    setChip(node ?? null);
  };
  const release = () => {
    const { current } = dragged;
    dragged.current = null;
    isOverZone.current = false;
    setChip(null);
    return current;
  };

  const move = async (node: SidebarTreeNode, folderId: string | null) => {
    const { folders, lectureNotes } = getAccountDataApi(node.accountId);
    const isNote = node.type === 'note';
    try {
      const moved = await (isNote ? lectureNotes : folders).move(node.originalId, folderId);
      if (!moved) throw new Error('The move was refused');
    } catch (error) {
      console.error(`Failed to move ${node.type} ${node.originalId}:`, error);
      showErrorToast(t(isNote ? 'moveNoteError' : 'updateFolderError'));
      if (isNote) return;
    }
    await refreshTreeData();
  };

  const drop = ({ active, over }: DragEndEvent) => {
    const source = release();
    if (!over || source?.id !== String(active.id)) return;
    const nodes = [...treeData, ...teamspaceTrees.flatMap((tree) => tree.nodes)];
    const plan = planDrop(source.node, targetOf(over), nodes);
    if (plan.kind === 'refused') showErrorToast(t(plan.reason));
    if (plan.kind === 'move') void move(source.node, plan.folderId);
  };

  return (
    <DndContext
      sensors={sensors}
      collisionDetection={findTarget}
      autoScroll={{ canScroll: () => !isOverZone.current }}
      measuring={{ droppable: { strategy: MeasuringStrategy.WhileDragging, frequency: MEASURE_INTERVAL_MS } }}
      accessibility={SILENT_DRAG}
      onDragStart={({ active }) => take(active)}
      onDragEnd={drop}
      onDragCancel={release}
    >
      {children}
      <DragOverlay dropAnimation={null} modifiers={[besidePointer]}>
        {chip && <DragChip node={chip} />}
      </DragOverlay>
    </DndContext>
  );
}

function DragChip({ node }: { node: SidebarTreeNode }) {
  const { t } = useTranslation('modal');
  const Icon = node.type === 'folder' ? Folder : FileText;
  return (
    <div className="pointer-events-none flex w-fit max-w-60 items-center gap-2 rounded-md bg-popover px-2.5 py-1.5 text-popover-foreground text-sm shadow-overlay">
      <Icon className="size-4 shrink-0 text-muted-foreground" aria-hidden />
      <span className="truncate">{getNoteDisplayName(node.name, t('titleDefault'))}</span>
    </div>
  );
}

const IsDragging = createContext(false);
const OverId = createContext<string | null>(null);

/** Whether something is being dragged. */
export const useSidebarDragging = () => useContext(IsDragging);

/** The drop target under the pointer, by the id that it was registered with. */
export const useSidebarTreeOverId = () => useContext(OverId);

/** Must sit within the `SidebarDndProvider`. */
export function SidebarDragStateProvider({ children }: { children: ReactNode }) {
  const [isDragging, setIsDragging] = useState(false);
  const [overId, setOverId] = useState<string | null>(null);
  const end = () => {
    setIsDragging(false);
    setOverId(null);
  };
  useDndMonitor({
    onDragStart: () => setIsDragging(true),
    onDragOver: ({ over }) => setOverId(over ? String(over.id) : null),
    onDragEnd: end,
    onDragCancel: end,
  });
  return (
    <IsDragging value={isDragging}>
      <OverId value={overId}>{children}</OverId>
    </IsDragging>
  );
}

/** Where a dragged note or folder leaves its folder. Seen only while something is dragged. */
export function RootDropZone({ accountId }: { accountId?: AccountId }) {
  const { t } = useTranslation('sidebar');
  const isDragging = useSidebarDragging();
  const { setNodeRef, isOver } = useDroppable({
    id: ROOT_DROP_ZONE_ID,
    data: { type: 'root', accountId } satisfies DropTarget['data'],
  });
  return (
    // However long the folders above it are, it can be reached without scrolling past them all.
    <div ref={setNodeRef} className="sticky bottom-1 z-10">
      {isDragging && (
        <div
          className={cn(
            'my-1 rounded-md border border-dashed bg-sidebar px-2 py-2 text-center text-muted-foreground text-xs transition-colors',
            isOver && 'border-primary bg-accent text-accent-foreground',
          )}
        >
          {t('dropToRoot')}
        </div>
      )}
    </div>
  );
}
