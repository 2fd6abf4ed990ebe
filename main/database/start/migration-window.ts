/*
 * Shows a small frameless window with a spinner and three texts while notes are migrated, and
 * takes it away again. Each showing has its own object, kept in a field while it is current and
 * filled in as the window opens. Opening waits several times and `hide` may come during any wait,
 * so the code compares that object with the field before it goes on.
 */
import type { Desktop, DesktopWindow } from '#platform/desktop/desktop.ts';
import type { Stop } from '#shared/emitter.ts';
import type { DialogCopy } from './halt-error.ts';

const SIZE = { width: 460, height: 220 };

interface Shown {
  window?: DesktopWindow;
  stopRefusing?: Stop;
}

/** The small window that says why Orvo takes longer to start: notes are brought to a new version. */
export class DatabaseMigrationWindowService {
  readonly #desktop: Desktop;
  #shown: Shown | null = null;

  constructor(desktop: Desktop) {
    this.#desktop = desktop;
  }

  async show(copy: DialogCopy): Promise<void> {
    if (this.#shown) return;
    const shown: Shown = {};
    // Set before the first wait, so that a second `show` returns at once and a `hide` can already
    // call this one off.
    this.#shown = shown;
    try {
      await this.#open(shown, copy);
    } catch (error) {
      // A window destroyed while it was loading, as `hide` does, is no failure to report.
      if (shown.window?.isDestroyed()) return;
      // Only for the current showing: otherwise this would close the window of a later one.
      if (this.#shown === shown) await this.hide();
      throw error;
    }
  }

  async #open(shown: Shown, copy: DialogCopy): Promise<void> {
    const desktop = this.#desktop;
    const screen = desktop.displays.primary().workArea;
    // Created hidden and centred in the work area: at x 0 and width 1920, the left edge is (1920 -
    // 460) / 2 = 730.
    const window = await desktop.windows.create({
      url: `data:text/html;charset=utf-8,${encodeURIComponent(migrationPage(copy))}`,
      title: copy.title,
      bounds: {
        x: Math.round(screen.x + (screen.width - SIZE.width) / 2),
        y: Math.round(screen.y + (screen.height - SIZE.height) / 2),
        ...SIZE,
      },
      backgroundColor: '#0f172a',
      hidden: true,
      frameless: true,
      resizable: false,
      alwaysOnTop: 'floating',
      skipTaskbar: process.platform !== 'darwin',
    });
    shown.window = window;
    // A `hide` during creation found no window to destroy, so it has to go here.
    if (this.#shown !== shown) return window.destroy();

    // Closing it would stop nothing: the notes are being changed all the same.
    shown.stopRefusing = window.on('closeRequested', (event) => event.refuse());
    // Closing also ends the wait, or a `hide` during loading would leave `show` pending for ever.
    await new Promise<void>((resolve, reject) => {
      window.on('loaded', resolve);
      window.on('closed', resolve);
      window.on('loadFailed', ({ reason }) => reject(new Error(reason)));
    });
    if (this.#shown === shown) await window.show();
  }

  async hide(): Promise<void> {
    const shown = this.#shown;
    // Cleared before the waits below, so that an opening still under way sees it and a second
    // `hide` has nothing left to do.
    this.#shown = null;
    shown?.stopRefusing?.();
    await shown?.window?.hide();
    await shown?.window?.destroy();
  }
}

function migrationPage({ title, message, detail }: DialogCopy): string {
  return `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">
<title>${escapeHtml(title)}</title>
<style>
  :root { color-scheme: light dark; --page: #f1f5f9; --card: #ffffff; --text: #0f172a; --soft: #475569; --ring: #cbd5e1; }
  @media (prefers-color-scheme: dark) {
    :root { --page: #0f172a; --card: #1e293b; --text: #f8fafc; --soft: #cbd5e1; --ring: #475569; }
  }
  * { box-sizing: border-box; margin: 0; }
  body { height: 100vh; display: grid; place-items: center; padding: 20px; background: var(--page); color: var(--text);
    font: 14px/1.5 system-ui, sans-serif; cursor: default; user-select: none; }
  main { width: 100%; max-width: 420px; padding: 24px; border-radius: 12px; background: var(--card); text-align: center; }
  .ring { width: 28px; height: 28px; margin: 0 auto 14px; border: 3px solid var(--ring); border-top-color: #3b82f6;
    border-radius: 50%; animation: turn 1s linear infinite; }
  h1 { font-size: 16px; font-weight: 600; }
  p { margin-top: 6px; color: var(--soft); text-wrap: balance; }
  @keyframes turn { to { transform: rotate(360deg); } }
  @media (prefers-reduced-motion: reduce) { .ring { animation-duration: 4s; } }
</style>
</head>
<body>
<main><div class="ring"></div><h1>${escapeHtml(message)}</h1><p>${escapeHtml(detail)}</p></main>
</body>
</html>`;
}

/**
 * One pass over the text, so the ampersands it adds are not escaped again: a less-than sign, code
 * 60, becomes &#60;.
 */
function escapeHtml(text: string): string {
  return text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`);
}
