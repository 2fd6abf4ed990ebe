/*
 * Orders notes by day while keeping as much of the last answer as possible. Each call takes the
 * rows out of the tree and compares them with those of the call before. A single new title is
 * written into the old answer; anything else is built anew and then matched against it, day by
 * day.
 */
import { isSameList } from '#renderer/foundation/reads/same-record.ts';
import {
  buildDateSortedData,
  type DateSortedData,
  type FolderNode,
  keepUnchanged,
  type NoteNode,
  rowsOfTree,
  type SidebarTreeNode,
  updateNoteTitleInTree,
} from '#renderer/notes/tree-model.ts';
import type { Folder } from '#shared/notes/folder.ts';
import type { ListedNote } from '#shared/notes/lecture-note.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';

interface View {
  folders: readonly Folder[];
  notes: readonly ListedNote[];
  options: readonly unknown[];
  data: DateSortedData;
}

/**
 * Answers the notes by day, and remembers them: a title that is being typed changes no order, so it is written into
 * what there was instead of ordering thousands of notes again at every key.
 */
export function createDateView() {
  // Holds one call only, so a view should be fed one tree: two different ones in turn would push
  // each other out.
  let last: View | undefined;
  return (
    treeData: readonly SidebarTreeNode[],
    t: TextLookup,
    flattenFolderNotes: boolean,
    accountId: string | null | undefined,
  ): DateSortedData => {
    const { folders, notes } = rowsOfTree(treeData);
    const options = [t, flattenFolderNotes, accountId];
    // Undefined also when nothing changed at all; the data is then built anew.
    const retitled =
      last && isSameList(last.options, options) && isSameList(last.folders, folders)
        ? findRetitled(last.notes, notes)
        : undefined;
    const data =
      last && retitled
        ? withTitle(last.data, retitled)
        : keepShown(last?.data, buildDateSortedData(treeData, t, flattenFolderNotes));
    last = { folders, notes, options, data };
    return data;
  };
}

/**
 * Days are matched by their date, not their place, so a new day at the top doesn't disturb the
 * others. A day that wasn't there before is compared with an empty list.
 */
function keepShown(before: DateSortedData | undefined, now: DateSortedData): DateSortedData {
  if (!before) return now;
  const groups = new Map(before.dateGroups.map((group) => [group.date, group]));
  return {
    folders: keepUnchanged(before.folders, now.folders),
    dateGroups: now.dateGroups.map((group) => ({
      ...group,
      notes: keepUnchanged(groups.get(group.date)?.notes ?? [], group.notes),
    })),
  };
}

/** The one note that differs, when it differs in nothing but its title. */
function findRetitled(before: readonly ListedNote[], now: readonly ListedNote[]): ListedNote | undefined {
  if (before.length !== now.length) return undefined;
  // Compared by place and identity: two notes that swap places count as two changes and lead to a
  // new build.
  const changed = now.filter((note, index) => note !== before[index]);
  const [note] = changed;
  if (!note || changed.length > 1) return undefined;
  const old = before[now.indexOf(note)] as ListedNote;
  const isOnlyTitle = (Object.keys(note) as (keyof ListedNote)[]).every(
    (key) => key === 'title' || note[key] === old[key],
  );
  return isOnlyTitle ? note : undefined;
}

function withTitle({ folders, dateGroups }: DateSortedData, { id, title }: ListedNote): DateSortedData {
  const retitle = <N extends SidebarTreeNode>(nodes: N[]) =>
    updateNoteTitleInTree(nodes, id, title ?? '').next as N[];
  return {
    folders: retitle<FolderNode>(folders),
    dateGroups: dateGroups.map((group) => {
      // The same array back means that the note isn't in this day, so the group stays the same
      // object.
      const notes = retitle<NoteNode>(group.notes);
      return notes === group.notes ? group : { ...group, notes };
    }),
  };
}
