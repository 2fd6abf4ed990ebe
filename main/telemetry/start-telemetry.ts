import { setTimeout as sleep } from 'node:timers/promises';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { apiAddress } from '#main/foundation/settings/services.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { metaRecordingAttribution } from './ad-attribution.ts';
import { trackEvent } from './analytics.ts';
import { hookConsoleError } from './console-errors.ts';
import { CLIENTS_DELAY_MS } from './constants.ts';
import { initPostHog, isPostHogRunning, loadPostHog } from './posthog.ts';
import { getIdentifiedUser } from './product-events.ts';
import { startErrorReporting } from './sentry.ts';
import { getAnalyticsStore } from './web-analytics.ts';

/** Comes as soon as the settings are open, so that nothing that fails from then on goes unnoticed. */
export function startTelemetry(program: Pick<DesktopProcess, 'version'>): void {
  initPostHog({ appVersion: program.version });
  if (isPostHogRunning()) hookConsoleError();
  const store = getAnalyticsStore();
  metaRecordingAttribution.configure({
    read: () => store.getMetaRecordingHandoff(),
    write: (handoff) => store.setMetaRecordingHandoff(handoff),
    getUserId: getIdentifiedUser,
    redeem: redeemTicket,
  });
}

/** Loads the services' clients. They are large: the user's first clicks come before them, and events wait. */
export async function loadTelemetry(delayMs = CLIENTS_DELAY_MS): Promise<void> {
  trackEvent('app_started');
  await sleep(delayMs, undefined, { ref: false });
  const loaded = await Promise.allSettled([loadPostHog(), startErrorReporting()]);
  for (const one of loaded) {
    if (one.status === 'rejected') console.warn('[Telemetry] A client could not be loaded:', one.reason);
  }
}

/** The ticket proves itself: whoever holds it may ask for its click. */
async function redeemTicket(ticket: string, userId: string): Promise<Response> {
  const address = apiAddress('/api/analytics/attribution');
  if (!address) throw new Error('No app API is set');
  return networkFetch(
    address,
    {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ ticket, user_id: userId }),
    },
    { includesBody: true },
  );
}
