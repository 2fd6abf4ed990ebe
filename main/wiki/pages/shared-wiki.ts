/*
 * Moves the pages of the shared wiki folder into the wiki of the running account. `moveSharedWiki`
 * first claims the folder with an owner file, then moves file by file without overwriting, and
 * finally lists the new pages in an index that was there before. The owner file stays as long as
 * something was kept, so no other account can take the rest, and a later run can go on.
 * `removeRestOfSharedWiki` relies on the same file to delete leftovers for their owner alone.
 */
import type { Dirent } from 'node:fs';
import { link, lstat, mkdir, readdir, readFile, rm, rmdir, stat, unlink, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { userDataPath } from '#main/foundation/process/user-data.ts';
import { LOG_PAGE } from '../constants.ts';
import { ensureWikiRoot, getWikiRootPath, isHiddenName, readWikiFile, saveWikiFile } from './wiki-files.ts';

/** Earlier versions had one wiki for all accounts. Whoever is on screen first takes it over, page by page. */

export const getSharedWikiPath = () => path.join(userDataPath(), 'wiki');

/** Names the wiki that the pages belong to by now, until all of them have got there. */
const OWNER_FILE = '.owner';

export interface WikiMove {
  moved: number;
  movedPages: string[];
  /** Stay where they are: there is a newer page in their place, for example. */
  kept: number;
}

export async function moveSharedWiki(): Promise<WikiMove> {
  const move: WikiMove = { moved: 0, movedPages: [], kept: 0 };
  const shared = getSharedWikiPath();
  // `lstat` doesn't follow links: a symbolic link in this place is left alone.
  const status = await lstat(shared).catch(() => undefined);
  if (!status?.isDirectory()) return move;
  const root = await ensureWikiRoot();
  if (!(await claim(shared, root))) return move;
  // Read before the move, which may bring in an index of its own. Without an earlier index,
  // nothing has to be added; with one, the shared `index.md` is kept behind, as its place is
  // taken.
  const index = await readWikiFile('index.md').catch(() => undefined);
  await moveFolder(shared, '', move);
  if (move.kept === 0) await rm(path.join(shared, OWNER_FILE), { force: true });
  if (index !== undefined) await addToIndex(index, move.movedPages);
  if (move.moved + move.kept > 0) {
    console.log(`[WikiMigration] moved ${move.moved}, kept ${move.kept} in ${shared}`);
  }
  return move;
}

/** What has stayed behind would come back after the wiki was deleted. */
export async function removeRestOfSharedWiki(): Promise<void> {
  const shared = getSharedWikiPath();
  // Without an owner file this is undefined and nothing is deleted.
  if ((await readOwner(shared)) !== path.resolve(getWikiRootPath())) return;
  await rm(shared, { recursive: true, force: true });
}

const readOwner = (shared: string) => readFile(path.join(shared, OWNER_FILE), 'utf8').catch(() => undefined);

/** Two accounts may try at the same time. */
async function claim(shared: string, root: string): Promise<boolean> {
  const own = path.resolve(root);
  const owner = await readOwner(shared);
  if (owner) return owner === own;
  // `wx` fails if the file exists, so of two accounts just one creates it. The loser reads the
  // file again and goes on only if it names the same wiki.
  return writeFile(path.join(shared, OWNER_FILE), own, { flag: 'wx' }).then(
    () => true,
    async () => (await readOwner(shared)) === own,
  );
}

async function moveFolder(shared: string, place: string, move: WikiMove): Promise<void> {
  const entries = await readdir(path.join(shared, place), { withFileTypes: true }).catch((): Dirent[] => []);
  for (const entry of entries) {
    const page = place + entry.name;
    // Skips the owner file, too, which must outlast the move. Skipped entries don't count as kept.
    if (entry.name.startsWith('.')) continue;
    if (entry.isDirectory()) {
      await moveFolder(shared, `${page}/`, move);
      // Fails on a folder that still holds something, which is how kept files keep their folder.
      await rmdir(path.join(shared, page)).catch(() => {});
    } else if (entry.isFile()) {
      const isMoved = await moveFile(path.join(shared, page), path.join(getWikiRootPath(), page));
      if (!isMoved) move.kept++;
      else move.moved++;
      // `moved` counts other files as well, but the index lists pages alone.
      if (isMoved && page.endsWith('.md')) move.movedPages.push(page);
    }
  }
}

/** The page is in its new place before it leaves the old one. */
async function moveFile(source: string, target: string): Promise<boolean> {
  try {
    await mkdir(path.dirname(target), { recursive: true });
    // Unlike a rename, a hard link fails where the target exists, so a newer page is never
    // overwritten. It also fails across file systems; then the file is kept, with a warning.
    await link(source, target);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') {
      console.warn(`[WikiMigration] kept ${source}:`, error);
    }
    return false;
  }
  try {
    await unlink(source);
    return true;
  } catch (error) {
    console.warn(`[WikiMigration] kept ${source}:`, error);
    // Takes the new name back, so that the page isn't in both places. Its content is still there
    // under the old name.
    await unlink(target).catch(() => {});
    return false;
  }
}

async function addToIndex(index: string, pages: readonly string[]): Promise<void> {
  const rows: string[] = [];
  for (const page of pages) {
    const target = page.replaceAll(' ', '%20');
    // The brackets belong to the search: a link to `physics/heat.md` doesn't make `heat.md` count
    // as listed.
    const isListed = page === 'index.md' || page === LOG_PAGE || index.includes(`](${target})`);
    if (isListed || page.split('/').some(isHiddenName)) continue;
    const heading = /^#\s+(.+)$/m.exec(await readWikiFile(page))?.[1];
    // A bar would end the table cell. Without a heading, `physics/heat flow.md` becomes `[heat
    // flow](physics/heat%20flow.md)`.
    const title = (heading ?? path.basename(page, '.md')).trim().replaceAll('|', '\\|');
    const { mtime } = await stat(path.join(getWikiRootPath(), page));
    rows.push(`| [${title}](${target}) | | ${mtime.toISOString().slice(0, 10)} |`);
  }
  if (rows.length === 0) return;
  const section = [
    '## Imported',
    '',
    'Pages moved in from an earlier Orvo wiki.',
    '',
    '| Article | Summary | Updated |',
    '| ------- | ------- | ------- |',
    ...rows,
  ];
  saveWikiFile('index.md', `${index.trimEnd()}\n\n${section.join('\n')}\n`);
}
