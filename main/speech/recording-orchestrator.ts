/** Who asked for a recording to start or stop. */
export type RecordingRequestSource = 'tray' | 'shortcut';

export interface RecordingStatus {
  phase: 'idle' | 'recording';
  noteId: string | null;
}

export interface RecordingOrchestrator {
  readonly isRecording: boolean;
  /** From the first step of a start to the last one of a stop. */
  readonly isLifecycleActive: boolean;
  getStatus(): RecordingStatus;
  onStatusChanged(listener: (status: RecordingStatus) => void): () => void;
}

/** Nothing can record yet, so nothing ever does. */
const idle: RecordingOrchestrator = {
  isRecording: false,
  isLifecycleActive: false,
  getStatus: () => ({ phase: 'idle', noteId: null }),
  onStatusChanged: () => () => {},
};

export function getRecordingOrchestrator(): RecordingOrchestrator {
  return idle;
}

export async function startNewRecording(_source: RecordingRequestSource): Promise<void> {
  throw new Error('Orvo can’t record yet');
}

export async function stopRecording(_source: RecordingRequestSource): Promise<void> {
  throw new Error('Orvo can’t record yet');
}
