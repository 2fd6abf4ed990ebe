import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { Windows } from '#platform/desktop/desktop.ts';

/** Menus, scroll bars and pages take the theme that the user chose, else the system's. */
export function followThemeSetting(windows: Pick<Windows, 'setTheme'>): () => void {
  const apply = () => {
    const theme = settingsStorage.get('settings', 'theme');
    windows.setTheme(theme === 'dark' || theme === 'light' ? theme : 'system');
  };
  apply();
  return settingsStorage.watch('settings', ['theme'], apply);
}
