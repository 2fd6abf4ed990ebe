export type EventProperties = Record<string, string | number | boolean | null>;

export interface AnalyticsOperations {
  trackCustomEvent(name: string, properties?: EventProperties): void;
}
