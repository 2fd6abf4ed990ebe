/*
 * Describes telemetry to the program: its settings, its operations and a service started at the
 * `withWindow` moment. Its operations also tell the bridge which network failures are to be
 * expected.
 */
import { expectFailures } from '#bridge/server/registry.ts';
import type { Room } from '#main/foundation/room.ts';
import { ExpectedNetworkFailureError } from './failure-reports.ts';
import { setupAnalyticsHandlers } from './operations.ts';
import { ANALYTICS_SETTINGS } from './settings.ts';
import { loadTelemetry } from './start-telemetry.ts';

export const telemetry: Room = {
  name: 'telemetry',
  settings: [ANALYTICS_SETTINGS],
  operations() {
    expectFailures((error) => error instanceof ExpectedNetworkFailureError);
    setupAnalyticsHandlers();
  },
  services: [{ name: 'telemetry', moment: 'withWindow', start: () => loadTelemetry() }],
};
