import * as toolkit from 'pdfjs-dist';

/** The toolkit's viewer takes the rest of the toolkit from there, at the moment in which it is loaded. */
Object.assign(globalThis, { pdfjsLib: toolkit });

/** It takes every picture that is dropped anywhere in the window, also into a text, and puts it on the slides. */
const dropsAreForOthers = { dragOver() {}, drop() {} };
Object.assign(toolkit.AnnotationEditorUIManager.prototype, dropsAreForOthers);
