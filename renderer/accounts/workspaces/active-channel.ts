/*
 * Finds the channel that belongs to a location, by its own id where it names one and otherwise by
 * searching the trees. Null means the place belongs to no channel, while undefined means that a
 * note couldn't be found yet; callers must keep the two apart.
 */
import type { NavigationLocation } from '#renderer/foundation/navigation/location.ts';
import type { TeamspaceTree } from '#renderer/notes/account-notes.ts';
import { walkTree } from '#renderer/notes/tree-model.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';

const holds = (type: 'folder' | 'note', id: string) => (tree: TeamspaceTree) =>
  walkTree(tree.nodes).some((node) => node.type === type && node.originalId === id);

/** The channel that a place shows something of; undefined while its note isn't known. */
export function channelOfPlace(
  place: NavigationLocation,
  trees: readonly TeamspaceTree[],
  selectedNote: Pick<LectureNote, 'id' | 'channel_id'> | null,
): string | null | undefined {
  if (place.section === 'teamspace') return place.spaceId;
  if (place.section === 'note') {
    // The selected note knows its channel itself, even when no tree holds it. A null there is a
    // real answer and isn't searched further.
    if (selectedNote?.id === place.noteId) return selectedNote.channel_id;
    return trees.find(holds('note', place.noteId))?.space.id;
  }
  if (place.section !== 'chat') return null;
  const { sourceScope } = place;
  if (sourceScope?.kind === 'channel') return sourceScope.channelId;
  if (sourceScope?.kind !== 'folder') return null;
  // Unlike a note, a folder that no tree holds counts as outside any channel.
  return trees.find(holds('folder', sourceScope.folderId))?.space.id ?? null;
}
