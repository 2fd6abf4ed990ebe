/*
 * Decides what floats on the screen, and where, from the recording's phase, the settings, the main
 * window's focus and the card. Events from all of these lead to #sync, which reads the state
 * afresh and shows or hides accordingly. While something may be shown, the pointer is polled; that
 * opens and closes the preview and tells the card whether it is pointed at. Chip, preview and card
 * take their position from one ChipPlace, so they move together. The card has no window of its
 * own: it borrows the preview's, and many branches depend on whether #card is set.
 */
import type { Sender } from '#bridge/server/caller.ts';
import { safeSend } from '#bridge/server/events.ts';
import type { App, MainWindow } from '#main/foundation/app.ts';
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { getRecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import type { DesktopWindow, Point, PointerPlace, Rectangle } from '#platform/desktop/desktop.ts';
import { microphoneLostNotice } from '#resources/texts/notifications.ts';
import { hideRecordingChipLabel } from '#resources/texts/recording-chip.ts';
import type { Stop } from '#shared/emitter.ts';
import { START_CARD_SHADOW_MARGIN, type StartCardView } from '#shared/recording/floating-windows.ts';
import { ChipPlace } from './chip-place.ts';
import {
  CHIP_SHOW_DELAY_MS,
  POINTER_POLL_MS,
  PREVIEW_HIDE_DELAY_MS,
  PREVIEW_SHOW_DELAY_MS,
} from './constants.ts';
import { FloatingWindow } from './floating-window.ts';
import { MicrophoneReminder } from './microphone-reminder.ts';
import { contains, getRecordingPreviewBounds, getStartCardBounds, grow } from './placement.ts';
import { StartCard, type StartCardRequest } from './start-card.ts';
import { readStartCardSettings } from './start-card-settings.ts';

type Needs = Pick<App, 'program' | 'desktop' | 'mainWindow' | 'openWindow'>;

/**
 * What floats above all programs while the main window isn't in front: the recording chip, the preview of the transcript
 * beside it, and in the preview's window the card that offers a recording.
 */
export class RecordingChipService {
  readonly #needs: Needs;
  readonly #mainWindow: MainWindow;
  readonly #chip: FloatingWindow;
  readonly #preview: FloatingWindow;
  readonly #microphoneReminder = new MicrophoneReminder(() => void this.#remindOfMicrophone());
  /**
   * Empty before start() and after stop(); #sync takes that as the sign to do nothing.
   */
  #stops: Stop[] = [];
  readonly #place: ChipPlace;
  #card: StartCard | null = null;
  #showTimer: NodeJS.Timeout | undefined;
  #pointerTimer: NodeJS.Timeout | undefined;
  #hoverTimer: NodeJS.Timeout | undefined;
  /** Whether the pointer is on the chip, the preview or the card. */
  #isPointedAt = false;
  /** Where the pointer lay when something appeared under it. Until it moves, nobody points at anything. */
  #restingPointer: Point | 'unknown' | null = null;

  constructor(needs: Needs) {
    this.#needs = needs;
    const { openWindow, mainWindow } = needs;
    this.#mainWindow = mainWindow;
    this.#place = new ChipPlace({
      displays: needs.desktop.displays,
      mainWindow,
      // Both windows are assigned further down. That is no trouble, as this runs only once the
      // chip is moved.
      onMoved: () => Promise.all([this.#chip.place(), this.#preview.place()]),
    });
    this.#chip = new FloatingWindow({
      openWindow,
      view: 'recording-chip',
      bounds: () => this.#place.bounds(),
      onOpened: (window) => window.on('contextMenuRequested', () => void this.#offerToHide(window)),
    });
    this.#preview = new FloatingWindow({
      openWindow,
      view: 'recording-preview',
      bounds: () => this.#previewBounds(),
    });
  }

  start(): void {
    const { desktop } = this.#needs;
    const recorder = getRecordingOrchestrator();
    const sync = () => this.#sync();
    // The #sync at the end of this still finds #stops empty and returns; the first one that counts
    // comes with a later event.
    this.#followMainWindow();
    this.#stops = [
      recorder.onStatusChanged(({ phase, micDisconnection }) => {
        // The card learns of the phase before #sync decides, so that the decision rests on the
        // card's new state.
        this.#card?.followRecording(phase);
        sync();
        this.#microphoneReminder.follow(micDisconnection);
      }),
      this.#mainWindow.onCreated(() => this.#followMainWindow()),
      settingsStorage.watch('settings', ['recordingChipEnabled'], sync),
      settingsStorage.watch('settings', ['transcription'], () => this.#tellCard()),
      // No window manager looks after these windows: on a display that is gone they would stay, unseen.
      desktop.displays.onChanged(() => void this.#place.findAnew()),
    ];
  }

  async stop(): Promise<void> {
    // `splice` empties the list before the first stop is called. Whatever calls #sync from here
    // on, such as the end of the card below, can't bring a window back.
    for (const stop of this.#stops.splice(0)) stop();
    // Clears a reminder that is still waiting, which would otherwise notify after the stop.
    this.#microphoneReminder.follow(null);
    this.#card?.end();
    this.#hideAll();
    await Promise.all([this.#preview.destroy(), this.#chip.destroy()]);
  }

  isMainWindowInFront(): boolean {
    const window = this.#mainWindow.get();
    return Boolean(window?.isFocused() && window.isVisible() && !window.isMinimised());
  }

  async openNote(noteId: string, accountId?: string | null): Promise<void> {
    await this.#mainWindow.showOrCreate();
    // An account of null is passed on as such, while undefined is left out: the page can tell "no
    // account" from "not stated".
    this.#mainWindow.tell('recordingChip:openNote', {
      noteId,
      ...(accountId !== undefined && { accountId }),
    });
  }

  async openRecordingNote(): Promise<void> {
    const recorder = getRecordingOrchestrator();
    const { noteId } = recorder.getStatus();
    if (noteId) await this.openNote(noteId, recorder.getSessionAccountId());
    else await this.#mainWindow.showOrCreate();
  }

  // ── The card ──────────────────────────────────────────────────────────────────────────────────────────────

  /** False when the user wants no small windows: then the recording starts without a card. */
  showStartCard(request: StartCardRequest): boolean {
    if (!settingsStorage.get('settings', 'recordingChipEnabled')) return false;
    // The old card goes before the new one is stored. Should one of its callbacks come late,
    // #forgetCard and #foldIntoChip compare it with #card and leave the new card alone.
    this.#card?.end();
    const card: StartCard = new StartCard(request, {
      onChanged: () => this.#tellCard(),
      onEnded: () => this.#forgetCard(card),
      onFolded: () => void this.#foldIntoChip(card),
      onFailed: () => void this.openRecordingNote(),
    });
    this.#card = card;
    this.#tellCard();
    this.#sync();
    return true;
  }

  /** Takes back a card that still offers its recording; false when there is none. */
  cancelStartCard(): boolean {
    const card = this.#card;
    // Past 'configuring' the recording is no longer just an offer, and can't be taken back here.
    if (card?.state !== 'configuring') return false;
    card.end();
    card.meeting?.onCancel();
    return true;
  }

  /** The meeting's recording is no longer wanted, or was never the card's: nobody has to be told. */
  endMeetingStartCard(): void {
    // Unlike cancelStartCard this doesn't call `onCancel`, since the wish came from the meeting's
    // side.
    if (this.#card?.meeting && this.#card.state === 'configuring') this.#card.end();
  }

  get startCard(): StartCard | null {
    return this.#card;
  }

  startCardView(): StartCardView | null {
    const card = this.#card;
    if (!card) return null;
    const { state, startsAt, languageListOpen, meeting } = card;
    const settings = readStartCardSettings(state);
    return { state, startsAt, languageListOpen, settings, meetingTitle: meeting?.title ?? null };
  }

  #tellCard(): void {
    const page = this.#preview.sender;
    // Sent without a card too: null tells the page to show none. If the window has no page yet
    // nothing is sent, and the page can ask through startCardView.
    if (page) safeSend(page, 'recordingChip:startCardChanged', this.startCardView());
    // An open language list can make the card taller, so its window is measured anew.
    if (this.#card) void this.#preview.place();
  }

  #forgetCard(card: StartCard): void {
    if (this.#card !== card) return;
    // Cleared first, because the steps below read it: the page is told null, and #sync may bring
    // the chip back in the card's place.
    this.#card = null;
    this.#preview.hide();
    this.#tellCard();
    this.#sync();
  }

  async #foldIntoChip(card: StartCard): Promise<void> {
    // In this order, or for a moment neither would be there.
    if (this.#card === card) await this.#chip.show();
    card.end();
  }

  // ── What is on the screen ─────────────────────────────────────────────────────────────────────────────────

  /** Whether the page belongs to the chip, or to the card that stands in its place. */
  isHandle(page: Sender): boolean {
    // The preview's window counts as a handle only while it bears the card; a preview of the
    // transcript can't be dragged.
    return this.#chip.owns(page) || (this.#card !== null && this.#preview.owns(page));
  }

  isPreview(page: Sender): boolean {
    return this.#preview.owns(page);
  }

  #followMainWindow(): void {
    const window = this.#mainWindow.get();
    if (!window) return;
    const sync = () => this.#sync();
    for (const event of ['focused', 'shown', 'hidden', 'closed'] as const) window.on(event, sync);
    // The focus may only be on its way to another part of the window.
    window.on('blurred', () => setTimeout(sync, 0));
    sync();
  }

  #sync(): void {
    // Not started yet, or stopped already.
    if (this.#stops.length === 0) return;
    const isEnabled = settingsStorage.get('settings', 'recordingChipEnabled');
    const isRecording = getRecordingOrchestrator().getStatus().phase === 'recording';
    // For example, a recording with the main window in the background shows the chip; a card shows
    // even before anything is recorded. With the setting off neither does.
    const isWanted = isEnabled && (isRecording || this.#card !== null);
    if (!isWanted || this.#mainWindow.get()?.isFocused()) {
      // Which comes back here, without a card.
      if (this.#card) this.#card.handOn();
      else this.#hideAll();
      return;
    }
    // May be called on every #sync, as a poll that is running is kept.
    this.#watchPointer();
    // A card folds into it.
    if (isRecording) void this.#chip.prepare();
    if (this.#card) void this.#showCard(this.#card);
    else if (!this.#chip.isVisible()) this.#showChipSoon();
  }

  #hideAll(): void {
    clearTimeout(this.#showTimer);
    // Must be undefined again, not just cleared: #showChipSoon starts a timer only where none is
    // set.
    this.#showTimer = undefined;
    this.#place.dropDrag();
    this.#stopWatchingPointer();
    this.#preview.hide();
    // Also withdraws a `show` that is still waiting for its window, which then answers false.
    this.#chip.hide();
  }

  async #showCard(card: StartCard): Promise<void> {
    clearTimeout(this.#showTimer);
    this.#showTimer = undefined;
    // Once folded it waits for the chip.
    if (card.state !== 'folding') this.#chip.hide();
    // The window is already up, perhaps with the transcript, and only its content changes. Each
    // further #sync comes through here as well, so comeOnScreen is called repeatedly for the same
    // card.
    if (this.#preview.isVisible()) return card.comeOnScreen();
    const isShown = await this.#preview.show();
    // While the window was opening, the card may have ended or been replaced, or the window hidden
    // again.
    if (!isShown || this.#card !== card) return;
    this.#restingPointer = 'unknown';
    card.comeOnScreen();
  }

  #showChipSoon(): void {
    // The timer stays set until `show` has finished, so that a #sync in between doesn't begin a
    // second one.
    this.#showTimer ??= setTimeout(async () => {
      const isShown = await this.#chip.show();
      this.#showTimer = undefined;
      if (isShown) this.#restingPointer = 'unknown';
    }, CHIP_SHOW_DELAY_MS);
  }

  async #offerToHide(window: DesktopWindow): Promise<void> {
    const { program, desktop } = this.#needs;
    const label = hideRecordingChipLabel(getSupportedUserLanguage(program));
    const choice = await desktop.menus.popup(window, [{ id: 'hide', label }]);
    // Nothing is hidden here: the watch on this setting, set up in start(), calls #sync, and that
    // does it.
    if (choice === 'hide') settingsStorage.set('settings', 'recordingChipEnabled', false);
  }

  // ── Where it is ───────────────────────────────────────────────────────────────────────────────────────────

  #previewBounds(): Rectangle {
    // The chip's place is known even while the chip is hidden, so the card can stand there before
    // the chip has ever been shown.
    const chip = this.#place.bounds();
    const { workArea } = this.#needs.desktop.displays.nearestTo(chip);
    return this.#card
      ? getStartCardBounds(chip, workArea, this.#card.languageListOpen)
      : getRecordingPreviewBounds(chip, workArea);
  }

  /** Until `endDrag` the chip, or the card in its place, goes with the pointer, which took it at this point. */
  beginDrag(from: Point): void {
    // A preview about to appear would otherwise come up in the middle of the drag.
    clearTimeout(this.#hoverTimer);
    this.#hoverTimer = undefined;
    // With a card this window is itself what is being dragged, and has to stay.
    if (!this.#card) this.#preview.hide();
    void this.#place.beginDrag(from);
  }

  endDrag(at?: Point): void {
    this.#place.endDrag(at);
  }

  // ── The pointer ───────────────────────────────────────────────────────────────────────────────────────────

  #watchPointer(): void {
    this.#pointerTimer ??= setInterval(async () => {
      const pointer = await this.#needs.desktop.displays.pointer();
      // The answer may arrive after the watching has stopped; it must not set off a preview then.
      if (this.#pointerTimer) this.#takePointer(pointer);
    }, POINTER_POLL_MS);
  }

  #stopWatchingPointer(): void {
    clearInterval(this.#pointerTimer);
    clearTimeout(this.#hoverTimer);
    this.#pointerTimer = undefined;
    this.#hoverTimer = undefined;
    this.#isPointedAt = false;
  }

  #takePointer(pointer: PointerPlace): void {
    if (this.#restingPointer === 'unknown') this.#restingPointer = pointer;
    // Say a window appears under a pointer at 500, 300. The first poll stores that place, and
    // nothing has moved as long as the polls repeat it. At 501, 300 it has, and the stored place
    // becomes null. From then on `x` is compared with undefined, so every poll counts as moved
    // until something appears again.
    const hasMoved = pointer.x !== this.#restingPointer?.x || pointer.y !== this.#restingPointer.y;
    if (hasMoved) this.#restingPointer = null;
    // During a drag the pointer may run ahead of the window; it still counts as being on it.
    this.#isPointedAt =
      this.#place.isDragged || (hasMoved && pointer.isOnWindow && this.#isOnSurface(pointer));
    if (this.#card) this.#card.pointAt(this.#isPointedAt);
    else if (!this.#place.isDragged) this.#settlePreview();
  }

  #isOnSurface(point: Point): boolean {
    if (this.#chip.isVisible() && contains(this.#place.bounds(), point)) return true;
    // The card's window is larger than the card by this margin on each side. Shrinking by it gives
    // back the card itself, so a pointer on the mere shadow isn't on the card.
    const margin = this.#card ? START_CARD_SHADOW_MARGIN : 0;
    return this.#preview.isVisible() && contains(grow(this.#previewBounds(), -margin), point);
  }

  /** The preview comes and goes with the pointer, a moment later. */
  #settlePreview(): void {
    const isSettled = () => this.#preview.isVisible() === this.#isPointedAt;
    // Runs with each poll. If the pointer leaves the chip and reaches the preview 300 ms later,
    // the next poll finds visible and pointed at in agreement again and drops the 400 ms timer, so
    // the preview stays open.
    if (isSettled()) {
      clearTimeout(this.#hoverTimer);
      this.#hoverTimer = undefined;
      return;
    }
    // A timer that is already waiting is kept; starting it anew every 150 ms would mean that it
    // never fires.
    this.#hoverTimer ??= setTimeout(
      () => {
        this.#hoverTimer = undefined;
        // Looked at once more, since a card may have taken over the window during the delay.
        if (this.#card || isSettled()) return;
        if (this.#isPointedAt) void this.#preview.show();
        else this.#preview.hide();
      },
      this.#isPointedAt ? PREVIEW_SHOW_DELAY_MS : PREVIEW_HIDE_DELAY_MS,
    );
  }

  // ── The microphone ────────────────────────────────────────────────────────────────────────────────────────

  async #remindOfMicrophone(): Promise<void> {
    const { program, desktop } = this.#needs;
    // This loss isn't brought up again once the main window leaves the front: the reminder fires
    // once for each disconnection.
    if (this.isMainWindowInFront()) {
      console.log('[RecordingChip] Mic still disconnected; Orvo is in front');
      return;
    }
    if (!(await desktop.notifications.isSupported())) {
      console.warn('[RecordingChip] Notifications are not supported here');
      return;
    }
    console.log('[RecordingChip] Mic still disconnected; notifying');
    const notice = microphoneLostNotice(getSupportedUserLanguage(program));
    // The note is looked up at the click, not now; if no note is being recorded by then, just the
    // main window opens.
    await desktop.notifications.show({ ...notice, onClick: () => void this.openRecordingNote() });
  }
}
