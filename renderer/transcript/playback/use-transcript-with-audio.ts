/*
 * Joins a note's sections, the id of its recording and a RecordingPlayer into one memoized object.
 * The id drives an effect that asks for the file's address and loads it; the player's state comes
 * back through an external store and is merged with its methods into `audio`. From there it is
 * also published as the playback registration. Recording this very note takes the playable id
 * away, which unloads the player until the recording ends.
 */
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { clearPlaybackRegistration, setPlaybackRegistration } from '#renderer/editor/recording-timeline.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { onRecordingChanged } from '#renderer/foundation/reads/change-notices.ts';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import { mediaAddress } from '#shared/media-address.ts';
import { type TranscriptData, useTranscriptData } from '../use-transcript-data.ts';
import { type PlayerState, RecordingPlayer } from './recording-player.ts';
import { useNoteRecordingId } from './use-note-recording-id.ts';

export interface TranscriptAudio
  extends PlayerState,
    Pick<RecordingPlayer, 'togglePlay' | 'pause' | 'seekTo' | 'seekAndPlay' | 'cyclePlaybackRate'> {}

export interface TranscriptWithAudio
  extends Pick<TranscriptData, 'sections' | 'speakerNames' | 'speakerColors'> {
  status: 'idle' | 'ready' | 'recording';
  isLoadingSections: boolean;
  /** Nothing while the note is being recorded, and without a recording. */
  audio: TranscriptAudio | undefined;
  isRecordingThisNote: boolean;
  recordingComponentId: string | null;
}

const LOAD_FAILURE = 'Failed to load audio';

/**
 * A note's transcript and its recording's player. Timestamps in the note follow and seek it, so a window has only one
 * that isn't `passive`.
 */
export function useTranscriptWithAudio(
  noteId: string | null,
  { passive = false, beforeAudioActivation }: { passive?: boolean; beforeAudioActivation?: () => void } = {},
): TranscriptWithAudio {
  // A passive caller hands null to both reads, so it gets no `audio` and loads nothing. Whether
  // the note is being recorded still goes by the real `noteId`.
  const ownNoteId = passive ? null : noteId;
  const { sections, speakerNames, speakerColors, isLoading } = useTranscriptData(ownNoteId);
  const recordingComponentId = useNoteRecordingId(ownNoteId);
  const { isRecording, recordingNoteId } = useTranscription();
  // Without the null check, having no note here and none being recorded into would count as the
  // same note.
  const isRecordingThisNote = isRecording && noteId !== null && recordingNoteId === noteId;

  const [player] = useState(() => new RecordingPlayer());
  // Set on each render, so the player calls the latest callback without being loaded again.
  player.beforeActivation = beforeAudioActivation;
  const state = useSyncExternalStore(player.subscribe, player.getState);
  const playableId = isRecordingThisNote ? null : recordingComponentId;
  useLoadedRecording(player, ownNoteId, playableId);

  // The methods are arrow functions bound to the player, so they work when taken off it and stay
  // the same ones. `audio` itself is a new object at each change of state, many times during
  // playback: effects should depend on single methods, not on the whole.
  const audio = useMemo(() => {
    if (playableId === null) return undefined;
    const { togglePlay, pause, seekTo, seekAndPlay, cyclePlaybackRate } = player;
    return { ...state, togglePlay, pause, seekTo, seekAndPlay, cyclePlaybackRate };
  }, [playableId, player, state]);
  usePlaybackRegistration(passive, audio);

  // Any player error gives 'idle', an awaited recording included, though `audio` is still there to
  // show the message.
  const status = isRecordingThisNote ? 'recording' : recordingComponentId && !state.error ? 'ready' : 'idle';
  return useMemo(
    () => ({
      status,
      sections,
      speakerNames,
      speakerColors,
      isLoadingSections: isLoading,
      audio,
      isRecordingThisNote,
      recordingComponentId,
    }),
    [
      status,
      sections,
      speakerNames,
      speakerColors,
      isLoading,
      audio,
      isRecordingThisNote,
      recordingComponentId,
    ],
  );
}

/** Keeps the player on the recording; after sound was cut out of it, on what is left. */
function useLoadedRecording(
  player: RecordingPlayer,
  noteId: string | null,
  componentId: string | null,
): void {
  const { t } = useTranslation('transcript');
  const { recording } = useAccountDataApi();
  // Grows with each change to the note's recording. As a dependency it loads the file again, and
  // in the address it makes the browser see a new one.
  const [reloadToken, setReloadToken] = useState(0);
  useEffect(
    () =>
      onRecordingChanged((changedId) => {
        if (changedId === noteId) setReloadToken((token) => token + 1);
      }),
    [noteId],
  );
  useEffect(() => {
    if (componentId === null) return;
    // Belongs to one run of the effect: an answer that comes after the cleanup is dropped, else it
    // could put the previous recording into the player.
    let isGone = false;
    const load = (show: (address: string) => void) =>
      recording
        .getFilePath(componentId)
        .then((result) => {
          if (isGone) return;
          if (!result.success || !result.fileUrl) {
            const isAwaited = !result.success && result.errorCode === 'recording_not_here';
            return player.fail(
              isAwaited ? t('recordingNotHereYet') : (!result.success && result.error) || LOAD_FAILURE,
              { isAwaited },
            );
          }
          const address = mediaAddress(result.fileUrl);
          show(`${address}${address.includes('?') ? '&' : '?'}reload=${reloadToken}`);
        })
        .catch((error) => {
          console.error('[useTranscriptWithAudio] Failed to load audio:', error);
          if (!isGone) player.fail(LOAD_FAILURE);
        });
    player.awaitAddress();
    void load((address) => player.load(address));
    // A file that arrives later replaces the sound at the place already reached, where a plain
    // load would begin at 0.
    const stopListening = api.noteComponents.onFileArrived((arrived) => {
      if (arrived.componentId === componentId) void load((address) => player.replace(address));
    });
    return () => {
      isGone = true;
      stopListening();
      player.unload();
    };
  }, [player, recording, componentId, reloadToken, t]);
}

function usePlaybackRegistration(passive: boolean, audio: TranscriptAudio | undefined): void {
  const isAvailable = audio !== undefined && !audio.isLoading && !audio.error && audio.durationMs > 0;
  const currentMs = audio?.currentTimeMs ?? 0;
  const seekAndPlay = audio?.seekAndPlay;
  useEffect(() => {
    if (passive) return;
    if (isAvailable && seekAndPlay) setPlaybackRegistration({ available: true, currentMs, seekAndPlay });
    else clearPlaybackRegistration();
  }, [passive, isAvailable, currentMs, seekAndPlay]);
  // Kept apart from the effect above: as its cleanup, this would clear the registration at every
  // tick of the playing time.
  useEffect(() => (passive ? undefined : clearPlaybackRegistration), [passive]);
}
