/*
 * Tests `AnnotationAutosave` against a make-believe PDF, with fake timers in place of real
 * waiting. The callbacks given to it read and fill the variables below, which are set anew before
 * each test. A test draws, lets time pass, and then compares what was written, what was reopened
 * and which statuses were told. By swapping `duringWrite` or `takeUnfinished` it can make things
 * happen in the middle of a save.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { AnnotationAutosave, type AnnotationSaveStatus } from './annotation-save.ts';

/** A document whose annotations are one text. */
interface Pdf {
  name: string;
  /**
   * Stands for the annotations and is their hash too, so drawing the same text again counts as no
   * change.
   */
  drawn: string;
  /** What another device has made of it. */
  newer?: string;
}

let open: Pdf | null;
let written: string[];
let reopened: string[];
let statuses: AnnotationSaveStatus[];
let isInUse: boolean;
/** What happens while the core writes. */
let duringWrite: () => unknown;
let takeUnfinished: () => boolean;
let saving: AnnotationAutosave<Pdf, string>;

beforeEach(() => {
  vi.useFakeTimers();
  open = { name: 'forces.pdf', drawn: '' };
  written = [];
  reopened = [];
  statuses = [];
  isInUse = false;
  duringWrite = () => {};
  takeUnfinished = () => true;
  // The callbacks look the variables up at each call, so a test may replace them after this object
  // is made.
  saving = new AnnotationAutosave<Pdf, string>({
    getDocument: () => open,
    placeOf: ({ name }) => name,
    getHash: ({ drawn }) => drawn,
    savePdf: async ({ drawn, newer }) => Buffer.from(newer ? `${newer} and ${drawn}` : drawn),
    keepNewer(document, bytes) {
      // Kept on the document and left out of its hash; the next `savePdf` joins it with what is
      // drawn, as in "circle and line".
      document.newer = String(Buffer.from(bytes));
    },
    async write(place, bytes, uploadImmediately) {
      // Awaited before the file is noted, so a rejection leaves `written` as it was, and a change
      // made here falls inside the running save.
      await duringWrite();
      written.push(`${place}: ${Buffer.from(bytes)}${uploadImmediately ? ', at once' : ''}`);
    },
    async reload(bytes) {
      reopened.push(String(Buffer.from(bytes)));
      // What was drawn is part of the pages now, so the reopened document begins with no
      // annotations.
      open = { name: 'forces.pdf', drawn: '' };
    },
    isInUse: () => isInUse,
    takeUnfinished: () => takeUnfinished(),
    onStatus: (status) => statuses.push(status),
  });
});

/**
 * The text is set before the change is told, so whoever reads the hash then finds the new one.
 */
function draw(text: string): void {
  if (open) open.drawn = text;
  saving.onAnnotationChange();
}
/**
 * Just longer than the pause that a save waits for: the first test finds nothing written 1400 ms
 * after a change. The async form also lets promises settle between timers.
 */
const rest = () => vi.advanceTimersByTimeAsync(1500);

test('a burst of changes is one save, after which they are part of the pages', async () => {
  draw('l');
  await vi.advanceTimersByTimeAsync(1400);
  draw('line');
  await vi.advanceTimersByTimeAsync(1400);
  expect(written).toEqual([]);
  await rest();
  expect(written).toEqual(['forces.pdf: line']);
  expect(reopened).toEqual(['line']);
  expect(statuses).toEqual(['pending', 'pending', 'saving', 'saved']);
});

// A stroke and its pause take 1060 ms, too short for the usual wait to end. The first change comes
// at 900 ms, and ten seconds later, at 10900, stroke 11 is being drawn (10600 to 11500). The save
// therefore comes after it and has 11 strokes.
test('whoever draws without a pause has all but the last ten seconds in the file', async () => {
  let isDrawing = false;
  takeUnfinished = () => !isDrawing;
  for (let stroke = 1; stroke <= 50; stroke++) {
    isDrawing = true;
    await vi.advanceTimersByTimeAsync(900);
    isDrawing = false;
    draw(`${stroke} strokes`);
    await vi.advanceTimersByTimeAsync(160);
  }
  expect(written).toEqual([11, 22, 33, 44].map((count) => `forces.pdf: ${count} strokes`));
  // The page under the pen stays as it is.
  expect(reopened).toEqual([]);
});

test('what ends as it was needs no save', async () => {
  saving.onAnnotationChange();
  draw('line');
  draw('');
  await rest();
  expect(saving.flushAnnotationsBeforeUnload()).toBeUndefined();
  expect(written).toEqual([]);
  expect(statuses.at(-1)).toBe('idle');
});

test('the tool in the hand stays there; the saved PDF is reopened when it is put away', async () => {
  isInUse = true;
  draw('line');
  await rest();
  expect([written.length, reopened.length]).toEqual([1, 0]);
  await saving.reopenSaved();
  expect(reopened).toEqual([]);
  isInUse = false;
  // The key that put it away was told of as well.
  saving.onAnnotationChange();
  await saving.reopenSaved();
  expect(reopened).toEqual([]);
  await rest();
  expect(reopened).toEqual(['line']);
});

test('a change during a save is in the file when it is told to be saved', async () => {
  duringWrite = () => {
    // Taken back first, so that the second write doesn't draw again. Both writes fall within one
    // `rest()`, so the second doesn't wait for a full pause of its own.
    duringWrite = () => {};
    draw('line and circle');
  };
  draw('line');
  await rest();
  expect(written).toEqual(['forces.pdf: line', 'forces.pdf: line and circle']);
  expect(statuses.at(-1)).toBe('saved');
});

test('closing writes to the file of the closing document, at once, and reopens nothing', async () => {
  draw('line');
  const closing = open;
  const last = saving.flushAnnotationsBeforeUnload();
  await last;
  expect(written).toEqual(['forces.pdf: line, at once']);

  // A change that nothing has told of, closed while a save runs.
  if (closing) closing.drawn = 'circle';
  const { promise, resolve } = Promise.withResolvers<void>();
  // Holds the write open until `resolve()`, so that the flush is called while the forced save
  // still runs.
  duringWrite = () => promise;
  const running = saving.runAnnotationSave({ force: true });
  const waited = saving.flushAnnotationsBeforeUnload();
  resolve();
  await Promise.all([running, waited]);
  expect(written.at(-1)).toBe('forces.pdf: circle, at once');
  expect(reopened).toEqual([]);
});

test('what could not be saved is tried again: by the next change, and before the document goes', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const refuse = () => Promise.reject(new Error('The disk is full'));
  duringWrite = refuse;
  draw('line');
  await rest();
  expect(statuses.at(-1)).toBe('error');
  await expect(saving.flushAnnotationsBeforeUnload()).rejects.toThrow('The disk is full');
  duringWrite = () => {};
  // The text is the same as at the failed try. That it is written now shows that a failed save
  // doesn't count as saved.
  saving.onAnnotationChange();
  await rest();
  expect(written).toEqual(['forces.pdf: line']);
  expect(statuses.at(-1)).toBe('saved');
});

test('what another device has drawn is shown, and never overwritten', async () => {
  const circle = Buffer.from('circle');
  await saving.takeNewer(circle);
  expect([written, reopened]).toEqual([[], ['circle']]);

  // While something is drawn here.
  isInUse = true;
  draw('line');
  await saving.takeNewer(circle);
  expect(reopened).toHaveLength(1);
  await rest();
  expect(written).toEqual(['forces.pdf: circle and line']);
  isInUse = false;
  await saving.reopenSaved();
  expect(reopened.at(-1)).toBe('circle and line');

  // While the file is written.
  duringWrite = () => {
    // The newer PDF arrives while "dot" is being written, so a second write has to follow that
    // joins the two.
    duringWrite = () => {};
    return saving.takeNewer(circle);
  };
  draw('dot');
  await rest();
  expect(written.slice(1)).toEqual(['forces.pdf: dot', 'forces.pdf: circle and dot']);
});
