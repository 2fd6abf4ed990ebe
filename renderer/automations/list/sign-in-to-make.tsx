/*
 * Shows a notice with a button that opens the login form.
 */
import { useTranslation } from 'react-i18next';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { Button } from '#renderer/kit/button.tsx';

/** In place of what makes automations: they belong to an account. */
export function SignInToMake() {
  // The first namespace is the default, so only the key from the sidebar needs a prefix.
  const { t } = useTranslation(['common', 'sidebar']);
  const { openLoginForm } = useUser();
  return (
    <div className="flex items-center justify-between gap-3 rounded-xl border p-3 text-sm">
      {t('automationsLoginToMake')}
      <Button size="sm" onClick={() => openLoginForm()}>
        {t('sidebar:login')}
      </Button>
    </div>
  );
}
