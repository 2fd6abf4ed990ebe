/*
 * Shows one meeting in a small window that floats above the others without taking the focus.
 * Creating the alert starts its watchdog and asks for the window at once, but the window arrives
 * later, so the alert can be closed before it has one. Whatever ends it goes through `close`,
 * which reports the outcome, destroys the window and tells the owner, once per alert.
 */
import type { Sender } from '#bridge/server/caller.ts';
import type { App, InterfaceWindow } from '#main/foundation/app.ts';
import type { CalendarEvent } from '#shared/calendar/calendar-snapshot.ts';
import {
  ALERT_GIVES_WAY_MS,
  ALERT_HEIGHT,
  ALERT_LANGUAGE_LIST_HEIGHT,
  ALERT_PLACE,
  ALERT_WATCHDOG_MS,
  ALERT_WIDTH,
} from '../constants.ts';
import { type AlertDiagnostic, type MeetingAlertOutcome, reportAlertOutcome } from './alert-outcome.ts';

export interface AlertedMeeting {
  /** Of the program at the microphone; null while the meeting is only announced. */
  processKey: string | null;
  event: CalendarEvent | null;
  /** Where it takes place, for the user. */
  appName: string | null;
  /** The user isn't in the meeting yet: a recording takes them there. */
  opensLink: boolean;
}

interface Needs extends Pick<App, 'program' | 'desktop' | 'openWindow'> {
  /** However it ended. */
  onClosed(): void;
}

/** The small window that offers to record one meeting. */
export class MeetingAlert {
  /**
   * The owner changes its fields while the alert is up, for example when the call begins. The page
   * doesn't follow: its address is put together once, in `#open`.
   */
  readonly meeting: AlertedMeeting;
  readonly #needs: Needs;
  readonly #diagnostic: AlertDiagnostic = {
    createdAtMs: Date.now(),
    rendererReady: false,
    pointerTarget: 'none',
    windowFocused: false,
  };
  #opened: InterfaceWindow | null = null;
  #isClosed = false;
  #watchdog: NodeJS.Timeout | undefined;
  /** Null while the user is at it. */
  #leftAloneSince: number | null = null;

  constructor(meeting: AlertedMeeting, needs: Needs) {
    this.meeting = meeting;
    this.#needs = needs;
    console.log('[MeetingDetection] Showing alert');
    this.hold(false);
    this.#open().catch((error) => {
      console.error('[MeetingDetection] The alert has no window:', error);
      this.close('unexpected_close');
    });
  }

  owns(page: Sender): boolean {
    return this.#opened?.sender === page;
  }

  /** While it is held it stays; then it has its whole time again. */
  hold(isHeld: boolean): void {
    // Letting go twice keeps the first moment but restarts the watchdog: let go at 0 s and at 5 s,
    // it counts as left alone since 0 s, while the watchdog runs from 5 s.
    this.#leftAloneSince = isHeld ? null : (this.#leftAloneSince ?? Date.now());
    clearTimeout(this.#watchdog);
    if (!isHeld) this.#watchdog = setTimeout(() => this.close('watchdog_timeout'), ALERT_WATCHDOG_MS).unref();
  }

  givesWay(): boolean {
    return this.#leftAloneSince !== null && Date.now() - this.#leftAloneSince >= ALERT_GIVES_WAY_MS;
  }

  async setListOpen(isOpen: boolean): Promise<void> {
    const height = ALERT_HEIGHT + (isOpen ? ALERT_LANGUAGE_LIST_HEIGHT : 0);
    await this.#opened?.window.setBounds({ width: ALERT_WIDTH, height });
  }

  reportStage(stage: 'renderer_ready' | `pointer_${'close' | 'confirm' | 'menu'}`): void {
    if (stage === 'renderer_ready') this.#diagnostic.rendererReady = true;
    else this.#diagnostic.pointerTarget = stage.slice('pointer_'.length) as AlertDiagnostic['pointerTarget'];
  }

  close(outcome: MeetingAlertOutcome, isUserAction = false): void {
    // The first outcome counts. Destroying the window below may bring its `closed` event, which
    // calls this again as an unexpected close.
    if (this.#isClosed) return;
    this.#isClosed = true;
    clearTimeout(this.#watchdog);
    reportAlertOutcome(this.#needs.program.platform, this.#diagnostic, outcome, isUserAction);
    // There may be no window yet; then `#open` destroys it as soon as it comes.
    void this.#opened?.window.destroy();
    this.#needs.onClosed();
  }

  async #open(): Promise<void> {
    const { desktop, openWindow } = this.#needs;
    const { event, appName, opensLink } = this.meeting;
    const { workArea } = desktop.displays.primary();
    // Empty values leave their parameter out altogether, so a meeting without a title sends no
    // `event`.
    const query = new URLSearchParams({
      view: 'meeting-alert',
      ...(event?.title && { event: event.title }),
      ...(appName && { app: appName }),
      ...(opensLink && event && { start: event.start }),
    });
    const opened = await openWindow({
      page: `/floating?${query}`,
      title: 'Orvo',
      bounds: {
        x: workArea.x + workArea.width - ALERT_WIDTH - ALERT_PLACE.right,
        y: workArea.y + ALERT_PLACE.top,
        width: ALERT_WIDTH,
        height: ALERT_HEIGHT,
      },
      hidden: true,
      frameless: true,
      transparent: true,
      resizable: false,
      focusable: false,
      skipTaskbar: true,
      allWorkspaces: true,
      alwaysOnTop: 'screen-saver',
    });
    const { window } = opened;
    this.#opened = opened;
    // The alert was closed while the window was being opened, when `close` had nothing to destroy;
    // without this the window would stay behind with no owner.
    if (this.#isClosed) return window.destroy();
    window.on('focused', () => {
      this.#diagnostic.windowFocused = true;
    });
    window.on('closed', () => this.close('unexpected_close'));
    window.on('pageGone', () => this.close('unexpected_close'));
    // It was opened hidden, so that it appears only with its page loaded.
    window.on('loaded', () => void window.showWithoutFocus());
  }
}
