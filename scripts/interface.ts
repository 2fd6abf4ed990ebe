import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Plugin } from 'vite';
import { buildFolder, buildInto, root } from './builds.ts';

/** Whatever the built interface is made of. */
const sources = [
  'renderer',
  'shared',
  'resources',
  'bridge/client',
  'bridge/contract',
  'scripts/interface.ts',
  'package-lock.json',
];

/** The core's alone: no window loads them. */
const notInterface = ['resources/models'];

/** Builds the interface when its sources changed since, and answers the folder to serve. */
export async function buildInterface(): Promise<string> {
  const folder = buildFolder('interface', sources, notInterface);
  if (!existsSync(folder)) {
    console.log('Building the interface …');
    await buildInto(folder, import.meta.filename);
  }
  const pointer = path.join(path.dirname(folder), 'current');
  const name = path.basename(folder);
  if (existsSync(pointer) && readFileSync(pointer, 'utf8') === name) return folder;
  writeFileSync(`${pointer}.${process.pid}`, name);
  renameSync(`${pointer}.${process.pid}`, pointer);
  return folder;
}

/** What makes the first frame of a page come sooner. */
const quickFirstFrame: Plugin = {
  name: 'orvo-quick-first-frame',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle = {} }) {
      // Asked for only once a text needs it, the font would come after the first frame, and all be laid out again.
      const font = Object.keys(bundle).find((file) => /inter-latin-wght-normal.*\.woff2$/.test(file));
      if (!font) throw new Error('The font of the interface has another name now');
      const href = `/${font}`;
      return {
        // The page is empty until its program has run; drawing it before only keeps the program waiting.
        html: html.replace('<script type="module"', '<script type="module" blocking="render"'),
        tags: [
          {
            tag: 'link',
            injectTo: 'head',
            attrs: { rel: 'preload', as: 'font', type: 'font/woff2', crossorigin: true, href },
          },
        ],
      };
    },
  },
};

/** A window needs only the types of what it asks the core: one import too many, and its program carries all schemas. */
const noOperationSchemas: Plugin = {
  name: 'orvo-no-operation-schemas',
  load(id) {
    if (id.endsWith('/bridge/contract/operation.ts')) {
      this.error('Windows import types alone from the files that declare operations');
    }
  },
};

/** The main window's page, and that of the small ones, which would only be slower for what the other needs. */
const PAGES = ['index.html', 'floating.html'];

async function runVite(outDir: string): Promise<void> {
  for (const page of PAGES) await buildPage(page, outDir);
}

/** Each by itself: what they shared would become files of its own, and the main window would wait for more of them. */
async function buildPage(page: string, outDir: string): Promise<void> {
  const [{ build }, { default: react }, { default: tailwind }] = await Promise.all([
    import('vite'),
    import('@vitejs/plugin-react'),
    import('@tailwindcss/vite'),
  ]);
  mkdirSync(outDir, { recursive: true });
  await build({
    configFile: false,
    root: path.join(root, 'renderer'),
    logLevel: 'warn',
    plugins: [react(), tailwind(), quickFirstFrame, noOperationSchemas],
    build: {
      outDir,
      emptyOutDir: false,
      // The one browser that ever shows it.
      target: 'chrome140',
      // Files come from this machine: what counts is how soon the first of them runs, not the bytes.
      chunkSizeWarningLimit: 10_000,
      reportCompressedSize: false,
      assetsInlineLimit: 0,
      rolldownOptions: {
        input: path.join(root, 'renderer', page),
        onwarn(warning, warn) {
          // Hints of packages to compilers that we don't use.
          if (warning.code !== 'MODULE_LEVEL_DIRECTIVE') warn(warning);
        },
      },
    },
  });
}

if (process.argv[1] === import.meta.filename && process.argv[2]) await runVite(process.argv[2]);
