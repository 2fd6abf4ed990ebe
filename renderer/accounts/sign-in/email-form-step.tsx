/*
 * Draws the address step of the sign-in, and the error line that the code step uses as well. The
 * step keeps no form state: what is typed goes up through `onEmailChange` and comes back as
 * `emailValue`, and Enter or the button asks for the code. Its own work is the focus, which it
 * puts into the field on mount and again when `loading` ends.
 */
import { ArrowRight, LoaderCircle } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';

interface EmailFormStepProps {
  emailValue: string;
  error: string;
  loading: boolean;
  onEmailChange(text: string): void;
  onSendOTP(): void;
  onClose(): void;
  large?: boolean;
}

/** A dialog that is still opening would take the focus back. */
const FOCUS_AFTER_MS = 100;

export function EmailFormStep(props: EmailFormStepProps) {
  const { emailValue, error, loading, onEmailChange, onSendOTP, onClose, large = false } = props;
  const { t } = useTranslation('sidebar');
  const field = useRef<HTMLInputElement>(null);
  // A disabled field can't take the focus, so nothing is scheduled while `loading`. The cleanup
  // drops a timer that is still pending when loading starts or the step goes away.
  useEffect(() => {
    if (loading) return;
    const timer = setTimeout(() => field.current?.focus(), FOCUS_AFTER_MS);
    return () => clearTimeout(timer);
  }, [loading]);

  return (
    <div className="grid gap-2">
      <div className="flex gap-2">
        <TextField
          ref={field}
          type="email"
          autoComplete="email"
          value={emailValue}
          placeholder={t('emailPlaceholder')}
          aria-label={t('emailPlaceholder')}
          aria-invalid={error !== ''}
          disabled={loading}
          className={large ? 'h-11 text-base' : undefined}
          onChange={(event) => onEmailChange(event.target.value)}
          onKeyDown={(event) => {
            // While an input method is composing, Enter and Escape belong to it and must neither
            // send nor close.
            if (event.nativeEvent.isComposing) return;
            // Unlike the button, Enter also passes on a blank address, so the handler has to cope
            // with one.
            if (event.key === 'Enter') onSendOTP();
            if (event.key === 'Escape') onClose();
          }}
        />
        <Button
          size="icon"
          className={large ? 'size-11' : undefined}
          aria-label={t('sendCode')}
          disabled={loading || !emailValue.trim()}
          onClick={onSendOTP}
        >
          {loading ? <LoaderCircle aria-hidden className="animate-spin" /> : <ArrowRight aria-hidden />}
        </Button>
      </div>
      <FormError text={error} />
    </div>
  );
}

export function FormError({ text, className = '' }: { text: string; className?: string | undefined }) {
  if (!text) return null;
  return (
    <p role="alert" className={`text-destructive text-sm ${className}`}>
      {text}
    </p>
  );
}
