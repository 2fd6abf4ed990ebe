export type EventProperties = Record<string, string | number | boolean | null>;

export interface AnalyticsOperations {
  trackPageView(pageTitle: string, pageLocation: string): void;
  trackCustomEvent(name: string, properties?: EventProperties): void;
}
