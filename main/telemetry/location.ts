/*
 * Asks the app API for the country and region of this device and keeps the outcome in memory, a
 * failure included. A call is answered from the cache while that is fresh; otherwise it joins the
 * lookup under way or starts one.
 */
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { apiAddress } from '#main/foundation/settings/services.ts';
import { LOCATION_CACHE_MS, LOCATION_RETRY_MS, LOCATION_TIMEOUT_MS } from './constants.ts';

/** A country and, where known, its region: "KR", "KR-11". */
export interface CoarseLocation {
  country_id: string;
  region_id?: string;
}

let cached: { location: CoarseLocation | null; askedAt: number } | null = null;
let asking: Promise<CoarseLocation | null> | null = null;

/** Roughly where this device is, as the app API sees it; null when it can't tell. */
export async function getCoarseLocation(): Promise<CoarseLocation | null> {
  if (cached) {
    // A failure is kept for ten minutes instead of a day, so it neither sticks nor causes a
    // request at each call.
    const validMs = cached.location ? LOCATION_CACHE_MS : LOCATION_RETRY_MS;
    if (Date.now() - cached.askedAt < validMs) return cached.location;
  }
  asking ??= lookUp().finally(() => {
    asking = null;
  });
  return asking;
}

async function lookUp(): Promise<CoarseLocation | null> {
  // Only null leads to a second attempt: a 503 is asked twice, a 404 once, because 'unknown' is a
  // value and ends the chain.
  const location = (await askOnce()) ?? (await askOnce()) ?? null;
  cached = { location: location === 'unknown' ? null : location, askedAt: Date.now() };
  return cached.location;
}

/** Null when asking again may help. */
async function askOnce(): Promise<CoarseLocation | 'unknown' | null> {
  const address = apiAddress('/api/analytics/geo');
  if (!address) return 'unknown';
  try {
    const reply = await networkFetch(
      address,
      { cache: 'no-store' },
      { timeoutMs: LOCATION_TIMEOUT_MS, includesBody: true },
    );
    if (reply.status >= 500) return null;
    return reply.ok ? locationFrom(await reply.json()) : 'unknown';
  } catch (error) {
    // A body that isn't JSON counts as a final answer; a timeout or lost connection may be tried
    // again.
    return error instanceof SyntaxError ? 'unknown' : null;
  }
}

function locationFrom(body: {
  data?: { countryId?: unknown; regionId?: unknown };
}): CoarseLocation | 'unknown' {
  const { countryId, regionId } = body?.data ?? {};
  const country = typeof countryId === 'string' ? countryId.trim().toUpperCase() : '';
  if (!/^[A-Z]{2}$/.test(country)) return 'unknown';
  // "kr-11" and "11" both become "11" here, so either ends as "KR-11". A malformed region costs
  // only the region, not the country.
  const region = typeof regionId === 'string' ? regionId.trim().toUpperCase().replace(`${country}-`, '') : '';
  if (!/^[A-Z\d]{1,3}$/.test(region)) return { country_id: country };
  return { country_id: country, region_id: `${country}-${region}` };
}
