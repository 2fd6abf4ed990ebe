import { useEffect, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import { IDLE_RECORDING_STATUS, type RecordingStatus } from '#shared/recording/recording-status.ts';

/** The recording that may run, as the core tells it. */
export function useRecordingStatus(): RecordingStatus {
  const [status, setStatus] = useState<RecordingStatus>();
  useEffect(() => {
    const stop = api.transcription.onRecordingStatusChanged(setStatus);
    api.transcription
      .getRecordingStatus()
      // What came meanwhile is newer.
      .then((first) => setStatus((held) => held ?? first))
      .catch((error) => console.error('[RecordingChip] The recording is not known:', error));
    return stop;
  }, []);
  return status ?? IDLE_RECORDING_STATUS;
}
