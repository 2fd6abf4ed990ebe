/*
 * Draws the path to the open folder as a row of buttons, from the root to the folder itself. A
 * click hands back the ids down to the place clicked, and the last place is disabled because it is
 * already open.
 */
import { Fragment } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderNode } from '#renderer/notes/tree-model.ts';

/**
 * The `disabled:` classes turn the current place into plain, stronger text without a hover
 * background.
 */
const PLACE =
  'max-w-48 truncate rounded-sm px-1.5 py-0.5 text-muted-foreground outline-none hover:bg-foreground/5 hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring disabled:bg-transparent disabled:font-medium disabled:text-foreground';

/** The way from the top of the notes down to the open folder. */
export function HomeBreadcrumb({
  chain,
  onNavigate,
  rootLabel,
}: {
  /** From the top level down; empty at the top. */
  chain: readonly FolderNode[];
  onNavigate: (folderPathIds: string[]) => void;
  rootLabel?: string | undefined;
}) {
  const { t } = useTranslation('emptyState');
  // The root isn't a folder, so its id serves only as the React key and is never handed to
  // `onNavigate`.
  const places = [{ id: '', name: rootLabel ?? t('breadcrumbHome') }, ...chain];
  // Lacks the root, so a place's depth is also the number of ids leading to it. With the ids a and
  // b, depth 0 gives [], depth 1 gives ['a'], and depth 2 is the current place.
  const ids = chain.map((folder) => folder.id);
  return (
    <nav className="flex min-w-0 items-center text-sm">
      {places.map(({ id, name }, depth) => {
        // `places` is one longer than `chain`, so this is its last index. With an empty chain that
        // is the root, which is then disabled.
        const isCurrent = depth === chain.length;
        return (
          <Fragment key={id}>
            {depth > 0 && (
              <span aria-hidden className="text-muted-foreground/60">
                /
              </span>
            )}
            <button
              type="button"
              disabled={isCurrent}
              aria-current={isCurrent ? 'page' : undefined}
              className={PLACE}
              onClick={() => onNavigate(ids.slice(0, depth))}
            >
              {name}
            </button>
          </Fragment>
        );
      })}
    </nav>
  );
}
