/*
 * Shows the state of a build from one progress record and keeps no state itself: percentage,
 * estimate, error and failed notes are worked out anew at each render. An error with a recognised
 * reason becomes a title with advice, any other is shown as its raw text. Whether the build can
 * still go on decides which advice is given.
 */
import { ChevronRight } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Progress } from '#renderer/kit/progress.tsx';
import {
  getActionableFailureReason,
  getActionableFailureReasons,
  type WikiFailureReason,
} from '#shared/texts/wiki-texts.ts';
import type { WikiFailedNote, WikiProgress } from '#shared/wiki/records.ts';
import { isWikiUpdating } from '../wiki-reads.ts';
import { Card } from './card.tsx';

/**
 * Limits only the titles listed; the reasons and the counts are taken from all failures.
 */
const FAILED_NOTES_PREVIEW = 10;
const MINUTE_MS = 60_000;
/**
 * The last length still told in minutes: 90 gives "90 minutes", 91 gives Math.round(91 / 60),
 * which is "2 hours".
 */
const MOST_MINUTES = 90;

/** How long it takes, as one says it: "40 minutes", "3 hours". */
function formatEstimate(lengthMs: number, language: string): string {
  // Never below one: 20,000 ms rounds to 0 minutes and is lifted to 1.
  const minutes = Math.max(1, Math.round(lengthMs / MINUTE_MS));
  // Hours are rounded to whole ones, so 150 minutes become 3 hours.
  const [amount, unit] = minutes > MOST_MINUTES ? [Math.round(minutes / 60), 'hour'] : [minutes, 'minute'];
  return new Intl.NumberFormat(language, { style: 'unit', unit, unitDisplay: 'long' }).format(amount);
}

/** How far the wiki is, and what didn't get into it. */
export function IngestionProgress({ progress }: { progress: WikiProgress }) {
  const { t, i18n } = useTranslation('wiki');
  const { total, processed, activeNoteTitle, etaMs, failures, error, state } = progress;
  // Also keeps the percentage below from dividing by zero.
  if (total === 0) return null;
  // One of 8 notes gives 12.5, shown as 13%.
  const percent = Math.round((processed * 100) / total);
  const text = t('processed', { processed, total });
  // An estimate left in the record after the build has stopped is not shown, as it needs this too.
  const isGoingOn = isWikiUpdating(progress);
  const reason = error && getActionableFailureReason(error);
  return (
    <Card className="grid gap-2 text-sm">
      <p className="flex justify-between gap-4 tabular-nums">
        <span className="font-medium">{text}</span>
        <span className="text-muted-foreground">{percent}%</span>
      </p>
      <Progress value={percent} label={text} />
      {activeNoteTitle && <p className="truncate text-muted-foreground">{activeNoteTitle}</p>}
      {isGoingOn && etaMs !== null && (
        <p className="text-muted-foreground">{t('eta', { time: formatEstimate(etaMs, i18n.language) })}</p>
      )}
      {error && (
        <p role="alert" className="select-text text-destructive [overflow-wrap:anywhere]">
          {reason ? <Reason reason={reason} canGoOn /> : error}
        </p>
      )}
      {failures.length > 0 && <IngestionFailures failures={failures} canGoOn={state !== 'completed'} />}
      {isGoingOn && <p className="text-muted-foreground text-xs">{t('keepOpen')}</p>}
    </Card>
  );
}

/** What is the matter, and what the user can do about it. */
function Reason({ reason, canGoOn }: { reason: WikiFailureReason; canGoOn: boolean }) {
  // The reason is part of the text key, so each one needs a title, an action and an actionWhenDone
  // among the wiki texts.
  const { t } = useTranslation('wiki');
  return (
    <>
      {t(`failureReason.${reason}.title`)}{' '}
      <span className="text-muted-foreground">
        {t(`failureReason.${reason}.${canGoOn ? 'action' : 'actionWhenDone'}`)}
      </span>
    </>
  );
}

function IngestionFailures({ failures, canGoOn }: { failures: readonly WikiFailedNote[]; canGoOn: boolean }) {
  const { t } = useTranslation('wiki');
  // With 12 failures ten are listed and 2 are counted as more; with ten or fewer this is zero or
  // negative and the line is left out.
  const more = failures.length - FAILED_NOTES_PREVIEW;
  return (
    <div className="grid gap-1">
      <p className="text-destructive">{t('failedNotes', { count: failures.length })}</p>
      {getActionableFailureReasons(failures).map((reason) => (
        <p key={reason}>
          <Reason reason={reason} canGoOn={canGoOn} />
        </p>
      ))}
      <details className="group">
        <summary className="flex w-fit cursor-pointer list-none items-center gap-1 rounded-sm text-muted-foreground outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring">
          <ChevronRight aria-hidden className="size-4 transition-transform group-open:rotate-90" />
          {t('failureShowNotes', { count: failures.length })}
        </summary>
        <ul className="mt-1 list-disc pl-9">
          {failures.slice(0, FAILED_NOTES_PREVIEW).map(({ noteId, title }) => (
            <li key={noteId}>{title || noteId}</li>
          ))}
        </ul>
        {more > 0 && <p className="pl-5 text-muted-foreground">{t('failureMoreNotes', { count: more })}</p>}
      </details>
    </div>
  );
}
