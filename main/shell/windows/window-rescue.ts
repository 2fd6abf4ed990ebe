import type { App } from '#main/foundation/app.ts';
import { isQuitting } from '#main/foundation/process/quitting.ts';
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import type { DesktopWindow } from '#platform/desktop/desktop.ts';
import type { TroubleTexts } from '#resources/texts/trouble.ts';
import {
  MOST_WINDOW_FAILURES,
  PAGE_ANSWER_TIMEOUT_MS,
  PAGE_QUESTION_INTERVAL_MS,
  WINDOW_FAILURES_MEMORY_MS,
} from '../constants.ts';
import { flushRendererPendingSaves } from './pending-saves.ts';

interface Needs extends Pick<App, 'program' | 'desktop'> {
  /** Shows a short text in the window that is there again. */
  readonly notify: (text: string) => void;
}

/**
 * Brings a window back after its page or the browser has failed. Once is an accident; what fails again and again would do
 * so for ever, so the user decides then.
 */
export class WindowRescue {
  readonly #needs: Needs;
  #failures: number[] = [];

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  async bringBack(open: () => Promise<unknown>): Promise<void> {
    const { program, notify } = this.#needs;
    while (!isQuitting()) {
      const now = performance.now();
      this.#failures = [...this.#failures.filter((at) => now - at < WINDOW_FAILURES_MEMORY_MS), now];
      if (this.#failures.length > MOST_WINDOW_FAILURES && !(await this.#mayOpenAgain())) {
        program.quit();
        return;
      }
      try {
        await open();
        notify((await this.#texts()).reopenedWindow);
        return;
      } catch (error) {
        console.error('[MainWindow] The window could not be opened again:', error);
      }
    }
  }

  async #mayOpenAgain(): Promise<boolean> {
    const { failingWindow: texts, quit } = await this.#texts();
    try {
      const pressed = await this.#needs.desktop.dialogs.messageBox({
        kind: 'error',
        ...pick(texts),
        buttons: [texts.openAgain, quit],
        defaultButton: 0,
        cancelButton: 1,
      });
      this.#failures = [];
      return pressed === 0;
    } catch (error) {
      // Nothing can be shown any more, as when the user's session has ended.
      console.error('[MainWindow] Nobody can be asked:', error);
      return false;
    }
  }

  /** Notices while the user looks at the window that its page no longer answers. Ends with the window. */
  watchForHanging(window: DesktopWindow): void {
    let timer: NodeJS.Timeout | undefined;
    const askLater = () => {
      timer = setTimeout(look, PAGE_QUESTION_INTERVAL_MS).unref();
    };
    const look = async () => {
      // A single late answer may be the machine's doing, which has just woken up.
      if ((await isHung(window)) && (await isHung(window))) await this.#helpHungPage(window);
      if (!window.isDestroyed()) askLater();
    };
    askLater();
    window.on('closed', () => clearTimeout(timer));
  }

  async #helpHungPage(window: DesktopWindow): Promise<void> {
    console.error('[MainWindow] The page does not answer');
    const { hungWindow: texts } = await this.#texts();
    const pressed = await this.#needs.desktop.dialogs
      .messageBox({
        kind: 'warning',
        ...pick(texts),
        buttons: [texts.wait, texts.reload],
        defaultButton: 0,
        cancelButton: 0,
        parent: window,
      })
      .catch(() => 0);
    if (pressed !== 1 || window.isDestroyed()) return;
    // Once its script has ended the page can still save what was typed. What it can't save stays in it.
    await window.interrupt();
    const unsaved = await flushRendererPendingSaves([window]);
    if (unsaved.length === 0) await window.reload();
  }

  async #texts(): Promise<TroubleTexts> {
    const { troubleTexts } = await import('#resources/texts/trouble.ts');
    return troubleTexts[getSupportedUserLanguage(this.#needs.program)];
  }
}

const pick = ({ title, message, detail }: { title: string; message: string; detail: string }) => ({
  title,
  message,
  detail,
});

async function isHung(window: DesktopWindow): Promise<boolean> {
  if (!window.isFocused() || !window.isPageAlive()) return false;
  try {
    await window.run('0', { timeoutMs: PAGE_ANSWER_TIMEOUT_MS });
    return false;
  } catch {
    // A page that ended, or went, is another matter.
    return window.isPageAlive();
  }
}
