/*
 * Checks the copies that `copyPdfForOthers` makes in two ways. For text boxes, poppler's
 * `pdftoppm` draws the copy, and the dark points tell where letters appear; for deleted content,
 * the objects inside the copy are searched. The first test therefore needs `pdftoppm` to be
 * installed.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { PDFDocument, PDFHexString, PDFString } from 'pdf-lib';
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { copyPdfForOthers } from './pdf-copy.ts';

let folder: string;
beforeAll(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-pdf-copy-'));
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** Where another program has drawn something on a page of 200 × 200 points. */
function drawnArea(file: string, page: number) {
  const only = ['-f', String(page), '-l', String(page)];
  // At 72 dots per inch a point of the page is one pixel, and gray takes one byte for each.
  const picture = execFileSync('pdftoppm', ['-r', '72', '-gray', ...only, file], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  // The last 40,000 bytes are the picture; what comes before is the header. Index 10,250 is column
  // 50 in row 51, as 51 × 200 + 50.
  const points = [...picture.subarray(-200 * 200).entries()].filter(([, light]) => light < 200);
  const across = points.map(([index]) => index % 200);
  const down = points.map(([index]) => Math.floor(index / 200));
  return {
    left: Math.min(...across),
    top: Math.min(...down),
    right: Math.max(...across),
    bottom: Math.max(...down),
  };
}

test('other programs show a text box in letters that no standard font has, also one that was turned', async () => {
  const pdf = await PDFDocument.create();
  for (const [turn, rect] of [
    [0, [40, 100, 160, 130]],
    [90, [40, 40, 70, 160]],
  ] as const) {
    const page = pdf.addPage([200, 200]);
    // The box has no appearance of its own, just text and a font setting, so something has to be
    // drawn for it in the copy.
    const box = {
      Type: 'Annot',
      Subtype: 'FreeText',
      Rect: rect,
      Rotate: turn,
      F: 4,
      Contents: PDFHexString.fromText('열역학 → α'),
      DA: PDFString.of('0.2 0 0 rg /Helv 20 Tf'),
    };
    page.node.addAnnot(pdf.context.register(pdf.context.obj(box)));
  }
  const [from, to] = [path.join(folder, 'slides.pdf'), path.join(folder, 'copy.pdf')];
  writeFileSync(from, await pdf.save({ useObjectStreams: false }));
  await copyPdfForOthers(from, to);

  // PDF heights count from the bottom, picture rows from the top: the box from 100 to 130 lies
  // between rows 70 and 100.
  const level = drawnArea(to, 1);
  expect(level.left >= 40 && level.top >= 70 && level.right <= 160 && level.bottom <= 100, 'inside').toBe(
    true,
  );
  // This also catches an empty page. Without dark points the edges are infinite and count as
  // inside, but the width is −Infinity.
  expect(level.right - level.left).toBeGreaterThan(60);
  const turned = drawnArea(to, 2);
  expect(turned.left >= 40 && turned.top >= 40 && turned.right <= 70 && turned.bottom <= 160, 'inside').toBe(
    true,
  );
  // Turned by 90 degrees the text runs along the height, so that is the side which must be long.
  expect(turned.bottom - turned.top).toBeGreaterThan(60);
});

test('what was deleted on a page is not in the file any more', async () => {
  const pdf = await PDFDocument.create();
  const page = pdf.addPage([200, 200]);
  for (const text of ['stays here', 'was deleted']) {
    const box = { Type: 'Annot', Subtype: 'FreeText', Rect: [40, 100, 160, 130], F: 4 };
    const Contents = PDFString.of(text);
    page.node.addAnnot(pdf.context.register(pdf.context.obj({ ...box, Contents })));
  }
  // Without object streams the texts stay readable in the bytes, which the check of `saved` below
  // relies on.
  const data = await pdf.save({ useObjectStreams: false });
  const opened = await getDocument({ data, verbosity: 0 }).promise;
  const boxes = await (await opened.getPage(1)).getAnnotations();
  // The boxes come in the order in which they were added, so the second is the one that reads 'was
  // deleted'.
  opened.annotationStorage.setValue('pdfjs_internal_editor_0', {
    deleted: true,
    id: boxes[1].id,
    pageIndex: 0,
  });
  const saved = Buffer.from(await opened.saveDocument());
  // pdf.js appends its changes to the old bytes, so the deleted text is still there. Without this
  // the test would prove nothing about the copy.
  expect(saved.includes('was deleted')).toBe(true);
  const [from, to] = [path.join(folder, 'drawn-on.pdf'), path.join(folder, 'clean.pdf')];
  writeFileSync(from, saved);
  await copyPdfForOthers(from, to);

  const copy = await PDFDocument.load(readFileSync(to));
  // Goes through all indirect objects, not just the page's annotations, so a box that no page
  // refers to any more would be found too.
  const texts = copy.context.enumerateIndirectObjects().map(([, object]) => object.toString());
  expect(texts.some((text) => text.includes('stays here'))).toBe(true);
  expect(texts.some((text) => text.includes('was deleted'))).toBe(false);
});
