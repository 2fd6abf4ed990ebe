/*
 * Offers the ways to copy a transcript and a switch for timestamps. A fixed table holds the
 * possible items, and whether there are translations and speakers decides which are shown. Copying
 * is left to the callback, which learns the variant and whether to name speakers, but not the
 * choice of timestamps: the owner of that state has to apply it.
 */
import { Clock } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
} from '#renderer/kit/dropdown-menu.tsx';
import { Switch } from '#renderer/kit/switch.tsx';
import type { CopyVariant } from './copy-text.ts';

const STORAGE_KEY = 'orvo.transcript.copyIncludeTimestamps';

/** The choice outlives the window. */
export function useCopyIncludeTimestamps(): [boolean, (include: boolean) => void] {
  // Read once, on mounting. Nothing stored, or storage that throws, counts as off.
  const [isIncluded, setIsIncluded] = useState(() => {
    try {
      return localStorage.getItem(STORAGE_KEY) === 'true';
    } catch {
      return false;
    }
  });
  const choose = (include: boolean) => {
    // State comes first, so the switch moves even if storage then refuses the value.
    setIsIncluded(include);
    try {
      localStorage.setItem(STORAGE_KEY, String(include));
    } catch (error) {
      console.warn('The choice of timestamps holds only for now:', error);
    }
  };
  return [isIncluded, choose];
}

const ITEMS = [
  { key: 'copyOriginal', variant: 'original', speakers: true, forTranslations: true },
  { key: 'copyTranslated', variant: 'translated', speakers: true, forTranslations: true },
  { key: 'copy', variant: 'original', speakers: true, forTranslations: false },
  { key: 'copyOriginalTextOnly', variant: 'original', speakers: false, forTranslations: true },
  { key: 'copyTranslatedTextOnly', variant: 'translated', speakers: false, forTranslations: true },
  { key: 'copyTextOnly', variant: 'original', speakers: false, forTranslations: false },
] as const;

export function TranscriptCopyMenuContent({
  hasTranslations,
  hasSpeakers,
  includeTimestamps,
  onToggleIncludeTimestamps,
  onCopyTranscript,
}: {
  hasTranslations: boolean;
  hasSpeakers: boolean;
  includeTimestamps: boolean;
  onToggleIncludeTimestamps: (include: boolean) => void;
  onCopyTranscript: (variant: CopyVariant, includeSpeakers: boolean) => void;
}) {
  const { t } = useTranslation('transcript');
  // With translations and speakers four items remain, with speakers alone 'copy' and
  // 'copyTextOnly', with neither just 'copy'. Text-only items would give the same result where
  // nobody is named.
  const items = ITEMS.filter(
    ({ speakers, forTranslations }) => forTranslations === hasTranslations && (speakers || hasSpeakers),
  );
  return (
    <DropdownMenuContent align="end">
      {items.map(({ key, variant, speakers }) => (
        <DropdownMenuItem key={key} onSelect={() => onCopyTranscript(variant, speakers)}>
          {t(key)}
        </DropdownMenuItem>
      ))}
      <DropdownMenuSeparator />
      <DropdownMenuItem
        role="menuitemcheckbox"
        aria-checked={includeTimestamps}
        onSelect={(event) => {
          // Keeps the menu open, so that one can flip the switch and then copy. The whole item is
          // the control; the Switch in it only shows the state.
          event.preventDefault();
          onToggleIncludeTimestamps(!includeTimestamps);
        }}
      >
        <Clock aria-hidden />
        <span className="mr-4">{t('includeTimestamps')}</span>
        <Switch
          size="compact"
          className="pointer-events-none ml-auto"
          tabIndex={-1}
          aria-hidden
          checked={includeTimestamps}
        />
      </DropdownMenuItem>
    </DropdownMenuContent>
  );
}
