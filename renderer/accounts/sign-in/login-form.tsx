/*
 * Draws the sign-in dialog around the current step and holds no state itself. `step` picks the
 * title, the description and the form, which gets the remaining props in one spread. Closing and
 * going back are kept apart, so Escape has a different effect in each step.
 */
import { useTranslation } from 'react-i18next';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { EmailFormStep } from './email-form-step.tsx';
import { OTPFormStep } from './otp-form-step.tsx';

interface LoginFormProps {
  step: 'email' | 'otp';
  emailValue: string;
  otpValue: string;
  error: string;
  /** Why the form has opened by itself. */
  notice?: string | undefined;
  loading: boolean;
  open: boolean;
  onEmailChange(text: string): void;
  onOtpChange(text: string): void;
  onSendOTP(): void;
  /**
   * Without `code` the host verifies the current `otpValue`.
   */
  onVerifyOTP(code?: string): void;
  onBackToEmail(): void;
  onClose(): void;
}

/**
 * What the frame needs is taken out here and the rest travels on as `form`. The email step is
 * given `onClose` again because it handles Escape in its field.
 */
export function LoginForm({ step, notice, open, onClose, ...form }: LoginFormProps) {
  const { t } = useTranslation('sidebar');
  const isEmailStep = step === 'email';
  return (
    <Dialog open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent
        className="max-w-[400px]"
        onEscapeKeyDown={(event) => {
          if (isEmailStep) return;
          // Without this the dialog would close instead of going back to the address.
          event.preventDefault();
          form.onBackToEmail();
        }}
      >
        <DialogHeader>
          <DialogTitle>{t(isEmailStep ? 'loginAndSignup' : 'verifyOTPTitle')}</DialogTitle>
          <DialogDescription>
            {isEmailStep
              ? t('studentAccountDescription')
              : t('enterOTPDescription', { email: form.emailValue })}
          </DialogDescription>
        </DialogHeader>
        {isEmailStep && notice && (
          <p role="status" className="rounded-md bg-secondary px-3 py-2 text-secondary-foreground text-sm">
            {notice}
          </p>
        )}
        {isEmailStep ? <EmailFormStep {...form} onClose={onClose} /> : <OTPFormStep {...form} />}
      </DialogContent>
    </Dialog>
  );
}
