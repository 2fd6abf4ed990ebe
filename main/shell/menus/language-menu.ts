/*
 * Lets the user pick the language from a popup menu, stores it and loads the windows anew in it.
 * The order matters: the setting is stored first, then the pages are told, and unsaved typing is
 * flushed before the reload.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { safeBroadcast } from '#bridge/server/events.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { Desktop, DesktopWindow, Point } from '#platform/desktop/desktop.ts';
import { languageNames, type SupportedUiLanguage } from '#shared/ui-language.ts';
import { flushRendererPendingSaves } from '../windows/pending-saves.ts';

/**
 * The menu shows them in this order.
 */
const CHOICES = ['ko', 'en', 'de'] as const satisfies readonly SupportedUiLanguage[];

/** Time for the windows to hear of the change before they are loaded anew. */
const RELOAD_DELAY_MS = 100;

export async function showLanguageMenu(
  desktop: Desktop,
  window: DesktopWindow,
  position?: Point,
): Promise<void> {
  const current = settingsStorage.get('settings', 'language');
  // If the stored language is none of the choices, no item is checked.
  const items = CHOICES.map((language) => ({
    id: language,
    type: 'check' as const,
    label: languageNames[language],
    checked: language === current,
  }));
  const choice = await desktop.menus.popup(window, items, position);
  // Finding it among the choices gives it its type and also covers a menu closed without a choice.
  const language = CHOICES.find((one) => one === choice);
  if (!language) return;
  try {
    settingsStorage.set('settings', 'language', language);
    safeBroadcast('actions:languageChanged', language);
    await sleep(RELOAD_DELAY_MS);
    // A page that is loaded anew forgets what was typed last.
    await flushRendererPendingSaves(desktop.windows.all());
    // The windows are listed again, as some may have opened or closed during the saving.
    await Promise.all(desktop.windows.all().map((one) => one.reload()));
  } catch (error) {
    console.error('Language change error:', error);
  }
}
