import { useRef } from 'react';
import { flushSync } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';

interface SaveButtonProps {
  isNew: boolean;
  isSaving: boolean;
  isDisabled: boolean;
  onSave: () => void;
}

/** Also saves the words that are being typed when it is pressed. */
export function SaveButton(props: SaveButtonProps) {
  const { t } = useTranslation('common');
  const latest = useRef(props);
  latest.current = props;
  const { isNew, isSaving, isDisabled } = props;
  return (
    <Button
      size="sm"
      disabled={isSaving}
      // A disabled button hears no press, yet the words that were missing may be those just typed.
      aria-disabled={isDisabled}
      className="aria-disabled:text-primary-foreground/50"
      // A field that is left grows smaller, and the button would move away under the pointer.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => {
        const { activeElement } = document;
        if (activeElement instanceof HTMLElement) flushSync(() => activeElement.blur());
        if (!latest.current.isDisabled && !latest.current.isSaving) latest.current.onSave();
      }}
    >
      {isSaving && <Spinner />}
      {t(isNew ? 'automationBuilderRegister' : 'save')}
    </Button>
  );
}
