/*
 * Draws the first page of a PDF on a canvas that fills the width of its container. StudyPdfPage
 * calls drawPage for each new data and shows a spinner until the canvas is ready; a failure is
 * logged and told to the parent through onError. Unmounting or new data aborts the signal, after
 * which a late result changes nothing. drawPage loads pdf.js on demand and destroys the loaded
 * document however the drawing ends.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Spinner } from '#renderer/kit/spinner.tsx';

/**
 * Stands in when the parent has no width, since 0 would give a scale of 0 and an empty canvas.
 */
const FALLBACK_WIDTH = 600;

/** The one page of a PDF as a picture, as wide as there is room. */
export function StudyPdfPage({
  data,
  label,
  onError,
}: {
  data: Uint8Array;
  label: string;
  onError: () => void;
}) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [isDrawn, setIsDrawn] = useState(false);
  // Lets the effect call the newest onError without depending on it, so a new function from the
  // parent doesn't draw the page again.
  const fail = useEffectEvent(onError);
  useEffect(() => {
    const leaving = new AbortController();
    const { signal } = leaving;
    // The canvas is mounted from the start and merely hidden, so the ref is set by the time the
    // effect runs.
    drawPage(data, canvas.current as HTMLCanvasElement, signal)
      .then(() => !signal.aborted && setIsDrawn(true))
      .catch((error) => {
        if (signal.aborted) return;
        console.error('[study] PDF page render failed:', error);
        fail();
      });
    return () => leaving.abort();
  }, [data]);
  return (
    <div className="relative min-h-40 w-full">
      {!isDrawn && <Spinner className="absolute inset-0 m-auto size-5 text-muted-foreground" />}
      <canvas
        ref={canvas}
        role="img"
        aria-label={label}
        className="w-full rounded-md border"
        hidden={!isDrawn}
      />
    </div>
  );
}

async function drawPage(data: Uint8Array, canvas: HTMLCanvasElement, signal: AbortSignal): Promise<void> {
  // The toolkit is large, and most quizzes need none.
  const [{ getDocument, VerbosityLevel }, files] = await Promise.all([
    import('pdfjs-dist'),
    import('#renderer/pdf-viewer/toolkit-files.ts'),
  ]);
  // Only the character maps may fail without stopping the page; any other rejection here makes
  // drawPage fail. The worker is awaited too, so that it is set up before getDocument needs it.
  const [cMapUrl, wasmUrl, standardFontDataUrl] = await Promise.all([
    files.getCmapsPathCached().catch(() => undefined),
    files.getWasmPathCached(),
    files.getStandardFontsPathCached(),
    files.ensurePdfWorker(),
  ]);
  const loading = getDocument({
    data: files.copyPdfData(data),
    verbosity: VerbosityLevel.ERRORS,
    // As the note shows it.
    useSystemFonts: false,
    ...(cMapUrl && { cMapUrl }),
    ...(wasmUrl && { wasmUrl }),
    ...(standardFontDataUrl && { standardFontDataUrl }),
  });
  try {
    const page = await (await loading.promise).getPage(1);
    if (signal.aborted) return;
    const width = canvas.parentElement?.clientWidth || FALLBACK_WIDTH;
    // Counts device pixels: with 600 px of room, a page 500 wide and a devicePixelRatio of 2, the
    // scale is 600 / 500 * 2 = 2.4 and the canvas 1200 pixels wide. CSS then fits it into the 600,
    // which keeps the text sharp.
    const scale = (width / page.getViewport({ scale: 1 }).width) * devicePixelRatio;
    const viewport = page.getViewport({ scale });
    canvas.width = Math.floor(viewport.width);
    canvas.height = Math.floor(viewport.height);
    await page.render({ canvas, viewport }).promise;
  } finally {
    // Also reached by the early return and by errors, so no document stays in memory.
    await loading.destroy();
  }
}
