import { useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import { type PdfViewerCallbacks, PdfViewerController } from './viewer-controller.ts';

interface PdfViewerOptions {
  /** A new value is opened in place of the open document; none closes it. */
  pdfData: Uint8Array | undefined;
  imagesPath: string | undefined;
  callbacks: PdfViewerCallbacks;
  /** Under which the document's last page is remembered. */
  documentKey: string | undefined;
}

/** For one viewer component, which renders the two elements: a container that scrolls, and the pages' own in it. */
export function usePdfViewer({ pdfData, imagesPath, callbacks, documentKey }: PdfViewerOptions) {
  const [controller] = useState(() => new PdfViewerController());
  const containerRef = useRef<HTMLDivElement>(null);
  const viewerDivRef = useRef<HTMLDivElement>(null);
  const eventBusRef = useRef(controller.bus);
  const [isReady, setReady] = useState(false);
  const state = useSyncExternalStore(controller.subscribe, controller.getState);

  useLayoutEffect(() => {
    controller.callbacks = callbacks;
    controller.documentKey = documentKey;
  });

  // A layout effect ends while the elements still stand: a text box that is being written in can be read then.
  useLayoutEffect(() => {
    if (!containerRef.current || !viewerDivRef.current || imagesPath === undefined) return;
    return controller.build(containerRef.current, viewerDivRef.current, imagesPath, (ready) => {
      eventBusRef.current = ready ? controller.bus : null;
      setReady(ready);
    });
  }, [controller, imagesPath]);

  useEffect(() => {
    if (isReady) return controller.follow(pdfData);
    if (!pdfData) controller.resetDocumentState();
    return undefined;
  }, [controller, isReady, pdfData]);

  return { state, actions: controller.actions, controller, containerRef, viewerDivRef, eventBusRef };
}
