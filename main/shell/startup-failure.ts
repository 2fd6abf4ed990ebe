import { whenDesktopRuns } from './running.ts';

export interface StartupFailureCopy {
  title?: string;
  message?: string;
  detail?: string;
  offerUpdate?: boolean;
}

let pending: Promise<void> | null = null;

/** Tells the user that Orvo can't start; done when the dialog is closed. Shown once, whoever else calls. */
export function reportSupportStartupFailure(copy: StartupFailureCopy = {}): Promise<void> {
  pending ??= showFailure(copy).catch((error) => {
    console.error('[Startup] The failure could not be shown:', error);
  });
  return pending;
}

async function showFailure({ title = 'Orvo', message = 'Orvo could not start', detail }: StartupFailureCopy) {
  const { dialogs } = await whenDesktopRuns();
  await dialogs.messageBox({
    kind: 'error',
    title,
    message,
    ...(detail !== undefined && { detail }),
  });
}
