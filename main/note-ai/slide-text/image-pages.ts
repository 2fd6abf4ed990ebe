/*
 * Narrows a list of PDF page numbers to those whose resources reach an image of at least
 * MIN_IMAGE_PIXELS, without drawing a page. The file is parsed once, then each page's XObjects are
 * walked, down into nested forms. Where the file can't be judged, the caller gets its whole list
 * back, so a doubt costs extra reading and not a lost page.
 */
import { readFile } from 'node:fs/promises';
import { setImmediate as nextTick } from 'node:timers/promises';
import { PDFDict, PDFDocument, PDFName, PDFNumber, PDFStream } from 'pdf-lib';
import { MIN_IMAGE_PIXELS, PARSE_OBJECTS_PER_TICK } from './constants.ts';

/** Of pages with hardly any text, those that hold a picture large enough for some. Where that can't be told, all. */
export async function findImagePages(
  filePath: string,
  pageNumbers: readonly number[],
  pageCount: number,
): Promise<number[]> {
  try {
    const document = await PDFDocument.load(await readFile(filePath), {
      ignoreEncryption: true,
      updateMetadata: false,
      parseSpeed: PARSE_OBJECTS_PER_TICK,
    });
    // The content of an encrypted file is not decrypted here, and with another page count the
    // numbers may point at other pages.
    if (document.isEncrypted || document.getPageCount() !== pageCount) return [...pageNumbers];
    const found: number[] = [];
    for (const pageNumber of pageNumbers) {
      const resources = document.getPage(pageNumber - 1).node.Resources();
      // The set is new for each page: pages may share one XObject dictionary, and a shared set
      // would make the second page look empty.
      if (hasTextSizedImage(resources, new Set())) found.push(pageNumber);
      await nextTick();
    }
    return found;
  } catch (error) {
    console.error('[slideTextRecognition] could not look for image pages:', error);
    return [...pageNumbers];
  }
}

/** Forms are drawings with pictures of their own, and may contain each other. */
export function hasTextSizedImage(resources: PDFDict | undefined, visited: Set<PDFDict>): boolean {
  const objects = resources?.lookup(PDFName.of('XObject'));
  // Forms that contain each other would recurse without end if a dictionary were entered twice.
  if (!(objects instanceof PDFDict) || visited.has(objects)) return false;
  visited.add(objects);
  return objects.keys().some((name) => {
    const object = objects.lookup(name);
    if (!(object instanceof PDFStream)) return false;
    const { dict } = object;
    const kind = dict.lookup(PDFName.of('Subtype'));
    if (kind === PDFName.of('Form')) {
      const own = dict.lookup(PDFName.of('Resources'));
      return own instanceof PDFDict && hasTextSizedImage(own, visited);
    }
    // Width times height, in pixels: 300 × 100 gives 30,000 and is too small, 1200 × 400 gives
    // 480,000 and counts.
    return kind === PDFName.of('Image') && sizeOf(dict, 'Width') * sizeOf(dict, 'Height') >= MIN_IMAGE_PIXELS;
  });
}

/**
 * A side that is missing or no number counts as 0, which makes the product 0 and the image too
 * small.
 */
function sizeOf(image: PDFDict, side: 'Width' | 'Height'): number {
  const size = image.lookup(PDFName.of(side));
  return size instanceof PDFNumber ? size.asNumber() : 0;
}
