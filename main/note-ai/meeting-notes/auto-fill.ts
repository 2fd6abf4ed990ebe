import type { MeetingNotesService } from './meeting-notes-service.ts';

/** New transcript for the AI: what it has seen already, and what has come since. */
export interface TranscriptWindow {
  context: string;
  latest: string;
}

/** Lets the AI write along in notes while they are recorded. No language model is connected yet, so it never does. */
export class AutoFill {
  readonly service: MeetingNotesService;

  constructor(service: MeetingNotesService) {
    this.service = service;
  }

  isAutoFillEnabled(_noteId: string): boolean {
    return false;
  }

  async startAutoFill(_noteId: string): Promise<{ success: true } | { success: false; error: string }> {
    return { success: false, error: 'No language model is available' };
  }

  /** The reason is told to windows, when it wasn't the user. */
  stopAutoFill(_noteId: string, _reason?: string): void {}

  async onTranscriptAdded(_noteId: string, _window: TranscriptWindow): Promise<void> {}
}
