/*
 * Offers the themes as a row of round icon buttons with a highlight that slides to the chosen one.
 * The theme lives in the theme provider: a click calls setTheme, and the new value moves the
 * highlight and sets the pressed state.
 */
import { Monitor, Moon, Sun } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useTheme } from '#renderer/foundation/settings/theme-provider.tsx';
import { cn } from '#renderer/kit/class-names.ts';

/**
 * The order here is the order on screen, and the highlight's position is counted from it.
 */
const THEMES = [
  { key: 'system', icon: Monitor, labelKey: 'themeSystem' },
  { key: 'light', icon: Sun, labelKey: 'themeLight' },
  { key: 'dark', icon: Moon, labelKey: 'themeDark' },
] as const;

/** Goes a little too far and swings back. */
const SPRING = 'linear(0, 0.36 12%, 0.82 27%, 1.03 40%, 1.06 48%, 1.02 64%, 1)';

export function ThemeSwitcher() {
  const { t } = useTranslation('common');
  const { theme, setTheme } = useTheme();
  // The index becomes a shift in widths of the highlight: system gives 0%, light 100% and dark
  // 200%.
  const chosen = THEMES.findIndex(({ key }) => key === theme);
  // The shift fits only while highlight and buttons have the same size and no gap lies between the
  // buttons. The highlight comes first and the buttons are positioned as well, so the icons are
  // painted above it.
  return (
    <fieldset aria-label={t('theme')} className="relative flex rounded-full border p-0.5">
      <span
        aria-hidden
        className="absolute top-0.5 left-0.5 size-7 rounded-full bg-foreground/10 transition-transform duration-500 motion-reduce:transition-none"
        style={{ transform: `translateX(${chosen * 100}%)`, transitionTimingFunction: SPRING }}
      />
      {THEMES.map(({ key, icon: Icon, labelKey }) => (
        <button
          key={key}
          type="button"
          aria-label={t(labelKey)}
          aria-pressed={key === theme}
          title={t(labelKey)}
          onClick={() => setTheme(key)}
          className={cn(
            'relative grid size-7 place-content-center rounded-full outline-none transition-colors focus-visible:ring-2 focus-visible:ring-ring',
            key === theme ? 'text-foreground' : 'text-muted-foreground hover:text-foreground',
          )}
        >
          <Icon aria-hidden className="size-4" />
        </button>
      ))}
    </fieldset>
  );
}
