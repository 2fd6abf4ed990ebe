/*
 * Keeps one tray item in step with the settings, the calendar and the recording state. A timer and
 * several subscriptions all end in `look()`, which queues one pass of `#settle`; that pass
 * creates, refreshes or destroys the item. Whatever the user picks in the menu comes back through
 * the callback given to `setMenu` and is carried out by `#choose`. `stop()` ends the subscriptions
 * and runs a last pass that removes the item.
 */
import path from 'node:path';
import type { CalendarEventNote } from '#bridge/contract/lecture-notes.ts';
import { getCalendarService } from '#main/calendar/google/google-calendar-service.ts';
import { formatMenuBarMeeting } from '#main/calendar/google/menu-bar-meeting.ts';
import type { App, MainWindow } from '#main/foundation/app.ts';
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { getRecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import { startNewRecording, stopRecording } from '#main/speech/recording/recording-requests.ts';
import type { Desktop, DesktopProcess, Tray } from '#platform/desktop/desktop.ts';
import { trayMenuLabels } from '#resources/texts/tray-menu.ts';
import { getListedEvents } from '#shared/calendar/calendar-snapshot.ts';
import { firstSupportedLanguage } from '#shared/ui-language.ts';
import { askToQuit } from '../process/ask-to-quit.ts';
import { buildTrayMenuTemplate, chosenMeeting, type TrayChoice } from './menu.ts';
import { isTrayWanted } from './visibility.ts';

/** Meetings end, and tomorrow's become today's, without anybody telling. */
const REFRESH_MS = 60_000;
/** Panels that are restarted are back within it. */
const PANEL_PATIENCE_MS = 10_000;

/**
 * A change of one of these triggers a look at once. A setting that newly affects the item belongs
 * here too, or its change shows only at the next timed refresh.
 */
const OWN_SETTINGS = [
  'trayEnabled',
  'recordingShortcut',
  'quickTranscribe',
  'menuBarMeetingEnabled',
  'language',
] as const;

/** Keeps Orvo in the tray as long as the settings ask for it and the desktop has one. */
export class TrayKeeper {
  readonly #program: DesktopProcess;
  readonly #desktop: Desktop;
  readonly #mainWindow: MainWindow;
  readonly #stops: (() => void)[];
  #tray: Tray | null = null;
  #shownMenu = '';
  #isStopped = false;
  #lossTimer: NodeJS.Timeout | undefined;
  /** One look after the other: two at once would make two items. */
  #looking: Promise<void> = Promise.resolve();

  constructor({ program, desktop, mainWindow }: Pick<App, 'program' | 'desktop' | 'mainWindow'>) {
    this.#program = program;
    this.#desktop = desktop;
    this.#mainWindow = mainWindow;
    const look = () => void this.look();
    const timer = setInterval(look, REFRESH_MS);
    // Each entry undoes one subscription, and `stop()` runs them all; a new subscription has to
    // leave its undo function here.
    this.#stops = [
      () => clearInterval(timer),
      desktop.tray.onAvailableChanged(look),
      getRecordingOrchestrator().onStatusChanged(look),
      getCalendarService().onSnapshotChanged(look),
      settingsStorage.watch('settings', OWN_SETTINGS, look),
    ];
  }

  isShown(): boolean {
    return this.#tray !== null;
  }

  /** Makes, refreshes or removes the item, as it should be now. */
  look(): Promise<void> {
    // The catch sits inside the chain, so a failed pass is logged and the next one still runs.
    // Without it one rejection would make every later `then` skip `#settle`.
    this.#looking = this.#looking
      .then(() => this.#settle())
      .catch((error) => console.error('[Tray] The tray could not be brought up to date:', error));
    return this.#looking;
  }

  async stop(): Promise<void> {
    // Set before the last look, so that this pass takes the removing branch. Because passes are
    // queued, an item still being created is finished first and then destroyed.
    this.#isStopped = true;
    clearTimeout(this.#lossTimer);
    for (const stop of this.#stops) stop();
    await this.look();
  }

  async #settle(): Promise<void> {
    if (this.#isStopped || !isTrayWanted(this.#program.platform)) {
      const tray = this.#tray;
      if (!tray) return;
      // Forgotten before it is destroyed: an `onLost` call caused by the destruction then no
      // longer matches `#tray` and is ignored.
      this.#noteLoss();
      await tray.destroy();
      return;
    }
    // An existing item is kept. If creation yields null, `#tray` stays null and the next look
    // tries again.
    this.#tray ??= await this.#createTray();
    if (this.#tray) await this.#refresh(this.#tray);
  }

  async #createTray(): Promise<Tray | null> {
    const { platform, paths, isPackaged } = this.#program;
    const file = platform === 'win32' ? 'icon.ico' : 'icon.png';
    const tray = await this.#desktop.tray.create({
      icon: path.join(paths.resources, 'icons', 'tray_icon', file),
      toolTip: isPackaged ? 'Orvo' : 'Orvo (dev)',
    });
    // A new item has no menu yet, so it must get one even if the items equal those last shown.
    this.#shownMenu = '';
    tray?.onActivated(() => void this.#mainWindow.showOrCreate());
    tray?.onLost(() => {
      if (this.#tray === tray) this.#noteLoss();
    });
    return tray;
  }

  /** Whoever has closed the window counts on the tray: without one the window comes back by itself. */
  #noteLoss(): void {
    this.#tray = null;
    if (this.#isStopped) return;
    clearTimeout(this.#lossTimer);
    this.#lossTimer = setTimeout(() => {
      const window = this.#mainWindow.get();
      // The timer isn't cancelled when a new item appears; instead the state is checked again
      // here, after the wait.
      if (!this.#tray && window && !window.isVisible()) void window.showWithoutFocus();
    }, PANEL_PATIENCE_MS);
  }

  async #refresh(tray: Tray): Promise<void> {
    const now = new Date();
    const snapshot = getCalendarService().peekSnapshot();
    const isMac = this.#program.platform === 'darwin';
    const systemLanguages = this.#program.preferredLanguages();
    const { enabled, shortcut } = settingsStorage.get('settings', 'recordingShortcut');
    const events = getListedEvents(snapshot, now.getTime());
    const items = buildTrayMenuTemplate({
      isRecording: getRecordingOrchestrator().isLifecycleActive,
      shortcut: enabled ? shortcut : null,
      events,
      now,
      labels: trayMenuLabels(firstSupportedLanguage(systemLanguages)),
      locale: systemLanguages[0] ?? this.#program.locale(),
      isMac,
    });
    // A menu that is set anew closes under the user's pointer.
    const menu = JSON.stringify([items, events]);
    // `events` count in the comparison because the callback below holds on to them: if an event
    // changes but the items look the same, an old callback would still hand out the old event.
    if (menu !== this.#shownMenu) {
      await tray.setMenu(items, (choice) => {
        this.#choose(choice, chosenMeeting(choice, events)).catch((error) =>
          console.error(`[Tray] "${choice}" failed:`, error),
        );
      });
      // Remembered only after `setMenu` succeeded, so a failure is tried again at the next look.
      this.#shownMenu = menu;
    }
    if (isMac) {
      const showsMeeting = settingsStorage.get('settings', 'menuBarMeetingEnabled');
      const language = getSupportedUserLanguage(this.#program);
      await tray.setTitle(showsMeeting ? formatMenuBarMeeting(snapshot, now, language) : '');
    }
  }

  async #choose(choice: string, meeting: CalendarEventNote | undefined): Promise<void> {
    if (meeting) {
      await this.#mainWindow.showOrCreate();
      this.#mainWindow.tell('app:openCalendarEvent', meeting);
      return;
    }
    switch (choice as TrayChoice) {
      case 'record':
        // Asked at the moment of the choice, since recording may have started or ended after the
        // menu was built.
        return getRecordingOrchestrator().isLifecycleActive
          ? stopRecording('tray')
          : startNewRecording('tray');
      case 'newNote':
        await this.#mainWindow.showOrCreate();
        this.#mainWindow.tell('app:newNote', undefined);
        return;
      case 'open':
        await this.#mainWindow.showOrCreate();
        return;
      case 'quit':
        await askToQuit(this.#program, this.#desktop, this.#mainWindow.get());
    }
  }
}
