/*
 * Fills its panel with an icon, the login-required message and a button that calls `onLogin`; it
 * keeps no state, and the button's label comes from the `sidebar` texts, not from `study`.
 */
import { GraduationCap } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';

/** Quizzes are written and kept by the cloud. */
export function StudyLoginCta({ onLogin }: { onLogin: () => void }) {
  const { t } = useTranslation('study');
  const { t: tSidebar } = useTranslation('sidebar');
  return (
    <div className="flex h-full min-h-60 flex-col items-center justify-center gap-3 px-6 text-center">
      <GraduationCap className="size-8 text-muted-foreground" aria-hidden />
      <p className="text-muted-foreground text-sm">{t('error.loginRequired')}</p>
      <Button onClick={onLogin}>{tSidebar('login')}</Button>
    </div>
  );
}
