import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import type { ShortcutPause } from '#main/foundation/shortcut-pause.ts';

interface Needs extends Pick<App, 'windowOf'> {
  readonly shortcutPause: ShortcutPause;
}

export function setupShortcutHandlers({ windowOf, shortcutPause }: Needs): void {
  createDomainHandlers('shortcuts', {
    setPaused: ({ sender }, isPaused) => shortcutPause.setPausedBy(isPaused ? windowOf(sender) : null),
  });
}
