import { existsSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { buildFolder, buildInto, root } from './builds.ts';

const sources = ['main', 'platform', 'bridge', 'shared', 'resources', 'scripts/core.ts'];
/** Large, and no code. */
const notCode = ['resources/models'];
const ENTRY = 'main/entry-sequence.ts';

/**
 * The core's modules joined into a few files; answers the first. One by one the hundreds of them take longer to load than
 * the browser takes to start: its window would be seen, empty, before anybody is there to catch it.
 */
export async function joinCore(): Promise<string> {
  const folder = buildFolder('core', sources, notCode);
  if (!existsSync(folder)) await buildInto(folder, import.meta.filename);
  return path.join(folder, 'entry.js');
}

async function runRolldown(dir: string): Promise<void> {
  const { rolldown } = await import('rolldown');
  const bundle = await rolldown({
    cwd: root,
    input: { entry: path.join(root, ENTRY) },
    platform: 'node',
    // What a module does while it loads stays done, in the order of the sources.
    treeshake: false,
    external: (id) => !id.startsWith('.') && !id.startsWith('#') && !path.isAbsolute(id),
    plugins: [{ name: 'orvo-places', transform: keepPlace }],
    onLog: () => {},
  });
  await bundle.write({ dir, format: 'esm', entryFileNames: '[name].js' });
}

/** Modules find files beside them, such as those of helper processes, where their sources are. */
function keepPlace(code: string, file: string): string | undefined {
  const places = { url: pathToFileURL(file).href, dirname: path.dirname(file), filename: file };
  if (!code.includes('import.meta.')) return undefined;
  return code.replace(/\bimport\.meta\.(url|dirname|filename)\b/g, (_all, name: keyof typeof places) =>
    JSON.stringify(places[name]),
  );
}

if (process.argv[1] === import.meta.filename && process.argv[2]) await runRolldown(process.argv[2]);
