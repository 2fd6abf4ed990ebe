import type { DesktopWindow, MenuItem, Menus, Point } from '../desktop.ts';
import type { AppWindow } from './window.ts';
import type { AppWindows } from './windows.ts';

type MenuAnswer = { chosen: string | null } | { needs: { width: number; height: number } };

/** Menus are drawn by the page that asks for one (`../page/menu.ts`), or by a window of their own where it's too small. */
export function createMenus(windows: AppWindows): Menus {
  let items: MenuItem[] = [];
  let onChoice: (id: string, window: DesktopWindow | null) => void = () => {};

  const popup = async (window: AppWindow, list: MenuItem[], at?: Point): Promise<string | null> => {
    // Waits for the user, so without a time limit. A page that goes meanwhile takes the menu along.
    const answer = await window.page
      .callShell<MenuAnswer>('orvoShowMenu', list, at ?? null)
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
      alwaysOnTop: 'screen-saver',
      skipTaskbar: true,
    })) as AppWindow;
    try {
      await new Promise<void>((resolve) => menu.on('loaded', resolve));
      const answer = menu.page.callShell<MenuAnswer>('orvoShowMenu', list, { x: 0, y: 0 });
      const [chosen] = await Promise.all([answer, menu.show()]);
      return 'chosen' in chosen ? chosen.chosen : null;
    } catch {
      return null;
    } finally {
      await menu.destroy();
    }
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
      if (id !== null) onChoice(id, window.isDestroyed() ? null : window);
    };
  };
  windows.onCreated((window) => attach(window as AppWindow));

  return {
    popup: async (window, list, at) => (window.isDestroyed() ? null : popup(window as AppWindow, list, at)),
    setApplicationMenu: async (list, listener) => {
      items = list;
      onChoice = listener;
      for (const window of windows.all()) attach(window as AppWindow);
    },
  };
}
