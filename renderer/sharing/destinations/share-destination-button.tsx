/*
 * Offers a menu of outside services that a note can go to and mounts the dialog of the one picked
 * last. Picking an entry stores the service, switches the dialog to it and asks the share opener
 * to open; the opener supplies the target, the open flag and the confirmation element drawn beside
 * the menu. The dialog stays mounted as long as there is a target and learns only through a prop
 * whether it is open. Each finished send raises a counter in its key, so React replaces it with a
 * fresh one.
 */
import { useQuery } from '@tanstack/react-query';
import { ChevronDown } from 'lucide-react';
import { lazy, Suspense, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { ServiceMark } from '#renderer/kit/service-mark.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { noteRead } from '#renderer/notes/note-read.ts';
import { useCanShareNote } from '../share-note-button.tsx';
import { keyOfTarget, useShareOpener } from '../use-share-opener.ts';
import type { Destination } from './use-connection.ts';

// They come when a note first goes somewhere: the window opens sooner without them.
const DIALOGS = {
  slack: lazy(async () => ({ default: (await import('./slack-dialog.tsx')).SlackDialog })),
  notion: lazy(async () => ({ default: (await import('./notion-dialog.tsx')).NotionDialog })),
  hubspot: lazy(async () => ({ default: (await import('./hubspot-dialog.tsx')).HubSpotDialog })),
} as const satisfies Record<Destination, unknown>;

/**
 * The keys of DIALOGS set the order of the menu and decide which stored values count. The cast is
 * needed because Object.keys is typed as plain strings.
 */
const DESTINATIONS = Object.keys(DIALOGS) as Destination[];

const LAST_DESTINATION_STORAGE_KEY = 'orvo.lastShareDestination';

function readLastDestination(): Destination {
  const stored = localStorage.getItem(LAST_DESTINATION_STORAGE_KEY);
  // Null on the first run, or a value that is no key of DIALOGS, falls back to Slack, so looking
  // up the dialog by this result finds a component.
  return DESTINATIONS.find((destination) => destination === stored) ?? 'slack';
}

/** Sends a note to Slack, Notion or HubSpot; shows where the last one went. */
export function ShareDestinationButton({ noteId }: { noteId: string }) {
  const { t } = useTranslation(['slack', 'notion', 'hubspot']);
  const { data: note } = useQuery(noteRead(useAccountId(), noteId));
  const canShare = useCanShareNote(noteId);
  const [last, setLast] = useState(readLastDestination);
  /** Counts the notes that got there: each begins anew. */
  const [sent, setSent] = useState(0);
  const { open, target, isOpen, setOpen, moveConfirmation } = useShareOpener('note');
  // Stands below the hooks because React needs the same hooks in the same order on each render.
  if (!open || !canShare) return null;
  const labels: Record<Destination, string> = {
    slack: t('slack:shareToSlack'),
    notion: t('notion:exportToNotion'),
    hubspot: t('hubspot:syncToHubSpot'),
  };
  const Dialog = DIALOGS[last];
  return (
    <>
      <DropdownMenu>
        <Tooltip>
          <TooltipTrigger asChild>
            <DropdownMenuTrigger asChild>
              <Button variant="ghost" size="sm" className="gap-1 px-2" aria-label={labels[last]}>
                <ServiceMark service={last} />
                <ChevronDown aria-hidden className="size-3 opacity-60" />
              </Button>
            </DropdownMenuTrigger>
          </TooltipTrigger>
          <TooltipContent>{labels[last]}</TooltipContent>
        </Tooltip>
        <DropdownMenuContent align="end">
          {DESTINATIONS.map((destination) => (
            <DropdownMenuItem
              key={destination}
              onSelect={() => {
                // Storage is read only when the button mounts, so the state has to be set as well;
                // another button that is already mounted keeps its own choice.
                localStorage.setItem(LAST_DESTINATION_STORAGE_KEY, destination);
                setLast(destination);
                // An empty title goes along while the note hasn't been read yet.
                open(noteId, note?.title ?? '');
              }}
            >
              <ServiceMark service={destination} />
              {labels[destination]}
            </DropdownMenuItem>
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
      {moveConfirmation}
      {target && (
        <Suspense fallback={null}>
          <Dialog
            key={`${last} ${sent} ${keyOfTarget(target)}`}
            target={target}
            open={isOpen}
            onOpenChange={setOpen}
            onDone={() => setSent((count) => count + 1)}
          />
        </Suspense>
      )}
    </>
  );
}
