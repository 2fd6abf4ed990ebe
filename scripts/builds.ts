import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import path from 'node:path';

export const root = path.resolve(import.meta.dirname, '..');

/** Older builds stay a while, for an Orvo that still runs on them. */
const KEPT_BUILDS = 10;

/**
 * A folder for each state of the sources that something is built from, so a build never changes files under a running
 * Orvo.
 */
export function buildFolder(
  kind: 'interface' | 'core',
  sources: readonly string[],
  except: readonly string[] = [],
): string {
  const hash = createHash('sha256');
  const add = (relative: string) => {
    const file = path.join(root, relative);
    const stat = statSync(file, { throwIfNoEntry: false });
    if (!stat || except.includes(relative)) return;
    if (stat.isDirectory()) {
      for (const name of readdirSync(file).sort()) add(path.join(relative, name));
      return;
    }
    if (/\.test\.tsx?$|\.md$/.test(relative)) return;
    hash.update(`${relative}\0${stat.size}\0${stat.mtimeMs}\n`);
  };
  for (const source of sources) add(source);
  return path.join(root, 'dist', kind, hash.digest('hex').slice(0, 16));
}

/** `script` runs in a process of its own, which gives back what a bundler needs, and writes into the folder that it is given. */
export async function buildInto(folder: string, script: string): Promise<void> {
  const builds = path.dirname(folder);
  const unfinished = path.join(builds, `.${path.basename(folder)}-${process.pid}`);
  try {
    const bundler = spawn(process.execPath, [script, unfinished], { stdio: 'inherit' });
    const [status] = await once(bundler, 'exit');
    if (status !== 0) throw new Error(`${path.basename(script)} could not build ${path.basename(builds)}`);
    // Somebody else may have built the same sources meanwhile.
    if (!existsSync(folder)) renameSync(unfinished, folder);
  } finally {
    rmSync(unfinished, { recursive: true, force: true });
  }
  const old = readdirSync(builds, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'))
    .map(({ name }) => ({ name, time: statSync(path.join(builds, name)).mtimeMs }))
    .filter(({ name }) => name !== path.basename(folder))
    .sort((a, b) => b.time - a.time);
  for (const { name } of old.slice(KEPT_BUILDS)) {
    rmSync(path.join(builds, name), { recursive: true, force: true });
  }
}
