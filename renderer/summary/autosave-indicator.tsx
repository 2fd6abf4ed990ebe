/*
 * Shows one small line under a text: how long ago it was edited, or that saving is active. The
 * summary's version reads the note's revisions for the current account and hands their last
 * summary edit to the general one.
 */
import { useQuery } from '@tanstack/react-query';
import { useTranslation } from 'react-i18next';
import { lastEditOf, revisionsRead } from '../note-page/revisions-read.ts';
import { useAccountId } from '../shell/account-data.ts';
import { useRelativeTime } from '../shell/use-relative-time.ts';

/** When a text was saved last; until then, that it saves itself. */
export function AutosaveIndicator({
  lastSaved,
  activeText,
}: {
  lastSaved: string | undefined;
  activeText: string;
}) {
  const { t } = useTranslation('common');
  const time = useRelativeTime(lastSaved);
  // A null time means there is nothing to tell yet, so the caller's own text stands in.
  return (
    <p className="pointer-events-none py-1 text-right text-muted-foreground text-xs">
      {time === null ? activeText : t('editedAgo', { time })}
    </p>
  );
}

export function SummaryAutosaveIndicator({ noteId }: { noteId: string }) {
  const { t } = useTranslation('transcript');
  const { data: revisions } = useQuery(revisionsRead(useAccountId(), noteId));
  return (
    <AutosaveIndicator lastSaved={lastEditOf(['summary'], revisions)} activeText={t('autoSaveActive')} />
  );
}
