import { useQuery } from '@tanstack/react-query';
import { useTranslation } from 'react-i18next';
import { revisionsRead } from '../note-page/revisions-read.ts';
import { useAccountId } from '../shell/account-data.ts';
import { useRelativeTime } from '../shell/use-relative-time.ts';

/** When the summary was saved last; until then, that it saves itself. */
export function AutosaveIndicator({ noteId }: { noteId: string }) {
  const { t } = useTranslation('transcript');
  const { t: tCommon } = useTranslation('common');
  const { data: revisions } = useQuery(revisionsRead(useAccountId(), noteId));
  const saved = revisions?.filter(({ component_type }) => component_type === 'summary') ?? [];
  const time = useRelativeTime(
    saved
      .map(({ updated_at }) => updated_at)
      .sort()
      .at(-1),
  );
  return (
    <p className="py-1 text-right text-muted-foreground text-xs">
      {time === null ? t('autoSaveActive') : tCommon('editedAgo', { time })}
    </p>
  );
}
