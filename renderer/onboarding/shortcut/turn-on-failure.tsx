/*
 * Explains a failed attempt to turn on the recording shortcut: a specific hint when the shortcut
 * is taken or unavailable, and a general error when neither is reported, so that the user always
 * sees some message.
 */
import { useTranslation } from 'react-i18next';
import { ShortcutTroubleHint, useShortcutTrouble } from '#renderer/settings/shortcuts/shortcut-trouble.tsx';

/** Why the recording shortcut didn't stay on. */
export function TurnOnFailure({ shortcut }: { shortcut: string }) {
  const { t } = useTranslation('common');
  const { isTaken, isUnavailable } = useShortcutTrouble(shortcut);
  return (
    <div className="text-balance text-center text-xs">
      {isTaken || isUnavailable ? (
        <ShortcutTroubleHint shortcut={shortcut} needsAccessibility={false} />
      ) : (
        <p role="alert" className="text-destructive">
          {t('errorOccurred')}
        </p>
      )}
    </div>
  );
}
