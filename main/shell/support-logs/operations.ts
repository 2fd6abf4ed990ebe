import type { Caller } from '#bridge/server/caller.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { getBridgeServer, getDesktop, getDesktopProcess } from '#main/foundation/process/running.ts';
import { cancelSupportLogUpload, captureSupportLogs, sendSupportLogs } from './send.ts';
import { getSupportLogSettings, recentReceipt, rememberSupportLogResult } from './startup-log-state.ts';

/** Sending of the logs from the settings. Other pages, and calls from outside, get nothing of them. */
export function setupSupportLogHandlers(): void {
  const fromMainWindow =
    <A extends unknown[], R>(answer: (...args: A) => R) =>
    ({ sender }: Caller, ...args: A): R => {
      if (sender !== getBridgeServer().pages.main()) throw new Error('Unsupported sender');
      return answer(...args);
    };

  createDomainHandlers('support', {
    getSettings: fromMainWindow(getSupportLogSettings),
    preview: fromMainWindow(async () => [...(await captureSupportLogs()).files]),
    send: fromMainWindow(async () => {
      const receipt = recentReceipt();
      if (receipt) return { ok: true, receipt };
      const result = await sendSupportLogs();
      rememberSupportLogResult(result);
      return result;
    }),
    cancel: fromMainWindow(cancelSupportLogUpload),
    openLogFolder: fromMainWindow(openSupportLogFolder),
  });
}

export async function openSupportLogFolder(): Promise<void> {
  if (!(await getDesktop().system.openPath(getDesktopProcess().paths.logs))) {
    console.warn('[SupportLogs] No program opened the folder of the logs');
  }
}
