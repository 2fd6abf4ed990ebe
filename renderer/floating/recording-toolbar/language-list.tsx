import { Check } from 'lucide-react';
import { useLayoutEffect, useMemo, useRef } from 'react';
import { useLanguageUsage } from '#renderer/recording/languages/language-usage.ts';
import { useLanguageName } from '#renderer/recording/languages/use-language-name.ts';
import { START_CARD_LANGUAGE_LIST } from '#shared/recording/floating-windows.ts';
import { SUPPORTED_LANGUAGES, sortLanguagesByUsage } from '#shared/recording/spoken-languages.ts';

/**
 * The languages that can be spoken, those used lately first. Without a field to search in: these windows get no keys, and
 * what is typed goes to the program below them.
 */
export function LanguageList({
  value,
  left,
  onChoose,
}: {
  value: string;
  /** Where the button is that has opened it. */
  left: number;
  onChoose: (code: string) => void;
}) {
  const nameOf = useLanguageName();
  const { recentlyUsed, recordUsage } = useLanguageUsage();
  const languages = useMemo(() => sortLanguagesByUsage(SUPPORTED_LANGUAGES, recentlyUsed), [recentlyUsed]);
  const list = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the current one has changed its place with the value
  useLayoutEffect(() => {
    list.current?.querySelector('[aria-selected=true]')?.scrollIntoView({ block: 'center' });
  }, [value]);
  const { width, height } = START_CARD_LANGUAGE_LIST;
  return (
    <div
      ref={list}
      role="listbox"
      className="fade-in zoom-in-95 absolute top-full z-10 mt-1 animate-in overflow-y-auto rounded-lg border bg-popover p-1 duration-100"
      style={{ left, width, height }}
    >
      {languages.map(({ code }) => (
        <button
          key={code}
          type="button"
          role="option"
          aria-selected={code === value}
          className="flex w-full items-center gap-2 rounded-md px-2 py-1 text-left hover:bg-accent"
          onClick={() => {
            recordUsage(code);
            onChoose(code);
          }}
        >
          <span className="flex-1 truncate">{nameOf(code)}</span>
          {code === value && <Check className="size-3.5" aria-hidden />}
        </button>
      ))}
    </div>
  );
}
