import type { DesktopWindow, Input, MenuItem, Menus, Point } from '../desktop.ts';
import type { CdpSession } from './cdp.ts';
import { isOnWayland } from './wayland.ts';
import type { AppWindow } from './window.ts';
import type { AppWindows } from './windows.ts';

type MenuAnswer = { chosen: string | null } | { needs: { width: number; height: number } };

/** As long as a menu that closes still keeps what the keyboard does (`../page/menu.ts`). */
const MENU_CLOSES_MS = 50;

/** Menus are drawn by the page that asks for one (`../page/menu.ts`), or by a window of their own where it's too small. */
export function createMenus(windows: AppWindows, input: Input): Menus {
  let items: MenuItem[] = [];
  let onChoice: (id: string, window: DesktopWindow | null) => void = () => {};

  const popup = async (window: AppWindow, list: MenuItem[], at?: Point): Promise<string | null> => {
    // Waits for the user, so without a time limit. A page that goes meanwhile takes the menu along.
    const answer = await window.page
      .callShell<MenuAnswer>('orvoShowMenu', list, at ?? null, window.isFocusable)
      .catch(() => null);
    if (!answer) return null;
    return 'chosen' in answer ? answer.chosen : popupInOwnWindow(window, list, answer.needs, at);
  };

  /** For windows that are smaller than the menu, such as a floating button. */
  const popupInOwnWindow = async (
    owner: AppWindow,
    list: MenuItem[],
    size: { width: number; height: number },
    at: Point | undefined,
  ): Promise<string | null> => {
    const { displays } = windows;
    const { x, y } = owner.bounds();
    const place = at ? { x: x + at.x, y: y + at.y } : await displays.pointer();
    const { workArea } = displays.nearestTo(place);
    const menu = (await windows.create({
      url: 'data:text/html,<title>Orvo</title>',
      hidden: true,
      bounds: {
        x: Math.max(workArea.x, Math.min(place.x, workArea.x + workArea.width - size.width)),
        y: Math.max(workArea.y, Math.min(place.y, workArea.y + workArea.height - size.height)),
        ...size,
      },
      frameless: true,
      // Wayland desktops take the keyboard away again, or never give it, and the menu would go or stay with that.
      focusable: !isOnWayland(),
      alwaysOnTop: 'screen-saver',
      skipTaskbar: true,
    })) as AppWindow;
    try {
      await new Promise<void>((resolve) => menu.on('loaded', resolve));
      const answer = menu.page.callShell<MenuAnswer>('orvoShowMenu', list, { x: 0, y: 0 }, menu.isFocusable);
      const [chosen] = await Promise.all([answer, menu.show()]);
      return 'chosen' in chosen ? chosen.chosen : null;
    } catch {
      return null;
    } finally {
      await menu.destroy();
    }
  };

  const press = async (window: AppWindow, keys: string) => {
    // Measured in the page, whose timers end in their order however busy it is.
    await window.page.run(`new Promise((end) => setTimeout(end, ${MENU_CLOSES_MS}))`).catch(() => {});
    if (/\+[a-z]$/i.test(keys)) pressLetter(window.page.session, keys);
    // The page's size is the browser's own business, which takes only keys that come from the display.
    else if (window.isFocused()) await input.press(keys);
  };

  const attach = (window: AppWindow) => {
    window.page.tellShells('orvoSetAccelerators', items);
    window.page.onMenuKey = async (key) => {
      const id =
        key.kind === 'accelerator'
          ? key.id
          : items.length > 0
            ? await popup(window, items, { x: 0, y: 0 })
            : null;
      if (id === null) return;
      const keys = keysToPress(items, id);
      if (keys === undefined) onChoice(id, window.isDestroyed() ? null : window);
      else await press(window, keys);
    };
  };
  windows.onCreated((window) => attach(window as AppWindow));

  return {
    async popup(desktopWindow, list, at) {
      if (desktopWindow.isDestroyed()) return null;
      const window = desktopWindow as AppWindow;
      const id = await popup(window, list, at);
      const keys = id === null ? undefined : keysToPress(list, id);
      if (keys !== undefined) await press(window, keys);
      return id;
    },
    setApplicationMenu: async (list, listener) => {
      items = list;
      onChoice = listener;
      for (const window of windows.all()) attach(window as AppWindow);
    },
  };
}

const CONTROL = 2;
const SHIFT = 8;

/** Control and a letter, perhaps with Shift: they go to the page itself, whatever the desktop lets programs type. */
function pressLetter(page: CdpSession, keys: string): void {
  const letter = keys.slice(-1).toUpperCase();
  const hasShift = keys.includes('Shift');
  const key = {
    key: hasShift ? letter : letter.toLowerCase(),
    code: `Key${letter}`,
    windowsVirtualKeyCode: letter.charCodeAt(0),
    modifiers: CONTROL | (hasShift ? SHIFT : 0),
  };
  page.tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
  page.tell('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
}

/** Of the chosen item, when it does nothing but press its keys. */
function keysToPress(items: MenuItem[], id: string): string | undefined {
  for (const item of items) {
    if (item.type === 'separator') continue;
    if (item.type === 'submenu') {
      const keys = keysToPress(item.items, id);
      if (keys !== undefined) return keys;
    } else if (item.id === id) return item.pressesKeys ? item.accelerator : undefined;
  }
  return undefined;
}
