/*
 * Compares reading a PDF of 300 pages in the program with a bare pdf.js viewer laid over the same
 * window. makePdf builds the document, addNote stores it in eight notes, and prepareBareViewer
 * sets up window.bareViewer in the page. measure then times openings of both in turns, scrolls
 * both, and reads the memory before and after all pages were looked at and once more with another
 * note open. The bare viewer is closed during those readings, and opened again only after the last
 * of them, since it lives in the same process.
 */
import { readFileSync } from 'node:fs';
import { PDFDocument, StandardFonts } from 'pdf-lib';
import type { Page } from 'playwright-core';
import { type Program, startProgram } from '../../tests/program.ts';
import { longestFrameOfScroll } from '../frame-times.ts';
import { type Benchmark, median } from './benchmark.ts';

const PAGES = 300;
const OPENINGS = 7;
const SCROLLS = 5;
const PIXELS_A_TURN = 400;

/** Reading a long PDF in the real window, beside the bare toolkit in the same window at the same time. */
export const measure: Benchmark = async ({ session, print }) => {
  const program = await startProgram(session, { env: { ORVO_DEV_PROFILE: 'slides' } });
  const { page } = program;
  const pdf = await makePdf();
  // Only the function's source goes to the page: inside it, neither imports nor constants of this
  // module exist, just its argument and the page's globals.
  await page.evaluate(prepareBareViewer, pdf);
  await addNote(page, 'No slides');
  // Eight names for seven measured openings, as 'Slides 0' is only for warming up. Each measured
  // note is opened for the first time.
  const names = Array.from({ length: OPENINGS + 1 }, (_, round) => `Slides ${round}`);
  for (const name of names) await addNote(page, name, pdf);

  const [own, bare, scrolls, bareScrolls]: number[][] = [[], [], [], []];
  // The first one also loads the note page.
  await timeToOpen(page, names[0] ?? '');
  for (const name of names.slice(1)) {
    // Leaves the slides before, so that timeToOpen doesn't find a canvas of the previous note and
    // stop at once.
    await openNote(page, 'No slides');
    bare?.push(await page.evaluate(() => window.bareViewer.open()));
    // Closed before the program's own opening is timed, so that the two don't compete.
    await page.evaluate(() => window.bareViewer.close());
    own?.push(await timeToOpen(page, name));
  }
  print({
    name: 'Opening long slides',
    means: `From the press on a note with ${PAGES} pages until the first one is drawn`,
    value: median(own ?? []),
    unit: 'ms',
    beside: { what: 'a bare PDF viewer', value: median(bare ?? []) },
    atMost: 500,
  });

  // The slides of the last note are open by now, so this is the level with the document loaded and
  // few of its pages seen.
  const before = await memory(program);
  for (let run = 0; run < SCROLLS; run++) {
    await page.locator('.orvo-pdf-area').hover();
    scrolls?.push(await longestFrameOfScroll(page, run % 2 ? -PIXELS_A_TURN : PIXELS_A_TURN));
  }
  await pageThrough(page);
  const after = await memory(program);
  await openNote(page, 'No slides');
  const left = await memory(program);

  // Its time isn't needed here; the viewer only has to be open for the scrolling below.
  await page.evaluate(() => window.bareViewer.open());
  for (let run = 0; run < SCROLLS; run++) {
    await page.locator('#bare-viewer').hover();
    bareScrolls?.push(await longestFrameOfScroll(page, run % 2 ? -PIXELS_A_TURN : PIXELS_A_TURN));
  }
  print({
    name: 'Scrolling slides',
    means: 'The longest time for which the picture stands still',
    value: median(scrolls ?? []),
    unit: 'ms',
    beside: { what: 'a bare PDF viewer', value: median(bareScrolls ?? []) },
    atMost: 50,
  });
  print({
    name: 'Memory after all slides',
    means: `What the window needs once all ${PAGES} pages were looked at`,
    value: after.process,
    unit: 'MB',
    beside: { what: 'before', value: before.process },
  });
  print({
    name: '  and after another note',
    means: 'What of that is left when the user goes on to the next note',
    value: left.process,
    unit: 'MB',
    beside: { what: 'before', value: before.process },
  });
  await program.quit();
};

declare global {
  interface Window {
    /**
     * Exists once prepareBareViewer has run in the page. open resolves to the milliseconds until
     * the first page was drawn.
     */
    bareViewer: { open(): Promise<number>; close(): Promise<void> };
  }
}

async function makePdf(): Promise<string> {
  const pdf = await PDFDocument.create();
  const font = await pdf.embedFont(StandardFonts.Helvetica);
  for (let number = 1; number <= PAGES; number++) {
    const page = pdf.addPage([960, 720]);
    page.drawText(`Lecture ${number}`, { x: 60, y: 640, size: 34, font });
    for (let line = 0; line < 14; line++) {
      const text = `${line + 1}. The acceleration of a body is proportional to the force on it, says page ${number}.`;
      // PDF counts y from the bottom up: the fourteenth line stands at 580 - 13 × 34 = 138, still
      // on the page.
      page.drawText(text, { x: 60, y: 580 - line * 34, size: 18, font });
    }
  }
  return pdf.saveAsBase64();
}

/** Runs in the page. What others than this program would write first: the toolkit's viewer, and nothing around it. */
async function prepareBareViewer(base64: string): Promise<void> {
  const worker = await window.api.pdfToolkit.getWorkerLocation();
  // Cuts the address from 'build/' on, so that 'toolkit/build/worker.mjs' leaves 'toolkit/', from
  // which the viewer's script and style are reached.
  const toolkitFolder = worker.replace(/build\/.*/, '');
  const toolkit = await import(`${toolkitFolder}build/pdf.min.mjs`);
  // The viewer's module takes the toolkit from this global while it loads, so it has to be set
  // before the next import.
  Object.assign(globalThis, { pdfjsLib: toolkit });
  const parts = await import(`${toolkitFolder}web/pdf_viewer.mjs`);
  const style = document.head.appendChild(document.createElement('link'));
  Object.assign(style, { rel: 'stylesheet', href: `${toolkitFolder}web/pdf_viewer.css` });
  // Does nothing until open puts in a function for the document it has loaded.
  // window.bareViewer.close looks the variable up at each call and so gets the latest one.
  let close = async () => {};
  window.bareViewer = {
    close: () => close(),
    async open() {
      // Decoded anew for each opening, since pdf.js hands the bytes to its worker and they can't
      // be used twice. It happens before the clock starts.
      const data = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
      const container = document.createElement('div');
      container.id = 'bare-viewer';
      container.style.cssText =
        'position:absolute;inset:120px 0 250px 256px;overflow:auto;background:gray;z-index:99';
      container.innerHTML = '<div class="pdfViewer"></div>';
      document.body.append(container);
      const began = performance.now();
      toolkit.GlobalWorkerOptions.workerSrc = worker;
      const eventBus = new parts.EventBus();
      const linkService = new parts.PDFLinkService({ eventBus });
      const viewer = new parts.PDFViewer({ container, eventBus, linkService });
      linkService.setViewer(viewer);
      // The scale can only be set once the viewer knows its pages.
      eventBus.on('pagesinit', () => {
        viewer.currentScaleValue = 'page-width';
      });
      // Listens before the document is set, so that the first drawn page can't be missed.
      const drawn = new Promise((resolve) => eventBus.on('pagerendered', resolve, { once: true }));
      const pdf = await toolkit.getDocument({ data }).promise;
      viewer.setDocument(pdf);
      linkService.setDocument(pdf);
      close = async () => {
        viewer.setDocument(null);
        await pdf.loadingTask.destroy();
        container.remove();
      };
      await drawn;
      // A task queued from within a frame runs after that frame is drawn; timeToOpen ends its time
      // in the same way, which keeps the two comparable.
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      return performance.now() - began;
    },
  };
}

async function addNote(page: Page, title: string, pdf?: string): Promise<void> {
  await page.evaluate(
    async ({ title, pdf }) => {
      const { lectureNotes, noteComponents } = window.api.forAccount(null);
      const { id } = await lectureNotes.create({ title, lecture_date: '2026-01-01' });
      // Without a PDF the note stays empty, as 'No slides' does.
      if (!pdf) return;
      const fileData = Uint8Array.from(atob(pdf), (letter) => letter.charCodeAt(0));
      await noteComponents.saveSlidesFile({ noteId: id, fileName: `${title}.pdf`, fileData });
    },
    { title, pdf },
  );
  await page.getByRole('treeitem', { name: title, exact: true }).waitFor();
}

async function openNote(page: Page, title: string): Promise<void> {
  await page.getByRole('treeitem', { name: title, exact: true }).click();
  // The click alone doesn't tell when the page has changed; the title in the note's text field
  // does. The half second after it lets the rest settle.
  await page.waitForFunction(
    (name) => document.querySelector<HTMLTextAreaElement>('article textarea')?.value === name,
    title,
  );
  await page.waitForTimeout(500);
}

/** From the press on the note's row until its first page is drawn. */
async function timeToOpen(page: Page, title: string): Promise<number> {
  await page.evaluate(() => {
    const timing = new Promise<number>((resolve) => {
      // The event's timeStamp runs on the same clock as performance.now(), so the time the press
      // waited for a busy page counts too.
      const press = ({ timeStamp }: Event) => {
        const look = () => {
          if (!document.querySelector('.orvo-pdf-area .canvasWrapper canvas'))
            return requestAnimationFrame(look);
          // The frame that shows it ends before the next task.
          requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - timeStamp)));
        };
        look();
      };
      // Capturing on the window comes before the handlers of the elements below, and once keeps
      // later presses out.
      addEventListener('pointerdown', press, { capture: true, once: true });
    });
    // Left on the window instead of returned, since evaluate would wait for a returned promise,
    // and the click that lets it resolve comes only afterwards.
    Object.assign(window, { timing });
  });
  await page.getByRole('treeitem', { name: title, exact: true }).click();
  const time = await page.evaluate(() => (window as unknown as { timing: Promise<number> }).timing);
  await page.waitForTimeout(500);
  return time;
}

async function pageThrough(page: Page): Promise<void> {
  // The click gives the slides the focus, without which the arrow keys would go elsewhere.
  await page.locator('.orvo-pdf-area').click();
  // From the first of 300 pages, 299 presses lead to the last. The pause gives each page time to
  // be drawn, while the way back goes without one.
  for (let number = 1; number < PAGES; number++) {
    await page.keyboard.press('ArrowRight');
    await page.waitForTimeout(40);
  }
  for (let number = 1; number < PAGES; number++) await page.keyboard.press('ArrowLeft');
  await page.waitForTimeout(1000);
}

/** In megabytes: what the page's program holds, and all of the window's process. */
async function memory({ page }: Program): Promise<{ heap: number; process: number }> {
  const inspector = await page.context().newCDPSession(page);
  await inspector.send('HeapProfiler.enable');
  // Drops what is no longer held, so that the figures don't depend on when the last collection
  // happened.
  await inspector.send('HeapProfiler.collectGarbage');
  const { usedSize } = await inspector.send('Runtime.getHeapUsage');
  await inspector.detach();
  // Chromium answers questions about its processes only to a session of the whole browser, not to
  // that of a page.
  const browser = await page.context().browser()?.newBrowserCDPSession();
  const { processInfo = [] } = (await browser?.send('SystemInfo.getProcessInfo')) ?? {};
  await browser?.detach();
  // Of several renderers the largest is taken for the window. RssAnon leaves out mapped files such
  // as the browser's own code, and comes in kB: 512 000 gives 500 MB.
  const sizes = processInfo
    .filter(({ type }) => type === 'renderer')
    .map(({ id }) => Number(/RssAnon:\s+(\d+)/.exec(readFileSync(`/proc/${id}/status`, 'utf8'))?.[1]));
  return { heap: usedSize / 2 ** 20, process: Math.max(...sizes) / 1024 };
}
