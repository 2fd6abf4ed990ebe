/*
 * Draws the controls that share dialogs are built from: toggles for the contents to include, radio
 * rows for the visibility of a link, and a read-only field with a copy button. The two choosers
 * hold no state: they show the value passed in and report the new one through `onChange`, so the
 * parent must pass it back for a press to show.
 */
import { Check, Copy, Globe, Link, Lock } from 'lucide-react';
import type { ComponentType } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { TextField } from '#renderer/kit/text-field.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useCopied } from '#renderer/kit/use-copied.ts';
import {
  SHARE_VISIBILITIES,
  type ShareComponentKey,
  type ShareComponentSelection,
  type ShareVisibility,
} from '#shared/sharing/share-records.ts';

/** What the dialogs of notes and folders have in common. */

export function ComponentChips({
  label,
  offered,
  selection,
  disabled,
  onChange,
}: {
  /** When it isn't about a link. */
  label?: string;
  offered: readonly ShareComponentKey[];
  selection: ShareComponentSelection;
  disabled: boolean;
  /**
   * Gets the full selection with one key flipped, not just the difference: pressing b in `{ a:
   * true, b: false }` reports `{ a: true, b: true }`. The object passed in isn't changed.
   */
  onChange: (selection: ShareComponentSelection) => void;
}) {
  const { t } = useTranslation('share');
  // With nothing to offer, the legend would stand above an empty row, so the whole group goes.
  if (offered.length === 0) return null;
  return (
    <fieldset className="min-w-0">
      <legend className="mb-2 font-medium text-sm">{label ?? t('dialog.contents')}</legend>
      <div className="flex flex-wrap gap-1.5">
        {offered.map((key) => (
          <Button
            key={key}
            variant="outline"
            size="sm"
            aria-pressed={selection[key]}
            disabled={disabled}
            onClick={() => onChange({ ...selection, [key]: !selection[key] })}
            className={cn(
              'h-7 rounded-full px-3 text-xs',
              selection[key]
                ? 'border-primary/40 bg-primary/10 text-foreground hover:bg-primary/15 dark:bg-primary/20'
                : 'text-muted-foreground',
            )}
          >
            {selection[key] && <Check aria-hidden className="size-3" />}
            {t(`component.${key}`)}
          </Button>
        ))}
      </div>
    </fieldset>
  );
}

/**
 * The `Record` type makes a visibility without an icon a type error here, before
 * `VisibilityChoices` could try to draw an undefined component.
 */
export const VISIBILITY_ICONS: Record<ShareVisibility, ComponentType<{ className?: string }>> = {
  unlisted: Link,
  public: Globe,
  private: Lock,
};

export function VisibilityChoices({
  value,
  disabled = false,
  onChange,
}: {
  value: ShareVisibility;
  /**
   * Set on the fieldset, which by HTML's rules disables the radios inside it; the class on the
   * rows only dims them.
   */
  disabled?: boolean;
  onChange: (visibility: ShareVisibility) => void;
}) {
  const { t } = useTranslation('share');
  return (
    <fieldset className="grid min-w-0 gap-0.5" aria-label={t('myShares.visibility')} disabled={disabled}>
      {SHARE_VISIBILITIES.map((visibility) => {
        // The capital letter matters: JSX takes a lower-case tag for the name of an HTML element.
        const Icon = VISIBILITY_ICONS[visibility];
        return (
          <label
            key={visibility}
            className={cn(
              'flex items-center gap-3 rounded-md px-2 py-1.5 text-sm hover:bg-foreground/5',
              'has-focus-visible:ring-2 has-focus-visible:ring-ring',
              disabled && 'opacity-50',
            )}
          >
            <input
              type="radio"
              name="visibility"
              className="sr-only"
              checked={value === visibility}
              onChange={() => onChange(visibility)}
            />
            <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
            <span className="min-w-0 flex-1">
              {t(`myShares.${visibility}`)}
              {visibility === 'public' && (
                <span className="block text-muted-foreground text-xs">{t('myShares.publicDescription')}</span>
              )}
            </span>
            {value === visibility && <Check aria-hidden className="size-4 shrink-0" />}
          </label>
        );
      })}
    </fieldset>
  );
}

export function ShareLink({ url }: { url: string }) {
  const { t } = useTranslation('share');
  const [isCopied, tellCopied] = useCopied();
  // The copied sign waits for the write to succeed, since the browser may refuse access to the
  // clipboard. After a refusal the link can still be copied by hand, as the field selects its text
  // on focus.
  const copy = async () => {
    try {
      await navigator.clipboard.writeText(url);
      tellCopied();
    } catch (error) {
      console.error('Failed to copy share link:', error);
      showErrorToast(t('myShares.copyFailed'));
    }
  };
  return (
    <div className="flex gap-2">
      <TextField readOnly value={url} aria-label={t('copy')} onFocus={(event) => event.target.select()} />
      <Button variant="outline" onClick={copy}>
        {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
        {t(isCopied ? 'copySuccess' : 'copy')}
      </Button>
    </div>
  );
}
