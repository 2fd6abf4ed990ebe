import type { Rectangle } from '#platform/desktop/desktop.ts';
import type { X11 } from '#platform/desktop/linux/x11.ts';

/**
 * Where the small window of this size stands that no window manager knows of; null while none is shown. Its page doesn't
 * tell: a page that a test is connected to takes itself for seen.
 */
export async function findFloating(
  x: X11,
  { width, height }: Pick<Rectangle, 'width' | 'height'>,
): Promise<Rectangle | null> {
  const tree = await x.ask<{ children: number[] }>((answer) => x.client.QueryTree(x.root, answer));
  for (const id of tree?.children ?? []) {
    const [place, attributes] = await Promise.all([
      x.ask<{ xPos: number; yPos: number; width: number; height: number }>((answer) =>
        x.client.GetGeometry(id, answer),
      ),
      x.ask<{ mapState: number }>((answer) => x.client.GetWindowAttributes(id, answer)),
    ]);
    const isIt = place?.width === width && place.height === height && attributes?.mapState;
    if (place && isIt) return { x: place.xPos, y: place.yPos, width, height };
  }
  return null;
}
