import type { Display, Point, Rectangle } from '#platform/desktop/desktop.ts';
import {
  PREVIEW_SIZE,
  RECORDING_CHIP_SIZE,
  START_CARD_LANGUAGE_LIST,
  START_CARD_SHADOW_MARGIN,
  START_CARD_SIZE,
} from '#shared/recording/floating-windows.ts';
import { CHIP_EDGE_MARGIN, PREVIEW_GAP } from './constants.ts';

/** Where the small windows stand. */

const { width: CHIP_WIDTH, height: CHIP_HEIGHT } = RECORDING_CHIP_SIZE;
const rightOf = ({ x, width }: Rectangle) => x + width;
const bottomOf = ({ y, height }: Rectangle) => y + height;

/** Where the user has put the chip, as long as a display shows it there; half of it may hang over a side. */
export function getRecordingChipBounds(
  saved: Point | undefined,
  displays: readonly Display[],
  anchor: Display,
): Rectangle {
  const isSeen = displays.some(
    ({ workArea }) =>
      saved &&
      saved.x >= workArea.x - CHIP_WIDTH / 2 &&
      saved.x + CHIP_WIDTH / 2 <= rightOf(workArea) &&
      saved.y >= workArea.y &&
      saved.y + CHIP_HEIGHT <= bottomOf(workArea),
  );
  if (saved && isSeen) return { ...saved, ...RECORDING_CHIP_SIZE };
  const { workArea } = anchor;
  return {
    x: rightOf(workArea) - CHIP_WIDTH - CHIP_EDGE_MARGIN,
    y: workArea.y + Math.round(workArea.height * 0.2),
    ...RECORDING_CHIP_SIZE,
  };
}

/** At the chip's left, or at its right where there is no room. */
export function getRecordingPreviewBounds(chip: Rectangle, workArea: Rectangle): Rectangle {
  const { width, height } = PREVIEW_SIZE;
  const left = chip.x - PREVIEW_GAP - width;
  const x = left >= workArea.x ? left : rightOf(chip) + PREVIEW_GAP;
  const y = Math.round(chip.y + chip.height / 2 - height / 2);
  return {
    x: Math.max(workArea.x, Math.min(x, rightOf(workArea) - width)),
    y: Math.max(workArea.y, Math.min(y, bottomOf(workArea) - height)),
    width,
    height,
  };
}

/** The card's upper right corner is that of the chip, which it folds into. Its window has room for its shadow. */
export function getStartCardBounds(chip: Rectangle, workArea: Rectangle, isListOpen: boolean): Rectangle {
  const { width } = START_CARD_SIZE;
  const withList = START_CARD_LANGUAGE_LIST.top + START_CARD_LANGUAGE_LIST.height;
  const height = isListOpen ? Math.max(START_CARD_SIZE.height, withList) : START_CARD_SIZE.height;
  const card = {
    x: Math.max(rightOf(chip) - width, workArea.x),
    y: Math.min(chip.y, bottomOf(workArea) - height),
    width,
    height,
  };
  return grow(card, START_CARD_SHADOW_MARGIN);
}

export function grow({ x, y, width, height }: Rectangle, by: number): Rectangle {
  return { x: x - by, y: y - by, width: width + 2 * by, height: height + 2 * by };
}

export function contains(area: Rectangle, { x, y }: Point): boolean {
  return x >= area.x && x < rightOf(area) && y >= area.y && y < bottomOf(area);
}
