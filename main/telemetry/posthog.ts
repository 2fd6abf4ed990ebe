import { arch, release } from 'node:os';
import type { BeforeSendFn, EventMessage, PostHog } from 'posthog-node';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { getDeviceId } from './device-id.ts';
import { isIgnoredConsoleError, isIgnoredError } from './expected-errors.ts';
import { scrubTexts } from './scrubbing.ts';

/**
 * The client of product analytics. It runs from the start of the program on, but its code is loaded only after the
 * first window: until then whatever is to be sent waits here.
 */
interface Running {
  appVersion: string;
  client: PostHog | null;
  loading: Promise<PostHog> | null;
  waiting: ((client: PostHog) => void)[];
}

let running: Running | null = null;
let distinctId: string | null = null;

/** Does nothing where no service is set. */
export function initPostHog({ appVersion }: { appVersion: string }): void {
  try {
    distinctId = getDeviceId();
  } catch (error) {
    console.warn('[PostHog] Failed to get machine ID for PostHog', error);
  }
  if (running || !serviceSetting('posthogUrl') || !serviceSetting('posthogKey')) return;
  running = { appVersion, client: null, loading: null, waiting: [] };
}

export const isPostHogRunning = () => running !== null;

/** Whom events without an account of their own belong to. */
export const getDistinctId = () => distinctId ?? 'unknown-device';

export function setDistinctId(id: string): void {
  distinctId = id;
}

export function getReportedAppVersion(): string | undefined {
  return running?.appVersion;
}

/** Runs now or as soon as the client is loaded; never where none runs. */
export function withPostHog(use: (client: PostHog) => void): void {
  if (!running) return;
  if (running.client) use(running.client);
  else running.waiting.push(use);
}

export async function loadPostHog(): Promise<void> {
  if (!running) return;
  const current = running;
  current.loading ??= createClient();
  const client = await current.loading;
  if (current.client) return;
  current.client = client;
  for (const use of current.waiting.splice(0)) use(client);
}

async function createClient(): Promise<PostHog> {
  const { PostHog } = await import('posthog-node');
  return new PostHog(serviceSetting('posthogKey'), {
    host: serviceSetting('posthogUrl'),
    enableExceptionAutocapture: true,
    beforeSend: [keepReportedEvents, stampOperatingSystem],
    // The program may end at any moment.
    flushAt: 1,
    fetch: (url, options) => networkFetch(url, options as RequestInit),
  });
}

/** Events that are left wait no longer than this; nobody waits for them when the program ends. */
export async function shutdownPostHog(timeoutMs?: number): Promise<void> {
  if (!running) return;
  const ending = running;
  if (ending.waiting.length > 0) await loadPostHog();
  running = null;
  await ending.client?.shutdown(timeoutMs);
}

export interface FeatureFlag {
  enabled: boolean;
  payload: unknown;
}

export async function readPostHogFlag(flag: string): Promise<FeatureFlag | undefined> {
  if (!running) return undefined;
  try {
    await loadPostHog();
    const result = await running.client?.getFeatureFlagResult(flag, getDistinctId());
    return result && { enabled: result.enabled, payload: result.payload };
  } catch (error) {
    console.warn(`[PostHog] Could not read feature flag ${flag}:`, error);
    return undefined;
  }
}

/** Errors that nobody caught are logged, and what is logged is reported: once is enough. */
const TOLD_BY_THE_LOG = new Set(['onuncaughtexception', 'onunhandledrejection']);

interface ReportedException {
  type?: string;
  value?: string;
  mechanism?: { type?: string };
}

/** Whether an event about an error tells the developers anything. */
export function filterIgnoredExceptionEvent(event: EventMessage): EventMessage | null {
  if (event.event !== '$exception') return event;
  const { properties = {} } = event;
  const exceptions: ReportedException[] = properties.$exception_list ?? [];
  const message = properties.$exception_message ?? exceptions[0]?.value ?? '';
  const name = properties.$exception_type ?? exceptions[0]?.type ?? '';
  if (isIgnoredError(message, name)) return null;
  if (exceptions.some(({ mechanism }) => TOLD_BY_THE_LOG.has(mechanism?.type ?? ''))) return null;
  const isNoise = exceptions.some(({ value = '', type = '' }) => isIgnoredConsoleError(value, type));
  return isNoise && properties.orvo_explicit_error !== true ? null : event;
}

const keepReportedEvents: BeforeSendFn = (event) => {
  const kept = filterIgnoredExceptionEvent(event);
  // What `captureError` reported is complete; what the client caught by itself is neither scrubbed nor anybody's.
  if (kept?.event !== '$exception' || kept.properties?.orvo_explicit_error !== undefined) return kept;
  return { ...kept, distinctId: getDistinctId(), properties: scrubTexts(kept.properties) };
};

const SYSTEM_NAMES: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'Mac OS X',
  win32: 'Windows',
  linux: 'Linux',
};

const stampOperatingSystem: BeforeSendFn = (event) => ({
  ...event,
  properties: {
    ...event.properties,
    $os: SYSTEM_NAMES[process.platform] ?? process.platform,
    $os_version: release(),
    os_arch: arch(),
  },
});
