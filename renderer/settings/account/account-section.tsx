/*
 * Shows either who is signed in or the way to sign in, followed by the usage, the connected
 * services and the accounts' data on this device. The email from `useUser` is the one test for
 * being signed in, and the parts below are told by it. Usage and local data are rendered in both
 * cases and decide for themselves whether they have anything to show.
 */
import { ExternalLink } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import { getEmailColor, getEmailInitials } from '#renderer/accounts/workspaces/workspace-icon.tsx';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import type { SectionProps } from '../sections.ts';
import { SettingsRow } from '../settings-row.tsx';
import { LocalAccountDataSection } from './local-account-data.tsx';
import { SignInButton } from './sign-in-button.tsx';
import { UsageSettingsSection } from './usage-section.tsx';

/** Who is signed in, what is left to them, and what others have left on this device. */
export function AccountSection({ onClose }: SectionProps) {
  const { user, isLoading } = useUser();
  // Without this, someone who is signed in would briefly see the offer to sign in.
  if (isLoading) return null;
  // A user without an email is treated as signed out throughout the section.
  const email = user?.email;
  return (
    <div className="divide-y">
      {email ? <SignedIn email={email} /> : <SignedOut onClose={onClose} />}
      <UsageSettingsSection isSignedIn={Boolean(email)} />
      {email && bootstrap.services.has('integrations') && <IntegrationsRow />}
      <LocalAccountDataSection />
    </div>
  );
}

/**
 * The coloured circle is derived from the email alone and hidden from screen readers, since the
 * email follows as text. A long one is cut off, with the whole of it in the tooltip.
 */
function SignedIn({ email }: { email: string }) {
  return (
    <div className="flex items-center gap-3 py-4">
      <span
        aria-hidden
        className={cn(
          'grid size-9 shrink-0 place-items-center rounded-full font-medium text-sm',
          getEmailColor(email),
        )}
      >
        {getEmailInitials(email)}
      </span>
      <span className="truncate font-medium text-sm" title={email}>
        {email}
      </span>
    </div>
  );
}

function SignedOut({ onClose }: SectionProps) {
  const { t } = useTranslation('common');
  return (
    <div className="grid justify-items-start gap-3 py-4">
      <p className="text-muted-foreground text-sm">{t('settingsSignedOutDescription')}</p>
      <SignInButton onClose={onClose} />
    </div>
  );
}

function IntegrationsRow() {
  const { t } = useTranslation('common');
  // The handler leaves nothing to await, so a failure is caught here: the details go to the
  // console and the user gets a general message.
  const open = () =>
    void api.auth.openIntegrationsPage().catch((error) => {
      console.error('[Settings] The page of the connected services did not open:', error);
      showErrorToast(t('errorOccurred'));
    });
  return (
    <SettingsRow label={t('settingsIntegrations')} description={t('settingsIntegrationsDescription')}>
      <Button variant="outline" size="sm" onClick={open}>
        <ExternalLink aria-hidden />
        {t('settingsIntegrationsManage')}
      </Button>
    </SettingsRow>
  );
}
