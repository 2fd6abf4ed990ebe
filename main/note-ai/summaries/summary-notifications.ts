import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { App } from '#main/foundation/app.ts';
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import { DatabaseService } from '#main/notes/database-service.ts';

interface Needs extends Pick<App, 'program' | 'desktop'> {
  readonly isMainWindowInFront: () => boolean;
  readonly openNote: (noteId: string, accountId: string | null | undefined) => Promise<void>;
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
    const { program, desktop, isMainWindowInFront, openNote } = this.#needs;
    if (isMainWindowInFront() || !(await desktop.notifications.isSupported())) return;
    const accountId = getAccountOperationContext()?.accountId;
    const note = await DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId);
    const { englishTexts, loadTexts } = await import('#resources/texts/resources.ts');
    const { transcript } = await loadTexts(getSupportedUserLanguage(program));
    const notification = await desktop.notifications.show({
      title: transcript?.summaryDone ?? englishTexts.transcript.summaryDone,
      body: note?.title ?? '',
      onClick: () => void openNote(noteId, accountId),
    });
    if (notification) this.#notificationsByNoteId.set(noteId, notification);
  }

  dismiss(noteId: string): void {
    const notification = this.#notificationsByNoteId.get(noteId);
    this.#notificationsByNoteId.delete(noteId);
    notification?.close().catch((error) => console.warn('[Summary] A notification stays:', error));
  }
}
