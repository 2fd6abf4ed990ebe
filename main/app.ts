/**
 * The program: lists its rooms, hands each what it needs of higher ones, and joins them. A new room gets its line in the
 * list below; what it has stands in its own `room.ts`.
 */
import type { DesktopProcess, Dialogs } from '#platform/desktop/desktop.ts';
import { selectedAccountId } from './accounts/current-account.ts';
import { accounts } from './accounts/room.ts';
import { audio } from './audio/room.ts';
import { liveAutomations } from './automations/live/live-automations.ts';
import { automations } from './automations/room.ts';
import { calendar } from './calendar/room.ts';
import { chat } from './chat/room.ts';
import { database } from './database/room.ts';
import { openDocuments } from './documents/open-documents.ts';
import { closeAccountMeetingNotes } from './documents/registry.ts';
import { documents } from './documents/room.ts';
import { marketplaces } from './extensions/marketplaces.ts';
import { extensions } from './extensions/room.ts';
import {
  endLongWork,
  finishLeftWork,
  openRooms,
  registerStorageNamespaces,
  removeAccountData,
  startBesideWindow,
} from './foundation/joined-rooms.ts';
import { isQuitting } from './foundation/process/quitting.ts';
import { type Core, foundation, type Room } from './foundation/room.ts';
import { getSupportedUserLanguage } from './foundation/settings/language.ts';
import { settingsStorage } from './foundation/settings/store.ts';
import { models } from './models/room.ts';
import { getAutoFill } from './note-ai/meeting-notes/auto-fill.ts';
import { streamNoteSummary } from './note-ai/operations.ts';
import { noteAi } from './note-ai/room.ts';
import { recognizeSlideImagePages } from './note-ai/slide-text/slide-text-recognition.ts';
import { cancelAutomaticSummaries } from './note-ai/summaries/auto-summary.ts';
import { dismissSummaryNotification } from './note-ai/summaries/summary-notifications.ts';
import { generateTitle } from './note-ai/titles/title-generation.ts';
import { notes } from './notes/room.ts';
import { endShares } from './sharing/ended-shares.ts';
import { sharing } from './sharing/room.ts';
import { settleTexts } from './shell/process/ask-to-quit.ts';
import { openNotes } from './shell/process/open-notes.ts';
import { cleanUpBeforeQuit } from './shell/process/quit.ts';
import { restartApp } from './shell/process/restart.ts';
import { markSupportStartupStage } from './shell/process/startup-failure.ts';
import { shellRoom } from './shell/room.ts';
import { createShell, showFirstWindow } from './shell/shell.ts';
import type { StartedWindows } from './shell/windows/start-windows.ts';
import { keepWindowState, placeWindow } from './shell/windows/window-state.ts';
import { liveRecording } from './speech/recording/recording-orchestrator.ts';
import { speech } from './speech/room.ts';
import { startSpeechRecognition } from './speech/start-speech.ts';
import { isCloudTranscriptionOnly } from './speech/transcription-mode.ts';
import { study } from './study/room.ts';
import { arePersonalNotesSynced } from './sync/claim/claim-state.ts';
import { currentBackendFingerprint } from './sync/configuration.ts';
import { sync } from './sync/room.ts';
import { SyncServices } from './sync/service/sync-services.ts';
import { teamspaces } from './teamspaces/room.ts';
import { shutdownPostHog } from './telemetry/posthog.ts';
import { telemetry } from './telemetry/room.ts';
import { startTelemetry } from './telemetry/start-telemetry.ts';
import { stopTranscriptGapFill } from './transcription/gaps/gap-requests.ts';
import { endBackgroundJob, isBackgroundMoveBlocked } from './transcription/jobs/background-job.ts';
import { createRecordingNeeds } from './transcription/live-recording.ts';
import { transcription } from './transcription/room.ts';
import { savedTranscriptHandlers } from './transcription/saved-transcripts.ts';
import { transfers } from './transfers/room.ts';
import { wiki } from './wiki/room.ts';

/**
 * Wires up first and starts afterwards. Down to the list of rooms it builds the parts and hands
 * over callbacks, some of which name constants declared further down; these may run only once that
 * declaration has been reached, else JavaScript throws a ReferenceError. From the settings on, the
 * steps go in order, and an awaited one that fails rejects the whole call, so that nothing after
 * it runs.
 */
export async function startApp(program: DesktopProcess, windows: StartedWindows): Promise<void> {
  const shell = createShell(program, windows);
  const { desktop, shutdown } = shell;
  /** The questions of rooms that know no window: they stay in front of the main one, once it is there. */
  const dialogs: Pick<Dialogs, 'messageBox'> = {
    // Puts the same question again, by calling itself, when its parent window was destroyed
    // meanwhile and the program isn't quitting; each round looks up the main window afresh. During
    // a quit, or when there was no parent, the first result counts.
    async messageBox(options) {
      const parent = shell.mainWindow.get();
      const pressed = await desktop.dialogs.messageBox({ ...options, ...(parent && { parent }) });
      // A window that ended by itself took the question along, and nobody has answered it.
      return parent?.isDestroyed() && !isQuitting() ? dialogs.messageBox(options) : pressed;
    },
  };
  /** Whom the notes ask when they are damaged, and how a copy gets into their place. */
  const care = {
    dialogs,
    language: () => getSupportedUserLanguage(program),
    restart: () => restartApp(program),
  };
  const syncServices = new SyncServices({
    program,
    dialogs,
    openPath: (folder) => desktop.system.openPath(folder),
    appVersion: program.version,
    ...(program.isPackaged && { packagedResources: program.paths.resources }),
    care,
    selectedAccountId,
    // `teams` needs the services and the services need `teams`. The callback closes this circle by
    // reading `teams` only when access is refreshed; if the constructor called it right away, it
    // would fail.
    extend: (accountId) => ({ onAccessRefresh: () => teams.refreshAccess(accountId) }),
  });
  const teams = teamspaces(syncServices, { ...liveRecording, isBackgroundMoveBlocked });
  // Has to stand before `accounts(...)`, which takes `openStore`, `handlers` and `isMoving` from
  // it at once and not through a callback.
  const moves = transfers({ sync: syncServices, flushWindows: shell.flushPendingSaves, endShares });
  const signedIn = accounts({
    ...liveRecording,
    care,
    openNotes: (place) => syncServices.open(place),
    prepareNotes: moves.openStore,
    transfers: moves.handlers,
    removal: {
      backend: currentBackendFingerprint,
      isPersonalSynced: arePersonalNotesSynced,
      isMoving: moves.isMoving,
      // `signedIn` is itself one of the rooms, so the list can't exist before it. It is therefore
      // read at the time of the removal, as `endLongWork` below does when it is called.
      removeAccountData: (accountId) => removeAccountData(rooms, accountId),
    },
    // The main window is fetched at the time of the call, because there may be none yet while the
    // rooms are being joined.
    settleTexts: (accountId) => settleTexts('signOut', program, desktop, shell.mainWindow.get(), accountId),
    cancelAutomaticSummaries,
    endLongWork: (accountId) => endLongWork(rooms, accountId),
    finishWriting: closeAccountMeetingNotes,
  });
  /** Lowest first: a room uses those above its line. */
  const rooms: readonly Room[] = [
    foundation,
    database(care),
    telemetry,
    signedIn,
    notes({
      openDocuments,
      generateTitle,
      recognizeSlideImagePages,
      streamSummary: streamNoteSummary,
      dismissSummaryNotification,
      endShares,
    }),
    documents(getAutoFill),
    audio({
      openDocuments,
      // Checks the mode at each call, so a later change of it counts. It hands back the starting
      // function without calling it, or undefined when transcription is left to the cloud alone.
      speechRecognition: () => (isCloudTranscriptionOnly() ? undefined : startSpeechRecognition),
    }),
    models,
    speech({
      // Live automations belong to a room further down the list, which speech may not use by
      // itself; so they are added here.
      createRecordingNeeds: (given) => createRecordingNeeds(given, liveAutomations),
      savedTranscripts: savedTranscriptHandlers,
      // Both are told to end without one waiting for the other. The promise is fulfilled when both
      // have ended, and rejects at the first failure, while the other still goes on.
      endTranscriptions: () => Promise.all([endBackgroundJob(), stopTranscriptGapFill()]),
    }),
    noteAi(shell.recordingChip),
    transcription,
    sync(syncServices),
    teams,
    moves,
    chat(marketplaces),
    study,
    extensions({
      windowPlaces: { place: placeWindow, keep: keepWindowState },
      endShares,
    }),
    sharing,
    automations,
    wiki,
    calendar,
    shellRoom(shell),
  ];

  // Stands before the first `await`, so the means to clean up are handed over even when the start
  // stops halfway.
  cleanUpBeforeQuit(program, {
    shutdown,
    flushAnalytics: shutdownPostHog,
    closeDesktop: () => desktop.close(),
  });
  // All of this happens while the browser starts.
  markSupportStartupStage('settings');
  // Needs the shell's secrets, hence a finished shell. An error thrown here or in the two calls
  // below still falls under the stage 'settings', the last one marked.
  settingsStorage.open(program.userData(), shell.secrets);
  registerStorageNamespaces(program, rooms);
  startTelemetry(program);
  markSupportStartupStage('database');
  await openNotes(shell);
  markSupportStartupStage('accounts');
  // Not the imported `openNotes` awaited above, nor the callback of that name given to `accounts`,
  // which opens a single place. What this one returns is the `accounts` that the rooms get in
  // their core.
  const everybodysNotes = await signedIn.openNotes(shell);
  markSupportStartupStage('window');
  // There is no core before the accounts' notes are open. What takes only the list of rooms, such
  // as `endLongWork`, doesn't depend on it.
  const core: Core = { ...shell, accounts: everybodysNotes };
  // Awaited before the first window is shown, so a room that fails to open ends the start without
  // `showFirstWindow` being called.
  await openRooms(rooms, core);
  await showFirstWindow(shell);
  startBesideWindow(rooms, core);
  // Not awaited: the start counts as finished while the stores are still being tended, and
  // `tendStores` decides when the left work is taken up.
  void everybodysNotes.tendStores(() => finishLeftWork(rooms, core));
}
