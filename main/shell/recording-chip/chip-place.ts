import { setTimeout as sleep } from 'node:timers/promises';
import type { MainWindow } from '#main/foundation/app.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { Displays, Point, Rectangle } from '#platform/desktop/desktop.ts';
import { CHIP_DRAG_DISTANCE } from '#shared/recording/floating-windows.ts';
import { DRAG_TICK_MS } from './constants.ts';
import { getRecordingChipBounds } from './placement.ts';

interface Drag {
  /** Where the pointer and the chip were at its begin. */
  readonly pointer: Point;
  readonly chip: Rectangle;
  hasMoved: boolean;
}

interface Needs {
  readonly displays: Displays;
  readonly mainWindow: MainWindow;
  /** Takes the windows along. */
  onMoved(): Promise<unknown>;
}

/** Where the chip is, or would be: the card stands there too, and both are dragged. */
export class ChipPlace {
  readonly #needs: Needs;
  #bounds: Rectangle | null = null;
  #drag: Drag | null = null;

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  get isDragged(): boolean {
    return this.#drag !== null;
  }

  bounds(): Rectangle {
    const { displays, mainWindow } = this.#needs;
    const main = mainWindow.get();
    this.#bounds ??= getRecordingChipBounds(
      settingsStorage.get('windowState', 'recordingChip'),
      displays.all(),
      main ? displays.nearestTo(main.bounds()) : displays.primary(),
    );
    return this.#bounds;
  }

  /** The displays are other ones now. */
  async findAnew(): Promise<void> {
    this.#bounds = null;
    await this.#needs.onMoved();
  }

  /** Until `endDrag` it goes with the pointer, which took it at this point. */
  async beginDrag(from: Point): Promise<void> {
    const drag: Drag = { pointer: from, chip: this.bounds(), hasMoved: false };
    this.#drag = drag;
    while (this.#drag === drag) {
      const pointer = await this.#needs.displays.pointer();
      if (this.#drag !== drag) return;
      await Promise.all([this.#moveWith(drag, pointer), sleep(DRAG_TICK_MS)]);
    }
  }

  /** The user has put it there, and finds it there the next time. */
  endDrag(at?: Point): void {
    const drag = this.#drag;
    if (!drag) return;
    this.#drag = null;
    // On a busy machine a quick hand is done before the chip has followed it.
    if (at && !drag.hasMoved) void this.#moveWith(drag, at);
    const { x, y } = this.bounds();
    // A mere press leaves it where it finds its place by itself, whatever the displays will be.
    if (Math.hypot(x - drag.chip.x, y - drag.chip.y) < CHIP_DRAG_DISTANCE) return;
    settingsStorage.set('windowState', 'recordingChip', { x, y });
  }

  dropDrag(): void {
    this.#drag = null;
  }

  async #moveWith(drag: Drag, { x, y }: Point): Promise<void> {
    const { pointer, chip } = drag;
    drag.hasMoved = true;
    this.#bounds = {
      ...chip,
      x: Math.round(chip.x + x - pointer.x),
      y: Math.round(chip.y + y - pointer.y),
    };
    await this.#needs.onMoved();
  }
}
