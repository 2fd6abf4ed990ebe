/*
 * Wires the HTTP server to the running app: three sources of change feed one event stream, and the
 * same stream goes to the routes and the server. Failures that are the caller's own are declared
 * as expected before anything is served.
 */
import { askingPage } from '#bridge/server/events.ts';
import { expectFailures } from '#bridge/server/registry.ts';
import { onStoreChange } from '#main/database/store/store-changes.ts';
import type { Core } from '#main/foundation/room.ts';
import { getRecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import { errorCodeOf } from '#shared/coded-error.ts';
import { EventStream } from './event-stream.ts';
import type { CallNeeds } from './outside-call.ts';
import { createRoutes } from './routes.ts';
import { HttpApi } from './server.ts';

/** Starts the API for programs outside. */
export async function startHttpApi(core: Core, recordUse: CallNeeds['recordUse']): Promise<void> {
  const { accounts, flushPendingSaves, program, shutdown } = core;
  // Whoever called wrongly, or too late, is told so and can mend it.
  expectFailures((error) => !askingPage() && isCallersOwn(error));
  // The list holds what each subscription returned, which leaves their ending to the stream.
  const events = new EventStream((tell) => [
    onStoreChange(({ accountId, tables, noteIds }) => tell('storeChanged', { accountId, tables, noteIds })),
    accounts.onSelected(() => tell('accountSelected', { accountId: accounts.selectedUserId })),
    getRecordingOrchestrator().onStatusChanged(({ phase, isRecording, noteId }) =>
      tell('recordingChanged', { phase, isRecording, noteId }),
    ),
  ]);
  const api = new HttpApi(
    events,
    createRoutes({ accounts, flushPendingSaves, recordUse, events, version: program.version }),
  );
  // Registered before the start, so a shutdown that comes while the server is still starting also
  // stops it.
  shutdown.add('httpApi', () => api.stop());
  await api.start();
}

/**
 * Anything can be thrown, null included, hence the careful reading of the name.
 */
const isCallersOwn = (error: unknown) =>
  (error as Error | null)?.name === 'InvalidArgumentsError' ||
  errorCodeOf(error) === 'SUMMARY_CONTENT_CONFLICT';
