/*
 * Builds the application menu, installs it in the user's language and carries out what is chosen
 * in it. Items come in two kinds: some report their id, which ends up in choose together with the
 * window, while editing and zoom items are marked as key presses and left to the page. A change of
 * the language setting builds and installs the whole menu again.
 */
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { Desktop, DesktopProcess, DesktopWindow, MenuItem } from '#platform/desktop/desktop.ts';
import { type ApplicationMenuLabels, applicationMenuLabels } from '#resources/texts/application-menu.ts';
import { askToQuit } from '../process/ask-to-quit.ts';
import { flushRendererPendingSaves } from '../windows/pending-saves.ts';

/**
 * The ids that choose answers; each is also the key of its label.
 */
type Choice = 'close' | 'quit' | 'reload' | 'minimise' | 'maximise';

export function buildApplicationMenuTemplate(labels: ApplicationMenuLabels): MenuItem[] {
  // Without keys the item gets no accelerator at all, as with maximise.
  const act = (id: Choice, keys?: string): MenuItem => ({
    id,
    label: labels[id],
    ...(keys && { accelerator: `CommandOrControl+${keys}` }),
  });
  const press = (id: keyof ApplicationMenuLabels, keys: string) => itemForKeys(labels, id, keys);
  const line: MenuItem = { type: 'separator' };
  const menu = (id: keyof ApplicationMenuLabels, items: MenuItem[]): MenuItem => ({
    type: 'submenu',
    label: labels[id],
    items,
  });
  return [
    menu('file', [act('close', 'W'), act('quit', 'Q')]),
    menu('edit', [
      press('undo', 'Z'),
      press('redo', 'Shift+Z'),
      line,
      press('cut', 'X'),
      press('copy', 'C'),
      press('paste', 'V'),
      press('pasteAsText', 'Shift+V'),
      line,
      press('selectAll', 'A'),
    ]),
    menu('view', [
      act('reload', 'R'),
      line,
      press('actualSize', '0'),
      press('zoomIn', '='),
      press('zoomOut', '-'),
    ]),
    menu('window', [act('minimise', 'M'), act('maximise')]),
  ];
}

/** Pages know these keys themselves. */
export function itemForKeys(labels: ApplicationMenuLabels, id: keyof ApplicationMenuLabels, keys: string) {
  // The right-click menu on text uses this too, so both show the same label and keys. Shift+Z, for
  // example, becomes CommandOrControl+Shift+Z.
  return { id, label: labels[id], accelerator: `CommandOrControl+${keys}`, pressesKeys: true };
}

/** Keeps the menu in the user's language. */
export async function installApplicationMenu(program: DesktopProcess, desktop: Desktop): Promise<void> {
  const install = () => {
    const labels = applicationMenuLabels(getSupportedUserLanguage(program));
    return desktop.menus.setApplicationMenu(buildApplicationMenuTemplate(labels), (choice, window) => {
      // The cast isn't checked at run time; an id that is no Choice matches no case and does
      // nothing. Failures end in the log, since nobody waits for the result.
      choose(choice as Choice, window, program, desktop).catch((error) =>
        console.error(`[Menu] "${choice}" failed:`, error),
      );
    });
  };
  // Watching begins before the first installation, so a change during it isn't missed.
  settingsStorage.watch('settings', ['language'], () => void install());
  await install();
}

async function choose(
  choice: Choice,
  window: DesktopWindow | null,
  program: DesktopProcess,
  desktop: Desktop,
): Promise<void> {
  switch (choice) {
    case 'quit':
      // Works without a window too: the questions then have no parent. The other choices do
      // nothing when there is none.
      return askToQuit(program, desktop, window);
    case 'close':
      return window?.close();
    case 'reload':
      // What was typed last would go with the old page.
      if (window) await flushRendererPendingSaves([window]);
      return window?.reload();
    case 'minimise':
      return window?.minimise();
    case 'maximise':
      // One item switches both ways: a maximised window is restored, any other is maximised.
      return window?.isMaximised() ? window.unmaximise() : window?.maximise();
  }
}
