import { type Dirent, mkdirSync, readFileSync } from 'node:fs';
import { mkdir, readdir, readFile, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { getStoragePath } from '#main/database/paths.ts';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import type { WikiSave, WikiTreeNode } from '#shared/wiki/records.ts';
import { LOG_PAGE } from '../constants.ts';

/**
 * The wiki of the running account: a folder of markdown pages. Paths of pages are relative to it, with "/" between their
 * parts. Hidden files and folders called "raw" belong to whoever put them there, and are never shown.
 */

export const getWikiRootPath = (): string => getStoragePath('wiki');

export async function ensureWikiRoot(): Promise<string> {
  const root = getWikiRootPath();
  await mkdir(root, { recursive: true });
  return root;
}

/** Fails for whatever lies outside of the wiki. */
export function resolveWikiPath(page: string): string {
  const root = path.resolve(getWikiRootPath());
  const resolved = path.resolve(root, page);
  const inside = path.relative(root, resolved);
  if (inside.startsWith('..') || path.isAbsolute(inside)) {
    throw new Error('Wiki path is outside the wiki directory');
  }
  return resolved;
}

export const readWikiFile = async (page: string): Promise<string> => readFile(resolveWikiPath(page), 'utf8');

/** At once: whoever has just looked what the page holds can't lose anything. */
export function saveWikiFile(page: string, text: string): void {
  const file = resolveWikiPath(page);
  mkdirSync(path.dirname(file), { recursive: true });
  replaceFile(file, text);
}

/** With `known`, only if the page holds one of these texts: any other would be lost. */
export function saveKnownWikiFile(page: string, text: string, known?: readonly string[]): WikiSave {
  if (!page.endsWith('.md') || page.split('/').some(isHiddenName)) {
    throw new Error('Only markdown pages can be saved to the wiki');
  }
  const current = readWikiFileIfExists(page) ?? null;
  if (known && current !== text && (current === null || !known.includes(current))) {
    return { success: false, current };
  }
  if (current !== text) saveWikiFile(page, text);
  return { success: true };
}

export function readWikiFileIfExists(page: string): string | undefined {
  try {
    return readFileSync(resolveWikiPath(page), 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
}

/** The root stays: a folder that is made anew at once is lost to whoever watches it. */
export async function purgeWikiFiles(): Promise<void> {
  const root = await ensureWikiRoot();
  const entries = await readdir(root);
  await Promise.all(entries.map((name) => rm(path.join(root, name), { recursive: true, force: true })));
}

/** What of the wiki is shown; folders without any page are left out. */
export const getWikiTree = (): Promise<WikiTreeNode[]> => readFolder(getWikiRootPath(), '');

async function readFolder(folder: string, place: string): Promise<WikiTreeNode[]> {
  const nodes = await Promise.all(
    (await visibleEntries(folder, place)).map(async (entry): Promise<WikiTreeNode | undefined> => {
      const { name } = entry;
      const file = path.join(folder, name);
      const page = place + name;
      if (entry.isDirectory()) {
        const children = await readFolder(file, `${page}/`);
        return children.length > 0 ? { id: page, name, path: page, type: 'directory', children } : undefined;
      }
      const status = await stat(file).catch(() => undefined);
      return status && { id: page, name, path: page, type: 'file', updatedAt: status.mtime.toISOString() };
    }),
  );
  return nodes.filter((node) => node !== undefined).sort(compareNodes);
}

/** Whether there is anything to show. */
export const hasWikiPages = (): Promise<boolean> => containsPage(getWikiRootPath(), '');

async function containsPage(folder: string, place: string): Promise<boolean> {
  for (const entry of await visibleEntries(folder, place)) {
    if (!entry.isDirectory() || (await containsPage(path.join(folder, entry.name), `${place}${entry.name}/`)))
      return true;
  }
  return false;
}

/** Folders and pages. `place` is empty for the root. */
async function visibleEntries(folder: string, place: string): Promise<Dirent[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  return entries.filter((entry) => {
    if (isHiddenName(entry.name)) return false;
    if (entry.isDirectory()) return true;
    return entry.isFile() && entry.name.endsWith('.md') && place + entry.name !== LOG_PAGE;
  });
}

export const isHiddenName = (name: string) => name.startsWith('.') || name === 'raw';

/** Whether a change there may change what is shown. Of a name without an ending nobody knows: it may be a folder. */
export function canChangeTree(page: string): boolean {
  if (page === LOG_PAGE || page.split('/').some(isHiddenName)) return false;
  return page.endsWith('.md') || path.extname(page) === '';
}

const byName = new Intl.Collator('ko', { numeric: true });

/** The index, then folders, then pages; by name. */
function compareNodes(a: WikiTreeNode, b: WikiTreeNode): number {
  const rank = ({ path: page, type }: WikiTreeNode) =>
    page === 'index.md' ? 0 : type === 'directory' ? 1 : 2;
  return rank(a) - rank(b) || byName.compare(a.name, b.name) || (a.name < b.name ? -1 : 1);
}

/** Every page that is shown, by its path. */
export async function listWikiPages(): Promise<string[]> {
  const pagesOf = (nodes: readonly WikiTreeNode[]): string[] =>
    nodes.flatMap((node) => (node.type === 'file' ? [node.path] : pagesOf(node.children ?? [])));
  return pagesOf(await getWikiTree());
}
