/** A screen or window that can be filmed with a recording. */
export interface ScreenCaptureSource {
  id: string;
  name: string;
  kind: 'window' | 'screen';
  /** A picture of at most 320 × 180 as a data address. */
  thumbnailDataUrl: string;
}

/** What a system that refuses to be filmed answers; the source picker looks for it in the error. */
export const SCREEN_RECORDING_PERMISSION_ERROR = 'screen-recording-permission-denied';

export interface MeetingVideo {
  componentId: string;
  title: string;
  /** A stored media address. */
  playbackUrl: string;
  fileSizeBytes: number;
  sourceName: string;
  /** ISO time. */
  capturedAt: string | null;
  /** Where it begins on the note's audio timeline. */
  timelineOffsetMs: number;
}
