/*
 * Shows how long ago a text was saved, or a given wording while there is no such time. The
 * summary's variant feeds it the newest edit time among the note's revisions.
 */
import { useQuery } from '@tanstack/react-query';
import { useTranslation } from 'react-i18next';
import { useRelativeTime } from '#renderer/foundation/language/use-relative-time.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { lastEditOf, revisionsRead } from './revisions-read.ts';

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
  return (
    <p className="pointer-events-none py-1 text-right text-muted-foreground text-xs">
      {time === null ? activeText : t('editedAgo', { time })}
    </p>
  );
}

export function SummaryAutosaveIndicator({ noteId }: { noteId: string }) {
  const { t } = useTranslation('transcript');
  // Undefined until the query has answered; lastEditOf then takes an empty list and gives no time,
  // as for a note without a summary revision.
  const { data: revisions } = useQuery(revisionsRead(useAccountId(), noteId));
  return (
    <AutosaveIndicator lastSaved={lastEditOf(['summary'], revisions)} activeText={t('autoSaveActive')} />
  );
}
