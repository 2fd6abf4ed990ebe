/*
 * Draws the focus of a quiz as preset chips above a text area, both editing the one `StudyFocus`
 * that the parent owns. Which chip is lit isn't stored: it is worked out from the text at render,
 * so editing a preset's sentence by hand can unlight its chip.
 */
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { TextArea } from '#renderer/kit/text-field.tsx';
import {
  focusPresetValue,
  STUDY_FOCUS_LIMIT,
  STUDY_FOCUS_PRESETS,
  type StudyFocus,
  tapFocusPreset,
  truncateUtf16,
} from '#shared/study/study-focus.ts';
import { StudyOptionChip } from './study-option-chip.tsx';

/** What the quiz is to ask about, in the user's words or in a ready-made sentence. */
export function StudyFocusField({
  focus,
  onChange,
}: {
  focus: StudyFocus;
  onChange: (focus: StudyFocus) => void;
}) {
  const { t } = useTranslation('study');
  const lookUp = useTextLookup('study');
  const active = focusPresetValue(focus.text, lookUp);
  // `maxLength` limits typing, and `truncateUtf16` cuts what a change event still brings beyond
  // the limit. The counter shows UTF-16 units, so many an emoji counts as two.
  return (
    <>
      <div className="mb-2 flex flex-wrap gap-2">
        {STUDY_FOCUS_PRESETS.map((preset) => (
          <StudyOptionChip
            key={preset}
            label={t(`preset.${preset}`)}
            selected={preset === active}
            onClick={() => onChange(tapFocusPreset(focus, preset, lookUp))}
          />
        ))}
      </div>
      <TextArea
        rows={2}
        maxLength={STUDY_FOCUS_LIMIT}
        value={focus.text}
        placeholder={t('create.focusExample')}
        aria-label={t('create.focus')}
        onChange={(event) =>
          onChange({ ...focus, text: truncateUtf16(event.target.value, STUDY_FOCUS_LIMIT) })
        }
      />
      <p className="mt-1 text-right text-muted-foreground text-xs tabular-nums">
        {`${focus.text.length}/${STUDY_FOCUS_LIMIT}`}
      </p>
    </>
  );
}
