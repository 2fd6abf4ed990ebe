/*
 * Asks the gateway what is left of the allowance and checks the reply before anybody sees it.
 * Without a gateway address nothing is asked, and the answer is the same as for an account without
 * a limit. A refused request or a reply of another shape throws.
 */
import * as v from 'valibot';
import type { UsageQuota } from '#shared/models/usage-quota.ts';
import { USAGE_TIMEOUT_MS } from '../constants.ts';
import { fetchOrvoCloudProvider, getOrvoCloudBaseUrl } from './gateway.ts';

const percentage = v.nullish(v.number(), null);
const isoTime = v.pipe(
  v.string(),
  v.check((text) => !Number.isNaN(Date.parse(text)), 'Invalid time'),
);

/**
 * Lets a field be absent or null; a number or a time in it fails the parse.
 */
const nothing = v.nullish(v.null());

/** A reply that knows no limit and names one all the same is not understood, and refused. */
const replySchema = v.variant('metered', [
  v.object({
    metered: v.literal(false),
    llmRemainingPercentage: nothing,
    audioRemainingPercentage: nothing,
    resetAt: nothing,
  }),
  v.object({
    metered: v.literal(true),
    llmRemainingPercentage: percentage,
    audioRemainingPercentage: percentage,
    resetAt: v.nullish(isoTime, null),
  }),
]);

const UNLIMITED: UsageQuota = {
  isFree: false,
  llmRemainingPercentage: null,
  audioRemainingPercentage: null,
  resetAt: null,
};

/** How much of its allowance the account whose work is running has left. */
export async function getAiUsageQuota(): Promise<UsageQuota> {
  if (getOrvoCloudBaseUrl() === '') return UNLIMITED;
  // The gateway's fetch sets no time limit, so this signal is what ends a request that hangs.
  const signal = AbortSignal.timeout(USAGE_TIMEOUT_MS);
  const reply = await fetchOrvoCloudProvider(`${getOrvoCloudBaseUrl()}/usage`, { signal });
  if (!reply.ok) throw new Error(`Usage request failed: HTTP ${reply.status}`);
  const usage = v.parse(replySchema, await reply.json());
  if (!usage.metered) return UNLIMITED;
  // Unmetered replies have returned above, so `isFree` is true here.
  const { metered: isFree, llmRemainingPercentage, audioRemainingPercentage, resetAt } = usage;
  return { isFree, llmRemainingPercentage, audioRemainingPercentage, resetAt };
}
