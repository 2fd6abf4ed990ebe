interface ShrinkOptions {
  maxEdgePx: number;
  /** A picture that needs no scaling stays as it is up to this size. */
  maxUntouchedBytes: number;
}

const QUALITY = 0.85;

/** The image itself, or a smaller copy as WebP. */
export async function shrinkImage<Image extends Blob>(
  image: Image,
  { maxEdgePx, maxUntouchedBytes }: ShrinkOptions,
): Promise<Image | Blob> {
  const bitmap = await createImageBitmap(image);
  try {
    const scale = Math.min(1, maxEdgePx / Math.max(bitmap.width, bitmap.height));
    if (scale === 1 && image.size <= maxUntouchedBytes) return image;
    const canvas = new OffscreenCanvas(Math.round(bitmap.width * scale), Math.round(bitmap.height * scale));
    canvas.getContext('2d')?.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
    const copy = await canvas.convertToBlob({ type: 'image/webp', quality: QUALITY });
    return scale === 1 && copy.size >= image.size ? image : copy;
  } finally {
    bitmap.close();
  }
}

/** As many pixels as a large screen shows of a picture across a note. */
const SYNCED_IMAGE = { maxEdgePx: 2048, maxUntouchedBytes: 1024 * 1024 };
/** What a still copy can stand for: an animation would stop. */
const SHRINKABLE = new Set(['image/png', 'image/jpeg', 'image/webp']);

/** The copy of a file that goes to the user's other devices; the full-size one stays on this one. */
export async function shrinkForSync(file: File): Promise<File> {
  if (!SHRINKABLE.has(file.type)) return file;
  // What can't be decoded here goes as it is.
  const copy = await shrinkImage(file, SYNCED_IMAGE).catch(() => file);
  if (copy === file) return file;
  return new File([copy], shrunkImageName(file.name), { type: copy.type });
}

export const shrunkImageName = (name: string) => `${name.replace(/\.[^.]*$/, '')}.webp`;
