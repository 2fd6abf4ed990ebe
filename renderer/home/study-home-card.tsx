/*
 * Draws one wide button that leads to the study section. A click reports a product event and then
 * navigates. The labels for the kinds of question are plain text inside the button, not targets of
 * their own, so the whole card does one thing.
 */
import { ArrowRight, GraduationCap } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { trackProductEvent } from '#renderer/foundation/analytics.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';

/**
 * `as const` keeps the exact keys, so that `t` can check each against the table of texts. As a
 * plain `string[]` they would lose that check.
 */
const KINDS = ['kind.multipleChoice', 'kind.trueFalse', 'kind.shortAnswer', 'kind.essay'] as const;

/** Leads to quizzes made from one's notes. */
export function StudyHomeCard() {
  const { t } = useTranslation('study');
  const { navigate } = useNavigation();
  return (
    <button
      type="button"
      onClick={() => {
        // The report isn't awaited, so a slow one doesn't hold up the navigation.
        void trackProductEvent('study_opened', { entry: 'home_banner', new_badge_visible: false });
        navigate({ section: 'study' });
      }}
      className="col-span-full flex min-h-20 items-center gap-3 rounded-xl border bg-card p-3 text-left outline-none transition-colors hover:bg-accent/60 focus-visible:ring-2 focus-visible:ring-ring"
    >
      <span className="grid size-10 shrink-0 place-items-center rounded-lg bg-primary/12 text-primary">
        <GraduationCap className="size-5" aria-hidden />
      </span>
      <span className="min-w-0 flex-1">
        <span className="block font-medium text-sm">{t('homeCard.title')}</span>
        <span className="mt-1 flex flex-wrap gap-1">
          {KINDS.map((kind) => (
            <span key={kind} className="rounded-full bg-muted px-2 py-0.5 text-muted-foreground text-xs">
              {t(kind)}
            </span>
          ))}
        </span>
      </span>
      <span className="flex h-8 shrink-0 items-center gap-1.5 rounded-md bg-primary px-3 font-medium text-primary-foreground text-sm">
        {t('title')}
        <ArrowRight className="size-4" aria-hidden />
      </span>
    </button>
  );
}
