/*
 * Puts a share button on a note's page and decides whether the note may be shared from there. The
 * tooltip has two reasons to be open, the pointer and a summary that was just finished, and its
 * text follows the second. `useCanShareNote` combines the selected note with the sidebar's
 * teamspaces.
 */
import { useQuery } from '@tanstack/react-query';
import { Upload } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { useNotePart } from '#renderer/notes/note-provider.tsx';
import { noteRead } from '#renderer/notes/note-read.ts';
import { useSidebarPart } from '#renderer/notes/sidebar-provider.tsx';
import { useShareNote } from './share-note.tsx';

const ENCOURAGEMENT_MS = 3000;

/** The note on screen, unless it is in a channel that the user can't see any more. */
export function useCanShareNote(noteId: string): boolean {
  // Three outcomes: undefined when another note or none is selected, null for a note outside any
  // channel, otherwise the channel's id. The last line refuses the first, allows the second and
  // checks the third against the sidebar.
  const channelId = useNotePart(({ selectedNote }) =>
    selectedNote?.id === noteId ? (selectedNote.channel_id ?? null) : undefined,
  );
  const isInSidebar = useSidebarPart(({ teamspaceTrees }) =>
    teamspaceTrees.some(({ space }) => space.id === channelId),
  );
  return channelId === null || (channelId !== undefined && isInSidebar);
}

/** On a note's own page. Once the note has been summarized it says for a moment what it is for. */
export function ShareNoteButton({ noteId }: { noteId: string }) {
  const { t } = useTranslation('sidebar');
  const { data: note } = useQuery(noteRead(useAccountId(), noteId));
  const canShare = useCanShareNote(noteId);
  const { openShareDialog, ShareDialog } = useShareNote();
  const [isPointedAt, setPointedAt] = useState(false);
  const [isEncouraging, setEncouraging] = useState(false);

  // The arrow returns what `onSummaryDone` gives back, and React uses that as the cleanup.
  useEffect(
    () => api.noteComponents.onSummaryDone((summary) => summary.noteId === noteId && setEncouraging(true)),
    [noteId],
  );
  // Another summary during the 3000 ms doesn't prolong them: the state is already true, so this
  // effect doesn't run again.
  useEffect(() => {
    if (!isEncouraging) return;
    const timer = setTimeout(() => setEncouraging(false), ENCOURAGEMENT_MS);
    return () => clearTimeout(timer);
  }, [isEncouraging]);

  // Has to stand below the hooks, which React needs in the same order on each render.
  if (!openShareDialog || !canShare) return null;
  return (
    <>
      <Tooltip
        open={isEncouraging || isPointedAt}
        onOpenChange={(isOpen) => {
          setPointedAt(isOpen);
          // Without this, `isEncouraging` would hold the tooltip open after it was dismissed,
          // until the timer ends.
          if (!isOpen) setEncouraging(false);
        }}
      >
        <TooltipTrigger asChild>
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label={t('shareNote')}
            onClick={() => openShareDialog(noteId, note?.title ?? '')}
          >
            <Upload aria-hidden />
          </Button>
        </TooltipTrigger>
        <TooltipContent>{t(isEncouraging ? 'shareNoteEncourage' : 'shareNote')}</TooltipContent>
      </Tooltip>
      {ShareDialog}
    </>
  );
}
