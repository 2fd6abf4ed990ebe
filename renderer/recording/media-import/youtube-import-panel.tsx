/*
 * Imports a YouTube video in two steps that share one button. The first press asks for the video's
 * title and caption languages, which also preselects a mode; the second imports the captions or
 * starts an audio transcription. Editing the link drops the video and leads back to the first
 * step. Loading and importing are tracked apart, since the link may still be changed while loading
 * but not while importing.
 */
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import type { CaptionLanguage, VideoCaptions } from '#bridge/contract/media-links.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { ChoiceRow } from '../jobs/choice-row.tsx';
import { AudioChoiceRows, useAudioChoices, useAudioStart } from './audio-import.tsx';
import { selectDefaultCaptionLanguage } from './caption-language.ts';
import { CaptionLanguageChoice } from './caption-language-choice.tsx';
import { ImportButtons, ImportError } from './import-buttons.tsx';
import { LinkField } from './link-field.tsx';
import { useImportAttempt } from './use-import-attempt.ts';

/**
 * Text keys for each mode, label first and description second. The buttons appear in this order.
 */
const MODES = {
  caption: ['youtubeModeCaption', 'youtubeModeCaptionDescription'],
  audio: ['youtubeModeAudio', 'youtubeModeAudioDescription'],
} as const;
type Mode = keyof typeof MODES;

/** First the link, then what shall become of its video. */
export function YoutubeImportPanel({
  onOpenChange,
  onBusyChange,
  onSourceSwitcherVisibleChange,
}: {
  onOpenChange: (open: boolean) => void;
  onBusyChange: (isBusy: boolean) => void;
  onSourceSwitcherVisibleChange: (isVisible: boolean) => void;
}) {
  const { t, i18n } = useTranslation('emptyState');
  const { selectNote } = useNote();
  const [url, setUrl] = useState('');
  const [isLoading, setLoading] = useState(false);
  const [video, setVideo] = useState<VideoCaptions | null>(null);
  const [mode, setMode] = useState<Mode>('caption');
  // Undefined until a video has been loaded, and also when none of its caption languages was
  // preselected; the panel then offers audio.
  const [language, setLanguage] = useState<CaptionLanguage>();
  const choices = useAudioChoices();
  const startAudio = useAudioStart(api.youtube.transcribeAudio, choices);
  const { isBusy, error, attempt, fail, clearError } = useImportAttempt('youtube', onBusyChange);
  /** The link that the user wants to go on with; another one makes an older answer worthless. */
  const wanted = useRef('');
  // The switcher is there only before a video has been found, and comes back once the link is
  // edited.
  useEffect(() => onSourceSwitcherVisibleChange(video === null), [video, onSourceSwitcherVisibleChange]);

  const changeUrl = (next: string) => {
    // No load runs with an empty link, so this matches none of the answers still under way. If A
    // is loading and the user types B, the answer for A finds '' here, or B once that is loading,
    // and is dropped.
    wanted.current = '';
    setUrl(next);
    setVideo(null);
    // The dropped load no longer resets this itself, so it has to happen here.
    setLoading(false);
    clearError();
  };
  const load = async () => {
    const link = url.trim();
    // Set before the request, so that the checks after the await can tell whether this link is
    // still the current one.
    wanted.current = link;
    setLoading(true);
    clearError();
    try {
      const found = await api.youtube.listCaptionLanguages(link, i18n.language);
      if (wanted.current !== link) return;
      const preselected = selectDefaultCaptionLanguage(found.languages, i18n.language);
      setVideo(found);
      setLanguage(preselected);
      // A video without a preselected language opens in audio mode, so that the second step can go
      // ahead without captions.
      setMode(preselected ? 'caption' : 'audio');
    } catch (failure) {
      // An error about a link that has been replaced would be shown beside the wrong one.
      if (wanted.current === link) fail(failure);
    }
    if (wanted.current === link) setLoading(false);
  };
  // Both ways run inside attempt, so a failure leaves the panel open with its error, and the
  // dialog closes only after the call has succeeded.
  const importVideo = ({ title }: VideoCaptions) =>
    attempt(async () => {
      // The same condition, turned round, decides which rows are shown below: without a language
      // the audio choices are on screen, so audio is what has to start.
      if (mode === 'audio' || !language) {
        await startAudio(url);
        onOpenChange(false);
        return;
      }
      const { code: lang, isAuto } = language;
      const { noteId } = await api.youtube.importCaptions({ url: url.trim(), lang, isAuto, title });
      // Captions yield a note at once, so it is opened here; the audio way returns above without
      // selecting one.
      onOpenChange(false);
      selectNote(noteId);
    });

  const canStart = url.trim() !== '' && !isBusy && !isLoading;
  const start = () => {
    // Guards the Enter key too, which reaches this without going through the button. Whether a
    // video is there decides between the two steps.
    if (canStart) void (video ? importVideo(video) : load());
  };
  return (
    <>
      <LinkField
        placeholder={t('youtubeUrlPlaceholder')}
        value={url}
        onChange={changeUrl}
        onEnter={start}
        disabled={isBusy}
      />
      {video && (
        <>
          <p className="line-clamp-2 font-medium text-sm">{video.title}</p>
          <ModeChoice
            value={mode}
            onChange={(next) => {
              setMode(next);
              clearError();
            }}
            disabled={isBusy}
            hasCaptions={video.languages.length > 0}
          />
          {mode === 'caption' && language ? (
            <div className="text-sm">
              <ChoiceRow label={t('youtubeCaptionLanguage')}>
                <CaptionLanguageChoice
                  languages={video.languages}
                  value={language}
                  onChange={setLanguage}
                  disabled={isBusy}
                />
              </ChoiceRow>
            </div>
          ) : (
            <AudioChoiceRows choices={choices} disabled={isBusy} />
          )}
        </>
      )}
      <ImportError text={error} />
      <ImportButtons
        label={t(startLabel(video ? mode : null, isBusy || isLoading))}
        isBusy={isBusy}
        isWaiting={isBusy || isLoading}
        canStart={canStart}
        onStart={start}
        onCancel={() => onOpenChange(false)}
      />
    </>
  );
}

/**
 * Gives the text key for the button. The mode is null as long as no video is loaded: null while
 * waiting gives 'youtubeLoadingLanguages', 'audio' at rest gives 'youtubeAudioImportButton'.
 */
function startLabel(mode: Mode | null, isWaiting: boolean) {
  if (mode === null) return isWaiting ? 'youtubeLoadingLanguages' : 'youtubeLoadButton';
  if (mode === 'caption') return isWaiting ? 'youtubeImporting' : 'youtubeCaptionImportButton';
  return isWaiting ? 'youtubeAudioStarting' : 'youtubeAudioImportButton';
}

/**
 * Two toggle buttons, of which the one matching value is pressed. Captions can't be chosen when
 * the video has none, while audio stays open.
 */
function ModeChoice({
  value,
  onChange,
  disabled,
  hasCaptions,
}: {
  value: Mode;
  onChange: (mode: Mode) => void;
  disabled: boolean;
  hasCaptions: boolean;
}) {
  const { t } = useTranslation('emptyState');
  return (
    <fieldset className="min-w-0">
      <legend className="mb-2 text-muted-foreground text-sm">{t('youtubeImportMethodPrompt')}</legend>
      <div className="grid grid-cols-2 gap-2">
        {Object.entries(MODES).map(([mode, [label, description]]) => (
          <button
            key={mode}
            type="button"
            aria-pressed={value === mode}
            disabled={disabled || (mode === 'caption' && !hasCaptions)}
            onClick={() => onChange(mode as Mode)}
            className={cn(
              'flex flex-col rounded-lg border p-2.5 text-left text-sm outline-none transition-colors focus-visible:ring-2 focus-visible:ring-ring disabled:opacity-50',
              value === mode ? 'border-primary bg-primary/5' : 'enabled:hover:bg-accent',
            )}
          >
            {t(label)}
            <span className="text-muted-foreground text-xs">{t(description)}</span>
          </button>
        ))}
      </div>
    </fieldset>
  );
}
