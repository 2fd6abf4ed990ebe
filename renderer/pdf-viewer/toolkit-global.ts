import * as toolkit from 'pdfjs-dist';

/** The toolkit's viewer takes the rest of the toolkit from there, at the moment in which it is loaded. */
Object.assign(globalThis, { pdfjsLib: toolkit });
