import { AnnotationEditorType, AnnotationMode } from 'pdfjs-dist';
import './toolkit-global.ts';
import { EventBus, PDFFindController, PDFLinkService, PDFViewer } from 'pdfjs-dist/web/pdf_viewer.mjs';
import { nameControls } from './control-names.ts';

export const ANNOTATION_EDITOR_HIGHLIGHT_COLORS = [
  'yellow=#FFFF98,green=#53FFBC,blue=#80EBFF,pink=#FFCBE6,red=#FF4F5F',
  'yellow_HCM=#FFFFCC,green_HCM=#53FFBC,blue_HCM=#80EBFF,pink_HCM=#F6B8FF,red_HCM=#C50043',
].join(',');

/** The toolkit's few own words stay as it has them. */
const builtInWords = {
  getLanguage: () => 'en-us',
  getDirection: () => 'ltr',
  get: async (ids: string | string[], _values?: unknown, fallback?: string) =>
    fallback ?? (Array.isArray(ids) ? ids[0] : ids) ?? '',
  translate: async () => {},
  translateOnce: async () => {},
  destroy: async () => {},
  pause: () => {},
  resume: () => {},
};

export interface ViewerParts {
  readonly bus: EventBus;
  readonly links: PDFLinkService;
  readonly finder: PDFFindController;
  readonly viewer: PDFViewer;
}

export function makeViewerParts(
  container: HTMLDivElement,
  pages: HTMLDivElement,
  imagesPath: string,
  abortSignal: AbortSignal,
): ViewerParts {
  const bus = new EventBus();
  const links = new PDFLinkService({ eventBus: bus });
  const finder = new PDFFindController({ linkService: links, eventBus: bus });
  const viewer = new PDFViewer({
    container,
    viewer: pages,
    eventBus: bus,
    linkService: links,
    findController: finder,
    l10n: builtInWords as never,
    // As they are stored: the editing layer shows live edits already, and drawn into the page they would stand twice.
    annotationMode: AnnotationMode.ENABLE_FORMS,
    annotationEditorMode: AnnotationEditorType.NONE,
    annotationEditorHighlightColors: ANNOTATION_EDITOR_HIGHLIGHT_COLORS,
    // Texts can be selected whatever the document says about it.
    enablePermissions: false,
    imageResourcesPath: imagesPath,
    supportsPinchToZoom: true,
    ...{ abortSignal },
  });
  links.setViewer(viewer);
  nameControls(pages, abortSignal);
  return { bus, links, finder, viewer };
}
