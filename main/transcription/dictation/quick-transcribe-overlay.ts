import type { Desktop, DesktopWindow, Rectangle } from '#platform/desktop/desktop.ts';
import { type DictationStage, dictationStageText } from '#resources/texts/dictation.ts';
import type { SupportedUiLanguage } from '#shared/ui-language.ts';
import { OVERLAY_BOTTOM_OFFSET, OVERLAY_FADE_MS, OVERLAY_HEIGHT, OVERLAY_WIDTH } from './constants.ts';
import { getOverlayHtml } from './overlay-page.ts';

type Needs = Pick<Desktop, 'windows' | 'displays'>;

/**
 * A pill near the lower edge of the screen that tells what dictation is doing. It never takes the focus, and clicks go
 * through it: the program that is dictated into keeps the keyboard.
 */
export class QuickTranscribeOverlay {
  readonly #desktop: Needs;
  #window: DesktopWindow | null = null;
  #hideTimer: NodeJS.Timeout | undefined;
  /** One change after the other: what is told while the window still opens must not be undone by its opening. */
  #lastChange: Promise<void> = Promise.resolve();

  constructor(desktop: Needs) {
    this.#desktop = desktop;
  }

  /** Never fails: dictation works without it. */
  show(stage: DictationStage, language: SupportedUiLanguage, message?: string): Promise<void> {
    clearTimeout(this.#hideTimer);
    return this.#change(async () => {
      clearTimeout(this.#hideTimer);
      const bounds = await getQuickTranscribeOverlayBounds(this.#desktop);
      const window = await this.#open(bounds);
      await window.setBounds(bounds);
      const label = message ?? dictationStageText(stage, language);
      await window.run(`setState(${JSON.stringify(stage)}, ${JSON.stringify(label)})`);
      if (!window.isVisible()) await window.showWithoutFocus();
    });
  }

  /** Leaves the pill to be read for `delayMs`, then lets it fade; a later `show` keeps it. */
  hide(delayMs = 0): Promise<void> {
    return this.#change(async () => {
      clearTimeout(this.#hideTimer);
      this.#hideTimer = setTimeout(() => this.#fadeOut(), delayMs);
    });
  }

  #fadeOut(): void {
    const window = this.#window;
    if (!window || window.isDestroyed()) return;
    this.#hideTimer = setTimeout(() => void window.hide(), OVERLAY_FADE_MS);
    // The page may have ended; the window is hidden all the same.
    window.run('fadeOut()').catch(() => {});
  }

  destroy(): Promise<void> {
    return this.#change(async () => {
      clearTimeout(this.#hideTimer);
      const window = this.#window;
      this.#window = null;
      await window?.destroy();
    });
  }

  #change(change: () => Promise<void>): Promise<void> {
    this.#lastChange = this.#lastChange
      .then(change)
      .catch((error) => console.warn('[QuickTranscribe] The overlay could not be changed:', error));
    return this.#lastChange;
  }

  async #open(bounds: Rectangle): Promise<DesktopWindow> {
    if (this.#window && !this.#window.isDestroyed() && this.#window.isPageAlive()) return this.#window;
    await this.#window?.destroy();
    // Without a bridge: its page has nothing to ask of the core.
    const window = await this.#desktop.windows.create({
      url: `data:text/html;charset=utf-8,${encodeURIComponent(getOverlayHtml())}`,
      title: 'Orvo',
      bounds,
      hidden: true,
      frameless: true,
      transparent: true,
      resizable: false,
      focusable: false,
      clickThrough: true,
      skipTaskbar: true,
      allWorkspaces: true,
      alwaysOnTop: 'status',
    });
    this.#window = window;
    await new Promise<void>((resolve, reject) => {
      window.on('loaded', resolve);
      window.on('closed', () => reject(new Error('The overlay was closed while it opened')));
    });
    return window;
  }
}

/** On the screen where the pointer is. */
export async function getQuickTranscribeOverlayBounds({
  displays,
}: Pick<Needs, 'displays'>): Promise<Rectangle> {
  const { workArea } = displays.nearestTo(await displays.pointer());
  return {
    x: Math.round(workArea.x + (workArea.width - OVERLAY_WIDTH) / 2),
    y: Math.round(workArea.y + workArea.height - OVERLAY_HEIGHT - OVERLAY_BOTTOM_OFFSET),
    width: OVERLAY_WIDTH,
    height: OVERLAY_HEIGHT,
  };
}
