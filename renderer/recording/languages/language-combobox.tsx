/*
 * Puts a trigger showing the current language together with a popup to change it. The languages
 * are sorted by the usage that all pickers share, and the popup's list reports a pick to `choose`,
 * which records it, tells the caller and then closes the popup. Props that aren't used here go on
 * to `LanguageList`.
 */
import { type ComponentType, type ReactElement, useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ChipComboboxTrigger } from '#renderer/kit/chip-combobox-trigger.tsx';
import { Popover, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import {
  type SpokenLanguage,
  SUPPORTED_LANGUAGES,
  sortLanguagesByUsage,
} from '#shared/recording/spoken-languages.ts';
import { LanguageList } from './language-list.tsx';
import { useLanguageUsage } from './language-usage.ts';
import { useLanguageName } from './use-language-name.ts';

export interface LanguageComboboxProps {
  value: string | null;
  /**
   * What it returns is awaited, so a promise holds the popup open until it settles.
   */
  onSelect: (code: string | null) => unknown;
  languages?: readonly SpokenLanguage[];
  icon?: ComponentType<{ className?: string }>;
  /**
   * A plain string is shown whatever the value is; a function gets the value and can follow it.
   */
  displayText?: string | ((value: string | null) => string);
  tooltip?: string;
  searchPlaceholder?: string;
  emptyText?: string;
  /**
   * Only decides whether the list has the entry; a null value is named on the trigger either way.
   */
  showNoneOption?: boolean;
  noneText?: string;
  disabled?: boolean;
  popoverWidth?: number;
  align?: 'start' | 'center' | 'end';
  /** After `onSelect` has ended. */
  onLanguageChange?: ((code: string | null) => unknown) | undefined;
  /** Off: the choice doesn't move the language to the top of the lists. */
  recordUsage?: boolean;
  triggerClassName?: string | undefined;
  /** Draws the trigger; a chip when absent. */
  renderTrigger?: (text: string) => ReactElement;
  onPopoverOpenChange?: ((open: boolean) => void) | undefined;
  popoverModal?: boolean;
}

/** Lets the user choose a language that is spoken or translated into, with those used lately at the top. */
export function LanguageCombobox({
  value,
  onSelect,
  languages = SUPPORTED_LANGUAGES,
  icon,
  displayText,
  tooltip,
  showNoneOption = false,
  noneText,
  disabled = false,
  popoverWidth,
  onLanguageChange,
  recordUsage = true,
  triggerClassName,
  renderTrigger,
  onPopoverOpenChange,
  popoverModal = false,
  ...list
}: LanguageComboboxProps) {
  const { t } = useTranslation('transcript');
  const nameOf = useLanguageName();
  const usage = useLanguageUsage();
  const [open, setOpen] = useState(false);
  // Also runs after the first render, so the caller hears `false` once before anything was opened,
  // and hears the current state again whenever it passes a new function.
  useEffect(() => onPopoverOpenChange?.(open), [open, onPopoverOpenChange]);
  // Works as a cache because the usage store returns the same array until the stored text changes.
  const sorted = useMemo(
    () => sortLanguagesByUsage(languages, usage.recentlyUsed),
    [languages, usage.recentlyUsed],
  );

  const none = noneText ?? t('noTranslation');
  const given = typeof displayText === 'function' ? displayText(value) : displayText;
  // The caller's text wins, even an empty one. Without it, null gives `none` and a code gives its
  // name.
  const text = given ?? (value === null ? none : nameOf(value));
  const choose = async (code: string | null) => {
    // Recorded before the waits below, so the order can change while the popup is still open. No
    // language is never recorded.
    if (recordUsage && code !== null) usage.recordUsage(code);
    await onSelect(code);
    // Waits for `onSelect`, so the caller has finished taking the new value by now. If either call
    // throws, the popup isn't closed.
    await onLanguageChange?.(code);
    setOpen(false);
  };

  // `asChild` merges the trigger's behaviour into the element inside, so what `renderTrigger`
  // returns has to accept the props and the ref.
  const trigger = (
    <PopoverTrigger asChild disabled={disabled}>
      {renderTrigger ? (
        renderTrigger(text)
      ) : (
        <ChipComboboxTrigger
          {...(icon && { icon })}
          aria-label={tooltip ? `${tooltip}: ${text}` : undefined}
          className={triggerClassName}
        >
          {text}
        </ChipComboboxTrigger>
      )}
    </PopoverTrigger>
  );
  // A trigger drawn by the caller gets no tooltip here, even when `tooltip` is given.
  return (
    <Popover open={open} onOpenChange={setOpen} modal={popoverModal}>
      {tooltip && !renderTrigger ? (
        <Tooltip>
          <TooltipTrigger asChild>{trigger}</TooltipTrigger>
          <TooltipContent>{tooltip}</TooltipContent>
        </Tooltip>
      ) : (
        trigger
      )}
      <LanguageList
        {...list}
        value={value}
        languages={sorted}
        noneText={showNoneOption ? none : undefined}
        {...(popoverWidth && { width: popoverWidth })}
        onChoose={choose}
      />
    </Popover>
  );
}
