import type { Sender } from '#bridge/server/caller.ts';
import type { Desktop, DesktopProcess, DesktopWindow } from '#platform/desktop/desktop.ts';

/**
 * What services and operations of windows are made of; `main/app.ts` hands it over. Each names the parts that it needs:
 * `setupExportHandlers({ desktop, windowOf }: Pick<App, 'desktop' | 'windowOf'>)`.
 */
export interface App {
  readonly program: DesktopProcess;
  readonly desktop: Desktop;
  /** The window that a call came from; null once it is gone. Throws for calls from outside Orvo. */
  readonly windowOf: (sender: Sender) => DesktopWindow | null;
}
