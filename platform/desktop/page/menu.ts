// Draws menus in the page that asks for one. A menu never takes the keyboard focus and never reaches the page's own
// scripts: while it is open its listeners, which were there first, keep every key and click to themselves. Its
// element lives in a closed shadow root and leaves with it.

import type { MenuItem } from '../desktop.ts';

/**
 * A row that can be active or chosen. Separators get no entry, so an index into `entries` is not
 * the row's place among the panel's children.
 */
interface Entry {
  item: Exclude<MenuItem, { type: 'separator' }>;
  row: HTMLElement;
}

/**
 * One open panel. `active` is an index into `entries`, or -1 while no row is highlighted.
 */
interface Level {
  panel: HTMLElement;
  entries: Entry[];
  active: number;
}

type ShowMenu = (
  items: MenuItem[],
  at: { x: number; y: number } | null,
  isFocusable: boolean,
) => Promise<MenuAnswer>;
/**
 * `chosen` is null when the menu ended without a choice. `needs` comes back instead when the
 * window is too small: the menu was then taken away at once, and the size is what it would take,
 * margins included.
 */
type MenuAnswer = { chosen: string | null } | { needs: { width: number; height: number } };

Object.assign(globalThis, { orvoShowMenu: createMenus() });

/**
 * Runs once per document. The listeners stay for good and do little while `handle` is unset; each
 * call of the returned function opens one menu, and the variables out here carry over from one
 * menu to the next.
 */
function createMenus(): ShowMenu {
  /** The gap to the window's edge; so much of a menu may hang out of a window that is too small for it. */
  const margin = 4;
  const style = `
    :host { all: initial; position: fixed; inset: 0; width: 100%; height: 100%; margin: 0; padding: 0; border: 0;
      background: none; overflow: hidden; font: menu; color-scheme: light dark; user-select: none; }
    .panel { position: absolute; box-sizing: border-box; max-height: calc(100% - ${2 * margin}px); overflow-y: auto;
      min-width: 140px; padding: 4px; border: 1px solid light-dark(#0002, #fff2); border-radius: 8px;
      color: light-dark(#1b1b1f, #ececf1); background: light-dark(#fff, #2a2a2e); box-shadow: 0 6px 24px #0004;
      font-size: 13px; line-height: 20px; cursor: default; }
    .row { display: flex; align-items: center; padding: 3px 10px 3px 4px; border-radius: 5px; white-space: pre; }
    .row.active { background: light-dark(#0001, #fff2); }
    .row.off { opacity: .45; }
    .mark { width: 20px; flex: none; text-align: center; }
    .label { flex: 1; overflow: hidden; text-overflow: ellipsis; }
    .keys { padding-left: 28px; opacity: .6; }
    .line { height: 1px; margin: 4px 6px; background: light-dark(#0002, #fff2); }
    .said { position: absolute; clip-path: inset(50%); width: 1px; height: 1px; overflow: hidden; }`;
  // Followed even while no menu is open, because a menu that is asked for without a place opens
  // here.
  let pointer = { x: 0, y: 0 };
  // Set only while a menu waits for its answer, so `close?.(null)` may be called at any time.
  let close: ((chosen: string | null) => void) | undefined;
  // Outlives `close` by a moment: as long as it is set, the page gets none of the watched events.
  let handle: ((event: Event) => void) | undefined;

  const swallowed = [
    'keydown',
    'keyup',
    'keypress',
    'pointerdown',
    'pointerup',
    'mousedown',
    'mouseup',
    'click',
  ];
  const watched = [...swallowed, 'pointermove', 'mousemove', 'auxclick', 'dblclick', 'contextmenu', 'wheel'];
  for (const type of watched) {
    const listener = (event: Event) => {
      if (event instanceof MouseEvent) {
        pointer = { x: event.clientX, y: event.clientY };
        // An event from the mouse proves that the pointer is here, even if no `mouseenter` told of
        // it.
        if (!isPointerHere) followPointer(true);
      }
      if (!handle) return;
      event.stopImmediatePropagation();
      // A passive listener can't prevent anything, and the wheel must go on scrolling a menu that
      // is taller than the window.
      if (type !== 'wheel') event.preventDefault();
      handle(event);
    };
    addEventListener(type, listener, { capture: true, passive: type === 'wheel' });
  }
  addEventListener('blur', () => close?.(null));
  // A window that never has the focus can't lose it: its menu ends a while after the pointer has gone.
  const pointerPatienceMs = 2000;
  /** A window that is opened for its menu alone may take a moment to appear. */
  const firstPatienceMs = 5000;
  let isPointerHere = false;
  let endsWithPointer = false;
  let turningAway: ReturnType<typeof setTimeout> | undefined;
  // Each call replaces the running timer, so a pointer that comes back in time keeps the menu
  // open. Menus in a focusable window get no timer; they end with `blur`.
  const followPointer = (isHere: boolean, patienceMs = pointerPatienceMs) => {
    isPointerHere = isHere;
    clearTimeout(turningAway);
    if (endsWithPointer && !isHere) turningAway = setTimeout(() => close?.(null), patienceMs);
  };
  document.addEventListener('mouseenter', () => followPointer(true));
  document.addEventListener('mouseleave', () => followPointer(false));
  addEventListener('resize', () => close?.(null));
  addEventListener('pagehide', () => close?.(null));

  return (items, at, isFocusable) => {
    // An earlier menu answers null before the new one is built, so there are never two at once.
    close?.(null);
    endsWithPointer = !isFocusable;
    // Starts the longer wait if the pointer isn't here yet, and stops a timer left by the menu
    // before.
    followPointer(isPointerHere, firstPatienceMs);
    const host = document.createElement('div');
    // The browser closes a manual popover neither on Escape nor on a click elsewhere, so its end
    // is left to `close`.
    host.popover = 'manual';
    const root = host.attachShadow({ mode: 'closed' });
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(style);
    root.adoptedStyleSheets = [sheet];
    // Without the focus a screen reader hears of the menu only here.
    const said = document.createElement('div');
    said.className = 'said';
    said.role = 'status';
    root.append(said);
    document.documentElement.append(host);
    // In the top layer it also stands above the page's dialogs.
    host.showPopover();

    const levels: Level[] = [];

    // An index of -1 finds no entry: the old highlight goes and no new one comes.
    const activate = (level: Level, index: number) => {
      level.entries[level.active]?.row.classList.remove('active');
      level.active = index;
      const entry = level.entries[index];
      entry?.row.classList.add('active');
      entry?.row.scrollIntoView({ block: 'nearest' });
      // With its mark and keys.
      if (entry) said.textContent = Array.from(entry.row.children, (part) => part.textContent).join(' ');
    };

    // `level` must be one of `levels`, or the loop would never end.
    const closeAbove = (level: Level) => {
      while (levels.at(-1) !== level) levels.pop()?.panel.remove();
    };

    const openLevel = (list: MenuItem[], place: { x: number; y: number; besides?: DOMRect }): Level => {
      const panel = document.createElement('div');
      panel.className = 'panel';
      panel.role = 'menu';
      const entries: Entry[] = [];
      for (const item of list) panel.append(drawItem(item, entries));
      // The panel has to be in the document before it can be measured.
      root.append(panel);
      const { offsetWidth: width, offsetHeight: height } = panel;
      const { besides } = place;
      // In a window 800 wide, a panel of 200 at x 700 would need 904. A submenu then goes to the
      // left of its parent row; a first panel is pushed back to 596. The outer `Math.max` comes
      // last, so a panel that is too large loses its far end and not its beginning.
      const fitsRight = place.x + width + margin <= innerWidth;
      const x = !fitsRight && besides ? besides.left - width : Math.min(place.x, innerWidth - width - margin);
      panel.style.left = `${Math.max(margin, x)}px`;
      panel.style.top = `${Math.max(margin, Math.min(place.y, innerHeight - height - margin))}px`;
      const level = { panel, entries, active: -1 };
      levels.push(level);
      return level;
    };

    // Undefined for anything that doesn't open, which lets `onKey` go on to choose the entry.
    const openSubmenu = (entry: Entry): Level | undefined => {
      if (entry.item.type !== 'submenu' || entry.item.enabled === false) return undefined;
      const row = entry.row.getBoundingClientRect();
      // The 5 are the panel's border of 1 and padding of 4, so that the submenu's first row stands
      // level with the row that opened it.
      return openLevel(entry.item.items, { x: row.right, y: row.top - 5, besides: row });
    };

    const first = openLevel(items, at ?? pointer);
    // The scroll size counts what `max-height` cuts off.
    const needs = {
      width: first.panel.scrollWidth + 2 * margin,
      height: first.panel.scrollHeight + 2 * margin,
    };
    // The width may lack one margin: a panel of 300 needs 308 and is still shown in a window of
    // 304. A menu that needs up to 200 in height is shown in any window and scrolls there.
    if (needs.width > innerWidth + margin || needs.height > Math.max(innerHeight, 200)) {
      // `close` and `handle` are not yet set for this menu, so nothing else has to be undone.
      host.remove();
      return Promise.resolve({ needs });
    }

    return new Promise((resolve) => {
      close = (chosen) => {
        // Cleared first, so that a second reason to close finds nothing to call.
        close = undefined;
        // The click that chose still has its `mouseup` and `click` to come, which are not for the page either.
        handle = () => {};
        setTimeout(() => {
          // If another menu has opened within these 50 ms, `handle` is already its own and must
          // stay.
          if (!close) handle = undefined;
        }, 50);
        host.remove();
        resolve({ chosen });
      };

      // A disabled entry or a submenu leaves the menu open.
      const choose = ({ item }: Entry) => {
        if (item.type !== 'submenu' && item.enabled !== false) close?.(item.id);
      };

      // Goes round at the ends and passes over disabled entries; if all are disabled, the count of
      // tries ends the search and nothing changes. With three entries, down from the last gives (2
      // + 1 + 3) % 3 = 0. Up from -1 would give 1, hence the case of its own.
      const step = (level: Level, by: number) => {
        const { entries } = level;
        for (let tries = 0, index = level.active; tries < entries.length; tries++) {
          index =
            index === -1 && by < 0 ? entries.length - 1 : (index + by + entries.length) % entries.length;
          if (entries[index]?.item.enabled !== false) return activate(level, index);
        }
      };

      const onKey = (event: KeyboardEvent) => {
        // Keys go to the panel opened last. After hovering that may be a submenu with nothing
        // active yet, and `entry` is undefined.
        const level = levels.at(-1) as Level;
        const entry = level.entries[level.active];
        if (event.key === 'ArrowDown') step(level, 1);
        else if (event.key === 'ArrowUp') step(level, -1);
        else if (event.key === 'Home') activate(level, 0);
        else if (event.key === 'End') activate(level, level.entries.length - 1);
        else if (event.key === 'ArrowLeft') {
          if (levels.length > 1) levels.pop()?.panel.remove();
        } else if (event.key === 'ArrowRight' || event.key === 'Enter' || event.key === ' ') {
          const submenu = entry && openSubmenu(entry);
          // Opened by key, a submenu has its first enabled entry active at once; opened by the
          // pointer, it has none.
          if (submenu) step(submenu, 1);
          else if (entry && event.key !== 'ArrowRight') choose(entry);
        } else if (event.key === 'Escape') {
          if (levels.length > 1) levels.pop()?.panel.remove();
          else close?.(null);
        } else if (event.key === 'Tab' || event.key === 'F10' || event.key === 'Alt') close?.(null);
        else if (event.key.length === 1) {
          const starts = ({ item }: Entry) => item.label.toLowerCase().startsWith(event.key.toLowerCase());
          // The same letter again goes on to the next match and then starts over: with matches at
          // 0, 1 and 3 and 1 active, it goes to 3, then to 0.
          const after = level.entries.findIndex((one, index) => index > level.active && starts(one));
          const found = after === -1 ? level.entries.findIndex(starts) : after;
          if (found !== -1) activate(level, found);
        }
      };

      // Seen from the window, an event's target is only the host of the shadow root, so the
      // position has to tell which row is meant.
      const hit = ({ x, y }: { x: number; y: number }) => {
        const isIn = (element: HTMLElement) => {
          const { left, top, right, bottom } = element.getBoundingClientRect();
          return x >= left && x < right && y >= top && y < bottom;
        };
        // A submenu may cover part of its parent, and the panel opened last lies on top.
        const level = levels.findLast(({ panel }) => isIn(panel));
        // -1 also stands for a separator or the panel's padding.
        return { level, index: level ? level.entries.findIndex(({ row }) => isIn(row)) : -1 };
      };

      const onMove = (event: MouseEvent) => {
        const { level, index } = hit({ x: event.clientX, y: event.clientY });
        // Without this, each move within a row would close and reopen its submenu. Outside of all
        // panels everything stays as it is.
        if (!level || level.active === index) return;
        closeAbove(level);
        activate(level, index);
        const entry = level.entries[index];
        if (entry) openSubmenu(entry);
      };

      handle = (event) => {
        if (event.type === 'keydown') onKey(event as KeyboardEvent);
        if (event.type === 'pointermove') onMove(event as MouseEvent);
        if (event.type !== 'pointerdown' && event.type !== 'pointerup') return;
        const { level, index } = hit({ x: (event as MouseEvent).clientX, y: (event as MouseEvent).clientY });
        if (!level) {
          // The click that opened the menu ends outside of it.
          if (event.type === 'pointerdown') close?.(null);
          return;
        }
        const entry = level.entries[index];
        // Letting go chooses, not pressing, so one can also press, drag to an entry and release.
        if (entry && event.type === 'pointerup') choose(entry);
      };
    });
  };

  // Adds the row to `entries` in the order of drawing, which the arrow keys follow.
  function drawItem(item: MenuItem, entries: Entry[]): HTMLElement {
    const row = document.createElement('div');
    if (item.type === 'separator') {
      row.className = 'line';
      row.role = 'separator';
      return row;
    }
    row.className = item.enabled === false ? 'row off' : 'row';
    const isChecked = item.type !== 'submenu' && item.checked === true;
    const mark = item.type === 'radio' ? '•' : '✓';
    const part = (className: string, text: string) => {
      const element = document.createElement('span');
      element.className = className;
      element.textContent = text;
      row.append(element);
    };
    // Drawn even when empty, so that all labels begin at the same place.
    part('mark', isChecked ? mark : '');
    part('label', item.label);
    // `CommandOrControl+Shift+P` is shown as `Ctrl+Shift+P`.
    if (item.type === 'submenu') part('keys', '›');
    else if (item.accelerator)
      part('keys', item.accelerator.replace(/CommandOrControl|CmdOrCtrl|Control/, 'Ctrl'));
    entries.push({ item, row });
    return row;
  }
}
