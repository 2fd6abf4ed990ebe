import { type ClipboardEvent, type KeyboardEvent, useEffect, useEffectEvent, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import { CODE_LENGTH, type CodeEdit, pasteDigits, removeDigit, typeDigits } from './code-edit.ts';
import { FormError } from './email-form-step.tsx';

interface OTPFormStepProps {
  otpValue: string;
  error: string;
  loading: boolean;
  onOtpChange(text: string): void;
  /** With the code when its last digit has just come, which isn't drawn yet. */
  onVerifyOTP(code?: string): void;
  onBackToEmail(): void;
  large?: boolean;
}

/** Long enough to see the last digit. */
const VERIFY_AFTER_MS = 100;
const BOXES = Array.from({ length: CODE_LENGTH }, (_, index) => index);

export function OTPFormStep(props: OTPFormStepProps) {
  const { otpValue, error, loading, onOtpChange, onVerifyOTP, onBackToEmail, large = false } = props;
  const { t } = useTranslation('sidebar');
  const boxes = useRef<(HTMLInputElement | null)[]>([]);
  const verify = useRef(onVerifyOTP);
  verify.current = onVerifyOTP;
  const isComplete = otpValue.length === CODE_LENGTH;
  /** After a refusal the code stays, to be corrected. Whoever types it once more begins at the first box. */
  const isRefused = useRef(false);

  // Before the next key comes: fast fingers would write two digits into one box.
  const focus = (box: number) => queueMicrotask(() => boxes.current[box]?.focus());
  const begin = useEffectEvent(() => {
    isRefused.current = isComplete;
    boxes.current[isComplete ? 0 : otpValue.length]?.focus();
  });
  // At first, and again after a code that was refused: the boxes could not keep the focus meanwhile.
  useEffect(() => {
    if (!loading) begin();
  }, [loading]);
  // The answer may come before the waiting for it was drawn.
  useEffect(() => {
    if (error) begin();
  }, [error]);

  const apply = (edit: CodeEdit | null) => {
    if (!edit) return;
    isRefused.current = false;
    onOtpChange(edit.code);
    focus(edit.box);
    if (edit.isTyped && edit.code.length === CODE_LENGTH) {
      setTimeout(() => verify.current(edit.code), VERIFY_AFTER_MS);
    }
  };

  const pressKey = (event: KeyboardEvent, box: number) => {
    if (isRefused.current && box === 0 && /^\d$/.test(event.key)) {
      event.preventDefault();
      return apply(typeDigits('', 0, event.key));
    }
    // Written over itself a digit changes nothing, and the field would tell of nothing.
    if (event.key === otpValue[box]) focus(Math.min(box + 1, CODE_LENGTH - 1));
    const actions: Record<string, () => void> = {
      Backspace: () => apply(removeDigit(otpValue, box)),
      ArrowLeft: () => focus(Math.max(box - 1, 0)),
      ArrowRight: () => focus(Math.min(box + 1, CODE_LENGTH - 1)),
      Enter: () => isComplete && onVerifyOTP(),
      Escape: onBackToEmail,
    };
    const action = actions[event.key];
    if (!action) return;
    event.preventDefault();
    // The dialog around would close.
    event.stopPropagation();
    action();
  };

  const paste = (event: ClipboardEvent) => {
    event.preventDefault();
    apply(pasteDigits(event.clipboardData.getData('text')));
  };

  return (
    <div className={`grid ${large ? 'gap-2.5' : 'gap-4'}`}>
      <fieldset className="flex justify-between gap-2" aria-label={t('otpPlaceholder')} disabled={loading}>
        {BOXES.map((box) => (
          <TextField
            key={box}
            ref={(element) => {
              boxes.current[box] = element;
            }}
            inputMode="numeric"
            autoComplete={box === 0 ? 'one-time-code' : 'off'}
            aria-label={`${box + 1} / ${CODE_LENGTH}`}
            aria-invalid={error !== ''}
            value={otpValue[box] ?? ''}
            className={`px-0 text-center font-medium tabular-nums ${large ? 'h-12 text-2xl' : 'h-11 text-lg'}`}
            onFocus={(event) => event.target.select()}
            onChange={(event) => apply(typeDigits(otpValue, box, event.target.value))}
            onKeyDown={(event) => pressKey(event, box)}
            onPaste={paste}
          />
        ))}
      </fieldset>
      <div className="flex justify-between gap-2">
        <Button variant="ghost" disabled={loading} onClick={onBackToEmail}>
          {t('backToEmail')}
        </Button>
        <Button disabled={loading || !isComplete} onClick={() => onVerifyOTP()}>
          {t(loading ? 'verifyingOTP' : 'verifyOTP')}
        </Button>
      </div>
      <FormError text={error} className={large ? 'text-center' : undefined} />
    </div>
  );
}
