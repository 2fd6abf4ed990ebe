import { requestAppDownload, webBootstrap } from '../web-build.ts';

export const OPEN_SETTINGS_EVENT = 'orvo:open-settings';

/** Opens the settings, at a section when one is named. */
export function openSettingsDialog(section?: string): void {
  if (webBootstrap()) requestAppDownload();
  else window.dispatchEvent(new CustomEvent(OPEN_SETTINGS_EVENT, { detail: section }));
}
