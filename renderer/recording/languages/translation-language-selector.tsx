/*
 * Offers the target language of the translation in two shapes that share one `select`. The chip
 * leaves opening, sorting and closing to `LanguageCombobox`; the menu row holds its own open state
 * and puts `LanguageList` to use directly. In both, the choice is set first, then
 * `onLanguageChange` is awaited, and the popup closes last.
 */
import { ChevronRight, Languages } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { MENU_ITEM } from '#renderer/kit/overlay-styles.ts';
import { Popover, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { showExtraAiOffToast } from '#renderer/models/extra-ai-notice.ts';
import { isExtraAiOff } from '#shared/models/model-catalog.ts';
import type { SpokenLanguage } from '#shared/recording/spoken-languages.ts';
import { LanguageCombobox } from './language-combobox.tsx';
import { LanguageList } from './language-list.tsx';
import { useLanguageName } from './use-language-name.ts';

/** The language that what is said is translated into; `dropdown` is a row of a menu. */
export function TranslationLanguageSelector({
  targetTranslationLanguage,
  setTargetTranslationLanguage,
  lectureLanguage,
  translationTargets,
  isRecording,
  disabled = false,
  onLanguageChange,
  variant = 'chip',
  onPopoverOpenChange,
}: {
  targetTranslationLanguage: string | null;
  setTargetTranslationLanguage: (code: string | null) => void;
  lectureLanguage: string;
  translationTargets: readonly SpokenLanguage[];
  isRecording: boolean;
  disabled?: boolean;
  /**
   * Called after the new language was set; a promise keeps the popup open until it settles.
   */
  onLanguageChange?: (code: string | null) => unknown;
  variant?: 'chip' | 'dropdown';
  onPopoverOpenChange?: (open: boolean) => void;
}) {
  const { t } = useTranslation('transcript');
  const nameOf = useLanguageName();
  const [extraModel] = useSettingsStorage('modelPreferences', 'extra', { modelId: '' });
  const [open, setOpen] = useState(false);
  // The target can't be changed during a recording, whatever `disabled` says.
  const isShut = isRecording || disabled;
  // The choice is kept even when the extra AI is off; the toast only tells the user about it.
  // Choosing no translation needs no model, so it brings no toast.
  const select = (code: string | null) => {
    setTargetTranslationLanguage(code);
    if (code !== null && isExtraAiOff(extraModel.modelId)) showExtraAiOffToast();
  };

  // Has to stay below the hooks, which must run in the same order for both variants. Only the chip
  // records usage and puts recent languages at the top.
  if (variant === 'chip') {
    return (
      <LanguageCombobox
        value={targetTranslationLanguage}
        onSelect={select}
        languages={translationTargets}
        icon={Languages}
        tooltip={t('translationDescription')}
        displayText={(target) =>
          target === null ? t('noTranslation') : `${nameOf(lectureLanguage)} → ${nameOf(target)}`
        }
        showNoneOption
        disabled={isShut}
        onLanguageChange={onLanguageChange}
        onPopoverOpenChange={onPopoverOpenChange}
      />
    );
  }

  // Used for opening by the user and for closing after a pick. The popover doesn't report a change
  // that was made through its `open` prop, so the parent has to be told here.
  const changeOpen = (next: boolean) => {
    setOpen(next);
    onPopoverOpenChange?.(next);
  };
  // This popup can sit inside a dropdown menu, where `LanguageList` keeps it open while the user
  // interacts with that menu. Its languages appear in the order given by the caller, and the row
  // names only the target, where the chip shows both languages.
  return (
    <Popover open={open} onOpenChange={changeOpen}>
      <PopoverTrigger
        disabled={isShut}
        className={cn(MENU_ITEM, 'w-full hover:bg-accent focus-visible:bg-accent disabled:opacity-50')}
      >
        <Languages aria-hidden />
        {t('translation')}
        <span className="ml-auto truncate pl-4 text-muted-foreground">
          {targetTranslationLanguage !== null && nameOf(targetTranslationLanguage)}
        </span>
        <ChevronRight aria-hidden />
      </PopoverTrigger>
      <LanguageList
        value={targetTranslationLanguage}
        languages={translationTargets}
        noneText={t('noTranslation')}
        onChoose={async (code) => {
          // Follows the order in `LanguageCombobox`, so `onLanguageChange` means the same for both
          // variants.
          select(code);
          await onLanguageChange?.(code);
          changeOpen(false);
        }}
      />
    </Popover>
  );
}
