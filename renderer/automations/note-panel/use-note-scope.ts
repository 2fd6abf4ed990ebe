/*
 * Derives the scope from the note's channel, looking up the workspace of that channel in the
 * sidebar's team spaces.
 */
import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { noteRead } from '#renderer/notes/note-read.ts';
import { useSidebarPart } from '#renderer/notes/sidebar-provider.tsx';
import type { AutomationScope } from '#shared/automations/program.ts';

/** The notes among which an automation for this one would work. Undefined when its workspace isn't known. */
export function useNoteScope(noteId: string): AutomationScope | undefined {
  const { data: note } = useQuery(noteRead(useAccountId(), noteId));
  const channelId = note?.channel_id;
  const workspaceId = useSidebarPart(({ teamspaceTrees }) =>
    channelId ? teamspaceTrees.find(({ space }) => space.id === channelId)?.space.workspace_id : undefined,
  );
  // Keeps the same object between renders until an input changes.
  return useMemo(() => {
    // Has to come before the channel check, or a note not yet read would pass as personal.
    if (!note) return undefined;
    if (!channelId) return { kind: 'personal' };
    return workspaceId ? { kind: 'workspace', workspaceId } : undefined;
  }, [note, channelId, workspaceId]);
}
