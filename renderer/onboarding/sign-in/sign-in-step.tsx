import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import { EmailFormStep } from '#renderer/accounts/sign-in/email-form-step.tsx';
import { OTPFormStep } from '#renderer/accounts/sign-in/otp-form-step.tsx';
import { useLoginForm } from '#renderer/accounts/sign-in/use-login-form.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { PATIENCE_MS } from '../answer-in-time.ts';
import { StepBody, StepButtons, StepFooter, StepTitle } from '../stage/step-parts.tsx';
import type { StepProps } from '../steps.tsx';
import { MailStage } from './mail-stage.tsx';

const doNothing = () => {};

/** Signs in with a code by mail, or leaves that for later. Without a cloud there is nothing to sign in to. */
export function SignInStep({ onComplete }: StepProps) {
  const { t } = useTranslation('onboarding');
  const { t: tSidebar } = useTranslation('sidebar');
  const { user, refreshUser } = useUser();
  const form = useLoginForm({ onLoginSuccess: doNothing, onFormClose: doNothing });
  const hasCloud = bootstrap.services.has('cloud');
  // The user is known a moment before the account's notes are open, which the next steps are about.
  const isSignedIn = user !== null && !form.loading;
  const isBusy = useIsBriefly(form.loading);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what `onComplete` does stays the same
  useEffect(() => {
    // The form puts the user there whose code was right.
    if (isSignedIn) onComplete(true);
    else if (!hasCloud) onComplete(false);
  }, [isSignedIn]);
  if (isSignedIn || !hasCloud) return null;

  const isCodeStep = form.step === 'otp';
  // The core has just told who signed in: nobody waits for the profile on a slow network.
  const refreshInBackground = async () => void refreshUser();
  return (
    <>
      <MailStage sent={isCodeStep} email={form.emailValue.trim()} />
      <StepTitle>{t('signin.title')}</StepTitle>
      {/* The picture above says where the code went. */}
      <StepBody>{isCodeStep ? tSidebar('verifyOTPTitle') : t('signin.body')}</StepBody>
      <div className="mx-auto mt-3 min-h-[100px] w-full max-w-[340px] shrink-0">
        {isCodeStep ? (
          <OTPFormStep
            large
            otpValue={form.otpValue}
            error={form.error}
            loading={form.loading}
            onOtpChange={form.handleOtpChange}
            onVerifyOTP={(code) => void form.handleVerifyOTP(refreshInBackground, code)}
            onBackToEmail={form.handleBackToEmail}
          />
        ) : (
          <EmailFormStep
            large
            emailValue={form.emailValue}
            error={form.error}
            loading={form.loading}
            onEmailChange={form.handleEmailChange}
            onSendOTP={() => void form.handleSendOTP()}
            onClose={doNothing}
          />
        )}
      </div>
      <StepFooter>
        <StepButtons>
          <Button variant="secondary" size="lg" disabled={isBusy} onClick={() => onComplete(false)}>
            {t('later')}
          </Button>
        </StepButtons>
      </StepFooter>
    </>
  );
}

/** Whether it is so, but no longer than anybody should be kept from going on. */
function useIsBriefly(isSo: boolean): boolean {
  const [hasLasted, setHasLasted] = useState(false);
  useEffect(() => {
    if (!isSo) return setHasLasted(false);
    const timer = setTimeout(() => setHasLasted(true), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, [isSo]);
  return isSo && !hasLasted;
}
