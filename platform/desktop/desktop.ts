/**
 * What Orvo needs of a desktop, and nothing of how one gives it. The adapter in `linux/` does the real thing.
 *
 * Rules that hold for all of it:
 * - Lengths and places are in one unit everywhere: window bounds, displays and the pointer agree.
 * - A call on a window that is gone does nothing and answers as a hidden, unfocused, destroyed window does. Only what
 *   has no such answer rejects: the value of a script, a picture of the page.
 * - What this desktop can't do answers `null` or `false` (each member says which), never as if it had worked.
 * - `on…` and `listen…` hand back what stops them.
 */
import type { Stop } from '#shared/emitter.ts';

export interface Point {
  x: number;
  y: number;
}

export interface Rectangle extends Point {
  width: number;
  height: number;
}

export interface Desktop {
  readonly windows: Windows;
  readonly displays: Displays;
  readonly filming: Filming;
  readonly menus: Menus;
  readonly dialogs: Dialogs;
  readonly tray: TrayHost;
  readonly notifications: Notifications;
  readonly shortcuts: Shortcuts;
  readonly input: Input;
  readonly clipboard: Clipboard;
  readonly system: System;
  /** The session has ended: no window or dialog can be shown any more. */
  onScreenLost(listener: () => void): Stop;
  /** Ends the browser and every window, without asking pages. */
  close(): Promise<void>;
}

// ── The process: there before any window, and without one ───────────────────────────────────────────────────

export interface DesktopProcess {
  readonly paths: {
    readonly home: string;
    /** The folder in which each program keeps its data (`$XDG_CONFIG_HOME`). */
    readonly appData: string;
    readonly logs: string;
    readonly resources: string;
    readonly documents: string;
    readonly desktop: string;
    readonly downloads: string;
  };
  readonly version: string;
  readonly isPackaged: boolean;
  readonly platform: 'linux' | 'darwin' | 'win32';
  /** The system's language and the user's preferred ones, as BCP 47 tags ("ko-KR"). */
  locale(): string;
  preferredLanguages(): string[];

  userData(): string;
  setUserData(path: string): void;
  sessionData(): string;
  setSessionData(path: string): void;

  /**
   * Takes the lock of this user-data folder. The loser hands its arguments to the holder and gets false; it
   * then exits with code 0.
   */
  takeSingleInstanceLock(): Promise<boolean>;
  onSecondInstance(listener: (commandLine: string[], workingDirectory: string) => void): Stop;

  /** Later launches wait for the decision: they start by themselves when the program goes. */
  mayQuit(decision: Promise<boolean>): void;
  /** Asks to quit: raises before-quit, and exits unless a listener holds it. */
  quit(): void;
  /** `hold()` cancels the exit; the holder later calls `exit`. SIGTERM, SIGINT and the session's end come here. */
  onBeforeQuit(listener: (event: { hold(): void }) => void): Stop;
  exit(code: number): never;
  /** The next exit starts the program again, with these arguments or the same ones. */
  relaunch(args?: string[]): void;
}

export interface System {
  /** Registers Orvo as handler of a URL scheme (`orvo`, without "://"). False when the desktop refuses. */
  registerUrlScheme(scheme: string): Promise<boolean>;
  /** Whether some program opens addresses of this scheme. */
  hasHandler(scheme: string): Promise<boolean>;
  /** Opens an address in the program that handles it; the address is one argument, never part of a command. */
  openAddress(url: string): Promise<boolean>;
  /** Opens a file or folder in its program. */
  openPath(path: string): Promise<boolean>;
  /** Rejects with the reason when the file is still there afterwards. */
  moveToTrash(path: string): Promise<void>;
  isOnline(): boolean;
  onOnlineChanged(listener: (online: boolean) => void): Stop;
  theme(): 'light' | 'dark';
  onSuspend(listener: () => void): Stop;
  onResume(listener: () => void): Stop;
}

// ── Windows ─────────────────────────────────────────────────────────────────────────────────────────────────

/**
 * `floating` stays above other windows. On the two upper levels a frameless window also stands above full-screen
 * programs and on every workspace, and gets the keyboard only by `focus`.
 */
export type WindowLevel = 'normal' | 'floating' | 'status' | 'screen-saver';

export interface WindowOptions {
  url?: string;
  /** Stays whatever the page calls itself; without it the page's title is shown. */
  title?: string;
  /** Place and size of the page, without the frame around it; a missing place is the window manager's choice. */
  bounds: Partial<Point> & { width: number; height: number };
  minimumSize?: { width: number; height: number };
  resizable?: boolean;
  /** Shown only by `show`; the page loads and draws all the same. */
  hidden?: boolean;
  frameless?: boolean;
  /** What the page leaves transparent shows what is below. Its page gets the mouse, but no keys. */
  transparent?: boolean;
  /** `#rgb`, `#rrggbb` or `#rrggbbaa`; stands until the page draws its own. */
  backgroundColor?: string;
  alwaysOnTop?: WindowLevel;
  skipTaskbar?: boolean;
  /** Never takes the keyboard: what had the focus keeps it, on show and on click. */
  focusable?: boolean;
  clickThrough?: boolean;
  allWorkspaces?: boolean;
  parent?: DesktopWindow;
  /** Globals that exist before the page's own scripts run; values must be JSON. */
  globals?: Record<string, unknown>;
  /** Runs in every page of the window, before its own scripts. */
  startScript?: string;
  /** Set for untrusted content; the window then shares nothing with Orvo's own windows. */
  isolation?: Isolation;
}

/** A page of its own origin, profile and permissions: no bridge, no cookies of others, no way out. */
export interface Isolation {
  /** Pages of the same name share storage; different names never do. */
  partition: string;
  /**
   * The only origins the page may ask for; every other request is refused. `*` is everything but this
   * machine. All windows of a partition have the same rules.
   */
  allowedOrigins: readonly string[];
  userAgent?: string;
  permissions?: readonly ('microphone' | 'camera' | 'clipboard-read' | 'clipboard-write' | 'notifications')[];
}

export interface WindowEvents {
  moved: Rectangle;
  resized: Rectangle;
  focused: undefined;
  blurred: undefined;
  shown: undefined;
  hidden: undefined;
  minimised: undefined;
  restored: undefined;
  maximised: undefined;
  unmaximised: undefined;
  /** The user or the program asks to close; `refuse()` at once, or the window closes. */
  closeRequested: { refuse(): void };
  closed: undefined;
  /** The first content of the page can be drawn. */
  readyToShow: undefined;
  /** Raised after every finished load, reloads included. */
  loaded: undefined;
  loadFailed: { url: string; reason: string };
  pageGone: { reason: 'crashed' | 'killed' | 'out-of-memory' | 'clean-exit' };
  /** The page asked for a new window; it never gets one. */
  newWindowRequested: { url: string };
  /** The page is about to leave its address. */
  navigationRequested: { url: string; refuse(): void };
  /** A right click, or its key, that the page left to the program. */
  contextMenuRequested: ContextMenuRequest;
  /** `path` is null when the download failed or was refused. */
  downloadEnded: { url: string; path: string | null };
  consoleMessage: { level: 'debug' | 'info' | 'warn' | 'error'; text: string };
}

export interface ContextMenuRequest {
  /** In the page. */
  at: Point;
  /** Whether text can be typed there. */
  isEditable: boolean;
  /** Whether text is selected, and may be copied. */
  hasSelection: boolean;
}

export interface DesktopWindow {
  readonly id: number;
  /** Its page is untrusted content: what it answers may be anything. */
  readonly isIsolated: boolean;
  bounds(): Rectangle;
  /** Bounds while neither maximised nor minimised. */
  normalBounds(): Rectangle;
  setBounds(bounds: Partial<Rectangle>): Promise<void>;

  isDestroyed(): boolean;
  /** False from a crash of the page until it is loaded anew. */
  isPageAlive(): boolean;
  isVisible(): boolean;
  isFocused(): boolean;
  isMinimised(): boolean;
  isMaximised(): boolean;

  show(): Promise<void>;
  showWithoutFocus(): Promise<void>;
  /** The page is told that nobody sees it, and stops drawing until it is shown again. */
  hide(): Promise<void>;
  focus(): Promise<void>;
  minimise(): Promise<void>;
  restore(): Promise<void>;
  maximise(): Promise<void>;
  unmaximise(): Promise<void>;

  /** Raises `closeRequested`, which may refuse. */
  close(): Promise<void>;
  /** Closes without asking. */
  destroy(): Promise<void>;

  url(): string;
  load(url: string): Promise<void>;
  reload(): Promise<void>;
  /**
   * Runs an expression in the page and answers its (awaited, JSON) value. Rejects after `timeoutMs` (5000), and when
   * the page is gone.
   */
  run<T = unknown>(expression: string, options?: { userGesture?: boolean; timeoutMs?: number }): Promise<T>;
  /** Ends the script that keeps the page busy; the page and what it knows stay. */
  interrupt(): Promise<void>;

  /** The disk path of a `File` that the page holds, by an expression that gives that file; null when it has none. */
  filePath(expression: string): Promise<string | null>;
  /** Where a download of this page goes: a full path, or null to refuse it. */
  onDownload(decide: (download: { url: string; suggestedName: string }) => Promise<string | null>): Stop;

  on<E extends keyof WindowEvents>(event: E, listener: (payload: WindowEvents[E]) => void): Stop;
}

export interface Windows {
  /** What pages and menus take for the user's wish: light, dark, or what the desktop says. */
  setTheme(theme: 'light' | 'dark' | 'system'): void;
  create(options: WindowOptions): Promise<DesktopWindow>;
  /** Takes away all that the pages of a partition have stored. No window of it may be open, and none may follow. */
  removePartition(partition: string): Promise<void>;
  all(): DesktopWindow[];
  onCreated(listener: (window: DesktopWindow) => void): Stop;
  onAllClosed(listener: () => void): Stop;
  /**
   * The browser ended by itself and took every window along; each has told that it is closed. `create` starts it again.
   * `onAllClosed` isn't raised then.
   */
  onLost(listener: () => void): Stop;
  /** Settled soon after the start. Work that blocks this process before would let an empty window be seen. */
  readonly mayBeBusy: Promise<void>;
}

// ── Displays and the pointer ────────────────────────────────────────────────────────────────────────────────

export interface Display {
  readonly id: number;
  readonly bounds: Rectangle;
  /** Without panels and docks. */
  readonly workArea: Rectangle;
  readonly scaleFactor: number;
  readonly isPrimary: boolean;
}

export interface PointerPlace extends Point {
  /**
   * False over the bare desktop. On Wayland also over programs that keep the pointer to themselves; the place is then the
   * last one that was known.
   */
  readonly isOnWindow: boolean;
}

export interface Displays {
  all(): Display[];
  primary(): Display;
  nearestTo(place: Point | Rectangle): Display;
  pointer(): Promise<PointerPlace>;
  onChanged(listener: () => void): Stop;
}

// ── Filming what is on the screen ───────────────────────────────────────────────────────────────────────────

export interface FilmSource {
  /** Another one after the window was closed and opened again. */
  readonly id: string;
  readonly kind: 'screen' | 'window';
  readonly name: string;
  /** A JPEG of at most 320 × 180. */
  readonly picture: Uint8Array;
}

export interface Filming {
  /** Screens first, then windows by name; only what can be seen at the moment. */
  sources(): Promise<FilmSource[]>;
  /**
   * Films a source, without sound, as one MPEG transport stream whose times are those of the wall clock. While the
   * source can't be seen nothing comes, and then the stream goes on at its right time. Rejects when there is nothing to
   * see at the start.
   */
  film(sourceId: string, onPiece: (piece: Uint8Array) => void): Promise<Film>;
}

export interface Film {
  /** Completes once the last piece has come. */
  stop(): Promise<void>;
}

// ── Menus, dialogs ──────────────────────────────────────────────────────────────────────────────────────────

export type MenuItem =
  | { type: 'separator' }
  | {
      type?: 'normal' | 'check' | 'radio';
      /** What the choice answers. */
      id: string;
      label: string;
      enabled?: boolean;
      checked?: boolean;
      /** Shown at the right; `CommandOrControl+Shift+N`. In the application menu it also works as a key. */
      accelerator?: string;
      /** For keys that pages know themselves, such as those of the clipboard: choosing the item presses them, too. */
      pressesKeys?: boolean;
    }
  | { type: 'submenu'; label: string; enabled?: boolean; items: MenuItem[] };

export interface Menus {
  /** Opens a menu at a point of the window's page (the pointer's place when absent); null when nothing was chosen. */
  popup(window: DesktopWindow, items: MenuItem[], at?: Point): Promise<string | null>;
  /** The menu of the program; its accelerators work in every window of Orvo. */
  setApplicationMenu(
    items: MenuItem[],
    onChoice: (id: string, window: DesktopWindow | null) => void,
  ): Promise<void>;
}

export interface MessageBoxOptions {
  kind?: 'info' | 'warning' | 'error' | 'question';
  title?: string;
  message: string;
  detail?: string;
  buttons?: string[];
  defaultButton?: number;
  /** Answered when the box is closed without a choice; the last one when absent. */
  cancelButton?: number;
  parent?: DesktopWindow;
}

export interface FileFilter {
  name: string;
  /** Without dots; `*` for every file. */
  extensions: readonly string[];
}

export interface Dialogs {
  /** The index of the pressed button. Works before any window exists; rejects when no dialog can be shown. */
  messageBox(options: MessageBoxOptions): Promise<number>;
  /** Null when the user cancelled. */
  openFiles(options: {
    title?: string;
    folder?: string;
    filters?: FileFilter[];
    multiple?: boolean;
    /** Choose folders instead of files. */
    folders?: boolean;
    parent?: DesktopWindow;
  }): Promise<string[] | null>;
  saveFile(options: {
    title?: string;
    suggestedPath?: string;
    filters?: FileFilter[];
    parent?: DesktopWindow;
  }): Promise<string | null>;
}

// ── Tray, notifications ─────────────────────────────────────────────────────────────────────────────────────

export interface Tray {
  setTitle(text: string): Promise<void>;
  setMenu(items: MenuItem[], onChoice: (id: string) => void): Promise<void>;
  onActivated(listener: () => void): Stop;
  /** The host went away, and the item with it; `TrayHost.onAvailableChanged` tells when another can be made. */
  onLost(listener: () => void): Stop;
  destroy(): Promise<void>;
}

export interface TrayHost {
  /** Null where no tray listens. */
  create(options: { icon: string; toolTip: string }): Promise<Tray | null>;
  isAvailable(): Promise<boolean>;
  /** Panels come after programs that start with the session, and come anew when they are restarted. */
  onAvailableChanged(listener: (available: boolean) => void): Stop;
}

export interface Notifications {
  isSupported(): Promise<boolean>;
  /** What a click on a notification does, for desktops that draw a button for it; asked each time. */
  nameClick(label: () => string): void;
  /** Null where nobody shows notifications. */
  show(options: {
    title: string;
    body?: string;
    icon?: string;
    silent?: boolean;
    onClick?: () => void;
    onClose?: () => void;
  }): Promise<{ close(): Promise<void> } | null>;
}

// ── Keys and the clipboard ──────────────────────────────────────────────────────────────────────────────────

/**
 * A chord (`Control+Shift+R`; keys by their place on the keyboard, as in `KeyboardEvent.code`, without "Key" and
 * "Digit"), or one modifier tapped twice.
 */
export type Shortcut = { keys: string } | { doubleTap: 'Control' | 'Shift' | 'Alt' | 'Meta' };

export interface Shortcuts {
  /** False where the desktop shows a program only the keys of its own windows: nothing can be registered there. */
  isAvailable(): boolean;
  /** Works whichever program has the focus. Null when another program holds the keys or they can't be listened to. */
  register(
    shortcut: Shortcut,
    handlers: {
      /** For a modifier tapped twice: at the end of the second tap. Then nothing else is called. */
      onPress?: () => void;
      onRelease?: () => void;
      /** Shortcuts were paused while the keys were held; `onRelease` doesn't follow. */
      onCancel?: () => void;
    },
  ): Promise<Stop | null>;
  /** While paused nothing fires and the keys reach the focused program. */
  pause(): Promise<void>;
  resume(): Promise<void>;
}

export interface Input {
  /** Presses modifiers and a character (`Control+Z`) in the program that has the focus; false when it can't. */
  press(keys: string): Promise<boolean>;
  /** Presses the paste keys in the program that has the focus; false when it can't. */
  paste(): Promise<boolean>;
}

/** All formats of the clipboard at one moment. */
export interface ClipboardContent {
  readonly formats: ReadonlyMap<string, Uint8Array>;
}

export interface Clipboard {
  readText(): Promise<string>;
  writeText(text: string): Promise<void>;
  /** Keeps every format, so that `restore` puts back what was there; a picture in many encodings is kept as PNG. */
  snapshot(): Promise<ClipboardContent>;
  restore(content: ClipboardContent): Promise<void>;
}
