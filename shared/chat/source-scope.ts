/** What a chat may read. */
export type ChatSourceScope =
  | { kind: 'private' }
  | { kind: 'channel'; channelId: string }
  /** The folder and the folders below it. */
  | { kind: 'folder'; folderId: string }
  | { kind: 'notes'; noteIds: string[] };

type Configuration = string | object | null | undefined;

function readConfiguration(configuration: Configuration): Record<string, unknown> | undefined {
  if (typeof configuration !== 'string') {
    return (configuration ?? undefined) as Record<string, unknown> | undefined;
  }
  try {
    const parsed: unknown = JSON.parse(configuration);
    return typeof parsed === 'object' && parsed !== null ? (parsed as Record<string, unknown>) : undefined;
  } catch {
    return undefined;
  }
}

const isId = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

/** The workspace that a chat reads from, as its configuration names it. */
export function getChatWorkspaceId(configuration: Configuration): string | undefined {
  const workspaceId = readConfiguration(configuration)?.workspaceId;
  if (workspaceId === undefined || isId(workspaceId)) return workspaceId;
  throw new Error('Invalid chat workspace scope');
}

/** The scope that a chat's configuration names, in its one canonical form. */
export function getChatSourceScope(configuration: Configuration): ChatSourceScope | undefined {
  const scope = readConfiguration(configuration)?.sourceScope;
  if (scope === undefined) return undefined;
  const { kind, channelId, folderId, noteIds } = (scope ?? {}) as Record<string, unknown>;
  if (kind === 'private') return { kind };
  if (kind === 'channel' && isId(channelId)) return { kind, channelId };
  if (kind === 'folder' && isId(folderId)) return { kind, folderId };
  if (kind === 'notes' && Array.isArray(noteIds) && noteIds.length > 0 && noteIds.every(isId)) {
    return { kind, noteIds: [...new Set(noteIds)].sort() };
  }
  throw new Error('Invalid chat source scope');
}

/** Equal for scopes that read the same, whatever the order of their notes. */
export function chatSourceScopeKey(scope: ChatSourceScope | undefined): string {
  return JSON.stringify(scope ? getChatSourceScope({ sourceScope: scope }) : null);
}

export function getChatContextMode(configuration: Configuration): 'wiki' | 'general' {
  return readConfiguration(configuration)?.mode === 'wiki' ? 'wiki' : 'general';
}
