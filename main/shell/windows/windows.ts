import type { Sender } from '#bridge/server/caller.ts';
import { PAGE_ORIGIN } from '#bridge/server/door.ts';
import { writeLog } from '#main/foundation/logging/log.ts';
import { getBridgeServer, getDesktop, getDesktopProcess } from '#main/foundation/process/running.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { DesktopWindow, WindowOptions } from '#platform/desktop/desktop.ts';
import { openExternal } from '../links/external-links.ts';

export interface OrvoWindow {
  readonly window: DesktopWindow;
  /** The page's end of the bridge: `safeSend(sender, …)` reaches this window alone. */
  readonly sender: Sender;
}

interface PageOptions extends Omit<WindowOptions, 'url' | 'isolation'> {
  /** The interface's page: "/" or, say, "/recording-chip". */
  page: string;
  isMain?: boolean;
}

const open = new Map<Sender, DesktopWindow>();

/** The window that a call came from; null once it is gone. Throws for calls from outside Orvo. */
export function windowOf(sender: Sender): DesktopWindow | null {
  // Reading the id is what refuses a call without a window.
  return sender.id >= 0 ? (open.get(sender) ?? null) : null;
}

export function resolveTheme(): 'light' | 'dark' {
  const theme = settingsStorage.get('settings', 'theme');
  return theme === 'light' || theme === 'dark' ? theme : getDesktop().system.theme();
}

/** Opens one of the interface's own pages, connected to the core. */
export async function openWindow({ page, isMain = false, ...options }: PageOptions): Promise<OrvoWindow> {
  const admission = getBridgeServer().admit({ isMain });
  const { sender } = admission;
  let window: DesktopWindow;
  try {
    window = await getDesktop().windows.create({
      ...options,
      url: `${PAGE_ORIGIN}${page}`,
      globals: {
        ...options.globals,
        __orvoBootstrap: {
          theme: resolveTheme(),
          platform: getDesktopProcess().platform,
          language: settingsStorage.get('settings', 'language'),
        },
        __orvoPage: admission.token,
      },
      // Connected by the time that the page's program has loaded.
      startScript: "globalThis.__orvoSocket = new WebSocket('/bridge', __orvoPage);",
    });
  } catch (error) {
    admission.dismiss();
    throw error;
  }
  open.set(sender, window);
  window.on('closed', () => {
    open.delete(sender);
    admission.dismiss();
  });
  window.on('newWindowRequested', ({ url }) => openLink(url));
  window.on('navigationRequested', (navigation) => {
    if (navigation.url === window.url()) return;
    navigation.refuse();
    openLink(navigation.url);
  });
  window.on('consoleMessage', ({ level, text }) => writeLog(level, [`[Window ${sender.id}]`, text]));
  return { window, sender };
}

function openLink(url: string): void {
  openExternal(url).catch((error) => console.warn('[Window] Link not opened:', error.message));
}
