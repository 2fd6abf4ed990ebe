/*
 * Ties automations to the rest of the app: it hands over their settings, repair and handlers, and
 * turns a saved summary or an ended recording into an event that may start runs. When an account
 * is left, live sessions are ended first and then its queued runs.
 */
import { runAccountBackgroundOperation } from '#main/database/operation-context.ts';
import type { Room } from '#main/foundation/room.ts';
import { summaries } from '#main/note-ai/summaries/note-summary.ts';
import { recordings } from '#main/transcription/recorded-note.ts';
import type { AutomationTrigger } from '#shared/automations/program.ts';
import { endLiveSessions } from './live/live-automations.ts';
import { setAutomationSystem } from './notes/user-language.ts';
import { setupAutomationHandlers } from './operations.ts';
import { endRuns } from './runs/run-queue.ts';
import { emitAutomationEvent } from './runs/trigger-events.ts';
import { AUTOMATION_TEXTS, AUTOMATIONS_DUE, AUTOMATIONS_SETTINGS, ROUTINES_SETTINGS } from './settings.ts';
import { forgetRunsOf, repairAutomations } from './store/start.ts';

export const automations: Room = {
  name: 'automations',
  settings: [ROUTINES_SETTINGS, AUTOMATIONS_SETTINGS, AUTOMATION_TEXTS, AUTOMATIONS_DUE],
  repairSettings: repairAutomations,
  open({ program }) {
    setAutomationSystem(program);
    summaries.on('saved', (noteId) => hear('summary.saved', noteId));
    recordings.on('ended', (noteId) => hear('recording.ended', noteId));
  },
  operations: setupAutomationHandlers,
  // Returns the promise of endRuns, so that leaving can wait until this account's runs have
  // settled. Those of other accounts go on.
  endLongWork(accountId) {
    endLiveSessions(accountId);
    return endRuns(accountId);
  },
  cleanUps: {
    chatStreams: () => endRuns(),
    // The end of a recording comes later, and may have begun something.
    liveAutomations() {
      endLiveSessions();
      return endRuns();
    },
  },
  removeAccountData: forgetRunsOf,
};

/** Nobody waits for it. */
function hear(trigger: AutomationTrigger, noteId: string): void {
  // The listeners above await nothing, so a failure ends here in the log instead of as an
  // unhandled rejection.
  runAccountBackgroundOperation(() => emitAutomationEvent(trigger, noteId)).catch((error) =>
    console.error(`[Automations] Nothing runs for ${trigger}:`, error),
  );
}
