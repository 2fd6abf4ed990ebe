import { useEffect, useState } from 'react';

const STORAGE_KEY = 'wiki-expanded-folders';

function readExpandedFolders(): ReadonlySet<string> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]');
    return new Set(Array.isArray(stored) ? stored.filter((path) => typeof path === 'string') : []);
  } catch {
    return new Set();
  }
}

/** Above a page, from the wiki's folder down. */
const foldersAbove = (page: string) =>
  page.split('/').flatMap((_, depth, parts) => (depth > 0 ? [parts.slice(0, depth).join('/')] : []));

/** The folders that stand open in this window, and those above the page that is shown. */
export function useExpandedFolders(page: string | undefined) {
  const [expanded, setExpanded] = useState(readExpandedFolders);
  const change = (next: ReadonlySet<string>) => {
    setExpanded(next);
    localStorage.setItem(STORAGE_KEY, JSON.stringify([...next]));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the user may close them again
  useEffect(() => {
    const closed = page ? foldersAbove(page).filter((folder) => !expanded.has(folder)) : [];
    if (closed.length > 0) change(new Set([...expanded, ...closed]));
  }, [page]);
  return {
    expanded,
    toggle(folder: string) {
      const next = new Set(expanded);
      if (!next.delete(folder)) next.add(folder);
      change(next);
    },
  };
}
