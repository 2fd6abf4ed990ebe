import { GlobalWorkerOptions } from 'pdfjs-dist';
import { api } from '#bridge/client/window.ts';

/** Where the toolkit finds its own files; the core is asked once for each. */

const DEFAULT_WORKER_PATH = '/pdf.worker.min.mjs';
const DEFAULT_IMAGES_PATH = './images/';

let askingForWorker: Promise<void> | undefined;

/** Before anything of a PDF is read or drawn. */
export function ensurePdfWorker(): Promise<void> {
  if (GlobalWorkerOptions.workerSrc) return Promise.resolve();
  askingForWorker ??= api.pdfToolkit
    .getWorkerLocation()
    .catch((error) => {
      console.error('Failed to get PDF worker path:', error);
      return DEFAULT_WORKER_PATH;
    })
    .then((location) => {
      GlobalWorkerOptions.workerSrc = location;
      // Beside it: draws pages outside of the window's own thread, so that scrolling stays even.
      const besideWorker = new URL(location, window.location.href);
      GlobalWorkerOptions.rendererSrc = new URL('pdf.renderer.min.mjs', besideWorker).href;
      askingForWorker = undefined;
    });
  return askingForWorker;
}

/** A failure isn't kept: the next PDF asks again. */
function askOnce(ask: () => Promise<string>): () => Promise<string> {
  let asked: Promise<string> | undefined;
  return () => {
    asked ??= ask().catch((error) => {
      asked = undefined;
      throw error;
    });
    return asked;
  };
}

const optional = (ask: () => Promise<string>) => () => ask().catch(() => undefined);

export const getCmapsPathCached = askOnce(() => api.pdfToolkit.getCharacterMapsLocation());
export const getWasmPathCached = optional(askOnce(() => api.pdfToolkit.getWasmLocation()));
/** For texts whose fonts the PDF doesn't bring. */
export const getStandardFontsPathCached = optional(askOnce(() => api.pdfToolkit.getStandardFontsLocation()));

let imagesPath: Promise<string> | undefined;

export function getImagesPathCached(): Promise<string> {
  imagesPath ??= api.pdfToolkit.getImagesLocation().catch(() => DEFAULT_IMAGES_PATH);
  return imagesPath;
}

/** The toolkit takes over the buffer that it is given. */
export function copyPdfData(data: Uint8Array | ArrayBuffer): Uint8Array<ArrayBuffer> {
  return new Uint8Array(data instanceof ArrayBuffer ? data.slice(0) : data);
}
