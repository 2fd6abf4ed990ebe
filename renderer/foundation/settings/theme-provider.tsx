import { createContext, type ReactNode, useCallback, useContext, useEffect, useMemo, useState } from 'react';
import type { Settings } from '#shared/settings.ts';
import { useSettingsStorage } from './use-settings-storage.ts';

export type Theme = Settings['theme'];

export interface ThemeContext {
  /** As the settings say. */
  theme: Theme;
  setTheme(theme: Theme): void;
  /** As it is drawn now. */
  isDark: boolean;
}

const Context = createContext<ThemeContext | undefined>(undefined);

export function useTheme(): ThemeContext {
  const context = useContext(Context);
  if (!context) throw new Error('useTheme must be used within a ThemeProvider');
  return context;
}

const systemPrefersDark = () => matchMedia('(prefers-color-scheme: dark)');

/** What the next page draws before it has asked anybody. */
export function writeResolvedThemeMirror(theme: Theme): void {
  try {
    const resolved = theme === 'system' ? (systemPrefersDark().matches ? 'dark' : 'light') : theme;
    localStorage.setItem('theme', resolved);
  } catch {
    // The next page then starts from what the storage still holds.
  }
}

export function ThemeProvider({ children }: { children: ReactNode }) {
  const [theme, storeTheme, , isLoading] = useSettingsStorage('settings', 'theme', 'system');
  const [isDark, setIsDark] = useState(() => document.documentElement.classList.contains('dark'));

  const apply = useCallback((next: Theme) => {
    const dark = next === 'dark' || (next !== 'light' && systemPrefersDark().matches);
    document.documentElement.classList.toggle('dark', dark);
    setIsDark(dark);
    writeResolvedThemeMirror(next);
  }, []);

  useEffect(() => {
    // The page was drawn in the colours of last time; until the setting is read they are the better guess.
    if (isLoading) return;
    apply(theme);
    if (theme !== 'system') return;
    const preference = systemPrefersDark();
    const follow = () => apply('system');
    preference.addEventListener('change', follow);
    return () => preference.removeEventListener('change', follow);
  }, [theme, isLoading, apply]);

  const setTheme = useCallback(
    (next: Theme) => {
      storeTheme(next);
      apply(next);
    },
    [storeTheme, apply],
  );
  const context = useMemo(() => ({ theme, setTheme, isDark }), [theme, setTheme, isDark]);
  return <Context.Provider value={context}>{children}</Context.Provider>;
}
