/*
 * Turns a folder, a ZIP file or its bytes into a checked bundle in a temporary folder and lends it
 * to a callback. The source is first copied or unpacked, then the folder with the manifest is
 * found, the manifest is checked, and the entry must exist. `readManifest` and `entryPath` also
 * serve the registry, which checks stored manifests with them again.
 */
import { cp, readdir, readFile, realpath, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import * as v from 'valibot';
import { makeTemporaryFolder } from '#main/foundation/files/temporary-folder.ts';
import { extractZipToDirectory } from '#main/foundation/files/zip.ts';
import { type PluginManifest, pluginManifestSchema } from '#shared/plugins/manifest.ts';

/** The version of `orvo`, as plugins see it, that this program has. */
export const PLUGIN_HOST_SDK_MAJOR = 1;

export interface PreparedBundle {
  /** The folder with the manifest. */
  readonly root: string;
  readonly manifest: PluginManifest;
}

/** Unpacks or copies what the user chose into a folder that is gone after `work`. */
export async function withPreparedBundle<T>(
  source: string | Uint8Array,
  work: (bundle: PreparedBundle) => Promise<T>,
): Promise<T> {
  // The folder goes whether `work` succeeds or fails, so `work` must copy what it wants to keep.
  const folder = await makeTemporaryFolder('plugin');
  try {
    const bundle = path.join(folder, 'bundle');
    if (typeof source === 'string') await fill(bundle, source);
    else await extractZipToDirectory(source, bundle);
    const root = await findRoot(bundle);
    const manifest = readManifest(await readFile(path.join(root, 'manifest.json'), 'utf8'));
    // The result isn't needed: `stat` rejects with ENOENT when the entry is missing.
    await stat(entryPath(root, manifest));
    // Without `await`, `finally` would remove the folder while `work` still reads from it.
    return await work({ root, manifest });
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function fill(bundle: string, source: string): Promise<void> {
  const stats = await stat(source);
  if (stats.isDirectory()) {
    // Files are compared by their real paths, so the folder needs its own: reached through a link,
    // it would otherwise seem to contain none of them.
    const folder = await realpath(source);
    await cp(source, bundle, {
      recursive: true,
      dereference: true,
      async filter(file) {
        // Refusing a folder leaves out all that is in it, at any depth.
        if (path.basename(file) === 'node_modules') return false;
        // Its pages can read all that is copied.
        if (isInside(folder, await realpath(file))) return true;
        throw new Error(`A link leads out of the plugin’s folder: ${path.relative(source, file)}`);
      },
    });
  } else if (stats.isFile() && path.extname(source) === '.zip') {
    await extractZipToDirectory(await readFile(source), bundle);
  } else throw new Error('Select a plugin folder or .zip file');
}

/** Archives often hold one folder with everything in it. */
async function findRoot(bundle: string): Promise<string> {
  const entries = await readdir(bundle, { withFileTypes: true });
  if (entries.some(({ name }) => name === 'manifest.json')) return bundle;
  const [only] = entries;
  // `quiz/manifest.json` alone in an archive makes `quiz` the root. A second entry beside that
  // folder ends in the error below.
  if (entries.length === 1 && only?.isDirectory()) return path.join(bundle, only.name);
  throw new Error('Plugin bundle must contain manifest.json at its root');
}

export function readManifest(text: string): PluginManifest {
  const manifest = v.parse(pluginManifestSchema, JSON.parse(text));
  const major = Number.parseInt(manifest.sdkVersion, 10);
  // Written as a negation for NaN: '1.2' gives 1 and passes, '2.0' gives 2 and fails, and 'new'
  // gives NaN, which `major > 1` would let through.
  if (!(major <= PLUGIN_HOST_SDK_MAJOR)) {
    throw new Error(
      `Plugin ${manifest.id} targets SDK major ${manifest.sdkVersion} — this host only supports up to ${PLUGIN_HOST_SDK_MAJOR}`,
    );
  }
  return manifest;
}

export function entryPath(root: string, { entry }: PluginManifest): string {
  const file = path.resolve(root, entry);
  if (!isInside(root, file)) throw new Error('Plugin entry must stay inside the plugin bundle');
  return file;
}

export function isInside(folder: string, file: string): boolean {
  // The folder itself gives an empty path and counts as inside, and so does a file named
  // `..notes`. Between two Windows drives the result is absolute, hence the last check.
  const way = path.relative(folder, file);
  return way !== '..' && !way.startsWith(`..${path.sep}`) && !path.isAbsolute(way);
}
