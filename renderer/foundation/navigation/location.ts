import { type ChatSourceScope, chatSourceScopeKey } from '#shared/chat/source-scope.ts';

/** A text names a signed-in account, null the device's own store, and absent the account that the core has selected. */
export type AccountId = string | null | undefined;

type Place =
  /** Folder ids from the top level down to the open folder. */
  | { section: 'home' | 'personal'; folderPathIds: string[] }
  | { section: 'note'; noteId: string }
  | { section: 'workspace'; workspaceId: string }
  | { section: 'chat'; workspaceId?: string; sourceScope?: ChatSourceScope }
  | { section: 'teamspace'; spaceId: string; folderPathIds: string[] }
  | { section: 'plugins'; destination?: { kind: 'mcp' } | { kind: 'marketplace'; query?: string } }
  /** Absent: the start screen. */
  | { section: 'study'; view?: 'settings' | 'history' }
  /** What the account shares by link. */
  | { section: 'sharedNotes' }
  /**
   * `page` is a path from the wiki's folder; with neither, the page that was open last. `panel`: where the wiki is built.
   */
  | { section: 'wiki'; page?: string; panel?: 'build' }
  | { section: 'game' };

/** What the main window shows. */
export type NavigationLocation = Place & { accountId?: string | null };

export const ROOT_HOME = { section: 'home', folderPathIds: [] } satisfies NavigationLocation;

/** The only sections of the web build. */
export const WEB_SECTIONS: ReadonlySet<NavigationLocation['section']> = new Set(['workspace', 'teamspace']);

/** All that tells two places of one section apart. */
function identityOf(place: Place): unknown[] {
  switch (place.section) {
    case 'home':
    case 'personal':
      return [place.folderPathIds.join('/')];
    case 'note':
      return [place.noteId];
    case 'workspace':
      return [place.workspaceId];
    case 'chat':
      return [place.workspaceId, chatSourceScopeKey(place.sourceScope)];
    case 'teamspace':
      return [place.spaceId, place.folderPathIds.join('/')];
    case 'plugins':
      return [
        place.destination?.kind,
        place.destination?.kind === 'marketplace' ? place.destination.query : undefined,
      ];
    case 'study':
      return [place.view];
    case 'wiki':
      return [place.page, place.panel];
    default:
      return [];
  }
}

export function isSameLocation(a: NavigationLocation, b: NavigationLocation): boolean {
  if (a.section !== b.section || a.accountId !== b.accountId) return false;
  const other = identityOf(b);
  return identityOf(a).every((part, index) => part === other[index]);
}

/** A place that names no account stays in the current one. */
export function resolveDestination(place: NavigationLocation, accountId: AccountId): NavigationLocation {
  return place.accountId === undefined && accountId !== undefined ? { ...place, accountId } : place;
}
