import { useMemo } from 'react';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { webBootstrap } from '#renderer/foundation/web-build.ts';
import type { OwnConnections } from './model-choice.ts';

/** Until the settings are read all of them count as on: what the user has chosen isn't to be judged by then. */
export function useOwnConnections(): OwnConnections {
  const [address, , , isLoading] = useSettingsStorage('settings', 'openAiCompatibleApiUrl', '');
  const [codex] = useSettingsStorage('settings', 'codex', { enabled: true, cwd: '', fullAccess: false });
  const [claude] = useSettingsStorage('settings', 'claude', { enabled: true });
  const isDesktop = webBootstrap() === null;
  return useMemo(
    () => ({
      custom: isDesktop && (isLoading || address.trim() !== ''),
      codex: isDesktop && codex.enabled,
      claude: isDesktop && claude.enabled,
    }),
    [isDesktop, isLoading, address, codex.enabled, claude.enabled],
  );
}
