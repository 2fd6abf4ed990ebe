/*
 * Opens and closes the settings through events on the window, the section travelling as detail;
 * when webBootstrap() answers something, opening calls requestAppDownload() instead.
 */
import { requestAppDownload, webBootstrap } from '../web-build.ts';

export const OPEN_SETTINGS_DIALOG_EVENT = 'orvo:open-settings';
export const CLOSE_SETTINGS_DIALOG_EVENT = 'orvo:close-settings';

/** Opens the settings, at a section when one is named. */
export function openSettingsDialog(section?: string): void {
  if (webBootstrap()) requestAppDownload();
  else window.dispatchEvent(new CustomEvent(OPEN_SETTINGS_DIALOG_EVENT, { detail: section }));
}

export function closeSettingsDialog(): void {
  window.dispatchEvent(new Event(CLOSE_SETTINGS_DIALOG_EVENT));
}
