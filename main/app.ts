/**
 * The program: makes every service, hands it what it needs, and keeps the list that shut-down walks. A new service
 * gets its line in one of the functions below; what only it needs stays in its own room.
 */
import path from 'node:path';
import type { OpenPages } from '#bridge/server/events.ts';
import { expectFailures } from '#bridge/server/registry.ts';
import { createAudioSystem } from '#platform/audio/linux/adapter.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import type { Secrets } from '#platform/secrets/secrets.ts';
import { setupAccountHandlers } from './accounts/account-operations.ts';
import { setupAuthHandlers } from './accounts/sign-in/auth-operations.ts';
import { type AccountAuthServices, AuthService } from './accounts/sign-in/auth-service.ts';
import { initializeAccountAuth, startAccounts } from './accounts/start-accounts.ts';
import type { AccountSyncService } from './accounts/stores/account-sync-service.ts';
import { setupTeamspaceHandlers } from './accounts/teamspace-operations.ts';
import { connectAudioSystem } from './audio/capture/audio-system.ts';
import { setupSystemAudioHandlers } from './audio/capture/device-operations.ts';
import { setupRecordingHandlers } from './audio/files/recording-file-operations.ts';
import { setupScreenRecordingHandlers } from './audio/videos/screen-recording-operations.ts';
import { calendar } from './calendar/room.ts';
import type { CareOptions } from './database/copies/care.ts';
import { StartRefusedError } from './database/copies/damage.ts';
import { startDatabase } from './database/database.ts';
import { configureRecordingPlayback } from './database/recording-playback.ts';
import { getStartupFailureDialogCopy } from './database/start/start-dialog.ts';
import { captureDataStore } from './database/store/swappable-data-store.ts';
import { setupMeetingNotesHandlers } from './documents/operations.ts';
import {
  closeAccountMeetingNotes,
  flushAllMeetingNotesServices,
  getMeetingNotesService,
  openDocuments,
  startClosingIdleDocuments,
} from './documents/registry.ts';
import { extensions } from './extensions/room.ts';
import type { App } from './foundation/app.ts';
import { joinSystemNetwork } from './foundation/network/network-fetch.ts';
import { isAppQuitting } from './foundation/process/quitting.ts';
import { Shutdown } from './foundation/process/shutdown.ts';
import type { Core, Room, Service } from './foundation/room.ts';
import { getAuthStartupDialogCopy } from './foundation/settings/dialog-copies.ts';
import { getSupportedUserLanguage } from './foundation/settings/language.ts';
import { settingsStorage } from './foundation/settings/store.ts';
import { ShortcutPause } from './foundation/shortcut-pause.ts';
import { setupAgentHandlers } from './models/agent-operations.ts';
import { modelCatalogService } from './models/catalog/model-catalog-service.ts';
import { connectClaude } from './models/claude/connection.ts';
import { initializeClaudeIntegration } from './models/claude/status.ts';
import { setGatewayClientVersion } from './models/cloud/gateway.ts';
import { disposeCodexServer } from './models/codex/app-server.ts';
import { initializeCodexIntegration } from './models/codex/status.ts';
import { ModelManager } from './models/downloads/model-manager.ts';
import { setupModelDownloadHandlers } from './models/downloads/operations.ts';
import { isExpectedAiUserActionError } from './models/failures/ai-error.ts';
import { setupLanguageModelHandlers } from './models/language-model-operations.ts';
import { llamaWorkerService } from './models/local/worker-service.ts';
import { getAutoFill } from './note-ai/meeting-notes/auto-fill.ts';
import { setupNoteAiHandlers, streamNoteSummary } from './note-ai/operations.ts';
import { recognizeSlideImagePages } from './note-ai/slide-text/slide-text-recognition.ts';
import { cancelAutomaticSummaries } from './note-ai/summaries/auto-summary.ts';
import { abortSummaries, summaries } from './note-ai/summaries/note-summary.ts';
import { SummaryNotifications } from './note-ai/summaries/summary-notifications.ts';
import { forgetOldSummaryResults } from './note-ai/summaries/summary-recovery.ts';
import { generateTitle } from './note-ai/titles/title-generation.ts';
import {
  normalizeNoteMemosAndReport,
  scheduleNoteMemoNormalization,
  stopNoteMemoNormalization,
} from './notes/components/memo-normalization.ts';
import { connectSystemTrash } from './notes/files/file-disposal.ts';
import { removeUnrecordedFiles } from './notes/files/stored-files.ts';
import { readFirstNotes, serveFirstNotes } from './notes/library/sidebar-operations.ts';
import { registerEditorMediaProtocol } from './notes/media/media-route.ts';
import { setupNoteOperations } from './notes/operations.ts';
import { finishAnnotatedPdfUploads } from './notes/slides/annotated-pdf.ts';
import { servePdfToolkit } from './notes/slides/pdf-toolkit.ts';
import { removeEntriesOfLivingNotes } from './notes/trash/note-trash-restore.ts';
import { deleteSharesOfNotes } from './sharing/note-shares.ts';
import { setupActionHandlers } from './shell/action-operations.ts';
import { getNotificationService, startAnnouncements } from './shell/announcements/notification-service.ts';
import { setupNotificationHandlers } from './shell/announcements/operations.ts';
import { setupAppHandlers } from './shell/app-operations.ts';
import { DeepLinkService, registerOwnScheme } from './shell/links/deep-links.ts';
import { createLinkOpener } from './shell/links/external-links.ts';
import { installApplicationMenu } from './shell/menus/application-menu.ts';
import { setupContextMenuHandlers } from './shell/menus/context-menus.ts';
import { offerTextMenu } from './shell/menus/text-menu.ts';
import { askToQuit, settleTexts } from './shell/process/ask-to-quit.ts';
import { cleanUpBeforeQuit } from './shell/process/quit.ts';
import { restartApp } from './shell/process/restart.ts';
import { answerSecondLaunches } from './shell/process/second-launch.ts';
import { markSupportStartupStage, reportSupportStartupFailure } from './shell/process/startup-failure.ts';
import { surviveUncaughtErrors } from './shell/process/uncaught-errors.ts';
import {
  RecordingChipService,
  setupRecordingChipHandlers,
} from './shell/recording-chip/recording-chip-service.ts';
import { registerStorageNamespaces } from './shell/settings/namespaces.ts';
import { setupStorageHandlers } from './shell/settings/operations.ts';
import { setupShortcutHandlers } from './shell/shortcuts/operations.ts';
import { startRecordingShortcut } from './shell/shortcuts/recording-shortcut.ts';
import { toggleRecordingFromShortcut } from './shell/shortcuts/recording-toggle.ts';
import { setupSupportLogHandlers } from './shell/support-logs/operations.ts';
import { TrayKeeper } from './shell/tray/tray.ts';
import { type AppUpdater, createAppUpdater } from './shell/updates/app-updater.ts';
import { setupUpdateHandlers } from './shell/updates/operations.ts';
import { followThemeSetting } from './shell/windows/appearance.ts';
import { InterfaceWindows } from './shell/windows/interface-windows.ts';
import {
  bindMainWindow,
  MainWindowKeeper,
  shouldQuitWhenAllWindowsClosed,
} from './shell/windows/main-window.ts';
import { flushRendererPendingSaves } from './shell/windows/pending-saves.ts';
import type { StartedWindows } from './shell/windows/start-windows.ts';
import { resolveSttSessionSentinel } from './speech/pipeline/pipeline-safety.ts';
import { setupLiveRecordingHandlers } from './speech/recording/operations.ts';
import {
  getRecordingOrchestrator,
  RecordingOrchestrator,
  setRecordingOrchestrator,
} from './speech/recording/recording-orchestrator.ts';
import { setupSpeakerProfileHandlers } from './speech/speakers/operations.ts';
import { startSpeech, startSpeechRecognition } from './speech/start-speech.ts';
import { isCloudTranscriptionOnly } from './speech/transcription-mode.ts';
import { study } from './study/room.ts';
import { relayLocalStoreWrites } from './sync/store-changes.ts';
import { captureError, recordStartupIncident } from './telemetry/error-reports.ts';
import { ExpectedNetworkFailureError } from './telemetry/failure-reports.ts';
import { setupAnalyticsHandlers } from './telemetry/operations.ts';
import { shutdownPostHog } from './telemetry/posthog.ts';
import { loadTelemetry, startTelemetry } from './telemetry/start-telemetry.ts';
import { setupSpeechInputHandlers } from './transcription/dictation/speech-input-operations.ts';
import {
  configureTranscriptGapFill,
  forgetSignInWaits,
  interruptTranscriptGapFill,
  setupTranscriptGapHandlers,
  stopTranscriptGapFill,
} from './transcription/gaps/gap-requests.ts';
import {
  endBackgroundJob,
  isBackgroundJobActive,
  onBackgroundJobEnded,
} from './transcription/jobs/background-job.ts';
import { setupKeywordHandlers } from './transcription/keyword-operations.ts';
import { setupInstagramHandlers, setupYoutubeHandlers } from './transcription/links/operations.ts';
import { createRecordingNeeds } from './transcription/live-recording.ts';
import { setupMigrationHandlers } from './transcription/migration/operations.ts';
import {
  savedTranscriptHandlers,
  setupBackgroundTranscriptionHandlers,
} from './transcription/saved-transcripts.ts';

const rooms: readonly Room[] = [calendar, extensions, study];

/** What is made before anything else, and used by everything in the shell. */
interface Running extends App {
  readonly mainWindow: MainWindowKeeper;
  readonly links: DeepLinkService;
  readonly pages: OpenPages;
  readonly updater: AppUpdater;
  readonly shortcutPause: ShortcutPause;
  /** `shutdown.add('tray', () => …)`: the clean-up runs when its turn comes. */
  readonly shutdown: Shutdown;
}

export async function startApp(program: DesktopProcess, windows: StartedWindows): Promise<void> {
  const app = assemble(program, windows);
  const { desktop, shutdown } = app;
  cleanUpBeforeQuit(program, {
    shutdown,
    flushAnalytics: shutdownPostHog,
    closeDesktop: () => desktop.close(),
  });

  // All of this happens while the browser starts.
  markSupportStartupStage('settings');
  const secrets = createSecrets(program.userData());
  settingsStorage.open(program.userData(), secrets);
  registerStorageNamespaces(program, rooms);
  startTelemetry(program);
  markSupportStartupStage('database');
  await openNotes(app);
  shutdown.add('annotatedPdfs', finishAnnotatedPdfUploads);
  markSupportStartupStage('accounts');
  const recorder = new RecordingOrchestrator(createRecordingNeeds(desktop));
  setRecordingOrchestrator(recorder);
  const accounts = await openSignIns(app, secrets);
  const recordingAccount = () => (recorder.isLifecycleActive ? recorder.getSessionAccountId() : undefined);
  const notes = await startAccounts(accounts, {
    flushWindows: app.flushPendingSaves,
    recordingAccount,
    async endLongWork(accountId) {
      abortSummaries(accountId);
      await Promise.all([
        endBackgroundJob(accountId),
        ...rooms.map(async (room) => room.endLongWork?.(accountId)),
      ]);
    },
    finishWriting: closeAccountMeetingNotes,
    onSelectionChanged: () => void interruptTranscriptGapFill(),
    care: notesCare(app),
  });
  configureTranscriptGapFill({
    selectedAccountId: () => notes.selectedUserId,
    runSelected: (work) => notes.runSelected(work),
    isRecording: () => recorder.isRecording,
    isOnline: () => desktop.system.isOnline(),
  });
  shutdown.add('sync', () => notes.close());
  relayLocalStoreWrites((accountId) => {
    const followChange = () => {
      scheduleNoteMemoNormalization({ shouldSkipNote: openDocuments.hasSession });
      getMeetingNotesService().onStoredNoteComponentsChanged();
    };
    // A store that is closing is looked after when it opens again.
    notes.run(accountId, followChange).catch(() => {});
  });
  shutdown.add('notetaker', startClosingIdleDocuments());
  shutdown.add('notetaker', flushAllMeetingNotesServices);
  shutdown.add('sync', stopNoteMemoNormalization);

  configureRecordingPlayback({
    run: (work) => notes.runSelected(work),
    selected: () => notes.selectedUserId,
  });
  setGatewayClientVersion(program.version);
  connectClaude({ folder: program.userData(), secrets, openExternal: app.openExternal });
  const models = ModelManager.open({
    modelsDirectory: path.join(program.userData(), 'models'),
    resourcesDirectory: program.paths.resources,
  });
  shutdown.add('localModel', () => llamaWorkerService.stopLlamaWorker());
  const speech = startSpeech({ models, appVersion: program.version, isAppQuitting });
  // Read before a new recording leaves its own.
  const killed = resolveSttSessionSentinel();
  shutdown.add('transcription', async () => {
    await Promise.all([recorder.finishForQuit(), endBackgroundJob(), stopTranscriptGapFill()]);
    await speech.closePipeline();
  });

  markSupportStartupStage('window');
  connectAudioSystem(createAudioSystem(isCloudTranscriptionOnly() ? undefined : startSpeechRecognition));
  const core: Core = { ...app, accounts: notes };
  for (const room of rooms) room.operations?.(core);
  registerOperations(app);
  registerAccountOperations(app, { accounts, notes, recorder });
  registerEditorMediaProtocol(windows.bridge);
  servePdfToolkit(windows.bridge);
  const meetingVideos = setupScreenRecordingHandlers(desktop);
  shutdown.add('transcription', () => meetingVideos.close());
  connectSystemTrash((path) => desktop.system.moveToTrash(path));
  serveFirstNotes(windows.bridge, desktop.windows.mayBeBusy, () => notes.runSelected(readFirstNotes));
  await startRoomServices('beforeWindow', core);
  await openMainWindow(app);
  await startServices(app);
  await startRoomServices('withWindow', core);
  void models.removeLeftDownloads();
  void notes.tendStores(() => finishWhatWasLeft(app, meetingVideos));
  if (killed) await recorder.recover(killed, (accountId, work) => notes.run(accountId, work));
  await startRoomServices('whenIdle', core);
}

function assemble(program: DesktopProcess, { desktop, bridge }: StartedWindows): Running {
  const openExternal = createLinkOpener({ program, desktop, findSlackTeam: async () => null });
  const windows = new InterfaceWindows({ program, desktop, bridge, openExternal });
  const openWindow: App['openWindow'] = (options) => windows.open(options);
  const mainWindow = new MainWindowKeeper({
    program,
    desktop,
    openWindow,
    pages: bridge.pages,
    reportStartupFailure: () => reportSupportStartupFailure({ program, desktop }),
  });
  bindMainWindow(mainWindow);
  const links = new DeepLinkService(mainWindow);
  return {
    program,
    desktop,
    pages: bridge.pages,
    shutdown: new Shutdown(),
    openExternal,
    openWindow,
    windowOf: (sender) => windows.of(sender),
    mainWindow,
    links,
    updater: createAppUpdater(program),
    shortcutPause: new ShortcutPause(desktop.shortcuts),
    onDeepLink: (listener) => links.subscribe(listener),
    flushPendingSaves: () => flushRendererPendingSaves(desktop.windows.all()),
  };
}

/** Whom the notes ask, and how a copy gets into their place. */
const notesCare = ({ program, desktop }: Pick<App, 'program' | 'desktop'>): CareOptions => ({
  dialogs: desktop.dialogs,
  language: () => getSupportedUserLanguage(program),
  restart: () => restartApp(program),
});

async function openNotes({ program, desktop, shutdown }: Running): Promise<void> {
  const language = () => getSupportedUserLanguage(program);
  try {
    const closeDatabase = await startDatabase({
      process: program,
      desktop,
      language,
      reportFatal: captureError,
    });
    shutdown.add('database', async () => {
      await closeDatabase();
      console.log('Database closed successfully');
    });
  } catch (error) {
    if (error instanceof StartRefusedError) program.exit(0);
    recordStartupIncident('[Startup] The notes could not be opened:', error);
    const copy = getStartupFailureDialogCopy(error, 'generic', language());
    await reportSupportStartupFailure({ program, desktop }, copy);
    program.exit(1);
  }
}

/** Asks again for as long as the user wants: sessions that can't be unsealed now must not be lost. */
async function openSignIns({ program, desktop }: Running, secrets: Secrets): Promise<AccountAuthServices> {
  for (;;) {
    try {
      return initializeAccountAuth({ folder: program.userData(), secrets });
    } catch (error) {
      recordStartupIncident('[Startup] The sign-ins could not be opened:', error);
      const { title, message, detail, retry, close } = getAuthStartupDialogCopy(program);
      const buttons = [retry, close];
      const dialog = {
        kind: 'error',
        title,
        message,
        detail,
        buttons,
        defaultButton: 0,
        cancelButton: 1,
      } as const;
      if ((await desktop.dialogs.messageBox(dialog)) !== 0) program.exit(1);
    }
  }
}

interface SignedIn {
  readonly accounts: AccountAuthServices;
  readonly notes: AccountSyncService;
  readonly recorder: RecordingOrchestrator;
}

function registerAccountOperations(app: Running, { accounts, notes, recorder }: SignedIn): void {
  const isRecordingActive = () => recorder.isLifecycleActive;
  const recordingAccount = () => recorder.getSessionAccountId();
  setupAccountHandlers(accounts, notes, { isRecordingActive, recordingAccount });
  const auth = new AuthService();
  app.mainWindow.onCreated(() => {
    const refresh = () =>
      auth
        .refreshUserIfStale()
        .catch((error) => console.error('[Accounts] The profile stays as it was:', error));
    app.mainWindow.get()?.on('focused', () => void refresh());
  });
  setupAuthHandlers(auth, notes, {
    isRecordingActive,
    onRecordingEnded: (listener) =>
      recorder.onStatusChanged(() => {
        if (!recorder.isLifecycleActive) listener();
      }),
    flushWindows: app.flushPendingSaves,
    settleTexts: (accountId) => settleTexts('signOut', app.program, app.desktop, accountId),
    cancelAutomaticSummaries,
    openExternal: app.openExternal,
  });
}

/** As many as can be read before the notice goes. */
function nameFiles(names: readonly string[]): string {
  const others = names.length - 3;
  return names.slice(0, 3).join(', ') + (others > 0 ? ` (+${others})` : '');
}

/** What a crash has left half done in the notes of one account. */
async function finishWhatWasLeft(
  { program, mainWindow }: Running,
  films: { finishLeftFilms(): Promise<void> },
): Promise<void> {
  const { finishInterruptedRecordings } = await import('./audio/files/interrupted-recordings.ts');
  const { finishInterruptedImports } = await import('./transcription/imports/interrupted-import.ts');
  const steps = [
    forgetSignInWaits,
    () => normalizeNoteMemosAndReport(captureDataStore(), 'store_open'),
    removeUnrecordedFiles,
    removeEntriesOfLivingNotes,
    () => forgetOldSummaryResults(captureDataStore()),
    finishInterruptedRecordings,
    async () => {
      const names = await finishInterruptedImports();
      if (names.length === 0) return;
      const { troubleTexts } = await import('#resources/texts/trouble.ts');
      const { interruptedImport } = troubleTexts[getSupportedUserLanguage(program)];
      const notice = interruptedImport.replace('{{name}}', () => nameFiles(names));
      mainWindow.tell('app:notice', notice);
    },
    // They are joined to the sound of their recordings.
    () => films.finishLeftFilms(),
  ];
  for (const finish of steps) {
    try {
      await finish();
    } catch (error) {
      console.error('[Startup] Something that was left half done stays so:', error);
    }
  }
}

/** Everything that windows can ask for; each room registers its own. */
function registerOperations(app: Running): void {
  expectFailures((error) => error instanceof ExpectedNetworkFailureError);
  expectFailures(isExpectedAiUserActionError);
  setupActionHandlers(app);
  setupAgentHandlers();
  setupAnalyticsHandlers();
  setupAppHandlers({ ...app, signalReady: (sender) => app.mainWindow.signalReady(sender) });
  setupTeamspaceHandlers();
  setupContextMenuHandlers(app);
  setupLanguageModelHandlers();
  setupModelDownloadHandlers(app);
  setupKeywordHandlers(app);
  setupMeetingNotesHandlers(getAutoFill);
  setupNotificationHandlers();
  setupLiveRecordingHandlers(getRecordingOrchestrator(), savedTranscriptHandlers);
  setupBackgroundTranscriptionHandlers();
  setupYoutubeHandlers();
  setupInstagramHandlers(app);
  setupMigrationHandlers(app);
  setupSpeakerProfileHandlers();
  setupSpeechInputHandlers();
  setupShortcutHandlers(app);
  setupStorageHandlers();
  setupTranscriptGapHandlers();
  setupSupportLogHandlers(app);
  const notifications = tellOfSummaries(app);
  setupNoteAiHandlers();
  setupNoteOperations({
    ...app,
    openDocuments,
    generateTitle,
    recognizeSlideImagePages,
    streamSummary: streamNoteSummary,
    dismissSummaryNotification: (noteId) => notifications.dismiss(noteId),
    deleteSharesOfNotes,
  });
  setupRecordingChipHandlers();
  setupRecordingHandlers({ ...app, openDocuments });
  setupSystemAudioHandlers(app);
  setupUpdateHandlers(app.updater);
}

function tellOfSummaries({ program, desktop, mainWindow, shutdown }: Running): SummaryNotifications {
  const chip = new RecordingChipService(mainWindow);
  const notifications = new SummaryNotifications({
    program,
    desktop,
    isMainWindowInFront: () => chip.isMainWindowInFront(),
    openNote: (noteId, accountId) => chip.openNote(noteId, accountId),
  });
  summaries.on('saved', (noteId) => {
    notifications
      .notifySummaryDone(noteId)
      .catch((error) => console.warn('[Summary] The notification was not shown:', error));
  });
  shutdown.add('notetaker', () => {
    cancelAutomaticSummaries();
    abortSummaries();
  });
  return notifications;
}

async function openMainWindow(app: Running): Promise<void> {
  const { program, desktop, mainWindow, links, shutdown } = app;
  shutdown.add('pendingSaves', async () => {
    await app.flushPendingSaves();
    // What is typed from now on would be lost without a word.
    await Promise.all(desktop.windows.all().map((window) => window.hide()));
  });
  desktop.windows.onAllClosed(() => {
    if (shouldQuitWhenAllWindowsClosed(program.platform, true)) program.quit();
  });
  answerSecondLaunches(app, (url) => links.handleDeepLink(url));
  links.checkLaunchDeepLink();
  followThemeSetting(desktop.windows);
  offerTextMenu(program, desktop);
  // Before the first key: Ctrl+Q would be the browser's own, and only close the window.
  await installApplicationMenu(program, desktop);
  await mainWindow.showOrCreate();
  await mainWindow.whenShown();
}

/** What works beside the main window. One that fails is missed, but stops neither the others nor the program. */
const services: Record<string, (app: Running) => unknown> = {
  strayErrors: surviveUncaughtErrors,
  // The first note that is opened needs what takes longest to load.
  liveDocuments: () => import('./documents/collab-session.ts'),
  async tray(app) {
    const tray = new TrayKeeper(app);
    // Without a tray a job goes on behind the closed window, and Orvo ends with it.
    app.mainWindow.setTrayState(() => tray.isShown() || isBackgroundJobActive());
    onBackgroundJobEnded(() => {
      const windows = app.desktop.windows.all();
      const isWithinReach =
        tray.isShown() || windows.some((window) => window.isVisible() || window.isMinimised());
      if (!isWithinReach && !isAppQuitting()) void askToQuit(app.program, app.desktop);
    });
    app.shutdown.add('tray', () => tray.stop());
    await tray.look();
  },
  async dictation({ desktop, shortcutPause, shutdown }) {
    const { startDictation } = await import('./transcription/dictation/start-dictation.ts');
    const dictation = startDictation({ desktop, pause: shortcutPause });
    shutdown.add('dictation', () => dictation.stop());
  },
  recordingShortcut(app) {
    const recordingChip = new RecordingChipService(app.mainWindow);
    const stop = startRecordingShortcut(app.desktop.shortcuts, () => {
      toggleRecordingFromShortcut({ ...app, recordingChip }).catch((error) =>
        console.error('[RecordingShortcut]', error),
      );
    });
    app.shutdown.add('recordingShortcut', stop);
  },
  updates({ updater, shutdown }) {
    shutdown.add('updates', () => updater.stop());
    return updater.start();
  },
  deepLinks: ({ program, desktop }) => void registerOwnScheme(desktop.system, program.isPackaged),
  network: () => void joinSystemNetwork(),
  telemetry: () => void loadTelemetry(),
  languageModels: () => modelCatalogService.initialize(),
  codex({ shutdown }) {
    shutdown.add('codexServer', disposeCodexServer);
    initializeCodexIntegration();
  },
  claude: () => void initializeClaudeIntegration(),
  announcements({ desktop, shutdown }) {
    const service = getNotificationService();
    shutdown.add('announcements', () => service.disconnectWebSocket());
    desktop.system.onResume(() => service.renewWebSocket());
    void startAnnouncements();
  },
  async notesCare({ program, desktop, shutdown }) {
    const { careForNotes } = await import('./database/copies/care.ts');
    const stop = careForNotes(notesCare({ program, desktop }));
    shutdown.add('database', stop);
  },
};

async function startServices(app: Running): Promise<void> {
  for (const [name, start] of Object.entries(services)) {
    try {
      await start(app);
    } catch (error) {
      console.error(`[Startup] ${name} could not be started:`, error);
    }
  }
}

async function startRoomServices(moment: Service['moment'], core: Core): Promise<void> {
  for (const { name, start } of rooms.flatMap(({ services = [] }) =>
    services.filter((service) => service.moment === moment),
  )) {
    try {
      await start(core);
    } catch (error) {
      console.error(`[Startup] ${name} could not be started:`, error);
    }
  }
}
