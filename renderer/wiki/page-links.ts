import { normalizeWikiCitationPath } from '#renderer/chat/messages/wiki-citations.ts';
import type { WikiTreeNode } from '#shared/wiki/records.ts';

/** Every page, in the order of the tree. */
export function listPages(tree: readonly WikiTreeNode[]): string[] {
  return tree.flatMap((node) => (node.type === 'file' ? [node.path] : listPages(node.children ?? [])));
}

/** The index, else whatever comes first. */
export function findDefaultWikiFilePath(pages: readonly string[]): string | undefined {
  return pages.find((page) => page.toLowerCase() === 'index.md') ?? pages[0];
}

const PAGE_ADDRESS = /^(?![a-z][a-z\d+.-]*:)([^?#]+\.md)(?:[?#].*)?$/i;

/**
 * The page to which a link leads; nothing for an address outside of the wiki. The agent names pages from the wiki's root,
 * people also from the folder of the page that they are on.
 */
export function resolvePageLink(
  address: unknown,
  from: string,
  pages: readonly string[],
): string | undefined {
  const [, href] = (typeof address === 'string' && PAGE_ADDRESS.exec(address.trim())) || [];
  if (!href) return undefined;
  const fromRoot = normalizeWikiCitationPath(href);
  const fromFolder = normalizeWikiCitationPath(`${from.slice(0, from.lastIndexOf('/') + 1)}${href}`);
  const wanted = href.startsWith('.') ? [fromFolder, fromRoot] : [fromRoot, fromFolder];
  return wanted.find((page) => page && pages.includes(page)) ?? wanted[0];
}
