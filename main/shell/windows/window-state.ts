import {
  type NamespaceOptions,
  SettingsDirectoryRecoveryError,
  settingsStorage,
} from '#main/foundation/settings/store.ts';
import type { DesktopWindow, Display, Displays, Point, Rectangle } from '#platform/desktop/desktop.ts';
import { WINDOW_STATE_DELAY_MS } from '../constants.ts';

export interface WindowState {
  width: number;
  height: number;
  x?: number;
  y?: number;
  isMaximized: boolean;
  displayId?: number;
}

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    windowState: WindowState & {
      /** Where the user has put the recording chip. */
      recordingChip?: Point;
    };
  }
}

export const WINDOW_STATE: NamespaceOptions<'windowState'> = {
  name: 'windowState',
  isCoreOnly: true,
  defaults: { width: 900, height: 670, isMaximized: false },
};

export type SaveStage = 'preparation' | 'write' | 'directory_recovery';

const contains = ({ x, y, width, height }: Rectangle, point: Point) =>
  point.x >= x && point.x < x + width && point.y >= y && point.y < y + height;

/** Whether any display shows a part of this rectangle. */
export function isPositionVisible(
  displays: readonly Display[],
  x: number,
  y: number,
  width: number,
  height: number,
): boolean {
  return displays.some(
    ({ workArea }) =>
      x < workArea.x + workArea.width &&
      x + width > workArea.x &&
      y < workArea.y + workArea.height &&
      y + height > workArea.y,
  );
}

/** What window managers put around a window, at their most: beyond the edge nobody can move or close it. */
const FRAME = { width: 16, height: 48 };

/**
 * The saved place while a display still shows it, or else the middle of the primary display, which may be too small
 * for the whole size.
 */
export function placeWindow(state: WindowState, displays: Pick<Displays, 'all' | 'primary'>): Rectangle {
  const { width, height, x, y, displayId } = state;
  if (typeof x === 'number' && typeof y === 'number') {
    const all = displays.all();
    const home = all.find(({ id }) => id === displayId);
    if (home && contains(home.workArea, { x, y })) return { x, y, width, height };
    if (isPositionVisible(all, x, y, width, height)) return { x, y, width, height };
  }
  const { workArea } = displays.primary();
  const fitting = {
    width: Math.min(width, workArea.width - FRAME.width),
    height: Math.min(height, workArea.height - FRAME.height),
  };
  return {
    x: workArea.x + Math.floor((workArea.width - fitting.width) / 2),
    y: workArea.y + Math.floor((workArea.height - fitting.height) / 2),
    ...fitting,
  };
}

/** Remembers where the user puts the main window. */
export function saveWindowState(
  window: DesktopWindow,
  displays: Pick<Displays, 'nearestTo'>,
  onFailure?: (stage: SaveStage, error: Error) => void,
): void {
  const write = (state: WindowState) => {
    if (settingsStorage.setAll('windowState', state)) return;
    throw new Error('Window state storage namespace is unavailable');
  };
  keepWindowState(window, displays, write, onFailure);
}

/** Has `store` keep where the user puts the window, until it is closed. */
export function keepWindowState(
  window: DesktopWindow,
  displays: Pick<Displays, 'nearestTo'>,
  store: (state: WindowState) => void,
  onFailure: (stage: SaveStage, error: Error) => void = () => {},
): void {
  let delay: NodeJS.Timeout | undefined;
  /** Read when the window moved: once it is gone it no longer knows whether it was maximised. */
  let unsaved: WindowState | null = null;

  function attempt(stage: SaveStage, step: () => void): void {
    try {
      step();
    } catch (error) {
      console.error('[Window] Failed to save window state:', error);
      onFailure(
        error instanceof SettingsDirectoryRecoveryError ? 'directory_recovery' : stage,
        error as Error,
      );
    }
  }

  function read(): void {
    attempt('preparation', () => {
      const isMaximized = window.isMaximised();
      // What the window goes back to when it is no longer maximised.
      const bounds = isMaximized ? window.normalBounds() : window.bounds();
      if (bounds.width <= 0 || bounds.height <= 0) return;
      const centre = { x: bounds.x + bounds.width / 2, y: bounds.y + bounds.height / 2 };
      unsaved = { ...bounds, isMaximized, displayId: displays.nearestTo(centre).id };
    });
  }

  function write(): void {
    clearTimeout(delay);
    const state = unsaved;
    unsaved = null;
    if (!state) return;
    attempt('write', () => store(state));
  }

  function save(): void {
    read();
    write();
  }

  function saveSoon(): void {
    read();
    clearTimeout(delay);
    delay = setTimeout(write, WINDOW_STATE_DELAY_MS);
  }

  window.on('moved', saveSoon);
  window.on('resized', saveSoon);
  window.on('maximised', save);
  window.on('unmaximised', save);
  window.on('closeRequested', save);
  // Quitting closes windows without a question, perhaps a moment after they were moved.
  window.on('closed', write);
}
