import { arch, platform } from 'node:os';
import { captureEvent } from './product-events.ts';
import { sendWebEvent } from './web-analytics.ts';

export type EventProperties = Record<string, string | number | boolean | null | undefined>;

/**
 * Tells the developers what Orvo is used for, through the services that are set. Callers never wait for it, and it
 * never fails them.
 */
export function trackEvent(name: string, properties: EventProperties = {}): void {
  try {
    const params = { ...properties, platform: platform(), arch: arch() };
    captureEvent(name, params);
    void sendWebEvent(name, params);
  } catch (error) {
    console.warn(`Failed to track ${name}:`, error);
  }
}

/** Events that help to find faults, such as a failed write. They go the same way. */
export const trackDiagnosticEvent = trackEvent;

// biome-ignore lint/performance/noBarrelFile: whoever sends an event of a failure finds it beside the events
export { classifyAnalyticsError } from '#shared/analytics-error.ts';
