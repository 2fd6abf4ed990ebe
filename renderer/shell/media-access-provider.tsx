import { type ReactNode, useMemo } from 'react';
import { type MediaAccess, MediaAccessContext } from '#renderer/editor/media/media-access.ts';
import { useAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { accountRead, reads } from '#renderer/foundation/reads/reads.ts';
import { useNotePart } from '#renderer/notes/note-provider.tsx';

/** Whatever may change where a picture lies, or whether this account may see it. */
const WATCHED_TABLES = ['file_refs', 'file_ref_local_files', 'file_metadata', 'channel_members', 'channels'];

/** Lets texts show and take in pictures of the account on screen. */
export function MediaAccessProvider({ children }: { children: ReactNode }) {
  const accountId = useAccountId();
  const { editorMedia } = useAccountDataApi();
  const noteId = useNotePart(({ selectedNoteId }) => selectedNoteId);
  const access = useMemo<MediaAccess>(
    () => ({
      files: editorMedia,
      noteId,
      reads,
      fileRead: (fileRefId) =>
        accountRead(accountId, {
          key: ['media', fileRefId],
          tables: WATCHED_TABLES,
          read: (client) => client.editorMedia.resolveFile(fileRefId).catch(() => null),
        }),
    }),
    [accountId, editorMedia, noteId],
  );
  return <MediaAccessContext value={access}>{children}</MediaAccessContext>;
}
