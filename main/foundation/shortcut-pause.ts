import type { DesktopWindow, Shortcuts } from '#platform/desktop/desktop.ts';
import type { Stop } from '#shared/emitter.ts';
import { Emitter } from '#shared/emitter.ts';

/**
 * While a window records new keys for a shortcut, those keys must reach it. The pause ends with the window at the
 * latest, or nobody could end it any more.
 */
export class ShortcutPause {
  readonly #shortcuts: Pick<Shortcuts, 'pause' | 'resume'>;
  readonly #events = new Emitter<{ changed: undefined }>();
  #pausedBy: DesktopWindow | null = null;
  #stopWatching: Stop[] = [];

  constructor(shortcuts: Pick<Shortcuts, 'pause' | 'resume'>) {
    this.#shortcuts = shortcuts;
  }

  get isPaused(): boolean {
    return this.#pausedBy !== null;
  }

  onChanged(listener: () => void): Stop {
    return this.#events.on('changed', listener);
  }

  /** Null: nobody records keys any more. */
  async setPausedBy(window: DesktopWindow | null): Promise<void> {
    if (window === this.#pausedBy) return;
    for (const stop of this.#stopWatching) stop();
    this.#pausedBy = window;
    const resume = () => void this.setPausedBy(null);
    this.#stopWatching = window
      ? [window.on('closed', resume), window.on('pageGone', resume), window.on('loaded', resume)]
      : [];
    if (window) await this.#shortcuts.pause();
    else await this.#shortcuts.resume();
    this.#events.emit('changed', undefined);
  }
}
