import { existsSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { buildFolder, buildInto, root } from './builds.ts';

const sources = ['main', 'platform', 'bridge', 'shared', 'resources', 'scripts/core.ts'];
/** Large, and no code. */
const notCode = ['resources/models'];
const ENTRY = 'main/shell/process/entry-sequence.ts';

/**
 * The core's modules joined into a few files. One by one the hundreds of them take longer to load than the browser takes
 * to start. Null while there are none of the present sources: these run just as well, only not as soon.
 */
export function findJoinedCore(): string | null {
  const entry = path.join(buildFolder('core', sources, notCode), 'entry.js');
  return existsSync(entry) ? entry : null;
}

export async function joinCore(): Promise<void> {
  const folder = buildFolder('core', sources, notCode);
  if (existsSync(folder)) return;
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
  await buildInto(folder, async (unfinished) => {
    await bundle.write({ dir: unfinished, format: 'esm', entryFileNames: '[name].js' });
  });
}

/** Modules find files beside them, such as those of helper processes, where their sources are. */
function keepPlace(code: string, file: string): string | undefined {
  const places = { url: pathToFileURL(file).href, dirname: path.dirname(file), filename: file };
  if (!code.includes('import.meta.')) return undefined;
  return code.replace(/\bimport\.meta\.(url|dirname|filename)\b/g, (_all, name: keyof typeof places) =>
    JSON.stringify(places[name]),
  );
}

if (import.meta.main) await joinCore();
