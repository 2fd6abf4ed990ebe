import type { EventName, EventPayload } from '#bridge/contract/contract.ts';
import type { Sender } from '#bridge/server/caller.ts';
import type { Desktop, DesktopProcess, DesktopWindow, WindowOptions } from '#platform/desktop/desktop.ts';
import type { Stop } from '#shared/emitter.ts';
import type { UnsavedText } from '#shared/notes/unsaved-text.ts';

/**
 * What services and operations of windows are made of; they get it with the room's `Core`. Each names the parts that it needs:
 * `setupPluginHandlers({ desktop, windowOf }: Pick<App, 'desktop' | 'windowOf'>)`.
 */
export interface App {
  readonly program: DesktopProcess;
  readonly desktop: Desktop;
  readonly mainWindow: MainWindow;
  /** Opens one of the interface's own pages, connected to the core. */
  readonly openWindow: (options: PageOptions) => Promise<InterfaceWindow>;
  /** The window that a call came from; null once it is gone. Throws for calls from outside Orvo. */
  readonly windowOf: (sender: Sender) => DesktopWindow | null;
  /** Opens a link in the user's browser or mail program, and a link to a Slack message in Slack. */
  readonly openExternal: (url: string) => Promise<void>;
  /**
   * Opens a page that the cloud has named, such as one on which the user agrees to a connection: by https alone, except
   * for pages of the cloud itself, which may run on this machine.
   */
  readonly openExternalHttps: (address: string) => Promise<void>;
  /** Hears of links of Orvo's own scheme, such as the end of a sign-in in the browser. Listeners pick theirs. */
  readonly onDeepLink: (listener: (url: string) => void) => Stop;
  /** Lets every window write what the user typed last, and answers what could not be saved. Never fails. */
  readonly flushPendingSaves: () => Promise<UnsavedText[]>;
}

export interface MainWindow {
  /** Null while there is none. */
  get(): DesktopWindow | null;
  /** Brings it to the front, or opens it. */
  showOrCreate(): Promise<DesktopWindow>;
  onCreated(listener: () => void): Stop;
  /** Tells its page, now or once it has drawn. Comes to nothing where there is no such window. */
  tell<N extends EventName>(event: N, payload: EventPayload<N>): void;
}

export interface PageOptions extends Omit<WindowOptions, 'url' | 'isolation'> {
  /** The interface's page: "/" or, say, "/recording-chip". */
  page: string;
  isMain?: boolean;
}

export interface InterfaceWindow {
  readonly window: DesktopWindow;
  /** The page's end of the bridge: `safeSend(sender, …)` reaches this window alone. */
  readonly sender: Sender;
}
