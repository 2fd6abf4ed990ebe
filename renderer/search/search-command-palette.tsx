import { AudioLines, FolderPlus, type LucideIcon, SquarePen, Users } from 'lucide-react';
import { Fragment, memo, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useChannelDisplayName } from '#renderer/accounts/channel-names.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { BreadcrumbList, BreadcrumbSeparator } from '#renderer/kit/breadcrumb.tsx';
import { Command, CommandGroup, CommandInput, CommandItem, CommandList } from '#renderer/kit/command.tsx';
import { Dialog, DialogContent, DialogTitle } from '#renderer/kit/dialog.tsx';
import { isFocusFree } from '#renderer/kit/return-focus.ts';
import { Separator } from '#renderer/kit/separator.tsx';
import type { TeamspaceTree } from '#renderer/notes/account-notes.ts';
import { joinedChannels } from '#renderer/notes/channels.ts';
import { useNote } from '#renderer/notes/note-provider.tsx';
import {
  buildSidebarSearchIndex,
  findNotes,
  matchesAllSegments,
  parseNoteQuery,
  type SearchEntry,
} from '#renderer/notes/note-search.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { useStartRecording } from '#renderer/recording/use-start-recording.ts';
import { resolveNoteIcon } from '#renderer/sidebar/rows/row-icons.tsx';
import { getNoteDisplayName } from '#shared/notes/note-title.ts';

export interface SearchPaletteProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onAddNote: () => void;
  /** Absent: the palette offers no new folder. */
  onAddFolder?: () => void;
  /** Only the channels of this workspace are searched. */
  workspaceId?: string;
  /** The team space of a recording that is started from here. */
  recordingChannelId?: string | undefined;
  isAddNoteDisabled?: boolean;
}

/** Finds notes by their titles and folders while one types, and starts what is done most. */
export function SearchCommandPalette({ open, onOpenChange, ...props }: SearchPaletteProps) {
  const { t } = useTranslation('sidebar');
  const { accountId } = useSidebar();
  // Here, since it goes on when the palette has closed.
  const recording = useStartRecording(accountId, { spaceId: props.recordingChannelId });
  const [openings, setOpenings] = useState({ isOpen: open, count: 0 });
  const hasChosenPlace = useRef(false);
  if (openings.isOpen !== open) setOpenings({ isOpen: open, count: openings.count + Number(open) });
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        // At the top, so that the field stays in its place while the list below it grows and shrinks.
        className="top-[14%] block max-w-[560px] translate-y-0 overflow-hidden p-0"
        showCloseButton={false}
        aria-describedby={undefined}
        onOpenAutoFocus={() => {
          hasChosenPlace.current = false;
        }}
        onCloseAutoFocus={(event) => {
          if (!hasChosenPlace.current) return;
          hasChosenPlace.current = false;
          // The keyboard goes on in what was found, not where it was before.
          event.preventDefault();
          if (isFocusFree()) document.querySelector('main')?.focus({ preventScroll: true });
        }}
      >
        <DialogTitle className="sr-only">{t('search')}</DialogTitle>
        {/* Made anew at each opening, which empties the field; closed, it keeps no index up to date. */}
        <SearchCommands
          key={openings.count}
          {...props}
          recording={recording}
          onClose={() => onOpenChange(false)}
          onChoosePlace={() => {
            hasChosenPlace.current = true;
          }}
        />
      </DialogContent>
    </Dialog>
  );
}

interface Action {
  id: 'start-recording' | 'create-note' | 'create-folder';
  text: string;
  icon: LucideIcon;
  isDisabled: boolean;
  run: () => void;
}

const GROUP =
  '[&_[cmdk-group-heading]]:px-2 [&_[cmdk-group-heading]]:py-1.5 [&_[cmdk-group-heading]]:font-medium [&_[cmdk-group-heading]]:text-muted-foreground [&_[cmdk-group-heading]]:text-xs';

function SearchCommands({
  onClose,
  onChoosePlace,
  onAddNote,
  onAddFolder,
  workspaceId,
  recordingChannelId,
  isAddNoteDisabled = false,
  recording,
}: Omit<SearchPaletteProps, 'open' | 'onOpenChange'> & {
  onClose: () => void;
  onChoosePlace: () => void;
  recording: ReturnType<typeof useStartRecording>;
}) {
  const { t } = useTranslation('sidebar');
  const { t: tCommon } = useTranslation('common');
  const { accountId } = useSidebar();
  const { navigate } = useNavigation();
  const { selectNote } = useNote();
  const [text, setText] = useState('');
  const { index, channels } = useSearchIndex(workspaceId);
  const segments = useMemo(() => parseNoteQuery(text), [text]);
  const notes = useMemo(() => findNotes(index, segments), [index, segments]);

  const actions: Action[] = [
    {
      id: 'create-note',
      text: t('addNote'),
      icon: SquarePen,
      isDisabled: isAddNoteDisabled,
      run: onAddNote,
    },
  ];
  if (workspaceId === undefined || recordingChannelId !== undefined) {
    actions.unshift({
      id: 'start-recording',
      text: t('startRecording'),
      icon: AudioLines,
      isDisabled: recording.isDisabled,
      run: () => void recording.startNewRecording(),
    });
  }
  if (onAddFolder) {
    actions.push({
      id: 'create-folder',
      text: t('addFolder'),
      icon: FolderPlus,
      isDisabled: false,
      run: onAddFolder,
    });
  }
  const shownActions = actions.filter((action) => matchesAllSegments(action.text, segments));
  const shownChannels =
    workspaceId === undefined ? [] : channels.filter(({ space }) => matchesAllSegments(space.name, segments));
  const closeThen = (act: () => void) => () => {
    onClose();
    act();
  };
  const goTo = (act: () => void) => () => {
    onChoosePlace();
    closeThen(act)();
  };

  return (
    // Control and K, which closes the search, would go up the list too.
    <Command shouldFilter={false} vimBindings={false} label={t('search')}>
      <CommandInput
        // Also when it opens again while it fades away.
        autoFocus
        value={text}
        onValueChange={setText}
        placeholder={t('searchPlaceholder')}
        className="h-12 px-4 text-base"
      />
      <CommandList className="max-h-[min(26rem,60vh)] p-2">
        {shownActions.length > 0 && (
          <CommandGroup heading={t('searchActionsGroup')} className={GROUP}>
            {shownActions.map(({ id, icon: Icon, ...action }) => (
              <CommandItem
                key={id}
                value={`action-${id}`}
                disabled={action.isDisabled}
                onSelect={closeThen(action.run)}
              >
                <Icon aria-hidden className="text-muted-foreground" strokeWidth={1.75} />
                {action.text}
              </CommandItem>
            ))}
          </CommandGroup>
        )}
        {shownActions.length > 0 && notes.length > 0 && <Separator className="-mx-2 my-2 w-auto" />}
        {shownChannels.length > 0 && (
          <CommandGroup heading={tCommon('workspaceUx.channels')} className={GROUP}>
            {shownChannels.map(({ space }) => (
              <CommandItem
                key={space.id}
                value={`channel-${space.id}`}
                onSelect={goTo(() =>
                  navigate({ section: 'teamspace', spaceId: space.id, accountId, folderPathIds: [] }),
                )}
              >
                <Users aria-hidden className="text-muted-foreground" strokeWidth={1.75} />
                <span className="truncate">{space.name}</span>
              </CommandItem>
            ))}
          </CommandGroup>
        )}
        {notes.length > 0 && (
          <CommandGroup heading={t('searchNotesGroup')} className={GROUP}>
            {notes.map((entry, place) => (
              <NoteResult
                // The rows stay and say something else: making fifty new ones at a key takes longer.
                // biome-ignore lint/suspicious/noArrayIndexKey: a row keeps nothing of the note that it showed
                key={place}
                entry={entry}
                onChoose={goTo(() => selectNote(entry.node.originalId, entry.node.accountId))}
              />
            ))}
          </CommandGroup>
        )}
      </CommandList>
    </Command>
  );
}

/** All notes of the place that is searched, and its channels under the names that the interface gives them. */
function useSearchIndex(workspaceId: string | undefined): {
  index: readonly SearchEntry[];
  channels: readonly TeamspaceTree[];
} {
  const { accountId, treeData, teamspaceTrees, noteIdsWithTranscript, noteIdsWithSlides } = useSidebar();
  const displayName = useChannelDisplayName();
  const channels = useMemo(() => {
    const trees =
      workspaceId === undefined
        ? teamspaceTrees
        : accountId
          ? joinedChannels({ accountId, workspaceId }, teamspaceTrees)
          : [];
    return trees.map((tree) => ({ ...tree, space: { ...tree.space, name: displayName(tree.space) } }));
  }, [accountId, teamspaceTrees, workspaceId, displayName]);
  const index = useMemo(() => {
    const nodes = workspaceId === undefined ? treeData : [];
    return buildSidebarSearchIndex({ nodes, noteIdsWithTranscript, noteIdsWithSlides }, channels);
  }, [workspaceId, treeData, noteIdsWithTranscript, noteIdsWithSlides, channels]);
  return { index, channels };
}

const NoteResult = memo(
  function NoteResult({ entry, onChoose }: { entry: SearchEntry; onChoose: () => void }) {
    const { t } = useTranslation('modal');
    const { node, folderSegments } = entry;
    const Icon = resolveNoteIcon(entry.hasSlides, entry.hasTranscript);
    return (
      <CommandItem
        value={JSON.stringify(['note', node.accountId ?? null, node.id])}
        onSelect={onChoose}
        // Only what is seen is laid out.
        className="[contain-intrinsic-height:auto_46px] [content-visibility:auto]"
      >
        <Icon aria-hidden className="size-4 text-muted-foreground" />
        <div className="min-w-0 flex-1">
          <div className="truncate">{getNoteDisplayName(node.name, t('titleDefault'))}</div>
          {folderSegments.length > 0 && (
            <BreadcrumbList>
              {folderSegments.map((segment, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a folder may lie in one of its own name
                <Fragment key={index}>
                  {index > 0 && <BreadcrumbSeparator />}
                  <li className="max-w-[12ch] truncate">{segment}</li>
                </Fragment>
              ))}
            </BreadcrumbList>
          )}
        </div>
      </CommandItem>
    );
  },
  // What it does when chosen is made anew at every key, and says the same for the same note.
  (before, now) => before.entry === now.entry,
);
