/*
 * Lets the user pick a microphone from a menu, the default one or none. The device list and the
 * stored id go through `microphoneChoice`, which returns the entries, the selected value and its
 * label; this component adds the trigger, the tooltip and the memory of the chosen device's name.
 * The selection is owned by the caller, for whom null means the default device.
 */
import { Mic, MicOff } from 'lucide-react';
import { type ReactElement, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { ChipComboboxTrigger } from '#renderer/kit/chip-combobox-trigger.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { DEFAULT_MIC_DEVICE_ID, isMicMuted, MUTED_MIC_DEVICE_ID } from '#shared/recording/microphone.ts';
import { useMicrophones } from '../use-microphones.ts';
import { microphoneChoice } from './microphone-choice.ts';

/** Chooses what the next recording listens to. */
export function MicrophoneSelector({
  selectedDeviceId,
  onDeviceChange,
  disabled = false,
  iconOnly = false,
  renderTrigger,
}: {
  selectedDeviceId: string | null;
  onDeviceChange: (id: string | null) => void;
  disabled?: boolean;
  iconOnly?: boolean;
  /**
   * Wins over `iconOnly`. The element it returns is used as the menu's trigger and gets no tooltip
   * from here.
   */
  renderTrigger?: (label: string) => ReactElement;
}) {
  const { t } = useTranslation('common');
  const lookup = useTextLookup('common');
  const { devices, isPending } = useMicrophones();
  const chosen = devices.find(({ id }) => id === selectedDeviceId);
  const lastKnown = useRef<{ id: string; name: string } | undefined>(undefined);
  // Written while rendering, so the name is already kept when the device drops out of the list:
  // `chosen` is then undefined and the old entry stays.
  if (chosen) lastKnown.current = chosen;
  // The kept name counts only for the id it belongs to. Otherwise a different missing device would
  // be shown under the name of the one chosen before it.
  const { entries, value, label } = microphoneChoice(
    {
      devices,
      selectedDeviceId,
      lastKnownName: lastKnown.current?.id === selectedDeviceId ? lastKnown.current?.name : undefined,
      isLoading: isPending,
    },
    lookup,
  );
  const isDefaultStored = selectedDeviceId === DEFAULT_MIC_DEVICE_ID;
  // The default can be stored as null or under its own id. The latter is reported back as null,
  // after which the flag is false and the effect has nothing more to do.
  useEffect(() => {
    if (isDefaultStored) onDeviceChange(null);
  }, [isDefaultStored, onDeviceChange]);

  const Icon = isMicMuted(selectedDeviceId) ? MicOff : Mic;
  // The menu can't be opened before the devices are known.
  const isShut = disabled || isPending;
  // Without devices, the default has no entry to stand for it and the text says that none were
  // found. A microphone that is turned off or no longer connected does have an entry, so its label
  // is shown even then.
  const shown = isPending
    ? t('loadingDevices')
    : value || devices.length > 0
      ? label
      : t('noMicrophonesFound');
  // A custom trigger is given `label`, not `shown`, so the texts for loading and for an empty list
  // don't reach it.
  const trigger =
    renderTrigger?.(label) ??
    (iconOnly ? (
      <Button
        variant="ghost"
        size="icon-sm"
        className="rounded-full"
        aria-label={`${t('microphone')}: ${shown}`}
      >
        <Icon className={isMicMuted(selectedDeviceId) ? 'text-destructive' : undefined} aria-hidden />
      </Button>
    ) : (
      <ChipComboboxTrigger icon={Icon} className="max-w-40" aria-label={`${t('microphone')}: ${shown}`}>
        {shown}
      </ChipComboboxTrigger>
    ));
  // The radio group works with the default's id, which is turned into null on the way out, so the
  // caller gets null for the default.
  return (
    <DropdownMenu modal={false}>
      <Tooltip>
        <TooltipTrigger asChild>
          <DropdownMenuTrigger asChild disabled={isShut}>
            {trigger}
          </DropdownMenuTrigger>
        </TooltipTrigger>
        {!renderTrigger && <TooltipContent>{shown}</TooltipContent>}
      </Tooltip>
      <DropdownMenuContent align="start" collisionPadding={8}>
        <DropdownMenuRadioGroup
          value={value}
          onValueChange={(next) => onDeviceChange(next === DEFAULT_MIC_DEVICE_ID ? null : next)}
        >
          {entries.map((entry) => (
            <DropdownMenuRadioItem key={entry.value} value={entry.value}>
              {entry.value === MUTED_MIC_DEVICE_ID && <MicOff aria-hidden />}
              {entry.label}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
