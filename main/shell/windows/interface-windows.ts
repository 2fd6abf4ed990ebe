/*
 * Opens windows on pages under PAGE_ORIGIN and ties each one to a sender that the bridge admits
 * beforehand. Opening goes from admission through creation to an entry in a map, which is how a
 * later call is traced back to its window; closing the window undoes both. Navigation to another
 * address and requests for new windows are handed to `openExternal`, downloads ask for a place
 * first, and console messages go to the log.
 */
import { cpus } from 'node:os';
import path from 'node:path';
import { FIRST_NOTES_SCRIPT } from '#bridge/contract/first-notes.ts';
import type { Sender } from '#bridge/server/caller.ts';
import { PAGE_ORIGIN } from '#bridge/server/door.ts';
import type { BridgeServer } from '#bridge/server/server.ts';
import type { App, InterfaceWindow, PageOptions } from '#main/foundation/app.ts';
import { writeLog } from '#main/foundation/logging/log.ts';
import { availableServices, serviceSetting } from '#main/foundation/settings/services.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { DesktopWindow, System } from '#platform/desktop/desktop.ts';
import { isOnboardingComplete } from '../settings/onboarding.ts';
import { canUpdate } from '../updates/app-updater.ts';

interface Needs extends Pick<App, 'program' | 'desktop' | 'openExternal'> {
  readonly bridge: Pick<BridgeServer, 'admit'>;
}

/** The windows that show the interface's own pages. */
export class InterfaceWindows {
  readonly #needs: Needs;
  /**
   * Filled only after `create` has resolved, so `of` answers null for a call that comes in
   * earlier.
   */
  readonly #open = new Map<Sender, DesktopWindow>();

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  /** The window that a call came from; null once it is gone. Throws for calls from outside Orvo. */
  of(sender: Sender): DesktopWindow | null {
    // Reading the id is what refuses a call without a window.
    return sender.id >= 0 ? (this.#open.get(sender) ?? null) : null;
  }

  /** Opens a page, connected to the core. */
  async open({ page, isMain = false, ...options }: PageOptions): Promise<InterfaceWindow> {
    const { program, desktop, bridge } = this.#needs;
    // Admission has to come before the window, because its token is among the globals that the
    // start script connects with.
    const admission = bridge.admit({ isMain });
    const { sender } = admission;
    let window: DesktopWindow;
    try {
      // The caller's options and globals are spread first, so the address, the start data and the
      // token set here win over entries of the same name.
      window = await desktop.windows.create({
        ...options,
        url: `${PAGE_ORIGIN}${page}`,
        globals: {
          ...options.globals,
          __orvoBootstrap: {
            theme: resolveTheme(desktop.system),
            platform: program.platform,
            arch: process.arch,
            processor: program.platform === 'darwin' ? cpus()[0]?.model : undefined,
            language: settingsStorage.get('settings', 'language'),
            isOnboardingComplete: isOnboardingComplete(),
            website: serviceSetting('websiteUrl'),
            services: availableServices().filter((service) => service !== 'updates' || canUpdate(program)),
          },
          __orvoPage: admission.token,
        },
        // Connected by the time that the page's program has loaded.
        startScript: `globalThis.__orvoSocket = new WebSocket('/bridge', __orvoPage);
          ${isMain ? FIRST_NOTES_SCRIPT : ''}`,
      });
    } catch (error) {
      // Without a window there is no 'closed' event to end the admission, so it ends here.
      admission.dismiss();
      throw error;
    }
    this.#open.set(sender, window);
    window.on('closed', () => {
      this.#open.delete(sender);
      admission.dismiss();
    });
    window.onDownload(({ suggestedName }) => {
      const suggestedPath = path.join(program.paths.downloads, suggestedName);
      return desktop.dialogs.saveFile({ title: suggestedName, suggestedPath, parent: window });
    });
    window.on('newWindowRequested', ({ url }) => this.#openLink(url));
    window.on('navigationRequested', (navigation) => {
      // Whole addresses are compared: even another page under PAGE_ORIGIN is refused here and
      // handed to `openExternal`.
      if (navigation.url === window.url()) return;
      navigation.refuse();
      this.#openLink(navigation.url);
    });
    window.on('consoleMessage', ({ level, text }) => writeLog(level, [`[Window ${sender.id}]`, text]));
    return { window, sender };
  }

  /**
   * Callers don't wait for the result, so a rejection has to end here as a warning.
   */
  #openLink(url: string): void {
    this.#needs.openExternal(url).catch((error) => console.warn('[Window] Link not opened:', error.message));
  }
}

/**
 * The page gets a definite colour, never 'system': any setting but 'light' or 'dark' falls back to
 * what the system reports now.
 */
function resolveTheme(system: Pick<System, 'theme'>): 'light' | 'dark' {
  const theme = settingsStorage.get('settings', 'theme');
  return theme === 'light' || theme === 'dark' ? theme : system.theme();
}
