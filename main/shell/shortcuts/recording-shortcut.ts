import { settingsStorage } from '#main/foundation/settings/store.ts';
import { listenForShortcut } from '#main/foundation/shortcut-trouble.ts';
import type { Shortcuts } from '#platform/desktop/desktop.ts';
import type { Stop } from '#shared/emitter.ts';
import { tappedModifier } from '#shared/shortcut.ts';

// One change after the other: two listeners at once would start and stop a recording with one press.
let settling = Promise.resolve();

/** Whether the user's shortcut is on, once its latest change has taken effect: it may have been turned off again. */
export async function isRecordingShortcutOn(): Promise<boolean> {
  await settling;
  return settingsStorage.get('settings', 'recordingShortcut').enabled;
}

/**
 * Listens for the user's recording shortcut, whichever program is in front, as long as the setting is on. A shortcut
 * that can't work is turned off, so that the settings don't promise it. Pausing all shortcuts is the desktop's part.
 */
export function startRecordingShortcut(shortcuts: Shortcuts, onTrigger: () => void): Stop {
  let stopListening: Stop | null = null;
  let isStopped = false;

  async function settle(): Promise<void> {
    stopListening?.();
    stopListening = null;
    const setting = settingsStorage.get('settings', 'recordingShortcut');
    if (isStopped || !setting.enabled) return;
    const modifier = tappedModifier(setting.shortcut);
    try {
      const keys = modifier ? { doubleTap: modifier } : { keys: setting.shortcut };
      stopListening = await listenForShortcut(shortcuts, setting.shortcut, keys, { onPress: onTrigger });
    } catch (error) {
      console.error('[RecordingShortcut] Failed to start native listener:', error);
      settingsStorage.set('settings', 'recordingShortcut.enabled', false);
    }
  }

  const settleNext = () => {
    settling = settling
      .then(settle)
      .catch((error) => console.error('[RecordingShortcut] Not brought up to date:', error));
  };
  settleNext();
  const stopWatching = settingsStorage.watch('settings', ['recordingShortcut'], settleNext);
  return () => {
    isStopped = true;
    stopWatching();
    settleNext();
  };
}
