/*
 * Keeps two AI switches in the stored settings and draws each as a row of a menu with a tooltip.
 * The row holds no state of its own: a click goes out through onToggle and comes back as a new
 * value of checked. TEXTS has the same two keys as the settings, so the toggle of the hook fits
 * onToggle as it is.
 */
import { useTranslation } from 'react-i18next';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { DropdownMenuItem } from '#renderer/kit/dropdown-menu.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import type { AiSettings } from '#shared/settings.ts';

const DEFAULTS: AiSettings = { maxMode: false, detailedSummary: false };

export function useAiSettings() {
  const [settings, change, , isLoading] = useSettingsStorage('aiSettings', 'settings', DEFAULTS);
  const toggle = (key: keyof AiSettings) => {
    // Clicks before the settings are read are dropped, since the switch may then show a default
    // and not the stored choice. The new value is worked out from the latest one, so two quick
    // clicks end where they began; a missing key counts as off and becomes true.
    if (!isLoading) change((latest) => ({ ...latest, [key]: latest[key] !== true }));
  };
  return { settings, toggle };
}

const TEXTS = {
  maxMode: ['modelPicker.maxMode', 'modelPicker.maxDescription'],
  detailedSummary: ['modelPicker.detailedSummary', 'modelPicker.detailedDescription'],
} as const;

/** One way to let the model work harder, as a row of the model menu, which stays open. */
export function QualityOption({
  option,
  checked,
  isAvailable,
  modelName,
  onToggle,
}: {
  option: keyof typeof TEXTS;
  checked: boolean;
  isAvailable: boolean;
  /** The model that it works with. */
  modelName: string;
  onToggle: (option: keyof typeof TEXTS) => void;
}) {
  const { t } = useTranslation('transcript');
  const [title, description] = TEXTS[option];
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <DropdownMenuItem
          role="menuitemcheckbox"
          aria-checked={checked}
          aria-disabled={!isAvailable}
          className={cn('justify-between', !isAvailable && 'opacity-50')}
          onSelect={(event) => {
            event.preventDefault();
            // aria-disabled only announces the state, so a select still arrives here and has to be
            // ignored.
            if (isAvailable) onToggle(option);
          }}
        >
          {t(title)}
          <span
            aria-hidden
            className={cn(
              'flex h-4 w-7 shrink-0 rounded-full p-0.5 transition-colors',
              checked ? 'bg-switch' : 'bg-input',
              checked && option === 'maxMode' && 'bg-linear-to-r from-primary to-success',
            )}
          >
            <span
              className={cn(
                'size-3 rounded-full bg-white shadow-sm transition-transform',
                checked && 'translate-x-3',
              )}
            />
          </span>
        </DropdownMenuItem>
      </TooltipTrigger>
      <TooltipContent side="left" sideOffset={6} className="max-w-52 break-words-whole">
        {t(description)}
        {!isAvailable && (
          <span className="block">{t('modelPicker.onlyWithModel', { model: modelName })}</span>
        )}
      </TooltipContent>
    </Tooltip>
  );
}
