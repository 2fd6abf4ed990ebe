import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';

export function SaveButton({
  isNew,
  isSaving,
  isDisabled,
  onSave,
}: {
  isNew: boolean;
  isSaving: boolean;
  isDisabled: boolean;
  onSave: () => void;
}) {
  const { t } = useTranslation('common');
  return (
    <Button size="sm" disabled={isSaving || isDisabled} onClick={onSave}>
      {isSaving && <Spinner />}
      {t(isNew ? 'automationBuilderRegister' : 'save')}
    </Button>
  );
}
