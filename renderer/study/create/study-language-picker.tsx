/*
 * Shows the chosen quiz language on a button that opens a searchable list of the languages a quiz
 * can be written in. The parent owns the value, which is the language's `name` and not its code;
 * the state kept here is whether the popover is open. Labels follow the interface language, while
 * `onChange` reports the name from the list.
 */
import { Check, ChevronsUpDown } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import {
  Command,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
} from '#renderer/kit/command.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { languageDisplayName } from '#shared/recording/spoken-languages.ts';
import { STUDY_QUIZ_LANGUAGES } from './quiz-languages.ts';

export function StudyLanguagePicker({
  value,
  onChange,
}: {
  /**
   * A `name` such as 'Deutsch', compared exactly, so case matters here.
   */
  value: string;
  onChange: (name: string) => void;
}) {
  const { t, i18n } = useTranslation('study');
  const { t: tTranscript } = useTranslation('transcript');
  const [isOpen, setIsOpen] = useState(false);
  const chosen = STUDY_QUIZ_LANGUAGES.find(({ name }) => name === value);
  // A value that isn't in the list is shown as it stands, and then no row has a check mark.
  const shown = chosen ? languageDisplayName(chosen, i18n.language) : value;
  return (
    <div className="flex items-center justify-between gap-3">
      <span className="font-medium text-sm">{t('create.language')}</span>
      <Popover open={isOpen} onOpenChange={setIsOpen}>
        <PopoverTrigger asChild>
          <Button variant="outline" size="sm" aria-label={`${t('create.language')}: ${shown}`}>
            {shown}
            <ChevronsUpDown className="text-muted-foreground" aria-hidden />
          </Button>
        </PopoverTrigger>
        <PopoverContent align="end" className="w-[220px] p-0">
          <Command label={t('create.language')}>
            <CommandInput placeholder={tTranscript('searchLanguage')} />
            <CommandList>
              <CommandEmpty className="py-6 text-center text-muted-foreground text-sm">
                {tTranscript('noLanguageFound')}
              </CommandEmpty>
              <CommandGroup>
                {STUDY_QUIZ_LANGUAGES.map((language) => {
                  const { code, name } = language;
                  const shown = languageDisplayName(language, i18n.language);
                  // The item's `value` joins displayed name, stored name and code, so a search can
                  // match whichever the user types, such as 'Deutsch' or 'de'.
                  return (
                    <CommandItem
                      key={code}
                      value={`${shown} ${name} ${code}`}
                      onSelect={() => {
                        // Taken from the closure, since the item's own `value` is the joined
                        // search text.
                        onChange(name);
                        setIsOpen(false);
                      }}
                    >
                      <span className="flex-1 truncate">{shown}</span>
                      <Check className={cn(name !== value && 'invisible')} aria-hidden />
                    </CommandItem>
                  );
                })}
              </CommandGroup>
            </CommandList>
          </Command>
        </PopoverContent>
      </Popover>
    </div>
  );
}
