// Runs in every document of every window, in a world of its own: the page's scripts neither see it nor can change
// it. It makes the difference between a program's window and a browser's.

import type { ContextMenuRequest, MenuItem, Point } from '../desktop.ts';

type ShellMessage =
  | { kind: 'ready' }
  | { kind: 'drag'; from: Point }
  | { kind: 'accelerator'; id: string }
  | { kind: 'application-menu' }
  | { kind: 'context-menu'; request: ContextMenuRequest };

declare function orvoDesktop(message: string): void;

Object.assign(globalThis, { orvoSetAccelerators: watchKeys() });
watchMouse();
// Every document asks back before it is left; Orvo answers in the user's place.
addEventListener('beforeunload', (event) => event.preventDefault());
tell({ kind: 'ready' });

function tell(message: ShellMessage): void {
  orvoDesktop(JSON.stringify(message));
}

/** Takes the keys of the application menu, and keeps the browser from acting on its own ones. */
function watchKeys(): (items: MenuItem[]) => void {
  // What a chord does in a page is welcome: editing, the clipboard, moving, zooming. Everything else that the
  // browser would do (new tab, print, history, its menus) is not. Orvo's own shortcuts are the page's business.
  const pageChords = new Set('acvxyzbiw+-=0'.split(''));
  const pageChordsWithShift = new Set('vz+='.split(''));
  const pageKeys =
    /^(Arrow.*|Home|End|PageUp|PageDown|Backspace|Delete|Insert|Enter|Escape|Tab| |Shift|Control|Alt|Meta|AltGraph)$/;
  const accelerators = new Map<string, string>();
  let altAlone = false;
  let wasAltTapped = false;

  /** A Korean or Russian keyboard gives its own letters; the place of the key tells the Latin one. */
  const latinKey = ({ key, code }: KeyboardEvent) => {
    const isLatin = /^[\x20-\x7e]$/.test(key);
    return (key.length > 1 || isLatin ? key : code.replace(/^(Key|Digit)/, '')).toLowerCase();
  };

  const chordOf = (event: KeyboardEvent) => {
    const modifiers = [
      event.ctrlKey && 'ctrl',
      event.altKey && 'alt',
      event.shiftKey && 'shift',
      event.metaKey && 'meta',
    ];
    return [...modifiers.filter(Boolean), latinKey(event)].join('+');
  };

  const act = (event: KeyboardEvent) => {
    if (event.defaultPrevented || event.isComposing) return;
    const id = accelerators.get(chordOf(event));
    if (id !== undefined) tell({ kind: 'accelerator', id });
    else if (event.key === 'F10' && !event.shiftKey) tell({ kind: 'application-menu' });
    else if (isForPage(event)) return;
    event.preventDefault();
  };

  const openMenu = (event: KeyboardEvent) => {
    // The page may have kept the event that this was added for, and then it meets the next one.
    if (wasAltTapped && !event.defaultPrevented) tell({ kind: 'application-menu' });
  };

  const isForPage = (event: KeyboardEvent) => {
    // Together with Shift it opens the context menu.
    if (event.key === 'F10' && event.shiftKey) return true;
    if (/^F\d+$/.test(event.key)) return false;
    const isChord = event.ctrlKey || event.metaKey || event.altKey;
    if (!isChord) return true;
    // Alt and an arrow go through the history.
    if (event.altKey && !event.ctrlKey) return !event.key.startsWith('Arrow') && event.key !== 'Home';
    if (pageKeys.test(event.key)) return true;
    const key = latinKey(event);
    // Underlining where one writes; elsewhere it would show the page's source.
    if (key === 'u') return event.target instanceof HTMLElement && event.target.isContentEditable;
    return (event.shiftKey ? pageChordsWithShift : pageChords).has(key);
  };

  addEventListener(
    'keydown',
    (event) => {
      altAlone =
        event.code === 'AltLeft' && !event.ctrlKey && !event.shiftKey && !event.metaKey && !event.repeat;
      // Added now, this listener comes after all of the page's, which may want the key for themselves.
      addEventListener('keydown', act, { once: true });
    },
    { capture: true },
  );
  addEventListener(
    'keyup',
    (event) => {
      wasAltTapped = event.code === 'AltLeft' && altAlone;
      altAlone = false;
      // After the page's, too: whoever records the keys of a shortcut wants a tap on Alt for it.
      if (wasAltTapped) addEventListener('keyup', openMenu, { once: true });
    },
    { capture: true },
  );
  const forgetAlt = () => {
    altAlone = false;
  };
  addEventListener('blur', forgetAlt);
  addEventListener('pointerdown', forgetAlt, { capture: true });

  const collect = (items: MenuItem[]) => {
    for (const item of items) {
      if (item.type === 'submenu') collect(item.items);
      else if (item.type !== 'separator' && item.accelerator && item.enabled !== false && !item.pressesKeys) {
        accelerators.set(normalise(item.accelerator), item.id);
      }
    }
  };
  const normalise = (accelerator: string) => {
    const parts = accelerator.toLowerCase().split('+');
    const has = (...names: string[]) => parts.some((part) => names.includes(part));
    const modifiers = [
      has('commandorcontrol', 'cmdorctrl', 'control', 'ctrl') && 'ctrl',
      has('alt', 'option') && 'alt',
      has('shift') && 'shift',
      has('meta', 'super', 'command', 'cmd') && 'meta',
    ];
    const names: Record<string, string> = { plus: '+', space: ' ', esc: 'escape', return: 'enter', '': '+' };
    const key = parts.at(-1) ?? '';
    return [...modifiers.filter(Boolean), names[key] ?? key].join('+');
  };
  return (items) => {
    accelerators.clear();
    collect(items);
  };
}

function watchMouse(): void {
  // The browser's own menu offers to print, translate and inspect.
  addEventListener('contextmenu', (event) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    const at = { x: event.clientX, y: event.clientY };
    tell({ kind: 'context-menu', request: { at, ...textAt(event) } });
  });
  // A file that is dropped where the page expects none would take the page's place.
  for (const type of ['dragover', 'drop'] as const) {
    addEventListener(type, (event) => {
      const hasFiles = event.dataTransfer?.types.includes('Files') ?? false;
      if (event.defaultPrevented || !hasFiles) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
    });
  }
  // A page draws its own title bar with `-webkit-app-region: drag`.
  addEventListener('mousedown', (event) => {
    if (event.button !== 0 || event.defaultPrevented || !(event.target instanceof Element)) return;
    if (getComputedStyle(event.target).getPropertyValue('app-region') !== 'drag') return;
    event.preventDefault();
    tell({ kind: 'drag', from: { x: event.screenX, y: event.screenY } });
  });
  // The buttons at the side of a mouse go through the history.
  addEventListener('mouseup', (event) => {
    if (event.button > 2) event.preventDefault();
  });
}

/** What can be done to the text under the pointer. */
function textAt(event: MouseEvent): Omit<ContextMenuRequest, 'at'> {
  const [target] = event.composedPath();
  if (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) {
    // Buttons and the like have no text; some fields with text, such as numbers, don't tell what is selected in them.
    const isText =
      target instanceof HTMLTextAreaElement ||
      !/^(button|checkbox|color|file|image|radio|range|reset|submit)$/.test(target.type);
    const { selectionStart: start, selectionEnd: end } = target;
    return {
      isEditable: isText && !target.readOnly && !target.disabled,
      hasSelection: isText && target.type !== 'password' && (start === null || start !== end),
    };
  }
  return {
    isEditable: target instanceof HTMLElement && target.isContentEditable,
    hasSelection: getSelection()?.isCollapsed === false,
  };
}
