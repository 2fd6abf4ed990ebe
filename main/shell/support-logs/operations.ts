/*
 * Connects the support calls of the pages with capturing, sending and the remembered receipt. Each
 * handler first passes the check of the sender. A successful sending is remembered, and the next
 * one within the minute is answered from that memory.
 */
import type { Caller } from '#bridge/server/caller.ts';
import type { OpenPages } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { cancelSupportLogUpload, captureSupportLogs, sendSupportLogs } from './send.ts';
import { getSupportLogSettings, recentReceipt, rememberSupportLogResult } from './startup-log-state.ts';

interface Needs extends Pick<App, 'program' | 'desktop'> {
  readonly pages: Pick<OpenPages, 'main'>;
}

/** Sending of the logs from the settings. Other pages, and calls from outside, get nothing of them. */
export function setupSupportLogHandlers({ program, desktop, pages }: Needs): void {
  // The check runs at every call, not at setup, so it compares with the main page of that moment.
  const fromMainWindow =
    <A extends unknown[], R>(answer: (...args: A) => R) =>
    ({ sender }: Caller, ...args: A): R => {
      if (sender !== pages.main()) throw new Error('Unsupported sender');
      return answer(...args);
    };

  createDomainHandlers('support', {
    getSettings: fromMainWindow(getSupportLogSettings),
    preview: fromMainWindow(async () => [...(await captureSupportLogs(program)).files]),
    send: fromMainWindow(async () => {
      // Asked before sending, so that a second press uploads nothing. Failures are not remembered
      // and can be tried again at once.
      const receipt = recentReceipt();
      if (receipt) return { ok: true, receipt };
      const result = await sendSupportLogs(program);
      rememberSupportLogResult(result);
      return result;
    }),
    cancel: fromMainWindow(cancelSupportLogUpload),
    openLogFolder: fromMainWindow(() => openSupportLogFolder({ program, desktop })),
  });
}

async function openSupportLogFolder({ program, desktop }: Pick<App, 'program' | 'desktop'>): Promise<void> {
  // A false answer only leaves a warning; the page is not told.
  if (!(await desktop.system.openPath(program.paths.logs))) {
    console.warn('[SupportLogs] No program opened the folder of the logs');
  }
}
