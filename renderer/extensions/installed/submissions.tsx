/*
 * Lists the submitted plugins with a badge for the status of each, and the reviewer's notes where
 * one was rejected. It only draws what the parent has loaded.
 */
import { useTranslation } from 'react-i18next';
import { Badge } from '#renderer/kit/badge.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import type { PluginSubmission } from '#shared/plugins/marketplace.ts';

/**
 * The keys also decide which statuses get a translated label, so a new one needs its text under
 * plugins.submissionStatus too.
 */
const STATUS_BADGE = {
  pending: 'text-muted-foreground',
  in_review: 'text-warning',
  approved: 'text-success',
  published: 'text-success',
  rejected: 'text-destructive',
} as const;

/** What became of the plugins that the user has sent in. */
export function Submissions({ submissions }: { submissions: readonly PluginSubmission[] }) {
  const { t } = useTranslation('layout');
  // Without submissions not even the heading is drawn.
  if (submissions.length === 0) return null;
  return (
    <section className="grid gap-2" aria-labelledby="submissions">
      <h2 id="submissions" className="font-semibold text-sm">
        {t('plugins.submissionsTitle')}
      </h2>
      <ul className="grid gap-2">
        {submissions.map(({ id, name, version, status, reviewNotes }) => {
          // Own keys only, so that an inherited name such as toString doesn't pass for a status.
          // "approved" gets its colour and translated label; an unlisted "withdrawn" gives null
          // and is shown as it came, uncoloured.
          const known = Object.hasOwn(STATUS_BADGE, status) ? (status as keyof typeof STATUS_BADGE) : null;
          return (
            <li key={id} className="flex items-center gap-3 rounded-xl border bg-card p-3">
              <div className="min-w-0 flex-1">
                <p className="flex items-baseline gap-2 text-sm">
                  <span className="truncate font-medium">{name}</span>
                  <span className="text-muted-foreground text-xs">v{version}</span>
                </p>
                {status === 'rejected' && reviewNotes && (
                  <p className="select-text whitespace-pre-wrap text-muted-foreground text-xs">
                    {reviewNotes}
                  </p>
                )}
              </div>
              <Badge variant="outline" className={cn(known && STATUS_BADGE[known])}>
                {known ? t(`plugins.submissionStatus.${known}`) : status}
              </Badge>
            </li>
          );
        })}
      </ul>
    </section>
  );
}
