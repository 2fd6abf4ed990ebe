import type { DockedSpace } from './panel-geometry.ts';

const NOTE_COLUMN_MAX_WIDTH = 768;
/** Kept between the page's text or controls and a docked panel. */
const DOCK_GAP = 8;

/** Where the panel stands in the way of the note, and what the page gives up for it. */
export function reserveForPanel(
  panelWidth: number,
  { bottom, right }: Pick<DockedSpace, 'bottom' | 'right'>,
) {
  const margin = Math.max(0, (panelWidth - NOTE_COLUMN_MAX_WIDTH) / 2);
  const shift = right > 0 && panelWidth > 0 ? right + DOCK_GAP - margin : 0;
  return {
    /** For controls at the bottom of the note. */
    lift: bottom > 0 ? bottom + DOCK_GAP : 0,
    /** The column stays in its middle as long as it keeps its width; then it fills what is left. */
    right: shift <= 0 ? 0 : shift <= margin ? 2 * shift : shift + margin,
  };
}
