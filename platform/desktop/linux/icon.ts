import { readFileSync } from 'node:fs';
import { PNG } from 'pngjs';

/** Window managers show icons small, and a property of 256 by 256 pixels is already too long for one request. */
const LARGEST = 128;

/** An icon as window managers want it: width, height, then one ARGB number for each pixel. */
export function readIcon(file: string): number[] {
  const image = PNG.sync.read(readFileSync(file));
  const step = Math.ceil(Math.max(image.width, image.height) / LARGEST);
  const width = Math.floor(image.width / step);
  const height = Math.floor(image.height / step);
  const icon = [width, height];
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) icon.push(mixPixels(image, x * step, y * step, step));
  }
  return icon;
}

/** The mean colour of a square; what is more transparent counts less. */
function mixPixels({ width, data }: PNG, left: number, top: number, size: number): number {
  let [red, green, blue, opacity] = [0, 0, 0, 0];
  for (let y = top; y < top + size; y++) {
    for (let x = left; x < left + size; x++) {
      const at = (y * width + x) * 4;
      const alpha = data[at + 3] ?? 0;
      red += (data[at] ?? 0) * alpha;
      green += (data[at + 1] ?? 0) * alpha;
      blue += (data[at + 2] ?? 0) * alpha;
      opacity += alpha;
    }
  }
  if (opacity === 0) return 0;
  const [r, g, b] = [red, green, blue].map((sum) => Math.round(sum / opacity)) as [number, number, number];
  // The unsigned shift keeps the number positive.
  return ((Math.round(opacity / size ** 2) << 24) | (r << 16) | (g << 8) | b) >>> 0;
}
