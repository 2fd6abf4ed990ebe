/*
 * Draws one run as a row: the note's title with an error or reason behind it, a retry button if
 * there is a callback for it, the status, the start time, and links to what was made. The facts
 * come from the helpers for runs, so the row itself only chooses words and looks. It keeps no
 * state.
 */
import { Check, LoaderCircle, RotateCcw, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { stopReason } from '#shared/automations/run-texts.ts';
import type { AutomationRun } from '#shared/automations/runs.ts';
import { MadeLinks } from './made-links.tsx';
import { runErrorText, runMadeUrls, runStatus } from './run-facts.ts';

/** One run: the note it ran on, how it went, and what it has made. */
export function RunRow({
  run,
  noteTitle,
  onRetry,
}: {
  run: AutomationRun;
  /**
   * May be empty; the row then shows the text for an untitled note.
   */
  noteTitle: string;
  /**
   * Its absence is what hides the button: the row doesn't check whether a retry makes sense.
   */
  onRetry?: (() => void) | undefined;
}) {
  const { t, i18n } = useTranslation('common');
  const say = useTextLookup('common');
  // Undefined unless the run failed or was interrupted, so for other runs the tooltip falls back
  // to the reason.
  const error = runErrorText(run, say);
  // False when something was sent, which draws nothing. Otherwise a known reason wins over the
  // general text.
  const reason = run.sentNothing && (stopReason(run, say) ?? t('automationRunNothingSent'));
  return (
    <div className="flex flex-col gap-1 py-1.5 text-sm">
      <div className="flex items-center gap-2">
        <span className="min-w-0 flex-1 truncate" title={error ?? (reason || undefined)}>
          {noteTitle || t('automationUntitledNote')}
          {error && <span className="text-destructive"> · {error}</span>}
          {reason && <span className="text-muted-foreground"> · {reason}</span>}
        </span>
        {onRetry && (
          <Button variant="ghost" size="sm" className="h-6 px-2 text-xs" onClick={onRetry}>
            <RotateCcw aria-hidden className="size-3" />
            {t('automationRetry')}
          </Button>
        )}
        <RunStatusText run={run} />
        <time dateTime={run.startedAt} className="shrink-0 text-muted-foreground text-xs tabular-nums">
          {new Date(run.startedAt).toLocaleTimeString(i18n.language, { hour: 'numeric', minute: '2-digit' })}
        </time>
      </div>
      <MadeLinks urls={runMadeUrls(run)} />
    </div>
  );
}

/**
 * Shared by done and skipped: a skipped run looks like a finished one, and only the reason beside
 * its title tells them apart.
 */
const DONE = { Icon: Check, label: 'automationStatusDone', look: 'text-success' } as const;
const STATUS = {
  running: { Icon: LoaderCircle, label: 'automationStatusRunning', look: 'text-muted-foreground' },
  failed: { Icon: X, label: 'automationStatusFailed', look: 'text-destructive' },
  done: DONE,
  skipped: DONE,
} as const;

function RunStatusText({ run }: { run: AutomationRun }) {
  const { t } = useTranslation('common');
  const status = runStatus(run);
  const { Icon, label, look } = STATUS[status];
  return (
    <span className={cn('flex shrink-0 items-center gap-1 text-xs', look)}>
      <Icon aria-hidden className={cn('size-3.5', status === 'running' && 'animate-spin')} />
      {t(label)}
    </span>
  );
}
