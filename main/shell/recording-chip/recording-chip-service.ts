import { getMainWindow, showOrCreateMainWindow } from '../windows/main-window.ts';

/** The floating recording chip is not there yet: no card shows, so recordings start without one. */
export const recordingChipService = {
  /** Takes back a card that offers to start a recording; false when none shows. */
  cancelStartCard: (): boolean => false,
  /** False when no card can be shown. */
  showStartCard: (_start: () => void): boolean => false,
  isMainWindowInFront: (): boolean => getMainWindow()?.isFocused() ?? false,
  /** Windows can't be told yet which note to open, so it is the one that was open last. */
  async openNote(_noteId: string): Promise<void> {
    await showOrCreateMainWindow();
  },
};
