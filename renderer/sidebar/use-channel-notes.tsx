/*
 * Works out the joined channels of the active workspace from the sidebar's trees and hands the
 * caller a list, the open channel, an add action and a dialog element. The add action either
 * creates a note at once or opens the dialog, whose buttons lead to the same creating function.
 * Whether the dialog is open is state of this hook, so the caller has to render `chooser` or
 * adding without an open channel shows nothing.
 */
import { Users } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useChannelDisplayName } from '#renderer/accounts/channel-names.ts';
import { useWorkspaceNavigation } from '#renderer/accounts/workspaces/workspace-navigation.ts';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { SidebarMenuButton } from '#renderer/kit/sidebar.tsx';
import { joinedChannels } from '#renderer/notes/channels.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import type { Teamspace } from '#shared/notes/folder.ts';
import { useAddNote } from './note-actions/use-add-note.ts';

/** The channels of the workspace that the window is in, and a new note in the open one, or in one that is chosen. */
export function useChannelNotes(): {
  channels: Teamspace[];
  current: Teamspace | undefined;
  addNote: () => void;
  chooser: ReactNode;
} {
  const { t } = useTranslation('common');
  const { t: tSidebar } = useTranslation('sidebar');
  const { activeWorkspace, activeChannel } = useWorkspaceNavigation();
  const { teamspaceTrees } = useSidebar();
  const addNoteTo = useAddNote();
  const nameOf = useChannelDisplayName();
  const [isChoosing, setIsChoosing] = useState(false);
  // Outside a workspace the list is empty rather than undefined, so the lookup and the dialog
  // below need no case of their own.
  const channels = activeWorkspace
    ? joinedChannels(
        { accountId: activeWorkspace.accountId, workspaceId: activeWorkspace.workspace.id },
        teamspaceTrees,
      ).map((tree) => tree.space)
    : [];
  // Undefined when no channel is active, and also when the active one isn't among the joined ones,
  // so a note is never added straight to a channel that isn't listed.
  const current = channels.find((channel) => channel.id === activeChannel?.id);
  return {
    channels,
    current,
    addNote: () => (current ? void addNoteTo({ spaceId: current.id }) : setIsChoosing(true)),
    chooser: (
      <Dialog open={isChoosing} onOpenChange={setIsChoosing}>
        <DialogContent>
          <DialogHeader>
            <DialogTitle>{tSidebar('addNote')}</DialogTitle>
            <DialogDescription>{t('workspaceUx.chooseNoteChannel')}</DialogDescription>
          </DialogHeader>
          <div className="-mx-2 max-h-72 overflow-y-auto">
            {channels.map((channel) => (
              <SidebarMenuButton
                key={channel.id}
                onClick={() => {
                  // Closing doesn't wait for the note: the dialog goes at once while creation runs
                  // on.
                  setIsChoosing(false);
                  void addNoteTo({ spaceId: channel.id });
                }}
              >
                <Users aria-hidden className="text-muted-foreground" strokeWidth={1.75} />
                <span className="truncate">{nameOf(channel)}</span>
              </SidebarMenuButton>
            ))}
          </div>
        </DialogContent>
      </Dialog>
    ),
  };
}
