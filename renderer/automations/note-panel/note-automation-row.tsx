/*
 * Draws one automation in the panel of a note: its logos, its name, how its latest run went, and a
 * menu to send or delete. It holds no state of its own; the run and the two flags decide what is
 * shown, and each action goes back through a callback. The line about the run checks its cases in
 * a fixed order, with success as what remains.
 */
import { Ellipsis, SendHorizontal } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { useNow } from '#renderer/kit/use-now.ts';
import { stopReason } from '#shared/automations/run-texts.ts';
import type { Automation, AutomationRun } from '#shared/automations/runs.ts';
import { ago } from '#shared/texts/durations.ts';
import { runErrorText, stoppedShort } from '../runs/run-facts.ts';
import { ServiceLogos } from '../service-marks/service-logos.tsx';

interface NoteAutomationRowProps {
  automation: Automation;
  /** The latest on this note. */
  run: AutomationRun | undefined;
  /**
   * Locks the whole menu and puts a spinner in place of its icon, so neither sending nor deleting
   * can be started meanwhile. The name can still be clicked.
   */
  isBusy: boolean;
  /**
   * Disables only the send item; deleting stays possible.
   */
  canSend: boolean;
  /**
   * Serves the name as well as the fix link beside an error.
   */
  onOpen: () => void;
  onSend: () => void;
  onDelete: () => void;
}

export function NoteAutomationRow({
  automation: { name, program, enabled },
  run,
  isBusy,
  canSend,
  onOpen,
  onSend,
  onDelete,
}: NoteAutomationRowProps) {
  const { t } = useTranslation('common');
  // Dims the logos and the name of one that is turned off, but not the line about its run.
  const look = cn(!enabled && 'opacity-50');
  // Three cases: no run on this note yet offers a first send, a run that stopped short offers a
  // retry, and other runs offer to send again.
  const sendLabel = !run
    ? t('automationNoteSend')
    : t(stoppedShort(run) ? 'automationRetry' : 'automationNoteSendAgain');
  // The menu button is hidden by opacity instead of being left out, so the keyboard can still
  // reach it. Focus, hover or an open menu brings it back, and while busy it stays visible to show
  // the spinner.
  return (
    <li className="group flex items-center gap-2.5 rounded-md px-1.5 py-1.5 hover:bg-accent">
      <ServiceLogos program={program} className={look} />
      <div className="min-w-0 flex-1">
        <button
          type="button"
          title={t('automationEditTitle')}
          onClick={onOpen}
          className={cn(
            'block max-w-full truncate rounded-sm text-left text-sm outline-none focus-visible:ring-2 focus-visible:ring-ring',
            look,
          )}
        >
          {name}
        </button>
        {run && <RunLine run={run} onFix={onOpen} />}
      </div>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button
            variant="ghost"
            size="icon-sm"
            disabled={isBusy}
            aria-label={isBusy ? t('automationNoteSending') : `${name} ${t('more')}`}
            className={cn(
              !isBusy &&
                'opacity-0 focus-visible:opacity-100 group-focus-within:opacity-100 group-hover:opacity-100 data-[state=open]:opacity-100',
            )}
          >
            {isBusy ? <Spinner /> : <Ellipsis aria-hidden />}
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          <DropdownMenuItem disabled={!canSend} onSelect={onSend}>
            <SendHorizontal aria-hidden />
            {sendLabel}
          </DropdownMenuItem>
          <DropdownMenuItem variant="destructive" onSelect={onDelete}>
            {t('delete')}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    </li>
  );
}

/** How the latest run went, in one line. */
function RunLine({ run, onFix }: { run: AutomationRun; onFix: () => void }) {
  const { t } = useTranslation('common');
  const say = useTextLookup('common');
  const now = useNow();
  // Comes first, so a run still under way is never reported as failed or sent.
  if (run.status === 'running') {
    return <p className="truncate text-muted-foreground text-xs">{t('automationNoteRunning')}</p>;
  }
  // An error is checked before `sentNothing`, so a run with both shows the error and its fix link.
  const error = runErrorText(run, say);
  if (error) {
    return (
      <p className="flex items-center gap-1 text-destructive text-xs">
        <span className="truncate" title={error}>
          ✗ {error}
        </span>
        ·
        <button
          type="button"
          onClick={onFix}
          className="shrink-0 rounded-sm underline outline-none focus-visible:ring-2 focus-visible:ring-ring"
        >
          {t('automationFix')}
        </button>
      </p>
    );
  }
  // Ending without sending is not treated as a failure: the reason appears in muted text, with a
  // general sentence when the run gives none.
  if (run.sentNothing) {
    const reason = stopReason(run, say) ?? t('automationRunNothingSent');
    return (
      <p className="truncate text-muted-foreground text-xs" title={reason}>
        {reason}
      </p>
    );
  }
  // Whatever is left counts as sent. The age is taken from the start: a run that began ten minutes
  // ago and took two is shown as ten minutes old.
  return (
    <p className="truncate text-success text-xs">
      ✓ {t('automationNoteSentAgo', { ago: ago(run.startedAt, say, now) })}
    </p>
  );
}
