/*
 * Connects the window's one LiveRecording to React and offers its state, the user's choices and
 * the actions through one context. The recording is created once and read as an external store;
 * whether it runs is passed on to the recording context and its time anchor to the editor's
 * timeline. Choices come from the transcription settings, and their setters write back there
 * instead of keeping a copy. A start puts the latest choices and the caller's options together
 * into the config for the recording. Components use useTranscription, which adds the account of
 * their screen.
 */
import {
  createContext,
  lazy,
  type ReactNode,
  Suspense,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { api, bootstrap } from '#bridge/client/window.ts';
import { clearAiQuotaNotice } from '#renderer/accounts/quota/quota-notices.ts';
import { setRecordingAnchor } from '#renderer/editor/recording-timeline.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { notifyTranscriptChanged } from '#renderer/foundation/reads/change-notices.ts';
import { showErrorToast, showToast } from '#renderer/kit/toast.tsx';
import { isJobInProgress, RECORDING_BLOCKED_BY_BACKGROUND_JOB } from '#shared/recording/background-job.ts';
import { microphoneWarningToast } from '#shared/recording/microphone-warning.ts';
import { LiveRecording, type LiveRecordingState } from './live-recording.ts';
import { MicModeBannerContext } from './mic-mode-banner-provider.tsx';
import { useRecordingContext } from './recording-provider.tsx';
import { changeTranscriptionSettings, useTranscriptionSettings } from './use-transcription-settings.ts';
import { getScreenRecordingController } from './video/window-capture.ts';

export interface StartRecordingOptions {
  /** Null: the device's own notes. */
  accountId?: string | null;
  /** Whether the computer's sound is recorded, whatever the user has chosen. */
  forceSystemAudio?: boolean;
  /** Nobody has pressed anything. */
  startsByItself?: boolean;
}

/**
 * The anchor is left out because the provider hands it to the editor's timeline itself.
 */
export interface TranscriptionContext extends Omit<LiveRecordingState, 'timelineAnchorMs'> {
  clearError(): void;
  /** False while another recording is being written down; the banner then says so. */
  canStartRecording(): Promise<boolean>;
  /** Null: the system's default microphone. */
  selectedDeviceId: string | null;
  /**
   * This and the other setters write the settings; the new value comes back through them with a
   * later render.
   */
  setSelectedDeviceId(id: string | null): void;
  includeSystemAudio: boolean;
  /**
   * While video is saved, includeSystemAudio stays true whatever is set here.
   */
  setIncludeSystemAudio(include: boolean): void;
  lectureLanguage: string;
  setLectureLanguage(code: string): void;
  targetTranslationLanguage: string | null;
  setTargetTranslationLanguage(code: string | null): void;
  /** Never fails: the banner tells why a recording doesn't start. */
  startRecording(noteId: string, options?: StartRecordingOptions): Promise<void>;
  stopRecording(): Promise<void>;
  /** Without waiting for what is still to be written down. */
  forceStop(): Promise<void>;
}

/**
 * Drawn only on Windows, so its code isn't loaded on other platforms.
 */
const GpuFailures = lazy(async () => ({ default: (await import('./gpu/gpu-failures.tsx')).GpuFailures }));

const Context = createContext<TranscriptionContext | undefined>(undefined);

/** The window's one recording; what it starts goes into the account of the screen that asks. */
export function useTranscription(): TranscriptionContext {
  const context = useContext(Context);
  if (!context) throw new Error('useTranscription must be used within a TranscriptionProvider');
  const accountId = useAccountId();
  const { startRecording } = context;
  // The options are spread last, so an account named by the caller wins over the screen's, and so
  // does null for the device's own notes.
  const startHere = useCallback(
    (noteId: string, options?: StartRecordingOptions) => startRecording(noteId, { accountId, ...options }),
    [startRecording, accountId],
  );
  // Where the screen has no account the context is passed on as it is. Otherwise only
  // startRecording is replaced, and the copy is made anew only when the context or the account
  // changes.
  return useMemo(
    () => (accountId === undefined ? context : { ...context, startRecording: startHere }),
    [context, accountId, startHere],
  );
}

/** The recording of the core, and this window's texts and toasts for it. */
function useLiveRecording(): LiveRecording {
  const t = useTextLookup('transcript');
  // The callbacks below are made once, with the recording. Reading through refs that each render
  // rewrites gives them the present language and banner instead of those of the first render.
  const latestTexts = useRef(t);
  latestTexts.current = t;
  // Read without the hook that throws, so this also works with no banner provider above; the
  // banner is then just not asked for.
  const micModeBanner = useContext(MicModeBannerContext);
  const latestBanner = useRef(micModeBanner);
  latestBanner.current = micModeBanner;
  // State with an initializer keeps one instance for as long as the component is mounted. React
  // gives no such promise for useMemo, and a second instance would lose the running recording's
  // state.
  const [recording] = useState(
    () =>
      new LiveRecording({
        core: api,
        video: getScreenRecordingController(),
        onStarting: () => latestBanner.current?.tryShowBanner(),
        onStarted: clearAiQuotaNotice,
        onTranscriptChanged: notifyTranscriptChanged,
        onVideoFailed: (what) =>
          showErrorToast(
            latestTexts.current(
              what === 'start' ? 'screenRecordingStartFailed' : 'screenRecordingSaveFailed',
            ),
          ),
        // A function, so the texts are looked up when they are needed and not when the recording
        // is created.
        texts: () => ({
          startFailed: latestTexts.current('recordingStartFailed'),
          stopFailed: latestTexts.current('recordingStopFailed'),
          noMicrophone: latestTexts.current('microphoneAccessFailed'),
        }),
      }),
  );
  // What follow returns serves as the effect's cleanup.
  useEffect(() => recording.follow(), [recording]);
  useEffect(
    () =>
      api.transcription.onRecordingWarning((warning) => {
        console.warn('[Recording] Mic warning:', warning.code, warning.detail);
        const toast = microphoneWarningToast(warning.code, latestTexts.current);
        // Some warnings have no toast and are only logged.
        if (!toast) return;
        const show = toast.isError ? showErrorToast : showToast;
        show(toast.message, { duration: toast.durationMs });
      }),
    [],
  );
  return recording;
}

/**
 * Never rejects: a failed question counts as no job, and the start is allowed to go on.
 */
async function isJobInTheWay(): Promise<boolean> {
  try {
    return isJobInProgress(await api.backgroundTranscription.getActive());
  } catch (error) {
    // The core refuses by itself where it must.
    console.error('[Recording] Could not ask for background jobs:', error);
    return false;
  }
}

/** Holds the recording that may run, whoever started it, and how the next one is made. */
export function TranscriptionProvider({ children }: { children: ReactNode }) {
  const recording = useLiveRecording();
  // Both functions are passed without their object, so they must work without `this`. getState has
  // to return the same object until something changes, or React would keep drawing again.
  const { timelineAnchorMs, ...state } = useSyncExternalStore(recording.subscribe, recording.getState);
  const { isRecording } = state;
  const { setIsRecording } = useRecordingContext();
  // Copies the flag into the recording context, so RecordingProvider has to stand above this
  // provider.
  useEffect(() => setIsRecording(isRecording), [isRecording, setIsRecording]);
  useEffect(() => {
    // The anchor is set only while recording, and a null one becomes undefined. The cleanup takes
    // it back before each change and at unmount.
    setRecordingAnchor(isRecording ? (timelineAnchorMs ?? undefined) : undefined);
    return () => setRecordingAnchor(undefined);
  }, [isRecording, timelineAnchorMs]);

  const settings = useTranscriptionSettings();
  // What isn't set gets its default here: no microphone chosen means null, and system audio counts
  // as on. With saveVideoRecording on and includeSystemAudio off, the result is still true.
  const choices = {
    selectedDeviceId: settings.selectedMicrophoneId ?? null,
    // A video of a meeting without its sound would be none.
    includeSystemAudio: settings.saveVideoRecording || (settings.includeSystemAudio ?? true),
    lectureLanguage: settings.lectureLanguage,
    targetTranslationLanguage: settings.targetTranslationLanguage ?? null,
  };
  // The actions are made once per recording, so that their identity stays the same between
  // renders. Without this ref they would go on using the settings of the first render.
  const latest = useRef({ settings, choices });
  latest.current = { settings, choices };

  const actions = useMemo(
    () => ({
      clearError: () => recording.setError(null),
      async canStartRecording() {
        const isBlocked = await isJobInTheWay();
        if (isBlocked) {
          const raw = RECORDING_BLOCKED_BY_BACKGROUND_JOB;
          // A refusal is put into the recording's error state as well as returned, so callers
          // needn't show a message of their own.
          recording.setError({ raw, errorCode: 'background_job_active', during: 'start' });
        }
        return !isBlocked;
      },
      setSelectedDeviceId: (id: string | null) => changeTranscriptionSettings({ selectedMicrophoneId: id }),
      setIncludeSystemAudio: (include: boolean) =>
        changeTranscriptionSettings({ includeSystemAudio: include }),
      setLectureLanguage: (code: string) => changeTranscriptionSettings({ lectureLanguage: code }),
      setTargetTranslationLanguage: (code: string | null) =>
        changeTranscriptionSettings({ targetTranslationLanguage: code }),
      startRecording(
        noteId: string,
        { accountId, forceSystemAudio, startsByItself = false }: StartRecordingOptions = {},
      ) {
        // Taken out of the choices so that the config has no selectedDeviceId at all when it is
        // null.
        const { selectedDeviceId, ...chosen } = latest.current.choices;
        // Video is recorded only when saving is on and the source has both an id and a name; if
        // one is missing, the recording starts without video.
        const { saveVideoRecording, videoSourceId, videoSourceName } = latest.current.settings;
        // This changes the user's setting too, not just this recording. The new value reaches the
        // ref only with a later render, so the config below takes forceSystemAudio directly. Left
        // undefined, it gives way to the choice; false turns the sound off.
        if (forceSystemAudio && !chosen.includeSystemAudio) {
          changeTranscriptionSettings({ includeSystemAudio: true });
        }
        return recording.start({
          accountId,
          config: {
            noteId,
            ...chosen,
            includeSystemAudio: forceSystemAudio ?? chosen.includeSystemAudio,
            ...(selectedDeviceId && { selectedDeviceId }),
            ...(startsByItself && { startsByItself }),
          },
          video:
            saveVideoRecording && videoSourceId && videoSourceName
              ? { sourceId: videoSourceId, sourceName: videoSourceName }
              : undefined,
        });
      },
      stopRecording: () => recording.stop(),
      forceStop: () => recording.forceStop(),
    }),
    [recording],
  );

  return (
    <Context.Provider value={{ ...state, ...choices, ...actions }}>
      {children}
      {bootstrap.platform === 'win32' && (
        <Suspense fallback={null}>
          <GpuFailures />
        </Suspense>
      )}
    </Context.Provider>
  );
}
