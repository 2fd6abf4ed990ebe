/*
 * Passes events from the windows on to `trackEvent`, with empty properties by default.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { trackEvent } from './analytics.ts';

export function setupAnalyticsHandlers(): void {
  createDomainHandlers('analytics', {
    trackCustomEvent: (_caller, name, properties = {}) => trackEvent(name, properties),
  });
}
