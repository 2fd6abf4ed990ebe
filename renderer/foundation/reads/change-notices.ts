/**
 * What one screen of this window tells the others right after a change, sooner than the core's own notices come.
 * Each notice carries the id of the note.
 */
type Listener = (noteId: string) => void;

function createNotice(): [subscribe: (listener: Listener) => () => void, announce: Listener] {
  const listeners = new Set<Listener>();
  return [
    (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    (noteId) => {
      for (const listener of listeners) listener(noteId);
    },
  ];
}

export const [onTranscriptChanged, notifyTranscriptChanged] = createNotice();
export const [onRecordingDeleted, notifyRecordingDeleted] = createNotice();
export const [onRecordingChanged, notifyRecordingChanged] = createNotice();
export const [onSummaryChanged, notifySummaryChanged] = createNotice();
export const [onNoteSlidesChanged, notifyNoteSlidesChanged] = createNotice();
