/*
 * Builds the popover that holds the settings for the next recording: speakers, translation, where
 * and on what hardware transcription runs, and whether video is kept. The entries write to the
 * shared transcription settings or the transcription provider as soon as they are changed, so
 * there is nothing to submit. RecordingOptions also owns the screen source dialog and the confirm
 * dialog, which stand outside the popover; the video row closes the popover and opens the picker,
 * and only a picked source turns video on.
 */
import { type ReactElement, type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import { noteProperty, trackProductEvent } from '#renderer/foundation/analytics.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { MenuRow } from '#renderer/kit/menu-row.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import type { ScreenCaptureSource } from '#shared/recording/meeting-video.ts';
import { fixedSpeakerChoice, type NoteDiarizationMode } from '#shared/recording/speaker-mode.ts';
import { getTranslationTargets } from '#shared/recording/spoken-languages.ts';
import { useBackgroundTranscription } from '../background-transcription.ts';
import { useGpuDevices } from '../gpu/use-gpu-devices.ts';
import { TranslationLanguageSelector } from '../languages/translation-language-selector.tsx';
import { machine } from '../machine.ts';
import { useTranscription } from '../transcription-provider.tsx';
import { useCloudTranscriptionSwitch } from '../use-cloud-transcription-switch.ts';
import { changeTranscriptionSettings, useTranscriptionSettings } from '../use-transcription-settings.ts';
import { useTranslationChosen } from '../use-translation-chosen.ts';
import { ScreenSourcePickerDialog } from '../video/screen-source-picker-dialog.tsx';
import { BasicSettingCard, MenuToggleRow, SectionLabel } from './menu-rows.tsx';
import { useNoteSpeakerMode } from './note-speaker-mode.ts';

/**
 * Shared by the toggle here and by the chip in the controls row that turns energy saving off, so
 * both change the setting and report the switch in the same way.
 */
export function switchServer(type: 'metal' | 'coreml', noteId: string | null): void {
  changeTranscriptionSettings({ whisperServerType: type });
  void trackProductEvent('transcription_server_switched', { server_type: type, ...noteProperty(noteId) });
}

/** How the next recording is made and kept, behind the given button. */
export function RecordingOptions({
  currentNoteId,
  trigger,
  children,
}: {
  currentNoteId: string | null;
  trigger: ReactElement;
  /** Choices that stand nowhere else beside the button. */
  children?: ReactNode;
}) {
  const { t } = useTranslation('transcript');
  const [open, setOpen] = useState(false);
  // Kept apart from open because the picker outlives the popover: one closes as the other opens.
  const [isPicking, setPicking] = useState(false);
  const { openUploadToNote } = useBackgroundTranscription();
  const { isRecording, isStarting, isStopping } = useTranscription();
  // The dialog element is rendered at the end of this component, while confirm is handed down to
  // the translation choice.
  const { confirm, confirmDialog } = useConfirmDialog();

  // Runs only when a source has been picked. Leaving the picker without one changes no setting, so
  // the video toggle stays as it was.
  const takeSource = (source: ScreenCaptureSource) => {
    // Written in one call so that video is not switched on without its source. Video brings
    // computer audio and the saved audio file with it; turning video off later resets only
    // saveVideoRecording and leaves these two on.
    changeTranscriptionSettings({
      includeSystemAudio: true,
      saveAudioRecording: true,
      saveVideoRecording: true,
      videoSourceId: source.id,
      videoSourceName: source.name,
    });
    // Picking a source also turns computer audio on, so it is reported under the same event that
    // the audio switch sends.
    void trackProductEvent('system_audio_toggled', { enabled: true, ...noteProperty(currentNoteId) });
  };
  // The children come first in the popover, then transcription, then storage. Adding a file needs
  // a note to add it to, so that row is missing for a null currentNoteId, and it is disabled while
  // a recording starts, runs or stops.
  return (
    <>
      <Popover open={open} onOpenChange={setOpen}>
        <Tooltip>
          <TooltipTrigger asChild>
            <PopoverTrigger asChild>{trigger}</PopoverTrigger>
          </TooltipTrigger>
          <TooltipContent>{t('recordingOptions')}</TooltipContent>
        </Tooltip>
        <PopoverContent
          align="end"
          collisionPadding={8}
          aria-label={t('recordingOptions')}
          className="w-auto min-w-80 p-1.5"
        >
          {children}
          <TranscriptionOptions currentNoteId={currentNoteId} confirm={confirm} />
          <SectionLabel>{t('recordingOptionsStorage')}</SectionLabel>
          <MeetingVideoOption
            onPick={() => {
              // Closes the popover before the picker shows, so the two don't lie over each other.
              setOpen(false);
              setPicking(true);
            }}
          />
          {currentNoteId !== null && (
            <MenuRow
              title={t('addRecordingFile')}
              disabled={isRecording || isStarting || isStopping}
              onClick={() => {
                setOpen(false);
                openUploadToNote(currentNoteId);
              }}
            />
          )}
        </PopoverContent>
      </Popover>
      <ScreenSourcePickerDialog open={isPicking} onOpenChange={setPicking} onSelect={takeSource} />
      {confirmDialog}
    </>
  );
}

function TranscriptionOptions({
  currentNoteId,
  confirm,
}: {
  currentNoteId: string | null;
  /**
   * Passed in from RecordingOptions, which renders the dialog outside the popover; a question
   * asked here can therefore stay up when the popover closes.
   */
  confirm: ReturnType<typeof useConfirmDialog>['confirm'];
}) {
  const { t } = useTranslation('transcript');
  const settings = useTranscriptionSettings();
  // The cloud row is hidden unless this stored setting is on; it falls back to false.
  const [isCloudOffered] = useSettingsStorage('settings', 'cloudTranscriptionEnabled', false);
  const transcription = useTranscription();
  const speakerMode = useNoteSpeakerMode(currentNoteId);
  // Undefined means the user may choose. False is a fixed choice too, which is why the code tests
  // against undefined and uses ?? instead of testing for truth.
  const fixedChoice = fixedSpeakerChoice(speakerMode);
  // Goes through its own hook instead of writing useTranscriptionApi directly as the diarization
  // row does with its setting.
  const switchCloud = useCloudTranscriptionSwitch();
  const onTranslationChosen = useTranslationChosen(currentNoteId, confirm);
  const { devices } = useGpuDevices();
  const { isRecording } = transcription;
  // A fixed speaker choice overrides the setting: with fixedChoice false and diarizationEnabled
  // true, the toggle shows off and is disabled. Where the machine allows only cloud transcription,
  // its row is shown as always on with a handler that does nothing. The energy row appears only
  // with Core ML support and counts every server type but 'metal' as saving. The graphics row
  // needs Windows and at least one listed device.
  return (
    <>
      <SectionLabel>{t('recordingOptionsTranscription')}</SectionLabel>
      <MenuToggleRow
        fullRowToggle
        title={t('diarization')}
        description={t(SPEAKER_DESCRIPTIONS[speakerMode] ?? 'diarizationDescription')}
        checked={fixedChoice ?? settings.diarizationEnabled}
        disabled={isRecording || fixedChoice !== undefined}
        onCheckedChange={(diarizationEnabled) => changeTranscriptionSettings({ diarizationEnabled })}
      />
      <TranslationLanguageSelector
        variant="dropdown"
        targetTranslationLanguage={transcription.targetTranslationLanguage}
        setTargetTranslationLanguage={transcription.setTargetTranslationLanguage}
        lectureLanguage={transcription.lectureLanguage}
        translationTargets={getTranslationTargets(transcription.lectureLanguage)}
        isRecording={isRecording}
        onLanguageChange={onTranslationChosen}
      />
      {machine.isCloudTranscriptionOnly ? (
        <MenuToggleRow
          title={t('cloudTranscription')}
          description={t('cloudTranscriptionIntelMacOnly')}
          statusText={t('cloudTranscriptionAlwaysOn')}
          checked
          onCheckedChange={() => {}}
        />
      ) : (
        isCloudOffered && (
          <MenuToggleRow
            fullRowToggle
            title={t('cloudTranscription')}
            description={t('cloudTranscriptionDescription')}
            checked={settings.useTranscriptionApi}
            disabled={isRecording}
            onCheckedChange={switchCloud}
          />
        )
      )}
      {machine.supportsCoreML && (
        <MenuToggleRow
          fullRowToggle
          title={t('energyEfficiencyMode')}
          description={t('energyEfficiencyModeDescription')}
          checked={settings.whisperServerType !== 'metal'}
          disabled={isRecording}
          onCheckedChange={(saves) => switchServer(saves ? 'coreml' : 'metal', currentNoteId)}
        />
      )}
      {bootstrap.platform === 'win32' && devices.length > 0 && (
        <GpuOption currentNoteId={currentNoteId} disabled={isRecording} />
      )}
    </>
  );
}

/** Why speakers can't be chosen: more of the same comes into a transcript that has lines already. */
const SPEAKER_DESCRIPTIONS: Partial<
  Record<NoteDiarizationMode, 'diarizationLockedOn' | 'diarizationLockedOff'>
> = { diarized: 'diarizationLockedOn', standard: 'diarizationLockedOff' };

/**
 * Lets the user pin transcription to one graphics device or leave the choice on 'auto'.
 */
function GpuOption({ currentNoteId, disabled }: { currentNoteId: string | null; disabled: boolean }) {
  const { t } = useTranslation('transcript');
  const { selectedGpuDevice } = useTranscriptionSettings();
  const { devices } = useGpuDevices();
  // Undefined for 'auto', and also when the stored device is no longer listed. With 1 stored and
  // only index 0 present, label and radio group both show the automatic entry, while the stored 1
  // stays until something is chosen.
  const chosen = devices.find(({ index }) => index === selectedGpuDevice);
  const choose = (value: string) => {
    // Radio values are strings but device indexes are numbers, so '1' is stored as 1. Stored as a
    // string it would fail the strict comparison that looks up the chosen device. 'auto' must be
    // kept out of Number, which would make it NaN.
    changeTranscriptionSettings({ selectedGpuDevice: value === 'auto' ? 'auto' : Number(value) });
    void trackProductEvent('gpu_device_changed', { gpu_device: value, ...noteProperty(currentNoteId) });
  };
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild disabled={disabled}>
        <BasicSettingCard icon={null} label={t('gpuDevice')} value={chosen?.name ?? t('gpuDeviceAuto')} />
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuRadioGroup value={String(chosen?.index ?? 'auto')} onValueChange={choose}>
          <DropdownMenuRadioItem value="auto">{t('gpuDeviceAuto')}</DropdownMenuRadioItem>
          {devices.map(({ index, name }) => (
            <DropdownMenuRadioItem key={index} value={String(index)}>
              {name}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/**
 * Turning video on doesn't write the setting here: it only calls onPick, and the toggle moves once
 * a source has been taken. Turning it off is written at once.
 */
function MeetingVideoOption({ onPick }: { onPick: () => void }) {
  const { t } = useTranslation('transcript');
  const { saveVideoRecording, videoSourceName } = useTranscriptionSettings();
  const { isRecording } = useTranscription();
  // With video on, a second row shows the source's name and opens the same picker, so the source
  // can be changed without switching video off first. Both rows rest during a recording.
  return (
    <>
      <MenuToggleRow
        fullRowToggle
        title={t('saveMeetingVideo')}
        description={t('saveMeetingVideoDescription')}
        checked={saveVideoRecording}
        disabled={isRecording}
        onCheckedChange={(save) =>
          save ? onPick() : changeTranscriptionSettings({ saveVideoRecording: false })
        }
      />
      {saveVideoRecording && (
        <button
          type="button"
          disabled={isRecording}
          className="flex w-full items-center gap-2 rounded-md px-2 py-1.5 text-left text-sm outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring disabled:opacity-50"
          onClick={onPick}
        >
          <span className="shrink-0 text-muted-foreground">{t('screenRecordingSource')}</span>
          <span className="ml-auto truncate">{videoSourceName ?? t('screenRecordingSelectSource')}</span>
        </button>
      )}
    </>
  );
}
