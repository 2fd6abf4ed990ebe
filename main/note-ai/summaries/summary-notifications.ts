/*
 * Shows a desktop notification when a summary has been saved while the main window is not in
 * front, and closes it when the note is looked at. startSummaryNotifications subscribes to the
 * "saved" event of summaries and keeps the instance that dismissSummaryNotification uses; before
 * that, dismissing does nothing.
 */
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { App } from '#main/foundation/app.ts';
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { summaries } from './note-summary.ts';

/** How the notes are brought in front of the user. */
export interface NotesInFront {
  isMainWindowInFront(): boolean;
  openNote(noteId: string, accountId: string | null | undefined): Promise<void>;
}

interface Needs extends Pick<App, 'program' | 'desktop'> {
  readonly inFront: NotesInFront;
}

interface Notification {
  close(): Promise<void>;
}

/** Tells the user, who looks at another program, that a summary is ready. */
export class SummaryNotifications {
  readonly #needs: Needs;
  /** The last one of each note, until the note is seen. */
  readonly #notificationsByNoteId = new Map<string, Notification>();

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  async notifySummaryDone(noteId: string): Promise<void> {
    const { program, desktop, inFront } = this.#needs;
    if (inFront.isMainWindowInFront() || !(await desktop.notifications.isSupported())) return;
    // Kept for the click, which comes later and has to open the note in the account that the
    // summary was saved in.
    const accountId = getAccountOperationContext()?.accountId;
    const note = await DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId);
    const { loadTexts } = await import('#resources/texts/resources.ts');
    const { transcript } = await loadTexts(getSupportedUserLanguage(program));
    const notification = await desktop.notifications.show({
      title: transcript.summaryDone,
      body: note?.title ?? '',
      onClick: () => void inFront.openNote(noteId, accountId),
    });
    // Nothing is kept when show gives no notification back, so a later dismiss finds nothing to
    // close.
    if (notification) this.#notificationsByNoteId.set(noteId, notification);
  }

  dismiss(noteId: string): void {
    const notification = this.#notificationsByNoteId.get(noteId);
    // Forgotten before the close has finished, so a second dismiss doesn't close it again; a
    // failed close is only logged.
    this.#notificationsByNoteId.delete(noteId);
    notification?.close().catch((error) => console.warn('[Summary] A notification stays:', error));
  }
}

let notifications: SummaryNotifications | null = null;

export function startSummaryNotifications(needs: Needs): void {
  const own = new SummaryNotifications(needs);
  notifications = own;
  // Each call adds one more listener and none is removed here, so call this once, or a summary
  // would be announced twice.
  summaries.on('saved', (noteId) => {
    own
      .notifySummaryDone(noteId)
      .catch((error) => console.warn('[Summary] The notification was not shown:', error));
  });
}

/** The user looks at the note. */
export const dismissSummaryNotification = (noteId: string): void => notifications?.dismiss(noteId);
