import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { MainWindow } from '#main/foundation/app.ts';

/** The floating recording chip is not there yet: no card shows, so recordings start without one. */
export class RecordingChipService {
  readonly #mainWindow: MainWindow;

  constructor(mainWindow: MainWindow) {
    this.#mainWindow = mainWindow;
  }

  /** Takes back a card that offers to start a recording; false when none shows. */
  cancelStartCard(): boolean {
    return false;
  }

  /** False when no card can be shown. */
  showStartCard(_start: () => void): boolean {
    return false;
  }

  isMainWindowInFront(): boolean {
    return this.#mainWindow.get()?.isFocused() ?? false;
  }

  async openNote(noteId: string, accountId?: string | null): Promise<void> {
    await this.#mainWindow.showOrCreate();
    this.#mainWindow.tell('recordingChip:openNote', {
      noteId,
      ...(accountId !== undefined && { accountId }),
    });
  }
}

export function setupRecordingChipHandlers(): void {
  createDomainHandlers('recordingChip', { showMeetingStartCard: () => false, endMeetingStartCard: () => {} });
}
