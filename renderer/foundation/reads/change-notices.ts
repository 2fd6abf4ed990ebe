import type { AccountId } from '../navigation/location.ts';
import { readChangedPart } from './reads.ts';
import type { NotePart } from './stale-reads.ts';

/**
 * What one screen of this window tells the others right after a change, sooner than the core's own word of it comes. Reads
 * that name the part are made again; only who holds something else of the note listens. Without an account any may be
 * meant that has a note of this id.
 */
type Notice = (noteId: string, accountId?: AccountId) => void;

function createNotice(part: NotePart): [subscribe: (listener: Notice) => () => void, announce: Notice] {
  const listeners = new Set<Notice>();
  return [
    (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    (noteId, accountId) => {
      for (const listener of listeners) listener(noteId, accountId);
      readChangedPart(part, noteId, accountId);
    },
  ];
}

export const [onTranscriptChanged, notifyTranscriptChanged] = createNotice('transcript');
export const [onRecordingDeleted, notifyRecordingDeleted] = createNotice('recording');
export const [onRecordingChanged, notifyRecordingChanged] = createNotice('recording');
export const [onSummaryChanged, notifySummaryChanged] = createNotice('summary');
export const [onNoteSlidesChanged, notifyNoteSlidesChanged] = createNotice('slides');
