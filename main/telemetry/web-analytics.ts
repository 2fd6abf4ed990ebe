/*
 * Posts single events to an analytics endpoint whose address and credentials come from three
 * settings. A send checks the settings, touches the session, looks up a coarse location and joins
 * all of it with the event in one JSON body. Session and client id come from one store, made on
 * first use and then shared by all callers in the process.
 */
import path from 'node:path';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { userDataPath } from '#main/foundation/process/user-data.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { AnalyticsStore } from './analytics-store.ts';
import { ENGAGEMENT_TIME_MS } from './constants.ts';
import { getCoarseLocation } from './location.ts';

let store: AnalyticsStore | null = null;

export function getAnalyticsStore(): AnalyticsStore {
  store ??= new AnalyticsStore(path.join(userDataPath(), 'analytics.json'));
  return store;
}

/** Sends one event through the GA4 Measurement Protocol, where a stream is set. Never fails. */
export async function sendWebEvent(name: string, params: Record<string, unknown>): Promise<void> {
  const address = collectionAddress();
  if (!address) return;
  try {
    const session = getAnalyticsStore().touchSession();
    const location = await getCoarseLocation();
    // Zero, false and empty text are kept: `{ a: null, b: 0 }` leaves `{ b: 0 }`.
    const known = Object.entries(params).filter(([, value]) => value !== null && value !== undefined);
    // `session_id` comes after the spread, so one in `params` loses. An `engagement_time_msec` of
    // 0 gets the default, since `||` takes it for missing.
    const body = {
      client_id: getAnalyticsStore().getClientId(),
      ...(location && { user_location: location }),
      events: [
        {
          name,
          params: {
            ...Object.fromEntries(known),
            session_id: session,
            engagement_time_msec: params.engagement_time_msec || ENGAGEMENT_TIME_MS,
          },
        },
      ],
    };
    const reply = await networkFetch(
      address,
      { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify(body) },
      { timeoutMs: 0 },
    );
    if (!reply.ok) {
      // The address stays out of the log, because its query holds the secret.
      console.error('[GA4] Event tracking failed:', reply.status, reply.statusText, 'Event:', name);
    }
  } catch {
    // Offline, most likely: statistics are not worth a line.
  }
}

function collectionAddress(): URL | null {
  const url = serviceSetting('webAnalyticsUrl');
  const measurementId = serviceSetting('webAnalyticsId');
  const secret = serviceSetting('webAnalyticsSecret');
  // One missing setting is enough to send nothing, and no session is touched then.
  if (!url || !measurementId || !secret) return null;
  const address = new URL(url);
  address.searchParams.set('measurement_id', measurementId);
  address.searchParams.set('api_secret', secret);
  return address;
}
