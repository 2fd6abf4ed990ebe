/*
 * Hands out random addresses for recordings and turns them back into file paths while the grant
 * behind them holds. `recordingFile` is the one access check: it runs when an address is made and
 * again at each use, and the two answers must agree. Grants live in the shared `recordingPlayback`
 * state together with a revision and the runner, which supplies an account context where the
 * caller has none.
 */
import { randomUUID } from 'node:crypto';
import { activeContentRowSql } from '#main/database/access-filters.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { type RecordingPlaybackGrant, recordingPlayback } from '#main/database/recording-playback.ts';
import { readFirst, sql } from '#main/database/store/sql.ts';
import { EDITOR_MEDIA_PROTOCOL } from '#shared/media-address.ts';

/** Addresses under which windows play recordings: each is a grant that is checked whenever it is used. */

const RECORDING_ADDRESS = `${EDITOR_MEDIA_PROTOCOL}://recording/`;

/** The oldest go first; a window asks for a new address each time it loads a player. */
const MAX_GRANTS = 1024;

/** Null unless the running account may play the recording. */
export async function recordingFile(componentId: string): Promise<RecordingPlaybackGrant['file'] | null> {
  const context = getAccountOperationContext();
  if (!context) return null;
  const { accountId, auth, dataStore } = context;
  // An account must still be signed in as itself. Null means use without an account, where there
  // is no sign-in to check.
  if (accountId !== null && auth?.getCurrentUserId() !== accountId) return null;
  // `IS` treats two nulls as equal, which plain `=` does not, so the same query serves private
  // notes and use without an account. A private row without a `user_id` counts as the running
  // account's own. The membership ids are read along so that a later check can notice a change;
  // they are null where no membership exists.
  return readFirst(
    dataStore,
    sql`SELECT file.file_path,
        (SELECT id FROM channel_members
          WHERE channel_id = component.channel_id AND user_id = ${accountId}) AS channel_membership,
        (SELECT member.id FROM workspace_members AS member JOIN channels ON channels.workspace_id = member.workspace_id
          WHERE channels.id = component.channel_id AND member.user_id = ${accountId}
            AND member.status = 'active') AS workspace_membership
      FROM note_components AS component
        JOIN lecture_notes AS note ON note.id = component.note_id
        JOIN file_metadata AS file ON file.inode = component.file_inode
      WHERE component.id = ${componentId} AND component.component_type = 'recording'
        AND component.channel_id IS note.channel_id
        AND (component.channel_id IS NOT NULL OR (
          coalesce(component.user_id, ${accountId}) IS ${accountId}
          AND coalesce(note.user_id, ${accountId}) IS ${accountId}))
        AND ${activeContentRowSql('component')} AND ${activeContentRowSql('note')}
        AND (component.file_ref_id IS NULL OR EXISTS (
          SELECT 1 FROM file_refs AS ref WHERE ref.id = component.file_ref_id AND ref.kind = 'recording'
            AND ref.deleted_at IS NULL AND ref.channel_id IS component.channel_id))`,
  );
}

/** For the selected account alone. */
export async function createRecordingPlaybackUrl(componentId: string): Promise<string> {
  const context = getAccountOperationContext();
  const { runner, revision, grants } = recordingPlayback;
  // Runs itself again inside a context; the second call finds one and goes on below. Without a
  // runner nothing counts as selected, and the call ends in the error.
  if (!context && runner) return runner.run(() => createRecordingPlaybackUrl(componentId));

  const isSelected = () => context !== undefined && runner?.selected() === context.accountId;
  const file = isSelected() ? await recordingFile(componentId) : null;
  // The query takes time, so revision and selection are compared again: a grant made for a state
  // that has passed would outlive its invalidation.
  if (!context || !file || revision !== recordingPlayback.revision || !isSelected()) {
    throw new Error('Recording access denied');
  }
  // A map keeps the order of insertion, so its first key is the oldest grant. At 1024 entries one
  // goes before the new one is added.
  const [oldest] = grants.keys();
  if (oldest && grants.size >= MAX_GRANTS) grants.delete(oldest);
  const token = randomUUID();
  grants.set(token, { accountId: context.accountId, componentId, file, revision });
  return RECORDING_ADDRESS + token;
}

/** The file behind a granted address. A grant that no longer holds is gone for good. */
export async function resolveRecordingPlaybackUrl(address: string): Promise<string | null> {
  const url = URL.parse(address);
  if (!url || !address.startsWith(RECORDING_ADDRESS)) return null;
  // Players add it to load a recording again.
  if ([...url.searchParams.keys()].some((key) => key !== 'reload')) return null;

  // The path of such an address is a slash followed by the token.
  const token = url.pathname.slice(1);
  const { runner, grants } = recordingPlayback;
  const grant = grants.get(token);
  if (!runner || !grant) return null;
  const holds = () => grant.revision === recordingPlayback.revision && grant.accountId === runner.selected();
  // The grant stays in the map here, so it works again when its account is selected once more
  // under the same revision.
  if (!holds()) return null;
  try {
    const file = await runner.run(() => recordingFile(grant.componentId));
    if (file && holds() && isSame(file, grant.file)) return file.file_path;
  } catch (error) {
    console.error('[RecordingPlayback] A grant could not be checked:', error);
  }
  // Reached when access was refused, path or membership changed, the check threw, or the selection
  // or revision changed while it ran. Asking again does not bring the grant back.
  grants.delete(token);
  return null;
}

/**
 * Memberships are compared by id: a member who left and joined again under a new id does not get
 * the old grant back. Two nulls match, as for a private recording.
 */
function isSame(file: RecordingPlaybackGrant['file'], granted: RecordingPlaybackGrant['file']): boolean {
  return (
    file.file_path === granted.file_path &&
    file.channel_membership === granted.channel_membership &&
    file.workspace_membership === granted.workspace_membership
  );
}
