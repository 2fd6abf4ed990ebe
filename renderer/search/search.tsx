import { type ComponentProps, useEffect, useState } from 'react';
import { useWorkspaceNavigation } from '#renderer/accounts/workspaces/workspace-navigation.ts';
import { useKeyboardShortcut } from '#renderer/foundation/keyboard/use-keyboard-shortcut.ts';
import { onOpenSearch } from '#renderer/foundation/navigation/open-search.ts';
import { appOnly } from '#renderer/foundation/web-build.ts';
import { AddFolderDialog } from '#renderer/home/add-folder-dialog.tsx';
import { useAddNote } from '#renderer/sidebar/note-actions/use-add-note.ts';
import { useChannelNotes } from '#renderer/sidebar/use-channel-notes.tsx';
import { SearchCommandPalette } from './search-command-palette.tsx';

/** The main window's search: of the workspace that it is in, else of all the account's notes. */
export function Search() {
  const { activeWorkspace } = useWorkspaceNavigation();
  // Made anew for each workspace, so that what is open for one never shows another's notes.
  const place = activeWorkspace && `${activeWorkspace.accountId}:${activeWorkspace.workspace.id}`;
  return activeWorkspace ? (
    <WorkspaceSearch key={place} workspaceId={activeWorkspace.workspace.id} />
  ) : (
    <PersonalSearch />
  );
}

/**
 * Opens from the sidebar, and by its key on every screen, also while one writes. It is part of the window's program: what is
 * typed right after the key would go into the note while a file of its own was still being loaded.
 */
function Palette(props: Omit<ComponentProps<typeof SearchCommandPalette>, 'open' | 'onOpenChange'>) {
  const [open, setOpen] = useState(false);
  useEffect(() => onOpenSearch(() => setOpen(true)), []);
  useKeyboardShortcut([{ key: 'k', handler: appOnly(() => setOpen((isOpen) => !isOpen)) }], false);
  return <SearchCommandPalette open={open} onOpenChange={setOpen} {...props} />;
}

function PersonalSearch() {
  const addNote = useAddNote();
  const [isAddingFolder, setAddingFolder] = useState(false);
  return (
    <>
      <Palette onAddNote={() => void addNote()} onAddFolder={() => setAddingFolder(true)} />
      <AddFolderDialog open={isAddingFolder} onClose={() => setAddingFolder(false)} />
    </>
  );
}

function WorkspaceSearch({ workspaceId }: { workspaceId: string }) {
  const { channels, current, addNote, chooser } = useChannelNotes();
  return (
    <>
      <Palette
        workspaceId={workspaceId}
        recordingChannelId={current?.id}
        onAddNote={addNote}
        isAddNoteDisabled={channels.length === 0}
      />
      {chooser}
    </>
  );
}
