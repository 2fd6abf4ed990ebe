/**
 * Orders folders in repeated passes: one whose parent still waits is put off, any other is placed,
 * and its children may follow in the same pass. A parent missing from the list holds nothing up.
 */
interface FolderPlace {
  readonly id?: string | null;
  readonly parent_id?: string | null;
}

/** Each folder after the one that it lies in; the order stays where that allows it. */
export function orderFoldersParentFirst<Folder extends FolderPlace>(folders: readonly Folder[]): Folder[] {
  const ordered: Folder[] = [];
  const pendingIds = new Set<string | null | undefined>(
    folders.map(({ id }) => id).filter((id) => id !== null),
  );
  let pending = [...folders];
  for (let hasMoved = true; hasMoved && pending.length > 0; ) {
    const waiting = pending.filter((folder) => {
      if (folder.parent_id && pendingIds.has(folder.parent_id)) return true;
      ordered.push(folder);
      pendingIds.delete(folder.id);
      return false;
    });
    hasMoved = waiting.length < pending.length;
    pending = waiting;
  }
  // No pass could place these: folders in a cycle, and those that lie beneath one.
  if (pending.length > 0) {
    const message = 'folder row(s) form a parent cycle; copying them in original order.';
    console.warn(`[DesktopSync] ${pending.length} ${message}`);
  }
  return [...ordered, ...pending];
}
