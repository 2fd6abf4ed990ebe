/**
 * Makes a PDF ready for others, or answers null when it is so already. What was deleted on it goes for good, and text boxes
 * that have no drawing of their own are drawn. The viewer leaves a text box so when the standard font lacks one of its letters (Korean, an arrow, a Greek
 * letter), and few other programs draw it then. Runs as a thread of its own: a large document keeps the processor busy
 * for seconds.
 */
import { readFile } from 'node:fs/promises';
import { parentPort, workerData } from 'node:worker_threads';
import { createCanvas } from '@napi-rs/canvas';
import {
  concatTransformationMatrix,
  drawObject,
  PDFArray,
  PDFDict,
  PDFDocument,
  PDFHexString,
  PDFName,
  PDFNumber,
  PDFString,
  popGraphicsState,
  pushGraphicsState,
} from 'pdf-lib';
import { openPdf } from './open-pdf.ts';

/** Of a picture: four points for one of the page print well. */
const SHARPNESS = 4;
const MAX_SIDE = 4000;
/** As the viewer sets them. */
const LINE_HEIGHT = 1.35;
const LINE_DESCENT = 0.35;

const bytes = await readFile(workerData);
// The viewer writes its annotations in the clear, behind all that was there before.
const document = bytes.includes('/FreeText') && (await PDFDocument.load(bytes, { updateMetadata: false }));
let hasDrawn = false;
if (document) {
  for (const { node } of document.getPages()) {
    const annotations = node.Annots();
    for (let index = 0; index < (annotations?.size() ?? 0); index++) {
      const annotation = annotations?.lookup(index);
      if (annotation instanceof PDFDict && (await draw(document, annotation))) hasDrawn = true;
    }
  }
}
const drawn = document && hasDrawn ? await document.save({ updateFieldAppearances: false }) : null;
parentPort?.postMessage(hasEarlierVersions(bytes) ? await writeAnew(drawn ?? bytes) : drawn);

/** Changes are written behind the old file. One that opens quickly over a network has two ends, the first without a place. */
function hasEarlierVersions(pdf: Buffer): boolean {
  return (pdf.toString('latin1').match(/startxref\s+[1-9]/g)?.length ?? 0) > 1;
}

/** With the pages as they are now, and nothing that was on them before. */
async function writeAnew(pdf: Uint8Array): Promise<Uint8Array> {
  const opened = await openPdf(pdf);
  // Some forms consist of other things than pages.
  return (await opened.extractPages([{ document: null }])) ?? pdf;
}

async function draw(document: PDFDocument, annotation: PDFDict): Promise<boolean> {
  const read = (name: string) => annotation.lookup(PDFName.of(name));
  const [contents, look, rect, turn] = [read('Contents'), read('DA'), read('Rect'), read('Rotate')];
  if (read('Subtype') !== PDFName.of('FreeText') || read('AP') || !(rect instanceof PDFArray)) return false;
  const text = isText(contents) ? contents.decodeText() : '';
  if (!text.trim()) return false;

  const { width: across, height: along } = rect.asRectangle();
  const rotation = turn instanceof PDFNumber ? turn.asNumber() : 0;
  const [width, height] = rotation % 180 === 0 ? [across, along] : [along, across];
  if (!(width > 0 && height > 0)) return false;
  const { size, color } = readLook(isText(look) ? look.decodeText() : '');
  const picture = await document.embedPng(drawText(text, width, height, size, color));

  const { context } = document;
  const angle = (rotation * Math.PI) / 180;
  const [cos, sin] = [Math.round(Math.cos(angle)), Math.round(Math.sin(angle))];
  const appearance = context.formXObject(
    [
      pushGraphicsState(),
      concatTransformationMatrix(width, 0, 0, height, 0, 0),
      drawObject('Text'),
      popGraphicsState(),
    ],
    {
      BBox: [0, 0, width, height],
      // Programs move what is turned into the rectangle by themselves.
      Matrix: [cos, sin, -sin, cos, 0, 0],
      Resources: { XObject: { Text: picture.ref } },
    },
  );
  annotation.set(PDFName.of('AP'), context.obj({ N: context.register(appearance) }));
  return true;
}

function isText(value: unknown): value is PDFString | PDFHexString {
  return value instanceof PDFString || value instanceof PDFHexString;
}

/** Such as `0.1 0.2 1 rg /Helv 12 Tf`, or `0 g …` for greys. */
function readLook(look: string): { size: number; color: string } {
  const size = Number(/([\d.]+)\s+Tf/.exec(look)?.[1]) || 10;
  const shares = /((?:[\d.]+\s+)+)(?:rg|g)\b/.exec(look)?.[1]?.trim().split(/\s+/).map(Number) ?? [0];
  const [red = 0, green = red, blue = red] = shares.map((share) => Math.round(share * 255));
  return { size, color: `rgb(${red}, ${green}, ${blue})` };
}

function drawText(text: string, width: number, height: number, size: number, color: string): Buffer {
  const scale = Math.min(SHARPNESS, MAX_SIDE / width, MAX_SIDE / height);
  const canvas = createCanvas(Math.ceil(width * scale), Math.ceil(height * scale));
  const pen = canvas.getContext('2d');
  pen.scale(canvas.width / width, canvas.height / height);
  pen.fillStyle = color;
  pen.font = `${size}px sans-serif`;
  const lines = text.split(/\r\n?|\n/);
  const widest = Math.max(...lines.map((line) => pen.measureText(line).width));
  const fitting = size * Math.min(1, width / widest, height / (lines.length * LINE_HEIGHT * size));
  pen.font = `${fitting}px sans-serif`;
  for (const [index, line] of lines.entries())
    pen.fillText(line, 0, ((index + 1) * LINE_HEIGHT - LINE_DESCENT) * fitting);
  return canvas.toBuffer('image/png');
}
