/*
 * Draws the row of controls for the language, the telling apart of speakers and the computer's
 * sound of a recording that is to come. It keeps none of these settings itself: their values come
 * in through settings, and a choice goes out through onChange as a key with its new value, so a
 * control shows the change once the caller passes new settings. Whether the language list is open
 * is the caller's state too. Only the place of the list is held here, measured when its button is
 * pressed.
 */
import { ChevronDown, Lock, Users, Volume2 } from 'lucide-react';
import { type ComponentType, type ReactNode, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { StartCardSettingChange } from '#bridge/contract/recording-chip.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { Switch } from '#renderer/kit/switch.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { useLanguageName } from '#renderer/recording/languages/use-language-name.ts';
import type { StartCardSettings } from '#shared/recording/floating-windows.ts';
import { AUTO_DETECT_LANGUAGE } from '#shared/recording/spoken-languages.ts';
import { LanguageList } from './language-list.tsx';

/** How the recording is going to be made: the language, whether speakers are told apart, and the computer's sound. */
export function RecordingToolbar({
  settings,
  disabled = false,
  isListOpen,
  onListOpenChange,
  onChange,
}: {
  settings: StartCardSettings;
  disabled?: boolean;
  isListOpen: boolean;
  onListOpenChange: (isOpen: boolean) => void;
  onChange: (change: StartCardSettingChange) => void;
}) {
  const { t } = useTranslation('common');
  const nameOf = useLanguageName();
  const trigger = useRef<HTMLButtonElement>(null);
  const [listLeft, setListLeft] = useState(0);
  const { lectureLanguage, diarization, includeSystemAudio, systemAudioLocked } = settings;
  return (
    <div className="relative flex h-8 items-center text-xs" {...KEEP_PRESSES}>
      <button
        ref={trigger}
        type="button"
        aria-haspopup="listbox"
        aria-expanded={isListOpen}
        disabled={disabled}
        onClick={() => {
          // The list is positioned absolutely in the same relative row, so the button's offsetLeft
          // is just the left edge it needs. It is measured with each press, as the layout may have
          // changed since the last one.
          setListLeft(trigger.current?.offsetLeft ?? 0);
          // Asks for the opposite of what the caller passed in. Choosing a language only calls
          // onChange, so closing the list after a choice is up to whoever owns isListOpen.
          onListOpenChange(!isListOpen);
        }}
        className="flex h-6 min-w-0 flex-1 items-center gap-1 rounded-sm px-2 hover:bg-accent disabled:opacity-60 disabled:hover:bg-transparent"
      >
        <span className="truncate">
          {lectureLanguage === AUTO_DETECT_LANGUAGE
            ? t('recordingChipAutoLanguage')
            : nameOf(lectureLanguage)}
        </span>
        <ChevronDown className="size-3 shrink-0 text-muted-foreground" aria-hidden />
      </button>
      <ToolbarToggle
        icon={Users}
        label={t('recordingChipSpeakersLabel')}
        checked={diarization}
        disabled={disabled}
        onChange={(value) => onChange({ key: 'diarization', value })}
      />
      <ToolbarToggle
        icon={Volume2}
        label={t('recordingChipComputerAudioLabel')}
        checked={includeSystemAudio}
        locked={systemAudioLocked}
        disabled={disabled}
        onChange={(value) => onChange({ key: 'includeSystemAudio', value })}
      />
      {isListOpen && (
        <LanguageList
          value={lectureLanguage}
          left={listLeft}
          onChoose={(value) => onChange({ key: 'lectureLanguage', value })}
        />
      )}
    </div>
  );
}

/** What is pressed on the controls is neither a drag of the card nor a click on it. */
const KEEP_PRESSES = {
  // Only bubbling ends here. Capture handlers further up have run by then, which is how a press on
  // one of the switches can still close an open language list.
  onPointerDown: (event: { stopPropagation(): void }) => event.stopPropagation(),
  onClick: (event: { stopPropagation(): void }) => event.stopPropagation(),
};

/**
 * A switch with an icon, whose name is told by a tooltip and, for assistive technology, by the
 * aria-label. The label around it makes the icon a part of what can be pressed.
 */
function ToolbarToggle({
  icon: Icon,
  label,
  checked,
  locked = false,
  disabled,
  onChange,
}: {
  icon: ComponentType<{ className?: string }>;
  label: string;
  checked: boolean;
  locked?: boolean;
  disabled: boolean;
  onChange: (checked: boolean) => void;
}): ReactNode {
  // Either flag stops the switch and the hover colour, but they look different: locked alone adds
  // the lock and keeps full opacity, while disabled fades the whole label to 60%. The switch stays
  // at full opacity itself, so that it isn't faded twice.
  const isFixed = disabled || locked;
  return (
    <div className="ml-1 border-l pl-1">
      <Tooltip>
        <TooltipTrigger asChild>
          {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch inside is one */}
          <label
            className={cn(
              'flex h-6 items-center gap-1.5 rounded-sm px-2',
              !isFixed && 'hover:bg-accent',
              disabled && 'opacity-60',
            )}
          >
            <Icon className="size-3.5 text-muted-foreground" aria-hidden />
            {locked && <Lock className="size-3 text-muted-foreground" aria-hidden />}
            <Switch
              size="compact"
              aria-label={label}
              checked={checked}
              disabled={isFixed}
              className="disabled:opacity-100"
              onCheckedChange={onChange}
            />
          </label>
        </TooltipTrigger>
        {/* The window ends where its card does. */}
        <TooltipContent collisionPadding={4}>{label}</TooltipContent>
      </Tooltip>
    </div>
  );
}
