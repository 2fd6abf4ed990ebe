/*
 * Merges two sources for transcript views, the recording status pushed over the bridge and the
 * stored transcription settings, into one flat object. While mounted, it also passes each saved
 * segment's note on as a transcript change.
 */
import { useEffect, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import type { RecordingStatus } from '#shared/recording/recording-status.ts';
import { useSettingsStorage } from '../shell/use-settings-storage.ts';
import { notifyTranscriptChanged } from '../sidebar/change-notices.ts';

type Live = Pick<RecordingStatus, 'isRecording' | 'phase' | 'noteId'>;

/**
 * Holds until the first status arrives, by event or by reply.
 */
const IDLE: Live = { isRecording: false, phase: 'idle', noteId: null };

/** What transcripts need to know of the recording that may run. */
export function useLiveState() {
  const [live, setLive] = useState(IDLE);
  const [settings] = useSettingsStorage('settings', 'transcription', {} as never);
  useEffect(() => {
    const stops = [
      api.transcription.onRecordingStatusChanged(setLive),
      api.transcription.onSegmentSaved(({ noteId }) => notifyTranscriptChanged(noteId)),
    ];
    // The listener is already in place here, so a change while the reply is pending still gets
    // through.
    void api.transcription.getRecordingStatus().then(setLive);
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  return {
    isRecording: live.isRecording,
    isStopping: live.phase === 'stopping',
    recordingNoteId: live.noteId,
    lectureLanguage: settings.lectureLanguage as string | undefined,
    targetTranslationLanguage: (settings.targetTranslationLanguage ?? null) as string | null,
  };
}
