/*
 * Draws and erases lines in PDFs through pdf.js, joins two such files with `joinPdfs` and reads
 * back which lines are left. Each line is known by its height alone, so the expected results are
 * plain lists of numbers, one list per page. `change` makes the versions, `join` puts them on
 * disk, where `joinPdfs` looks for them, and `linesOf` reads the result.
 */
import { createHash } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { PDFDocument } from 'pdf-lib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { joinPdfs } from './joined-pdfs.ts';
import { makePdf } from './test-pdf.ts';

const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs');

let folder: string;
beforeAll(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-joined-pdfs-'));
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

interface Change {
  page?: number;
  /** Draws a line at this height. */
  draw?: number;
  /** Erases the line at this height. */
  erase?: number;
}

/** As the viewer does it. */
async function change(bytes: Uint8Array, ...changes: Change[]): Promise<Uint8Array> {
  // pdf.js may take over the buffer it is given, so it gets a copy; the tests use the same bytes
  // several times.
  const document = await getDocument({ data: new Uint8Array(bytes) }).promise;
  for (const [index, { page = 0, draw, erase }] of changes.entries()) {
    // pdf.js takes stored values under this prefix for changes made in its editor. The index keeps
    // the changes of one call apart.
    const key = `pdfjs_internal_editor_${index}`;
    if (draw !== undefined) {
      // A level line from x 100 to 200. With `draw` 300 its `rect` below becomes [98, 298, 202,
      // 302], two points wider on each side.
      const points = new Float32Array([100, draw, 150, draw, 200, draw]);
      const line = new Float32Array([NaN, NaN, NaN, NaN, 100, draw, NaN, NaN, NaN, NaN, 200, draw]);
      document.annotationStorage.setValue(key, {
        annotationType: 15,
        color: [0, 0, 0],
        opacity: 1,
        thickness: 2,
        paths: { lines: [line], points: [points] },
        pageIndex: page,
        rect: [98, draw - 2, 202, draw + 2],
        rotation: 0,
      });
    }
    if (erase !== undefined) {
      // Pages count from 0 in `Change` and from 1 in `getPage`. The annotations come from the
      // opened file, so a line drawn in the same call can't be erased yet.
      const annotations = await (await document.getPage(page + 1)).getAnnotations();
      // The lower edge lies 2 below the line's height: the line at 100 is found by 98.
      const { id } = annotations.find(({ rect }) => rect[1] === erase - 2);
      document.annotationStorage.setValue(key, { id, deleted: true, pageIndex: page, annotationType: 15 });
    }
  }
  const saved = await document.saveDocument();
  await document.loadingTask.destroy();
  return saved;
}

/** The heights of the lines on each page. */
async function linesOf(bytes: Uint8Array): Promise<number[][]> {
  const document = await getDocument({ data: new Uint8Array(bytes) }).promise;
  const pages = [];
  for (let page = 1; page <= document.numPages; page++) {
    const annotations = await (await document.getPage(page)).getAnnotations();
    // Adds the 2 back, and sorts because the order of annotations in a joined file says nothing
    // about their heights.
    pages.push(annotations.map(({ rect }) => rect[1] + 2).sort((a, b) => a - b));
  }
  await document.loadingTask.destroy();
  return pages;
}

/**
 * Both files are overwritten by each call, so calls must not overlap. Without `before`, the join
 * has to do without knowing the common origin.
 */
async function join(ours: Uint8Array, theirs: Uint8Array, before?: Uint8Array): Promise<Uint8Array | null> {
  const files = { ours: path.join(folder, 'ours.pdf'), theirs: path.join(folder, 'theirs.pdf') };
  writeFileSync(files.ours, ours);
  writeFileSync(files.theirs, theirs);
  return joinPdfs({ ...files, before: before ? createHash('sha256').update(before).digest('hex') : null });
}

test('what two devices draw and erase on the same PDF comes together, in whatever order', async () => {
  const slides = await change(
    makePdf(['Gravity', 'Friction']),
    { draw: 100 },
    { draw: 200 },
    { page: 1, draw: 100 },
  );
  // The nested call makes two saves, one on top of the other. Page 1 starts with 100 and 200: ours
  // adds 300 and 310 and erases 100, theirs adds 400. On page 2 theirs replaces 100 by 500.
  const ours = await change(await change(slides, { draw: 300 }), { draw: 310 }, { erase: 100 });
  const theirs = await change(slides, { draw: 400 }, { page: 1, draw: 500 }, { page: 1, erase: 100 });
  const joined = (await join(ours, theirs)) as Uint8Array;
  expect(await linesOf(joined)).toEqual([[200, 300, 310, 400], [500]]);

  // The other device has joined them as well, at the same moment.
  const alsoJoined = (await join(theirs, ours)) as Uint8Array;
  expect(await linesOf(alsoJoined)).toEqual(await linesOf(joined));
  // Joined in either order the two hold the same lines, so there is nothing left to bring over.
  expect(await join(joined, alsoJoined)).toBe(null);
  // Where something was erased the viewer writes all of the PDF anew.
  const anew = Buffer.from(await (await PDFDocument.load(await change(slides, { erase: 200 }))).save());
  // Here `slides` is given as the common origin. Page 1 has 200, 300 and 310 in ours and 100 in
  // `anew`; as each side erased one of the two old lines, only 300 and 310 remain.
  expect(await linesOf((await join(ours, anew, slides)) as Uint8Array)).toEqual([[300, 310], [100]]);
  expect(await linesOf((await join(anew, ours, slides)) as Uint8Array)).toEqual([[300, 310], [100]]);

  // And it goes on from there.
  const further = await join(await change(joined, { draw: 600 }), await change(joined, { draw: 700 }));
  // Both continue from the same joined file, so its lines must appear once, not twice, beside 600
  // and 700.
  expect(await linesOf(further as Uint8Array)).toEqual([[200, 300, 310, 400, 600, 700], [500]]);
});
