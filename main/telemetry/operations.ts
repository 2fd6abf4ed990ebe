/*
 * Lets callers of the bridge record analytics: both handlers ignore who calls and pass on to
 * `trackEvent`, page views under a fixed name.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import { trackEvent } from './analytics.ts';

export function setupAnalyticsHandlers(): void {
  createDomainHandlers('analytics', {
    trackPageView: (_caller, pageTitle, pageLocation) =>
      trackEvent('page_view', { page_title: pageTitle, page_location: pageLocation }),
    trackCustomEvent: (_caller, name, properties = {}) => trackEvent(name, properties),
  });
}
