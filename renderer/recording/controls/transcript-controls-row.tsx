/*
 * Lays out the choices for the next recording in one row, with chips below for special settings
 * that are on and the keywords dialog behind its button. TranscriptControlsRow decides whose
 * recording settings are used: those given by the caller, or ones made here for the note. Either
 * way TranscriptControlsRowContent draws them, taking language, microphone and computer audio from
 * the transcription provider and keywords from the settings object. The chips read the same shared
 * settings as the options popover, so a change in one shows in the other.
 */
import { BookOpen, Languages, Leaf, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Separator } from '#renderer/kit/separator.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { fixedSpeakerChoice } from '#shared/recording/speaker-mode.ts';
import { ContextSettingsDialog } from '../keywords/context-settings-dialog.tsx';
import { LectureLanguageSelector } from '../languages/lecture-language-selector.tsx';
import { machine } from '../machine.ts';
import { useTranscription } from '../transcription-provider.tsx';
import { changeTranscriptionSettings, useTranscriptionSettings } from '../use-transcription-settings.ts';
import { MicrophoneSelector } from './microphone-selector.tsx';
import { useNoteSpeakerMode } from './note-speaker-mode.ts';
import { switchServer } from './recording-options.tsx';
import { SettingsButton } from './settings-button.tsx';
import { SystemAudioSwitch } from './system-audio-switch.tsx';
import { type RecordingSettings, useRecordingSettings } from './use-recording-settings.ts';

interface RowProps {
  /** Null: the choices are for a note that is yet to be made. */
  currentNoteId: string | null;
  disabled?: boolean;
  /**
   * False leaves out the options button together with its divider.
   */
  showSettingsButton?: boolean;
  showActiveSettings?: boolean;
}

/** How the next recording will be made: language, microphone, computer audio, keywords, and the rest in a menu. */
export function TranscriptControlsRow({
  recordingSettings,
  ...row
}: RowProps & { recordingSettings?: RecordingSettings }) {
  // Split into two components because a hook can't be called conditionally: useRecordingSettings
  // may run only where no settings were given. A caller that passes its own, as the view for a new
  // note does, keeps hold of the keywords entered here; a second set made in this row would not
  // reach it.
  return recordingSettings ? (
    <TranscriptControlsRowContent recordingSettings={recordingSettings} {...row} />
  ) : (
    <TranscriptControlsRowWithDefaultSettings {...row} />
  );
}

function TranscriptControlsRowWithDefaultSettings(row: RowProps) {
  const { lectureLanguage, targetTranslationLanguage, setTargetTranslationLanguage } = useTranscription();
  // Bound to the row's note id, where the new-note view passes null.
  const recordingSettings = useRecordingSettings(
    lectureLanguage,
    targetTranslationLanguage,
    setTargetTranslationLanguage,
    row.currentNoteId,
  );
  return <TranscriptControlsRowContent recordingSettings={recordingSettings} {...row} />;
}

export function TranscriptControlsRowContent({
  currentNoteId,
  recordingSettings,
  disabled = false,
  showSettingsButton = true,
  showActiveSettings = true,
}: RowProps & { recordingSettings: RecordingSettings }) {
  const { t } = useTranslation('transcript');
  const transcription = useTranscription();
  const { saveVideoRecording } = useTranscriptionSettings();
  // One flag for the choices in this row, because they apply to the next recording and can't
  // change one that is starting or running. It covers a recording in any note, not just this one.
  const isShut = disabled || transcription.isRecording || transcription.isStarting;
  const { hasKeywords, contextDialogOpen, setContextDialogOpen, isLoading, isRestoring } = recordingSettings;

  // The settings button is not given isShut: its popover can be opened during a recording, and the
  // entries there check isRecording themselves. The audio switch is also locked while video is
  // saved, since picking a video source turned computer audio on. The keywords button is tinted
  // when there are keywords, which is the only sign of them in the row. The dialog shows as
  // loading both for the first load and while earlier keywords are being restored.
  return (
    <div className="grid justify-items-center gap-2">
      <div className="flex flex-wrap items-center justify-center gap-x-1.5 gap-y-1">
        <LectureLanguageSelector
          lectureLanguage={transcription.lectureLanguage}
          setLectureLanguage={transcription.setLectureLanguage}
          currentNoteId={currentNoteId}
          disabled={isShut}
        />
        <Divider />
        <MicrophoneSelector
          iconOnly
          selectedDeviceId={transcription.selectedDeviceId}
          onDeviceChange={transcription.setSelectedDeviceId}
          disabled={isShut}
        />
        <Divider />
        <SystemAudioSwitch
          includeSystemAudio={transcription.includeSystemAudio}
          setIncludeSystemAudio={transcription.setIncludeSystemAudio}
          currentNoteId={currentNoteId}
          disabled={isShut}
          lockedByVideo={saveVideoRecording}
        />
        <Divider />
        <Tooltip>
          <TooltipTrigger asChild>
            <Button
              variant="ghost"
              size="sm"
              className={cn('h-7 rounded-full text-xs', hasKeywords && 'text-primary hover:text-primary')}
              disabled={isShut}
              onClick={() => setContextDialogOpen(true)}
            >
              <BookOpen aria-hidden />
              {t('keywords')}
            </Button>
          </TooltipTrigger>
          <TooltipContent>{t('keywordsTooltip')}</TooltipContent>
        </Tooltip>
        {showSettingsButton && (
          <>
            <Divider />
            <SettingsButton currentNoteId={currentNoteId} />
          </>
        )}
      </div>
      {showActiveSettings && (
        <ActiveSettings
          currentNoteId={currentNoteId}
          recordingSettings={recordingSettings}
          disabled={isShut}
        />
      )}
      <ContextSettingsDialog
        open={contextDialogOpen}
        onOpenChange={setContextDialogOpen}
        context={recordingSettings.context}
        inheritedKeywords={recordingSettings.inheritedKeywords}
        onContextChange={recordingSettings.handleContextChange}
        onExtractFromSlides={recordingSettings.handleExtractFromSlides}
        onRestorePrevious={recordingSettings.restorePrevious}
        onAppendFromPreset={recordingSettings.appendFromPreset}
        presets={recordingSettings.presets}
        isExtracting={recordingSettings.isExtracting}
        isLoading={isLoading || isRestoring}
        hasSlides={recordingSettings.hasSlides}
      />
    </div>
  );
}

/**
 * The height is set through the data attribute variant so that it applies to the vertical
 * orientation used here.
 */
const Divider = () => <Separator orientation="vertical" className="data-[orientation=vertical]:h-4" />;

/** The special settings that are on, each with the way to turn it off. */
function ActiveSettings({
  currentNoteId,
  recordingSettings,
  disabled,
}: {
  currentNoteId: string | null;
  recordingSettings: RecordingSettings;
  disabled: boolean;
}) {
  const { t } = useTranslation('transcript');
  const { diarizationEnabled, whisperServerType } = useTranscriptionSettings();
  const speakerMode = useNoteSpeakerMode(currentNoteId);
  // Doubles as the flag for the translation chip: without a name there is no chip.
  const translation = recordingSettings.getTranslationLanguageName();
  // The same test as the energy toggle in the options popover, with the Core ML check added
  // because on other machines the server type says nothing about saving energy.
  const savesEnergy = machine.supportsCoreML && whisperServerType !== 'metal';
  const fixedChoice = fixedSpeakerChoice(speakerMode);
  // The note's fixed mode wins over the setting. With fixedChoice false and diarizationEnabled
  // true there is no chip; with fixedChoice true and the setting off there is one, but it can't be
  // cleared.
  const separatesSpeakers = fixedChoice ?? diarizationEnabled;
  // Returns null instead of an empty wrapper, which would still take up the grid's gap under the
  // row.
  if (!translation && !savesEnergy && !separatesSpeakers) return null;
  // Clearing the energy chip goes through switchServer, so it is reported like the toggle in the
  // popover. The speaker chip loses its onClear when the note fixes the mode, because changing the
  // setting would have no effect on that note.
  return (
    <div className="flex flex-wrap justify-center gap-1.5">
      {translation && (
        <SettingChip
          disabled={disabled}
          clearLabel={t('translationClearDescription')}
          onClear={recordingSettings.handleDisableTranslation}
        >
          <Languages aria-hidden />
          <span className="max-w-24 truncate">{translation}</span>
        </SettingChip>
      )}
      {savesEnergy && (
        <SettingChip
          disabled={disabled}
          clearLabel={t('energyEfficiencyModeClearDescription')}
          onClear={() => switchServer('metal', currentNoteId)}
        >
          <Leaf aria-hidden />
          {t('energyEfficiencyMode')}
        </SettingChip>
      )}
      {separatesSpeakers && (
        <SettingChip
          disabled={disabled}
          clearLabel={t('diarizationClear')}
          onClear={fixedChoice ? undefined : () => changeTranscriptionSettings({ diarizationEnabled: false })}
        >
          {t('diarization')}
        </SettingChip>
      )}
    </div>
  );
}

/**
 * Shared by the plain and the clickable chip, so a setting looks the same whether or not it can be
 * cleared.
 */
const CHIP =
  'inline-flex h-6 items-center gap-1 rounded-full bg-muted px-2.5 text-muted-foreground text-xs [&_svg]:size-3';

function SettingChip({
  children,
  clearLabel,
  onClear,
  disabled,
}: {
  children: ReactNode;
  /**
   * Undefined is allowed but the prop is not optional, so each caller has to state whether its
   * chip can be cleared.
   */
  clearLabel: string;
  /** Without it the setting can't be turned off here. */
  onClear: (() => void) | undefined;
  disabled: boolean;
}) {
  // A plain span, not a disabled button: there is no action to offer, so it takes no focus and
  // shows neither cross nor tooltip.
  if (!onClear) return <span className={CHIP}>{children}</span>;
  // The whole chip is the button, not just the cross. The hidden text adds the action to the
  // visible name, so a screen reader hears both the setting and what pressing does.
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <button
          type="button"
          disabled={disabled}
          className={cn(
            CHIP,
            'outline-none transition-colors hover:bg-accent hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring disabled:pointer-events-none disabled:opacity-50',
          )}
          onClick={onClear}
        >
          {children}
          <span className="sr-only">: {clearLabel}</span>
          <X aria-hidden />
        </button>
      </TooltipTrigger>
      <TooltipContent>{clearLabel}</TooltipContent>
    </Tooltip>
  );
}
