import type { Sender } from '#bridge/server/caller.ts';
import type { App, InterfaceWindow } from '#main/foundation/app.ts';
import type { DesktopWindow, Rectangle } from '#platform/desktop/desktop.ts';

interface Needs extends Pick<App, 'openWindow'> {
  /** What its page shows. */
  view: string;
  /** Where it stands. */
  bounds(): Rectangle;
  /** Each time that it had to be made. */
  onOpened?(window: DesktopWindow): void;
}

/**
 * A small window that stands above all programs and never takes the keyboard from one. It is made when it is first needed,
 * and then only hidden.
 */
export class FloatingWindow {
  readonly #needs: Needs;
  #opening: Promise<InterfaceWindow> | null = null;
  #opened: InterfaceWindow | null = null;
  #isWanted = false;

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  isVisible(): boolean {
    return this.#opened?.window.isVisible() ?? false;
  }

  /** Whether this page is the window's. */
  owns(page: Sender): boolean {
    return this.#opened?.sender === page;
  }

  get sender(): Sender | null {
    return this.#opened?.sender ?? null;
  }

  /** Makes it, so that it appears at once when it is wanted. Never fails. */
  async prepare(): Promise<InterfaceWindow | null> {
    this.#opening ??= this.#open();
    return this.#opening.catch((error) => {
      console.warn(`[RecordingChip] No window for ${this.#needs.view}:`, error);
      return null;
    });
  }

  /** Whether the user sees it now: it may have been hidden again before it came. Never fails. */
  async show(): Promise<boolean> {
    this.#isWanted = true;
    const window = (await this.prepare())?.window;
    if (!window || !this.#isWanted) return false;
    if (!window.isVisible()) {
      await window.setBounds(this.#needs.bounds());
      await window.showWithoutFocus();
    }
    return this.#isWanted && window.isVisible();
  }

  hide(): void {
    this.#isWanted = false;
    void this.#opened?.window.hide();
  }

  /** Goes where it belongs by now. */
  async place(): Promise<void> {
    await this.#opened?.window.setBounds(this.#needs.bounds());
  }

  async destroy(): Promise<void> {
    this.#isWanted = false;
    await this.#opened?.window.destroy();
  }

  async #open(): Promise<InterfaceWindow> {
    const { openWindow, view, bounds, onOpened } = this.#needs;
    try {
      const opened = await openWindow({
        page: `/floating?view=${view}`,
        title: 'Orvo',
        bounds: bounds(),
        hidden: true,
        frameless: true,
        transparent: true,
        resizable: false,
        focusable: false,
        skipTaskbar: true,
        allWorkspaces: true,
        alwaysOnTop: 'status',
      });
      const { window } = opened;
      const isLoaded = new Promise<void>((resolve, reject) => {
        window.on('loaded', resolve);
        window.on('closed', () => {
          this.#opened = null;
          this.#opening = null;
          reject(new Error('It was closed while it opened'));
        });
      });
      // One without a page is of no use; the next who needs it gets a new one.
      window.on('pageGone', () => void window.destroy());
      await isLoaded;
      // Until it is hidden for the first time, a window draws unseen.
      await window.hide();
      this.#opened = opened;
      onOpened?.(window);
      return opened;
    } catch (error) {
      this.#opening = null;
      throw error;
    }
  }
}
