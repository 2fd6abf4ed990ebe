/*
 * Tells in one row how the running recording is made: its language, and whether speakers and the
 * computer's sound are on. It takes all of this from the status it is given and offers nothing to
 * press. The two settings that are on or off go through FixedSetting, so that they look alike.
 */
import { Users, UserX, Volume2, VolumeX } from 'lucide-react';
import type { ComponentType } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { useLanguageName } from '#renderer/recording/languages/use-language-name.ts';
import type { RecordingStatus } from '#shared/recording/recording-status.ts';
import { AUTO_DETECT_LANGUAGE } from '#shared/recording/spoken-languages.ts';

/** How the running recording is made, which can't be changed any more. */
export function RecordingSettingsBar({ status }: { status: RecordingStatus }) {
  const { t } = useTranslation('common');
  const nameOf = useLanguageName();
  const { lectureLanguage, mode, includesSystemAudio } = status;
  // Without a language the whole bar is left out, not just its first field. The hooks stand above
  // this return because React needs them in the same order at each render.
  if (!lectureLanguage) return null;
  // Speakers count as on for this one mode; with another value the crossed-out icon and the word
  // for off are shown.
  const hasSpeakers = mode === 'diarization';
  return (
    <div
      className="flex h-8 shrink-0 items-center divide-x border-t bg-muted/50 text-[11px]"
      title={t('recordingChipSettingFixed')}
    >
      <span className="max-w-24 truncate px-2.5">
        {lectureLanguage === AUTO_DETECT_LANGUAGE ? t('recordingChipAutoLanguage') : nameOf(lectureLanguage)}
      </span>
      <FixedSetting
        icon={hasSpeakers ? Users : UserX}
        label={t('recordingChipSpeakersLabel')}
        isOn={hasSpeakers}
      />
      <FixedSetting
        icon={includesSystemAudio ? Volume2 : VolumeX}
        label={t('recordingChipComputerAudioLabel')}
        isOn={includesSystemAudio}
      />
    </div>
  );
}

/**
 * The caller picks the icon that suits the state; isOn chooses the word and greys the entry when
 * it is off.
 */
function FixedSetting({
  icon: Icon,
  label,
  isOn,
}: {
  icon: ComponentType<{ className?: string }>;
  label: string;
  isOn: boolean;
}) {
  const { t } = useTranslation('common');
  return (
    <span
      className={cn('flex items-center gap-1 whitespace-nowrap px-2.5', !isOn && 'text-muted-foreground')}
    >
      <Icon className="size-3 shrink-0" aria-hidden />
      {label}
      <b className="font-semibold">{t(isOn ? 'recordingChipSettingOn' : 'recordingChipSettingOff')}</b>
    </span>
  );
}
