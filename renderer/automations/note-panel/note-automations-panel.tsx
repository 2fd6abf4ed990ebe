/*
 * Lists a note's automations and lets the user run one on it now. Sending either resumes a failed
 * run or starts a new one, and the row stays busy meanwhile. Editing, creating, deleting and
 * signing in are left to the caller's callbacks. The ids being sent and the failure message are
 * local state, while the runs themselves arrive through the props.
 */
import { ChevronRight, Plus } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import type { Automation, AutomationRun } from '#shared/automations/runs.ts';
import { stoppedShort } from '../runs/run-facts.ts';
import { useRetryRun } from '../runs/use-retry-run.ts';
import { NoteAutomationRow } from './note-automation-row.tsx';

interface NoteAutomationsPanelProps {
  noteId: string;
  /** The automations that work on the note. */
  covering: readonly Automation[];
  /** What each did on it last. */
  latest: ReadonlyMap<string, AutomationRun>;
  /** Until the recording has ended nothing can be sent. */
  isRecording: boolean;
  /**
   * Without an account, the button for a new automation leads to signing in instead, with a line
   * below it that says why.
   */
  isSignedIn: boolean;
  onEdit: (automation: Automation) => void;
  onNew: () => void;
  onDelete: (automation: Automation) => void;
  onShowAll: () => void;
  onSignIn: () => void;
}

/** What automations do with one note, and a way to have them do it now. */
export function NoteAutomationsPanel({
  noteId,
  covering,
  latest,
  isRecording,
  isSignedIn,
  onEdit,
  onNew,
  onDelete,
  onShowAll,
  onSignIn,
}: NoteAutomationsPanelProps) {
  const { t } = useTranslation('common');
  const client = useAccountDataApi();
  // A set of ids, since several automations can be on their way at once, each with its own
  // spinner.
  const [sending, setSending] = useState<ReadonlySet<string>>(new Set());
  // One message for the whole panel, cleared when the next send starts.
  const [hasFailed, setFailed] = useState(false);
  // The hook also returns a dialog element, which is rendered at the end of the panel.
  const [retryRun, retryDialog] = useRetryRun();
  // One that is off appears only if it has a run on this note, and after those that are on. With A
  // off but run before, B on, and C off and never run, the list is B, A. The sort is stable, so
  // the given order holds within both groups.
  const shown = covering
    .filter(({ id, enabled }) => enabled || latest.has(id))
    .toSorted((one, other) => Number(other.enabled) - Number(one.enabled));

  // Catches its own errors, so the click handler can drop the promise without an unhandled
  // rejection.
  const send = async (automation: Automation) => {
    const { id } = automation;
    // Builds a new set from the current one: React ignores a state that is the same object, and
    // sends that overlap would otherwise overwrite each other's ids.
    setSending((held) => new Set(held).add(id));
    setFailed(false);
    try {
      // No earlier run, one that didn't stop short, or one marked `live` leads to a new run; other
      // runs that stopped short are retried.
      const last = latest.get(id);
      // What a failed run has done already isn't done again.
      if (last && stoppedShort(last) && !last.live) await retryRun(last);
      else await client.automations.runNow(automation, noteId);
    } catch (error) {
      console.error('Sending the automation to this note failed:', error);
      setFailed(true);
    } finally {
      // Runs after success and failure alike, and removes only this id, so other sends keep their
      // spinners.
      setSending((held) => new Set([...held].filter((other) => other !== id)));
    }
  };

  // A row is busy while its own send is pending, and also while its latest run is running, whoever
  // started it.
  return (
    <div className="flex flex-col">
      <header className="flex items-center justify-between py-1.5 pr-1.5 pl-3">
        <h3 className="font-medium text-sm">{t('automationNoteTitle')}</h3>
        <Button variant="ghost" size="sm" className="h-7 gap-0.5 px-2 text-xs" onClick={onShowAll}>
          {t('automationNoteShowAll')}
          <ChevronRight aria-hidden className="size-3.5" />
        </Button>
      </header>
      {shown.length > 0 ? (
        <ul className="flex flex-col px-1.5 pb-1.5">
          {shown.map((automation) => (
            <NoteAutomationRow
              key={automation.id}
              automation={automation}
              run={latest.get(automation.id)}
              isBusy={sending.has(automation.id) || latest.get(automation.id)?.status === 'running'}
              canSend={!isRecording}
              onOpen={() => onEdit(automation)}
              onSend={() => void send(automation)}
              onDelete={() => onDelete(automation)}
            />
          ))}
        </ul>
      ) : (
        <p className="px-3 pb-3 text-muted-foreground text-sm">{t('automationNoteNothing')}</p>
      )}
      {isRecording && (
        <p className="px-3 pb-3 text-muted-foreground text-xs">{t('automationNoteRecording')}</p>
      )}
      <footer className="flex flex-col gap-1 border-t p-1.5">
        <Button
          variant="ghost"
          size="sm"
          className="justify-start px-2"
          onClick={isSignedIn ? onNew : onSignIn}
        >
          <Plus aria-hidden />
          {t('automationNew')}
        </Button>
        {!isSignedIn && (
          <p className="px-2 pb-1 text-muted-foreground text-xs">{t('automationsLoginToMake')}</p>
        )}
        {hasFailed && (
          <p role="alert" className="px-2 pb-1 text-destructive text-xs">
            {t('automationTestSendFailed')}
          </p>
        )}
      </footer>
      {retryDialog}
    </div>
  );
}
