/*
 * Shows the languages in a searchable popup and reports the picked one through `onChoose`. It
 * keeps no state of its own: the surrounding `Popover` decides whether it is open, and the caller
 * sorts the languages and closes the popup after a pick.
 */
import { Check } from 'lucide-react';
import type { ComponentProps } from 'react';
import { useTranslation } from 'react-i18next';
import {
  Command,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
} from '#renderer/kit/command.tsx';
import { PopoverContent } from '#renderer/kit/popover.tsx';
import type { SpokenLanguage } from '#shared/recording/spoken-languages.ts';
import { useLanguageName } from './use-language-name.ts';

type InteractOutside = NonNullable<ComponentProps<typeof PopoverContent>['onInteractOutside']>;

/** A list that was opened from a menu stays open while the pointer is in that menu. */
const keepOverMenu: InteractOutside = (event) => {
  // The target can be a node that isn't an element, which has no `closest`. From an icon or label
  // inside the menu, `closest` climbs up to the menu itself.
  const { target } = event;
  if (target instanceof Element && target.closest('[data-slot="dropdown-menu-content"]')) {
    // A cancelled event tells the popover not to close.
    event.preventDefault();
  }
};

/** The popup of a language picker: a search field over the languages, with a mark at the current one. */
export function LanguageList({
  value,
  languages,
  noneText,
  searchPlaceholder,
  emptyText,
  width = 200,
  align,
  onChoose,
}: {
  /**
   * Null puts the mark at the entry for no language; when that entry is absent, no row is marked.
   */
  value: string | null;
  languages: readonly SpokenLanguage[];
  /** Given, there is an entry for no language. */
  noneText?: string | undefined;
  searchPlaceholder?: string | undefined;
  emptyText?: string | undefined;
  /**
   * In pixels, as React reads a bare number.
   */
  width?: number;
  align?: 'start' | 'center' | 'end';
  /**
   * Gets null for the entry without a language. A promise that it returns isn't awaited here, so
   * closing after a wait is up to the caller.
   */
  onChoose: (code: string | null) => void;
}) {
  const { t } = useTranslation('transcript');
  const nameOf = useLanguageName();
  // An item's `value` is what the search looks through. It joins the shown name and the table's
  // name, so a language shown as 'Deutsch' and listed as 'German' is found by both. The entry for
  // no language has a fixed value and is found by its visible text through `keywords`.
  return (
    <PopoverContent
      className="p-0"
      style={{ width }}
      align={align ?? 'start'}
      collisionPadding={8}
      onInteractOutside={keepOverMenu}
    >
      <Command label={searchPlaceholder ?? t('searchLanguage')}>
        <CommandInput placeholder={searchPlaceholder ?? t('searchLanguage')} />
        <CommandList>
          <CommandEmpty className="py-6 text-center text-muted-foreground text-sm">
            {emptyText ?? t('noLanguageFound')}
          </CommandEmpty>
          <CommandGroup>
            {noneText !== undefined && (
              <CommandItem value="none" keywords={[noneText]} onSelect={() => onChoose(null)}>
                <span className="flex-1 truncate">{noneText}</span>
                {value === null && <Check aria-hidden />}
              </CommandItem>
            )}
            {languages.map(({ code, name }) => (
              <CommandItem key={code} value={`${nameOf(code)} ${name}`} onSelect={() => onChoose(code)}>
                <span className="flex-1 truncate">{nameOf(code)}</span>
                {value === code && <Check aria-hidden />}
              </CommandItem>
            ))}
          </CommandGroup>
        </CommandList>
      </Command>
    </PopoverContent>
  );
}
