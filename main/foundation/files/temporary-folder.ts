import { randomUUID } from 'node:crypto';
import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises';
import path from 'node:path';
import { userDataPath } from '../process/user-data.ts';

/** What this run of Orvo makes lies together, so that the next one knows what is left of others. */
const run = randomUUID();

const allRuns = () => path.join(userDataPath(), 'temporary');

/** For files that nobody needs once a piece of work is over. Whoever asks for it removes it then. */
export async function makeTemporaryFolder(purpose: string): Promise<string> {
  const folder = path.join(allRuns(), run);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  return mkdtemp(path.join(folder, `${purpose}-`));
}

/** A run that was killed removed nothing: downloaded films and unpacked notes would pile up. */
export async function removeForsakenFolders(): Promise<void> {
  const runs = await readdir(allRuns()).catch(() => []);
  for (const name of runs) {
    if (name !== run) await rm(path.join(allRuns(), name), { recursive: true, force: true });
  }
}
