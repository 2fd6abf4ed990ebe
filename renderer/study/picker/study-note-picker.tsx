/*
 * Draws the screen where notes are picked for a quiz: a search box, a list of folders and notes,
 * and a button that goes on. The selection belongs to the parent: a pick goes out through onChange
 * as a whole new array and comes back as selectedNoteIds, while the query and the open folders are
 * state in here. PickerList turns the sidebar's tree into picker data, usePickerLines flattens
 * that into one array of lines, and LineList gets the lines together with draw and heightOf. An
 * answer about the notes' sources can also shrink the selection without a click.
 */
import { History, Search, X } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import { useSidebarPart } from '#renderer/notes/sidebar-provider.tsx';
import { getNoteDisplayName } from '#shared/notes/note-title.ts';
import { useStudyAccess } from '../study-access.ts';
import { LineList } from './line-list.tsx';
import {
  createPickerSearch,
  type PickerFolder,
  PickerFolders,
  type PickerNote,
  pickerDataFromTree,
} from './picker-data.ts';
import { PickerFolderRow, PickerNoteRow } from './picker-rows.tsx';
import { useNoteAvailability } from './use-note-availability.ts';

interface StudyNotePickerProps {
  /** In the order in which they were chosen. */
  selectedNoteIds: readonly string[];
  /**
   * Gets the complete new selection, not the difference.
   */
  onChange: (noteIds: string[]) => void;
  onNext: () => void;
  onShowHistory: () => void;
}

/** Chooses the notes that a quiz is made from. */
export function StudyNotePicker({ selectedNoteIds, onChange, onNext, onShowHistory }: StudyNotePickerProps) {
  const { t } = useTranslation('study');
  const [query, setQuery] = useState('');
  const count = selectedNoteIds.length;
  return (
    // In a low window the list gives way to the button below it.
    <div className="mx-auto flex w-full max-w-[640px] flex-col gap-4 [--picker-height:clamp(220px,100vh-332px,560px)]">
      <div className="flex items-start justify-between gap-4">
        <div>
          <h1 className="font-semibold text-xl">{t('picker.title')}</h1>
          <p className="mt-1 text-muted-foreground text-sm">{t('picker.hint')}</p>
        </div>
        <Button variant="outline" size="sm" onClick={onShowHistory}>
          <History aria-hidden />
          {t('history')}
        </Button>
      </div>
      <SearchField query={query} onChange={setQuery} />
      <PickerList query={query} selectedNoteIds={selectedNoteIds} onChange={onChange} />
      <Button size="lg" className="w-full" disabled={count === 0} onClick={onNext}>
        {count === 0 ? t('picker.noneSelected') : t('picker.next', { count })}
      </Button>
    </div>
  );
}

function SearchField({ query, onChange }: { query: string; onChange: (query: string) => void }) {
  const { t } = useTranslation('study');
  return (
    <div className="relative">
      <Search
        className="pointer-events-none absolute inset-y-0 left-3 my-auto size-4 text-muted-foreground"
        aria-hidden
      />
      <TextField
        autoFocus
        value={query}
        onChange={(event) => onChange(event.target.value)}
        placeholder={t('picker.search')}
        aria-label={t('picker.search')}
        className="px-9"
      />
      {query && (
        <button
          type="button"
          aria-label={t('picker.clearSearch')}
          onClick={() => onChange('')}
          className="absolute inset-y-0 right-2 my-auto grid size-6 place-items-center rounded-sm text-muted-foreground outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
        >
          <X className="size-4" aria-hidden />
        </button>
      )}
    </div>
  );
}

/**
 * One row of the flat list. A folder with a depth is drawn as part of the tree and can be
 * expanded; without one it is a search hit and shows its parent's path. A note carries a path only
 * as a search hit, because otherwise the group line above it names the folder.
 */
type Line =
  | { kind: 'header' | 'group'; text: string }
  | { kind: 'folder'; folder: PickerFolder; depth?: number }
  | { kind: 'note'; note: PickerNote; path?: string };

/**
 * Typed by Line's kinds, so a new kind without a height doesn't compile. A header, a group and two
 * notes come to 36 + 28 + 52 + 52 = 168.
 */
const LINE_HEIGHTS: Readonly<Record<Line['kind'], number>> = { header: 36, group: 28, folder: 52, note: 52 };
const heightOf = ({ kind }: Line) => LINE_HEIGHTS[kind];

function PickerList({
  query,
  selectedNoteIds,
  onChange,
}: Pick<StudyNotePickerProps, 'selectedNoteIds' | 'onChange'> & { query: string }) {
  const { t } = useTranslation('study');
  const { t: tModal } = useTranslation('modal');
  const { t: tTranscript } = useTranslation('transcript');
  const { busyNoteIds } = useStudyAccess();
  // Ids of the open folders. The list stays mounted during a search, so the same folders are open
  // again once the query is cleared.
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const tree = useSidebarPart(({ treeData }) => treeData);
  const untitled = tModal('titleDefault');
  // Rebuilt together, because the paths and the search are both made from the same picked data.
  // The search gets titles through the same function as the rows, so notes are found by the name
  // they are shown under.
  const { data, folders, search } = useMemo(() => {
    const picked = pickerDataFromTree(tree);
    const paths = new PickerFolders(picked);
    const titleOf = ({ title }: PickerNote) => getNoteDisplayName(title, untitled);
    return { data: picked, folders: paths, search: createPickerSearch(picked, paths, titleOf) };
  }, [tree, untitled]);
  const noteIds = useMemo(() => data.notes.map(({ id }) => id), [data]);
  // Runs when an answer arrives, not while rendering. Selected notes without an entry in it are
  // dropped: with a, b and c selected and nothing known for b, the parent gets [a, c]. The
  // comparison of lengths spares the parent an update when nothing was dropped.
  const availability = useNoteAvailability(noteIds, busyNoteIds, (known) => {
    const left = selectedNoteIds.filter((id) => known[id]);
    if (left.length < selectedNoteIds.length) onChange(left);
  });
  const lines = usePickerLines({ query, data, folders, search, expanded });
  const selected = useMemo(() => new Set(selectedNoteIds), [selectedNoteIds]);

  // Looked up once: there may be thousands of notes at each key.
  const [busyReason, noSourceReason] = [t('picker.busyReason'), t('picker.noSourceReason')];
  // Undefined means that the note can be picked. Busy is checked first and wins when both reasons
  // hold. Until the first answer is there only busy notes are held back; what was picked too early
  // is dropped by the callback above.
  const reasonOf = (noteId: string) => {
    if (busyNoteIds.has(noteId)) return busyReason;
    return availability && !availability[noteId] ? noSourceReason : undefined;
  };
  // Takes several ids so that a folder can be picked in one go. New ids are appended and those
  // already selected skipped, which keeps the order of choosing free of repeats: [a, b] with [b,
  // c] turned on gives [a, b, c].
  const pick = (ids: readonly string[], isOn: boolean) => {
    if (isOn) onChange([...selectedNoteIds, ...ids.filter((id) => !selected.has(id))]);
    else onChange(selectedNoteIds.filter((id) => !ids.includes(id)));
  };
  // Adds the id if it is missing and removes it if it is there. The result is a new Set, without
  // which React would see no change.
  const toggleExpanded = (id: string) => setExpanded(expanded.symmetricDifference(new Set([id])));

  const draw = (line: Line): ReactNode => {
    switch (line.kind) {
      case 'header':
        return <h2 className="px-2 pt-3 font-medium text-muted-foreground text-xs">{line.text}</h2>;
      case 'group':
        return <h3 className="truncate px-2 pt-2 text-muted-foreground text-xs">{line.text}</h3>;
      case 'note':
        return (
          <PickerNoteRow
            note={line.note}
            title={getNoteDisplayName(line.note.title, untitled)}
            disabledReason={reasonOf(line.note.id)}
            sources={availability?.[line.note.id]}
            isSelected={selected.has(line.note.id)}
            onPick={pick}
            path={line.path}
          />
        );
      case 'folder': {
        // Depth is compared with undefined below, not tested for truth, so that a depth of 0 still
        // draws a tree row.
        const { folder, depth } = line;
        // Notes that can't be picked are left out, so that picking a folder doesn't select what
        // the note's own row refuses.
        const members = folders.notesIn(folder.id).filter(({ id }) => reasonOf(id) === undefined);
        return (
          <PickerFolderRow
            folder={folder}
            members={members.map(({ id }) => id)}
            selected={selected}
            onPick={pick}
            parentPath={depth === undefined ? folders.pathOf(folder.parentId) : undefined}
            {...(depth !== undefined && {
              tree: {
                depth,
                hasFolders: folders.hasFolders(folder.id),
                isExpanded: expanded.has(folder.id),
                onExpand: () => toggleExpanded(folder.id),
              },
            })}
          />
        );
      }
    }
  };

  // The message takes the same height as the list, so the button below stays in place when a
  // search finds nothing.
  return lines.length > 0 ? (
    <LineList
      topic={query}
      lines={lines}
      heightOf={heightOf}
      draw={draw}
      className="h-(--picker-height) rounded-lg border p-1"
    />
  ) : (
    <p className="grid h-(--picker-height) place-content-center rounded-lg border text-muted-foreground text-sm">
      {tTranscript('searchNoResults')}
    </p>
  );
}

function usePickerLines({
  query,
  data,
  folders,
  search,
  expanded,
}: {
  query: string;
  data: ReturnType<typeof pickerDataFromTree>;
  folders: PickerFolders;
  search: ReturnType<typeof createPickerSearch>;
  expanded: ReadonlySet<string>;
}): Line[] {
  const { t } = useTranslation('study');
  const { t: tSidebar } = useTranslation('sidebar');
  return useMemo(() => {
    // A falsy answer means browsing: the tree with its open folders, then all notes by folder. An
    // answer with two empty lists is still a search and leads to no lines at all.
    const found = search.find(query);
    const noFolder = t('picker.noFolder');
    const pathOf = (note: PickerNote) => folders.pathOf(note.folderId) ?? noFolder;
    const folderLines: Line[] = found
      ? found.folders.map((folder) => ({ kind: 'folder', folder }))
      : folders.rows(expanded).map((row) => ({ kind: 'folder', ...row }));
    // Groups come in the order in which their path first appears: n1 in A, n2 in B and n3 in A
    // give A, n1, n3, B, n2. The path's text is the key, so notes without a folder path share one
    // group.
    const noteLines: Line[] = found
      ? found.notes.map((note) => ({ kind: 'note', note, path: pathOf(note) }))
      : [...Map.groupBy(data.notes, pathOf)].flatMap(([text, notes]) => [
          { kind: 'group', text } as const,
          ...notes.map((note) => ({ kind: 'note', note }) as const),
        ]);
    // A heading with nothing below it is left out, which is also what lets the whole array become
    // empty.
    const withHeader = (text: string, below: Line[]): Line[] =>
      below.length > 0 ? [{ kind: 'header', text }, ...below] : [];
    return [...withHeader(tSidebar('folders'), folderLines), ...withHeader(t('picker.notes'), noteLines)];
  }, [query, data, folders, search, expanded, t, tSidebar]);
}
