/*
 * Lets windows ask about the state of the shortcuts and pause them, by passing each request on to
 * the service that knows.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import type { ShortcutPause } from '#main/foundation/shortcut-pause.ts';
import { shortcutTrouble } from '#main/foundation/shortcut-trouble.ts';
import { isRecordingShortcutOn } from './recording-shortcut.ts';

interface Needs extends Pick<App, 'desktop' | 'windowOf'> {
  readonly shortcutPause: ShortcutPause;
}

export function setupShortcutHandlers({ desktop, windowOf, shortcutPause }: Needs): void {
  createDomainHandlers('shortcuts', {
    getTrouble: () => shortcutTrouble(desktop.shortcuts),
    isRecordingShortcutOn,
    // Pausing names the window that asked; resuming passes null, whichever window sends it.
    setPaused: ({ sender }, isPaused) => shortcutPause.setPausedBy(isPaused ? windowOf(sender) : null),
  });
}
