import { setTimeout as sleep } from 'node:timers/promises';
import type { MainWindow } from '#main/foundation/app.ts';
import { URL_SCHEME } from '#main/foundation/constants.ts';
import { getDevProfileName } from '#main/foundation/process/user-data.ts';
import { metaRecordingAttribution } from '#main/telemetry/ad-attribution.ts';
import type { System } from '#platform/desktop/desktop.ts';
import { SCHEME_DELAY_MS } from '../constants.ts';
import { findDeepLink } from '../process/second-launch.ts';

type Subscriber = (url: string) => void;

/** Links of Orvo's own scheme: with them browsers hand back sign-ins and connections. Links carry secrets: none is logged. */
export class DeepLinkService {
  readonly #subscribers = new Set<Subscriber>();
  /** The latest link that no main window was there for. */
  #pending: string | null = null;

  readonly #mainWindow: Pick<MainWindow, 'get' | 'onCreated' | 'tell'>;

  constructor(mainWindow: Pick<MainWindow, 'get' | 'onCreated' | 'tell'>) {
    this.#mainWindow = mainWindow;
    mainWindow.onCreated(() => this.sendPendingDeepLink());
  }

  /** Subscribers pick the links that are theirs. */
  subscribe(subscriber: Subscriber): () => void {
    this.#subscribers.add(subscriber);
    return () => this.#subscribers.delete(subscriber);
  }

  handleDeepLink(url: string): void {
    if (metaRecordingAttribution.handleLink(url, URL_SCHEME)) return;
    console.log('[Deep Link] Received deep link');
    for (const subscriber of [...this.#subscribers]) {
      try {
        subscriber(url);
      } catch (error) {
        console.error('[Deep Link] Subscriber failed:', error);
      }
    }
    this.#pending = url;
    if (this.#mainWindow.get()) this.sendPendingDeepLink();
  }

  /** The link that Orvo was started for. */
  checkLaunchDeepLink(commandLine: readonly string[] = process.argv): void {
    const link = findDeepLink(commandLine);
    if (link) this.handleDeepLink(link);
  }

  /** The main window's page hears it once it has drawn. */
  sendPendingDeepLink(): void {
    if (this.#pending === null) return;
    this.#mainWindow.tell('app:deepLink', this.#pending);
    this.#pending = null;
  }
}

/** Lets the desktop open Orvo's links with Orvo. */
export async function registerOwnScheme(system: Pick<System, 'registerUrlScheme'>, isPackaged: boolean) {
  // A developer's copy must not take the links of the installed program.
  if (!isPackaged && getDevProfileName()) return;
  await sleep(SCHEME_DELAY_MS, undefined, { ref: false });
  if (!(await system.registerUrlScheme(URL_SCHEME))) {
    console.warn('[Deep Link] The desktop does not open Orvo’s links with Orvo');
  }
}
