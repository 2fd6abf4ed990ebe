/*
 * Opens menus over real windows and chooses from them with simulated keys and clicks, then checks
 * the answer and that the page noticed nothing. A menu is drawn inside the page where there is
 * room, and otherwise in a window of its own. Tests share one window and its textarea, and they
 * build on each other: the text "ok" typed in the first is still expected in the last.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { DesktopWindow, MenuItem } from '#platform/desktop/desktop.ts';
import { type DesktopWithPages, next, startDesktopWithPages } from '#tests/desktop-with-pages.ts';
import { type Hands, startHands } from '#tests/hands.ts';

let running: DesktopWithPages;
let hands: Hands;
let window: DesktopWindow;

beforeAll(async () => {
  // The page keeps a record of what it notices. Listening in the capture phase comes before other
  // handlers further in, and it also catches blur, which doesn't bubble. The observer adds an
  // entry for each change to the elements within the body.
  running = await startDesktopWithPages({
    '/': `<textarea autofocus></textarea><script>
      window.heard = [];
      for (const type of ['keydown', 'pointerdown', 'click', 'blur']) addEventListener(type, () => heard.push(type), true);
      new MutationObserver((changes) => heard.push(...changes.map(() => 'change'))).observe(document.body, { childList: true, subtree: true });
    </script>`,
  });
  hands = await startHands();
  window = await running.open({ bounds: { x: 100, y: 100, width: 500, height: 400 } });
});
afterAll(async () => {
  hands?.leave();
  await running?.stop();
});

/**
 * Sees menus drawn inside the page of the shared window; one that has a window of its own isn't
 * found here.
 */
const hasMenu = () => window.run("document.querySelector('[popover]') !== null");

/** A busy machine opens and closes a menu in its own time; keys that come too early go to the page. */
async function menuIs(open: boolean): Promise<void> {
  await vi.waitFor(async () => expect(await hasMenu()).toBe(open));
  await sleep(150);
}

const items: MenuItem[] = [
  { id: 'rename', label: 'Rename', accelerator: 'F2' },
  { id: 'flat', type: 'check', label: 'Show notes inside folders', checked: true },
  { id: 'off', label: 'Not now', enabled: false },
  { type: 'separator' },
  {
    type: 'submenu',
    label: 'Sort',
    items: [
      { id: 'name', type: 'radio', label: 'A-Z', checked: true },
      { id: 'date', type: 'radio', label: 'By Date' },
    ],
  },
];

test('a menu answers the choice, and the page notices nothing of it', async () => {
  const before = await window.run('document.documentElement.outerHTML');
  // Loading the page and focusing it may have left entries.
  await window.run('void (heard.length = 0)');
  const cases: { does: string; act: () => Promise<void>; answer: string | null }[] = [
    {
      does: 'keys go past what is off, into a submenu',
      // Down goes to Rename, to the check item and then, past the disabled item and the separator,
      // to Sort. Right opens it at A-Z, and Down moves on to By Date.
      act: () => hands.type('ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowRight', 'ArrowDown', 'Enter'),
      answer: 'date',
    },
    { does: 'a letter finds its item', act: () => hands.type('R', 'Enter'), answer: 'rename' },
    {
      does: 'Escape closes first the submenu, then the menu',
      // Up from a fresh menu goes to its last item, which is the submenu.
      act: () => hands.type('ArrowUp', 'ArrowRight', 'Escape', 'Escape'),
      answer: null,
    },
    { does: 'a click chooses', act: () => hands.click(200, 195), answer: 'flat' },
    { does: 'a click beside the menu closes it', act: () => hands.click(500, 450), answer: null },
  ];
  for (const { does, act, answer } of cases) {
    // The window starts at (100, 100), so the menu's corner is at (150, 150) on the screen. A
    // click at (200, 195) hits its second item, while (500, 450) is still in the window but beside
    // the menu.
    const choice = running.desktop.menus.popup(window, items, { x: 50, y: 50 });
    await menuIs(true);
    await act();
    expect(await choice, does).toBe(answer);
    await menuIs(false);
  }
  // Not even the click that closed the menu may have reached the page.
  expect(await window.run('heard')).toEqual([]);
  expect(await window.run('document.documentElement.outerHTML')).toBe(before);
  // Typing without another click shows that the textarea has kept the focus.
  await hands.type('O', 'K');
  const text = () => window.run("document.querySelector('textarea').value");
  await vi.waitFor(async () => expect(await text()).toBe('ok'));
});

test('a menu closes with its window, and opens beside one that is too small for it', async () => {
  const small = await running.open({
    bounds: { x: 700, y: 300, width: 40, height: 40 },
    frameless: true,
    alwaysOnTop: 'status',
    focusable: false,
  });
  let choice = running.desktop.menus.popup(small, items, { x: 20, y: 20 });
  // The small window can't take the focus, so a focused window other than the shared one must be
  // that of the menu.
  const isOther = (one: DesktopWindow) => one !== window && one.isFocused();
  await vi.waitFor(() => expect(running.desktop.windows.all().some(isOther)).toBe(true), { timeout: 10_000 });
  // A new window misses the keys of its first moments.
  const choose = async () => {
    await hands.type('R', 'Enter');
    // If the keys were missed, the pause wins with undefined and the expectation fails. The next
    // attempt then types into the same menu, which is still open.
    expect(await Promise.race([choice, sleep(2000)])).toBe('rename');
  };
  await vi.waitFor(choose, { timeout: 20_000 });

  // Where the keyboard never was, nobody takes it away: the pointer tells that the user has turned to something else.
  await small.setBounds({ width: 300, height: 300 });
  // Before its page knows, the menu would again be a window of its own, which has the keyboard.
  await vi.waitFor(async () => expect(await small.run('Math.min(innerWidth, innerHeight)')).toBe(300));
  // Nothing is pressed here. The pointer was left at (500, 450) by the last click, outside this
  // window, which now reaches from (700, 300) to (1000, 600), and so the menu closes by itself.
  expect(await running.desktop.menus.popup(small, items, { x: 20, y: 20 })).toBeNull();

  const closing = await running.open();
  choice = running.desktop.menus.popup(closing, items);
  await sleep(100);
  await closing.destroy();
  expect(await choice).toBeNull();
  // A window that is already gone gives the same answer as a cancelled menu, not an error.
  expect(await running.desktop.menus.popup(closing, items)).toBeNull();
  await small.destroy();
});

test('keys of the application menu work in every window; those of the browser in none', async () => {
  const chosen: string[] = [];
  const menu: MenuItem[] = [
    {
      type: 'submenu',
      label: 'File',
      items: [
        { id: 'new', label: 'New', accelerator: 'CommandOrControl+N' },
        { id: 'undo', label: 'Undo', accelerator: 'CommandOrControl+Z', pressesKeys: true },
      ],
    },
  ];
  await running.desktop.menus.setApplicationMenu(menu, (id, from) => chosen.push(`${id} ${from?.id}`));
  const second = await running.open({ bounds: { x: 300, y: 200, width: 400, height: 300 } });
  // The shared window comes last and so has the focus for the steps below.
  for (const one of [second, window]) {
    await one.focus();
    // A new window misses the keys of its first moments.
    const press = async () => {
      await hands.type('Control+N');
      await vi.waitFor(() => expect(chosen.at(-1)).toBe(`new ${one.id}`), { timeout: 2000 });
    };
    await vi.waitFor(press, { timeout: 10_000 });
  }

  await hands.type('F10');
  await menuIs(true);
  await hands.type('ArrowDown', 'ArrowRight', 'Enter');
  // Two entries come from the shortcut, one per window, and the third from the menu.
  await vi.waitFor(() => expect(chosen).toHaveLength(3));
  const text = () => window.run("document.querySelector('textarea').value");
  await menuIs(false);
  await hands.type('X');
  await vi.waitFor(async () => expect(await text()).toBe('okx'));
  await hands.type('F10');
  await menuIs(true);
  await hands.type('ArrowDown', 'ArrowRight', 'ArrowDown', 'Enter');
  // How much one undo takes back is up to the browser, so any change counts.
  await vi.waitFor(async () => expect(await text()).not.toBe('okx'));
  // Redo restores "okx" however much was undone, and Backspace leaves "ok".
  await hands.type('Control+Shift+Z', 'Backspace');
  await vi.waitFor(async () => expect(await text()).toBe('ok'));
  // Undo carries pressesKeys: it acted on the textarea, and the listener wasn't told.
  expect(chosen).toHaveLength(3);

  const created = vi.fn();
  running.desktop.windows.onCreated(created);
  await hands.type(
    'Control+T',
    'Control+P',
    'Control+H',
    'Control+Shift+N',
    'Control+O',
    'F12',
    'Alt+ArrowLeft',
    'F5',
  );
  const asked = next(window, 'contextMenuRequested');
  // Button 3 is the right one. Less the window's corner at (100, 100), the click arrives at (300,
  // 320) in the page.
  await hands.click(400, 420, 3);
  expect(await asked).toEqual({ at: { x: 300, y: 320 }, isEditable: false, hasSelection: false });
  expect([running.desktop.windows.all().length, created.mock.calls.length, window.isFocused()]).toEqual([
    2,
    0,
    true,
  ]);
  // A reload by F5 would have emptied the textarea.
  expect(await window.run("document.querySelector('textarea').value")).toBe('ok');
});
