/*
 * Joins the state of the sign-in form to the user context. `requestLoginForm` says that the form
 * is wanted, which runs `openForm` to reset the fields and choose the address. Closing and success
 * go back to the context through the two callbacks.
 */
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { type LoginNotice, useUser } from '#renderer/foundation/user-provider.tsx';
import { LoginForm } from './login-form.tsx';
import { useLoginForm } from './use-login-form.ts';

/** The one sign-in form of the main window; `openLoginForm` opens it from anywhere. */
export function LoginFormHost({ isHeldBack }: { isHeldBack: boolean }) {
  const { requestLoginForm, loginNotice, closeLoginForm, onLoginFormSuccess, refreshUser } = useUser();
  const notice = useNoticeText(loginNotice);
  const form = useLoginForm({
    onFormClose: closeLoginForm,
    onLoginSuccess: onLoginFormSuccess,
  });
  // The core has just told who signed in: nobody waits for the profile on a slow network.
  const refreshInBackground = async () => void refreshUser();
  // `openForm` keeps its identity between renders. If it changed each time, the effect below would
  // reset the form at every keystroke.
  const { openForm } = form;
  // Only an expired session brings an address along; otherwise `openForm` falls back to the
  // remembered one.
  const knownEmail = loginNotice?.kind === 'sessionExpired' ? loginNotice.email : null;
  useEffect(() => {
    // `isHeldBack` is no dependency: it only hides the dialog, and what was typed is still there
    // afterwards.
    if (requestLoginForm) openForm(knownEmail ?? undefined);
  }, [requestLoginForm, knownEmail, openForm]);

  return (
    <LoginForm
      step={form.step}
      emailValue={form.emailValue}
      otpValue={form.otpValue}
      error={form.error}
      notice={notice}
      loading={form.loading}
      open={requestLoginForm && !isHeldBack}
      onEmailChange={form.handleEmailChange}
      onOtpChange={form.handleOtpChange}
      onSendOTP={() => void form.handleSendOTP()}
      onVerifyOTP={(code) => void form.handleVerifyOTP(refreshInBackground, code)}
      onBackToEmail={form.handleBackToEmail}
      onClose={form.closeForm}
    />
  );
}

function useNoticeText(notice: LoginNotice | null): string | undefined {
  const { t } = useTranslation('sidebar');
  if (!notice) return undefined;
  if (notice.kind === 'signedOutStores') return t('accounts.signedOutStores');
  return notice.email ? t('sessionExpiredNotice', { email: notice.email }) : t('sessionExpiredNoticeNoEmail');
}
