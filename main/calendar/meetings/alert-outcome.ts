import { trackDiagnosticEvent } from '#main/telemetry/analytics.ts';

export type MeetingAlertOutcome =
  | 'confirm'
  | 'dismiss'
  | 'timeout'
  | 'settings'
  | 'recording_started'
  | 'meeting_ended'
  | 'service_stopped'
  | 'watchdog_timeout'
  | 'unexpected_close';

/** What is known of an alert when it goes; it tells why some are left unanswered. */
export interface AlertDiagnostic {
  createdAtMs: number;
  rendererReady: boolean;
  pointerTarget: 'none' | 'close' | 'confirm' | 'menu';
  windowFocused: boolean;
}

const HOUR = 60 * 60_000;

const bucketOf = (ms: number, buckets: readonly (readonly [number, string])[], last: string) =>
  buckets.find(([below]) => ms < below)?.[1] ?? last;

/** Only systems that may keep an alert from its clicks are asked about it. */
export function reportAlertOutcome(
  platform: string,
  diagnostic: AlertDiagnostic,
  outcome: MeetingAlertOutcome,
  isUserAction: boolean,
): void {
  if (platform !== 'darwin') return;
  const latencies = [
    [1000, '<1s'],
    [5000, '1-5s'],
    [15_000, '5-15s'],
    [30_000, '15-30s'],
  ] as const;
  const uptimes = [
    [HOUR, '<1h'],
    [24 * HOUR, '1-24h'],
    [72 * HOUR, '1-3d'],
  ] as const;
  trackDiagnosticEvent('meeting_alert_outcome', {
    outcome,
    renderer_ready: diagnostic.rendererReady,
    pointer_target: diagnostic.pointerTarget,
    window_focused: diagnostic.windowFocused,
    action_ipc_received: isUserAction,
    latency_bucket: bucketOf(Date.now() - diagnostic.createdAtMs, latencies, '30s+'),
    app_uptime_bucket: bucketOf(process.uptime() * 1000, uptimes, '3d+'),
    accept_first_mouse: true,
  });
}
