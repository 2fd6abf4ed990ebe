import type { ShortcutTrouble } from '#bridge/contract/shortcuts.ts';
import { safeBroadcast } from '#bridge/server/events.ts';
import type { Shortcuts } from '#platform/desktop/desktop.ts';

const taken = new Set<string>();

/** For the settings, which have to say why a shortcut doesn't stay on. */
export const shortcutTrouble = (shortcuts: Pick<Shortcuts, 'isAvailable'>): ShortcutTrouble => ({
  isUnavailable: !shortcuts.isAvailable(),
  taken: [...taken],
});

/** Like `register`, but fails where that answers nothing, and keeps in mind whose keys another program holds. */
export async function listenForShortcut(
  shortcuts: Shortcuts,
  shortcut: string,
  ...[keys, handlers]: Parameters<Shortcuts['register']>
): Promise<() => void> {
  const stop = await shortcuts.register(keys, handlers);
  const isTaken = !stop && shortcuts.isAvailable();
  if (taken.has(shortcut) !== isTaken) {
    if (isTaken) taken.add(shortcut);
    else taken.delete(shortcut);
    safeBroadcast('shortcuts:troubleChanged', shortcutTrouble(shortcuts));
  }
  if (!stop) throw new Error(`${shortcut} is taken or can’t be listened to`);
  return stop;
}
