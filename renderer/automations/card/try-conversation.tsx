/*
 * Puts into words what holds up a try, which notes it can be run on, and how the latest one went.
 * It keeps no state of its own: a picked chip hands a note's id to `onTry`, and the caller answers
 * by passing in a changed `run` and `isTrying`. While a run is going, a shimmer stands in for the
 * result; after that, `Outcome` words the result and sets the caller's save button beside it.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { AutomationNoteChoice } from '#bridge/contract/automations.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { StatusShimmer } from '#renderer/kit/status-shimmer.tsx';
import { stopReason } from '#shared/automations/run-texts.ts';
import type { AutomationRun } from '#shared/automations/runs.ts';
import { QuestionChips } from '../builder/question-chips.tsx';
import { MadeLinks } from '../runs/made-links.tsx';
import { runErrorText, runMadeUrls, runStatus } from '../runs/run-facts.ts';

interface TryConversationProps {
  /** Undefined until they are known. */
  notes: readonly AutomationNoteChoice[] | undefined;
  recommended: string | undefined;
  run: AutomationRun | undefined;
  isTrying: boolean;
  /** Not a new automation, but one that is being changed. */
  isSaved: boolean;
  /** What is still missing. */
  incomplete: string | undefined;
  /** The user asked for a try, or to save, before it was complete. */
  wasRefused: boolean;
  /** A note that was named and isn't there; empty when none was named. */
  missingNote: string | undefined;
  /**
   * Made by the caller. It is drawn only beside the outcome of a run that didn't fail, and only
   * while nothing is incomplete.
   */
  saveButton: ReactNode;
  /**
   * Gets the `id` of the picked note, since titles may be empty and are then all shown as
   * untitled.
   */
  onTry: (noteId: string) => void;
}

/** What the steps add to the conversation beside them: on which note to try them, and how that went. */
export function TryConversation({
  notes,
  recommended,
  run,
  isTrying,
  isSaved,
  incomplete,
  wasRefused,
  missingNote,
  saveButton,
  onTry,
}: TryConversationProps) {
  const { t } = useTranslation('common');
  // Either one is enough: right after the press there is no `run` yet, and a run may report itself
  // as running without `isTrying`.
  const isRunning = isTrying || run?.status === 'running';
  // A saved automation can be changed without a try, so the question is left out there unless
  // `missingNote` is set. That one is compared with undefined on purpose: an empty name still
  // asks, though it gets no sentence about a missing note.
  const asks = notes !== undefined && (!isSaved || missingNote !== undefined);
  return (
    <>
      {wasRefused && incomplete && <p className="text-sm">{incomplete}</p>}
      {missingNote && notes && notes.length > 0 && (
        <p className="text-sm">{t('automationBuilderTryNoteMissing', { name: missingNote })}</p>
      )}
      {asks &&
        (notes.length === 0 ? (
          <p className="text-muted-foreground text-sm">{t('automationTestNoNote')}</p>
        ) : (
          <QuestionChips
            question={t('automationBuilderTryAsk')}
            options={notes.map(({ id, title }) => ({ key: id, label: title || t('untitled') }))}
            recommended={recommended}
            picked={run?.noteId}
            isDisabled={isRunning || incomplete !== undefined}
            onPick={({ key }) => onTry(key)}
          />
        ))}
      {isRunning && <StatusShimmer className="text-sm">{t('automationBuilderTrying')}</StatusShimmer>}
      {run && !isRunning && <Outcome run={run} isSaved={isSaved} saveButton={!incomplete && saveButton} />}
    </>
  );
}

/**
 * Words a run that is over. A failed one returns early with its reason alone, so neither links nor
 * the save button appear there.
 */
function Outcome({
  run,
  isSaved,
  saveButton,
}: {
  run: AutomationRun;
  isSaved: boolean;
  /**
   * `false` while something is incomplete, which React draws as nothing.
   */
  saveButton: ReactNode;
}) {
  const { t } = useTranslation('common');
  const say = useTextLookup('common');
  const status = runStatus(run);
  if (status === 'failed') {
    return (
      <p role="status" className="text-destructive text-sm">
        {t('automationBuilderTriedFailed', { reason: runErrorText(run, say) ?? '' })}
      </p>
    );
  }
  const isDone = status === 'done';
  // Looked up only for a run that neither failed nor got done; if none is found, the sentence
  // without a reason is used.
  const reason = isDone ? undefined : stopReason(run, say);
  // A run that stopped early may have made things already, so links show for it too, under another
  // label than for one that is done.
  const urls = runMadeUrls(run);
  const outcome = isDone
    ? t(isSaved ? 'automationBuilderTriedOkSaved' : 'automationBuilderTriedOk')
    : reason
      ? t('automationBuilderTriedNothingBecause', { reason })
      : t('automationBuilderTriedNothing');
  return (
    <div className="flex flex-wrap items-start justify-between gap-3 text-sm">
      <div role="status" className="flex min-w-0 flex-1 flex-col gap-1">
        <p>{outcome}</p>
        {urls.length > 0 && (
          <div className="flex flex-wrap items-center gap-x-2 text-muted-foreground text-xs">
            {t(isDone ? 'automationMade' : 'automationMadeBefore')}
            <MadeLinks urls={urls} />
          </div>
        )}
      </div>
      {saveButton}
    </div>
  );
}
