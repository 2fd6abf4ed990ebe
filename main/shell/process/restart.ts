import { trackEvent } from '#main/telemetry/analytics.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';

let isRestarting = false;

/** Ends Orvo and starts it again; a second wish meanwhile changes nothing. */
export function restartApp(program: DesktopProcess): void {
  if (isRestarting) return;
  isRestarting = true;
  step('relaunch', () => program.relaunch());
  step('quit', () => program.quit());
}

function step(stage: 'relaunch' | 'quit', act: () => void): void {
  try {
    act();
  } catch (error) {
    isRestarting = false;
    trackEvent('audio_pipeline_restart_failed', { stage });
    throw error;
  }
}
