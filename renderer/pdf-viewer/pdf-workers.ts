import { PDFWorker, VerbosityLevel } from 'pdfjs-dist';

/** Starting one takes as long as drawing a page: the last one waits this long for another PDF. */
const IDLE_MS = 30_000;

let idle: { worker: PDFWorker; timer: ReturnType<typeof setTimeout> } | undefined;

export function takePdfWorker(): PDFWorker {
  const waiting = idle;
  idle = undefined;
  clearTimeout(waiting?.timer);
  return waiting?.worker ?? new PDFWorker({ verbosity: VerbosityLevel.ERRORS });
}

/** Its documents are closed. */
export function returnPdfWorker(worker: PDFWorker): void {
  if (idle) {
    worker.destroy();
    return;
  }
  const timer = setTimeout(() => {
    idle = undefined;
    worker.destroy();
  }, IDLE_MS);
  idle = { worker, timer };
}
