import { operation, programDomain } from './operation.ts';

const address = () => operation([]).answers<string>({ windowOnly: true });

/** Where a window finds what the PDF toolkit loads by itself. Folders end in a slash. */
export const pdfToolkit = programDomain().operations({
  getWorkerLocation: address(),
  getCharacterMapsLocation: address(),
  getWasmLocation: address(),
  getImagesLocation: address(),
  getStandardFontsLocation: address(),
});
