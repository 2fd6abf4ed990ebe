/*
 * Puts a button on a note's page that opens a panel of its automations, and reddens its icon after
 * a failure. It reads the covering automations and the account's runs, reduces the runs to the
 * latest per automation on this note, and hands both to the panel. Actions that lead away close
 * the popover first. The delete dialog sits outside the popover, so it stays mounted when the
 * panel closes.
 */
import { useQuery } from '@tanstack/react-query';
import { Zap } from 'lucide-react';
import { lazy, Suspense, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAutomationsNav } from '#renderer/foundation/navigation/automations-nav.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { openSettingsDialog } from '#renderer/foundation/settings/open-settings.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import type { Automation } from '#shared/automations/runs.ts';
import { DeleteAutomationDialog } from '../list/delete-automation-dialog.tsx';
import { leaveRequestContext } from '../list/request-context.ts';
import { coveringRead, runsRead } from '../reads/automation-reads.ts';
import { latestRuns, stoppedShort } from '../runs/run-facts.ts';
import { useNoteScope } from './use-note-scope.ts';

/**
 * Loaded on first render, to keep the panel out of the initial bundle. `lazy` expects a default
 * export, hence the wrapping of the named one.
 */
const NoteAutomationsPanel = lazy(async () => ({
  default: (await import('./note-automations-panel.tsx')).NoteAutomationsPanel,
}));

/** On a note's own page: the automations that work on it, and what each has done. Red when the last try has failed. */
export function NoteAutomationRunsButton({ noteId }: { noteId: string }) {
  const { t } = useTranslation('common');
  const accountId = useAccountId();
  const { user, openLoginForm } = useUser();
  const { open } = useAutomationsNav();
  // Only a recording of this very note blocks sending; one for another note has no effect here.
  const { isRecording, recordingNoteId } = useTranscription();
  const { data: covering = [] } = useQuery(coveringRead(accountId, noteId));
  const { data: allRuns = [] } = useQuery(runsRead(accountId));
  const scope = useNoteScope(noteId);
  const [isOpen, setOpen] = useState(false);
  // The automation to be deleted; setting it opens the dialog, clearing it closes it.
  const [leaving, setLeaving] = useState<Automation>();

  // The read covers the whole account, so runs on other notes are dropped here.
  const runs = allRuns.filter((run) => run.noteId === noteId);
  // Any one of the three keeps the button: with an unknown scope and no covering automation, a
  // single old run is still enough. The return has to stay below the hooks, which React needs to
  // run in the same order on every render.
  if (!scope && covering.length === 0 && runs.length === 0) return null;
  const latest = latestRuns(runs);
  // Only the latest run of an automation that covers the note counts. A failure followed by a
  // success leaves the icon plain, and so does a failed run of an automation that no longer covers
  // the note.
  const hasFailed = covering.some(({ id }) => {
    const run = latest.get(id);
    return run && stoppedShort(run);
  });
  /** What leads elsewhere first closes the panel. */
  const leave = (action: () => void) => {
    setOpen(false);
    action();
  };
  return (
    <>
      <Popover open={isOpen} onOpenChange={setOpen}>
        <Tooltip>
          <TooltipTrigger asChild>
            <PopoverTrigger asChild>
              <Button variant="ghost" size="icon-sm" aria-label={t('settingsAutomations')}>
                <Zap aria-hidden className={cn(hasFailed && 'text-destructive')} />
              </Button>
            </PopoverTrigger>
          </TooltipTrigger>
          <TooltipContent>{t('settingsAutomations')}</TooltipContent>
        </Tooltip>
        <PopoverContent
          align="end"
          aria-label={t('automationNoteTitle')}
          className="max-h-[min(36rem,var(--radix-popover-content-available-height))] w-80 p-0"
        >
          <Suspense fallback={null}>
            <NoteAutomationsPanel
              noteId={noteId}
              covering={covering}
              latest={latest}
              isRecording={isRecording && recordingNoteId === noteId}
              isSignedIn={user !== null}
              onEdit={({ id }) => leave(() => open({ kind: 'automation', id }))}
              onNew={() =>
                leave(() => {
                  // Left before the settings open, so that it is already waiting when a request
                  // there takes it. An unknown scope falls back to personal.
                  leaveRequestContext({ scope: scope ?? { kind: 'personal' }, noteId });
                  openSettingsDialog('automations');
                })
              }
              onDelete={(automation) => leave(() => setLeaving(automation))}
              onShowAll={() => leave(() => openSettingsDialog('automations'))}
              onSignIn={() => leave(() => openLoginForm())}
            />
          </Suspense>
        </PopoverContent>
      </Popover>
      <DeleteAutomationDialog
        automation={leaving}
        onClose={() => {
          // Closing the dialog brings the user back to the panel it was opened from.
          setLeaving(undefined);
          setOpen(true);
        }}
      />
    </>
  );
}
