import { queryOptions, useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import type { ShortcutTrouble } from '#bridge/contract/shortcuts.ts';
import { keepAnswer, reads } from '#renderer/foundation/reads/reads.ts';
import { Button } from '#renderer/kit/button.tsx';
import { isSameShortcut } from '#shared/shortcut.ts';

export const ACCESSIBILITY_SETTINGS_URL =
  'x-apple.systempreferences:com.apple.preference.security?Privacy_Accessibility';

const troubleRead = queryOptions({
  queryKey: ['shortcutTrouble'],
  queryFn: () => api.shortcuts.getTrouble(),
  meta: { failure: '[Settings] Could not tell whether shortcuts can be heard:' },
});
const permissionRead = queryOptions({
  queryKey: ['accessibilityPermission'],
  queryFn: () => api.permissions.getAccessibilityStatus(),
  // Granted in another program's window.
  staleTime: 0,
  refetchOnWindowFocus: true,
  meta: { failure: '[Settings] Could not read the accessibility permission:' },
});

function useTrouble(): ShortcutTrouble | undefined {
  const { data } = useQuery(troubleRead, reads);
  useEffect(() => api.shortcuts.onTroubleChanged((trouble) => keepAnswer(troubleRead, trouble)), []);
  return data;
}

/** Why a shortcut can't be heard. The core turns it off again as soon as it is turned on. */
export function useShortcutTrouble(shortcut: string) {
  const { isUnavailable = false, taken = [] } = useTrouble() ?? {};
  return { isUnavailable, isTaken: taken.some((keys) => isSameShortcut(keys, shortcut)) };
}

/** Whether any program can hear keys that are meant for others; undefined until it is known. */
export function useCanHearShortcuts(): boolean | undefined {
  const trouble = useTrouble();
  return trouble && !trouble.isUnavailable;
}

/** Says so beside the switch; nothing where all is well. */
export function ShortcutTroubleHint({
  shortcut,
  needsAccessibility,
}: {
  shortcut: string;
  /** The system asks the user for it before Orvo hears these keys. */
  needsAccessibility: boolean;
}) {
  const { t } = useTranslation('common');
  const { isUnavailable, isTaken } = useShortcutTrouble(shortcut);
  const { data: permission = 'authorized' } = useQuery(permissionRead, reads);
  if (isUnavailable) return <p className="text-muted-foreground">{t('shortcutsUnavailable')}</p>;
  if (isTaken) return <Hint>{t('shortcutTaken')}</Hint>;
  if (!needsAccessibility || permission === 'authorized') return null;
  return <AccessibilityPermissionHint />;
}

function AccessibilityPermissionHint() {
  const { t } = useTranslation('common');
  const { t: tTranscript } = useTranslation('transcript');
  const openSettings = () =>
    bootstrap.platform === 'darwin'
      ? api.app.openExternal(ACCESSIBILITY_SETTINGS_URL)
      : api.permissions.openSettings();
  return (
    <Hint>
      {t('accessibilityPermissionNeeded')}{' '}
      <Button
        variant="link"
        className="h-auto p-0 text-xs"
        onClick={() =>
          openSettings().catch((error) => console.error('[Settings] No system settings:', error))
        }
      >
        {tTranscript('openSystemSettings')}
      </Button>
    </Hint>
  );
}

const Hint = ({ children }: { children: React.ReactNode }) => (
  <p role="alert" className="text-destructive">
    {children}
  </p>
);
