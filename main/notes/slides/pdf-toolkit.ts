import { readFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { sendFile, UNCHANGING } from '#bridge/server/files.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { BridgeServer } from '#bridge/server/server.ts';

const PREFIX = '/pdf-toolkit/';

/** What windows may load of the toolkit: its workers, and what they read. */
const FOLDERS = ['build', 'cmaps', 'iccs', 'standard_fonts', 'wasm', 'web'];

/** Windows show PDFs with a toolkit whose helpers load their files by themselves, from here. */
export function servePdfToolkit(server: Pick<BridgeServer, 'serveFiles'>): void {
  let found: { folder: string; version: string } | undefined;
  const toolkit = () => {
    found ??= findToolkit();
    return found;
  };
  // With its version in it, an address never stands for another file.
  const location = (relativePath: string) => () => `${PREFIX}${toolkit().version}/${relativePath}`;
  createDomainHandlers('pdfToolkit', {
    getWorkerLocation: location('build/pdf.worker.min.mjs'),
    getCharacterMapsLocation: location('cmaps/'),
    getWasmLocation: location('wasm/'),
    getImagesLocation: location('web/images/'),
    getStandardFontsLocation: location('standard_fonts/'),
  });

  server.serveFiles(PREFIX, async (_request, response, url) => {
    const [, , , folder = '', ...rest] = url.pathname.split('/');
    const relativePath = FOLDERS.includes(folder) ? path.join(folder, ...rest) : '';
    await sendFile(toolkit().folder, relativePath, response, { 'Cache-Control': UNCHANGING });
  });
}

function findToolkit(): { folder: string; version: string } {
  const description = fileURLToPath(import.meta.resolve('pdfjs-dist/package.json'));
  const { version } = JSON.parse(readFileSync(description, 'utf8')) as { version: string };
  return { folder: path.dirname(description), version };
}
