import { QueryClient, type QueryKey, queryOptions, useQuery } from '@tanstack/react-query';
import { createContext, useContext } from 'react';
import type { AccountClient } from '#bridge/client/api.ts';
import { mediaAddress } from '#shared/media-address.ts';
import { parseEditorMediaReference } from '#shared/notes/editor-media.ts';
import { safeMediaAddress } from '../safe-address.ts';

/** The files of the account and the note on screen. Another account or note is another object. */
export interface MediaAccess {
  files: Pick<AccountClient['editorMedia'], 'importFile' | 'findImport' | 'download'>;
  noteId: string | null;
  reads: QueryClient;
  /** Asks where the file of a reference lies; null where it can't be had. */
  fileRead(fileRefId: string): { queryKey: QueryKey; queryFn?: unknown };
}

/** Nothing where a text is drawn without the program behind it. */
export const MediaAccessContext = createContext<MediaAccess | undefined>(undefined);

const noReads = new QueryClient();

/**
 * The address from which a picture of a note can be loaded; absent while it isn't known, or when nothing can be loaded
 * from there.
 */
export function useEditorMediaUrl(stored: unknown): string | undefined {
  const access = useContext(MediaAccessContext);
  const isReference = typeof stored === 'string' && stored.startsWith('orvo-file:');
  const fileRefId = isReference ? parseEditorMediaReference(stored) : null;
  const options =
    access && fileRefId
      ? access.fileRead(fileRefId)
      : queryOptions({ queryKey: ['no file'], queryFn: () => null, enabled: false });
  const { data: local } = useQuery<unknown>(options as never, access?.reads ?? noReads);
  const address = isReference ? local : stored;
  return typeof address === 'string' ? safeMediaAddress(mediaAddress(address)) : undefined;
}
