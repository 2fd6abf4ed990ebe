import { useCallback, useRef, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { signInErrorText } from '#shared/accounts/account-errors.ts';
import { isValidEmailAddress } from '#shared/email-address.ts';
import { CODE_LENGTH } from './code-edit.ts';
import { readLastEmail, rememberLastEmail } from './last-email.ts';

/** The host fades out meanwhile. */
const RESET_AFTER_MS = 300;

interface LoginFormHost {
  onLoginSuccess(): void;
  onFormClose(): void;
}

/** The two steps of a sign-in: an address to which a code is mailed, then the code. */
export function useLoginForm({ onLoginSuccess, onFormClose }: LoginFormHost) {
  const t = useTextLookup('sidebar');
  const { setUser } = useUser();
  const [step, setStep] = useState<'email' | 'otp'>('email');
  const [emailValue, setEmailValue] = useState(readLastEmail);
  const [otpValue, setOtpValue] = useState('');
  const [loading, setLoading] = useState(false);
  const [error, setError] = useState('');
  /** A code counts once: the sixth digit, Enter and the button may all ask for it in the same moment. */
  const isVerifying = useRef(false);
  /** Counts the openings: on a bad network an answer may come after the form was closed and opened again. */
  const opening = useRef(0);
  const reset = useRef<ReturnType<typeof setTimeout>>(undefined);

  const showStep = useCallback((next: 'email' | 'otp') => {
    setStep(next);
    setOtpValue('');
    setError('');
  }, []);

  const resetForm = useCallback(() => {
    isVerifying.current = false;
    showStep('email');
    setEmailValue('');
  }, [showStep]);

  const openForm = useCallback(
    (email?: string) => {
      clearTimeout(reset.current);
      opening.current += 1;
      isVerifying.current = false;
      setLoading(false);
      showStep('email');
      setEmailValue(email || readLastEmail());
    },
    [showStep],
  );

  /** It empties itself once it is out of sight. */
  const resetLater = () => {
    clearTimeout(reset.current);
    reset.current = setTimeout(resetForm, RESET_AFTER_MS);
  };

  const closeForm = () => {
    onFormClose();
    resetLater();
  };

  /** Answers whether the form is still the one that waits. */
  function startWaiting(): () => boolean {
    const started = opening.current;
    setLoading(true);
    setError('');
    return () => started === opening.current;
  }

  async function handleSendOTP(): Promise<void> {
    const email = emailValue.trim();
    if (!email) return;
    if (!isValidEmailAddress(email)) return setError(t('invalidEmailError'));
    const isCurrent = startWaiting();
    try {
      const result = await api.auth.sendCode(email);
      if (!isCurrent()) return;
      if (result.success) showStep('otp');
      else setError(signInErrorText('send', result, t));
    } catch {
      if (isCurrent()) setError(t('networkError'));
    } finally {
      if (isCurrent()) setLoading(false);
    }
  }

  async function handleVerifyOTP(refreshSession: () => Promise<void>, code = otpValue): Promise<void> {
    if (code.length !== CODE_LENGTH) return setError(t('otpError'));
    if (isVerifying.current) return;
    isVerifying.current = true;
    const isCurrent = startWaiting();
    const fail = (text: string) => {
      if (!isCurrent()) return;
      setError(text);
      isVerifying.current = false;
    };
    try {
      const result = await api.auth.verifyCode(emailValue.trim(), code);
      if (!result.success) return fail(signInErrorText('verify', result, t));
      setUser(result.user);
      await refreshSession();
      const { email } = await api.auth.getSession();
      if (email) rememberLastEmail(email);
      // This closes the form, too. Closed before, it would forget what was to follow the sign-in.
      onLoginSuccess();
      resetLater();
    } catch (error) {
      console.error('Failed to verify OTP:', error);
      fail(t((await isUnopened()) ? 'accounts.loadError' : 'networkError'));
    } finally {
      if (isCurrent()) setLoading(false);
    }
  }

  return {
    step,
    emailValue,
    otpValue,
    loading,
    error,
    handleSendOTP,
    handleVerifyOTP,
    handleBackToEmail: () => showStep('email'),
    handleEmailChange(text: string) {
      setEmailValue(text);
      setError('');
      rememberLastEmail(text);
    },
    handleOtpChange(text: string) {
      setOtpValue(text.replace(/\D/g, '').slice(0, CODE_LENGTH));
      setError('');
    },
    openForm,
    closeForm,
    resetForm,
  };
}

/** The code was right, but the notes on this device can't be read. */
async function isUnopened(): Promise<boolean> {
  const list = await api.accounts.list().catch(() => null);
  return list?.accounts.some((account) => account.isUnopened) === true;
}
