import { readFileSync } from 'node:fs';
import { PNG } from 'pngjs';

/** An icon as window managers want it: width, height, then one ARGB number for each pixel. */
export function readIcon(file: string): number[] {
  const { width, height, data } = PNG.sync.read(readFileSync(file));
  const icon = [width, height];
  for (let at = 0; at < data.length; at += 4) {
    // The bytes are red, green, blue, alpha; the unsigned shift keeps the number positive.
    const rgba = data.readUInt32BE(at);
    icon.push(((rgba << 24) | (rgba >>> 8)) >>> 0);
  }
  return icon;
}
