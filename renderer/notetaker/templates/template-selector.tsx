/*
 * Offers one button for each template type and hands the chosen type to the parent, which does the
 * inserting. The outer box lets clicks through to what lies beneath, and only the row of buttons
 * takes them. A new template type needs a translation named template_ plus the type.
 */
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { TEMPLATE_TYPES, type TemplateType } from './note-templates.ts';

/** Over an empty note, whose text can still be clicked beside it. */
export const TemplateSelector = memo(function TemplateSelector({
  onTemplateSelect,
}: {
  onTemplateSelect: (type: TemplateType) => void;
}) {
  const { t } = useTranslation('slideViewer');
  return (
    <div className="pointer-events-none grid justify-items-start gap-2.5">
      <p className="text-muted-foreground text-sm">{t('templateDescription')}</p>
      <div className="pointer-events-auto flex flex-wrap gap-2">
        {TEMPLATE_TYPES.map((type) => (
          <Button
            key={type}
            variant="outline"
            size="sm"
            className="rounded-full"
            onClick={() => onTemplateSelect(type)}
          >
            {t(`template_${type}`)}
          </Button>
        ))}
      </div>
    </div>
  );
});
