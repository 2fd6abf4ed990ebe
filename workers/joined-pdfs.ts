/**
 * Two devices have drawn on the same PDF. Puts what is drawn on ours onto theirs, takes off it what was erased on ours, and
 * answers the PDF, or null when theirs has it all. Runs as a thread of its own: a large document keeps the processor busy
 * for seconds.
 */
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { parentPort, workerData } from 'node:worker_threads';
import {
  PDFArray,
  type PDFContext,
  PDFDict,
  PDFDocument,
  PDFName,
  type PDFObject,
  PDFObjectCopier,
  PDFRef,
} from 'pdf-lib';

export interface JoinedPdfs {
  ours: string;
  theirs: string;
  /** The SHA-256 of what the two were before, where it is known. */
  before: string | null;
}

const END = '%%EOF';
/** What somebody sees of an annotation, and so what tells it from others: their numbers differ from device to device. */
const LOOKS = ['Subtype', 'Rect', 'InkList', 'QuadPoints', 'Contents', 'C', 'DA'].map((name) =>
  PDFName.of(name),
);
/** These lead to the rest of the document. */
const TIES = ['P', 'Parent', 'Popup'].map((name) => PDFName.of(name));

const { ours, theirs, before } = workerData as JoinedPdfs;
const [ourBytes, theirBytes] = await Promise.all([readFile(ours), readFile(theirs)]);
const open = (bytes: Uint8Array) => PDFDocument.load(bytes, { updateMetadata: false });
const [ourPdf, theirPdf] = [await open(ourBytes), await open(theirBytes)];
const base =
  findRevision(ourBytes, before) ?? findRevision(theirBytes, before) ?? findCommon(ourBytes, theirBytes);
const basePages = base ? (await open(base)).getPages() : [];
const ourPages = ourPdf.getPages();
const copier = PDFObjectCopier.for(ourPdf.context, theirPdf.context);

let hasJoined = false;
for (const [index, page] of theirPdf.getPages().entries()) {
  const drawnHere = annotationsOf(ourPages[index]?.node);
  const drawnThere = annotationsOf(page.node);
  const drawnBefore = annotationsOf(basePages[index]?.node);
  for (const [look, { dict }] of drawnHere) {
    if (drawnThere.has(look) || drawnBefore.has(look)) continue;
    for (const tie of TIES) dict.delete(tie);
    page.node.addAnnot(theirPdf.context.register(copier.copy(dict)));
    hasJoined = true;
  }
  for (const look of drawnBefore.keys()) {
    const there = drawnThere.get(look);
    if (drawnHere.has(look) || !there?.ref) continue;
    page.node.removeAnnot(there.ref);
    // Nobody is to read in the file what was erased.
    const appearance = there.dict.lookup(PDFName.of('AP'));
    const parts = appearance instanceof PDFDict ? appearance.values() : [];
    for (const part of [there.ref, ...parts]) if (part instanceof PDFRef) theirPdf.context.delete(part);
    hasJoined = true;
  }
}
parentPort?.postMessage(hasJoined ? await theirPdf.save({ updateFieldAppearances: false }) : null);

/** A save is written behind all that was there before, unless it took something away: then the PDF is written anew. */
function findRevision(pdf: Buffer, hash: string | null): Buffer | null {
  const hashing = createHash('sha256');
  let hashed = 0;
  for (let end = pdf.indexOf(END); end >= 0; end = pdf.indexOf(END, end + 1)) {
    // With the end of the line or without it.
    for (const length of [0, 1, 2].map((more) => end + END.length + more)) {
      if (length > pdf.length) return null;
      hashing.update(pdf.subarray(hashed, length));
      hashed = length;
      if (hashing.copy().digest('hex') === hash) return pdf.subarray(0, length);
    }
  }
  return null;
}

/** Two devices that were alike for longer than this one knows begin with the same PDF. */
function findCommon(one: Buffer, other: Buffer): Buffer | null {
  let same = 0;
  let tooMany = Math.min(one.length, other.length) + 1;
  while (tooMany - same > 1) {
    const middle = (same + tooMany) >> 1;
    if (one.subarray(same, middle).equals(other.subarray(same, middle))) same = middle;
    else tooMany = middle;
  }
  const end = one.subarray(0, same).lastIndexOf(END);
  return end < 0 ? null : one.subarray(0, end + END.length);
}

function annotationsOf(page: PDFDict | undefined): Map<string, { dict: PDFDict; ref: PDFRef | null }> {
  const found = new Map<string, { dict: PDFDict; ref: PDFRef | null }>();
  const list = page?.lookup(PDFName.of('Annots'));
  if (!page || !(list instanceof PDFArray)) return found;
  for (const entry of list.asArray()) {
    const dict = page.context.lookup(entry);
    if (!(dict instanceof PDFDict)) continue;
    const look = LOOKS.map((name) => describe(dict.get(name), page.context)).join('\n');
    found.set(look, { dict, ref: entry instanceof PDFRef ? entry : null });
  }
  return found;
}

function describe(value: PDFObject | undefined, context: PDFContext): string {
  const object = value && context.lookup(value);
  if (object instanceof PDFArray)
    return `[${object
      .asArray()
      .map((one) => describe(one, context))
      .join(' ')}]`;
  return object?.toString() ?? '';
}
