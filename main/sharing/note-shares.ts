/*
 * Creates, changes and looks up the links of notes by way of `askShares`. Creating and updating
 * collect the note, choose its components, send them, and then upload files according to the
 * cloud's answer. Failures of the request come back as values through `shareFailure`. Without an
 * account nothing is sent: writing gives the sign-in error, reading gives an empty result.
 */
import { computeShareContentHash } from '#shared/sharing/content-hash.ts';
import { buildSharePayloadComponents } from '#shared/sharing/share-payload.ts';
import {
  DEFAULT_SHARE_SELECTION,
  type FoundShare,
  type MyShares,
  SHARE_AUTH_ERROR,
  type ShareComponentSelection,
  type ShareInfo,
  type ShareResult,
  type ShareUpdateResult,
  type ShareVisibility,
} from '#shared/sharing/share-records.ts';
import { collectNoteData } from './collect-note.ts';
import { endShareOfDeleted } from './ended-shares.ts';
import { askShares, pathPart, remoteId, shareAccount, shareFailure } from './share-cloud.ts';
import { uploadFiles } from './uploads.ts';

/** The public pages of notes. */

export interface ShareOptions {
  visibility?: ShareVisibility | undefined;
  selectedComponents?: ShareComponentSelection | undefined;
}

/** A folder's page leads to the note's, which takes the folder's visibility. */
export interface InSharedFolder {
  /**
   * When `folderPath` is left out, `createShare` sends an empty list, as its default stands before
   * the spread of the folder.
   */
  folderShareToken: string;
  folderPath?: string[];
}

const NOT_SIGNED_IN = { success: false, error: SHARE_AUTH_ERROR } as const;

/** A note that has a link keeps it, and the link shows what is sent now. */
export async function createShare(
  noteId: string,
  { visibility = 'unlisted', selectedComponents = DEFAULT_SHARE_SELECTION }: ShareOptions = {},
  folder?: InSharedFolder,
): Promise<ShareResult> {
  if (!shareAccount()) return NOT_SIGNED_IN;
  const note = await collectNoteData(noteId);
  if (!note) return { success: false, error: 'note_not_found' };
  const components = buildSharePayloadComponents(note, selectedComponents);
  // An empty selection, or a note with nothing in the chosen parts, ends here before the cloud is
  // asked.
  if (Object.keys(components).length === 0) return { success: false, error: 'no_data_to_share' };
  // Computed once, so the hash sent and the hash returned to the caller are the same.
  const contentHash = computeShareContentHash(components);
  try {
    console.log('[ShareService] Sending components:', Object.keys(components));
    const answer = await askShares('share.create', 'create', {
      method: 'POST',
      body: {
        noteId: await remoteId('lecture_note', noteId),
        noteTitle: note.noteTitle,
        components,
        visibility,
        contentHash,
        ...(folder && { folderPath: [], ...folder }),
      },
    });
    // Read before the uploads: an answer without token or address throws here, and no file is sent
    // for a link that can't be named.
    const link = readLink(answer, visibility);
    const uploads = await uploadFiles(answer, components, note);
    await endShareOfDeleted('note', noteId);
    return { success: true, ...link, ...uploads, contentHash };
  } catch (error) {
    return shareFailure(error);
  }
}

/** With a note the link shows what that says now; without one only the other choices change. */
export async function updateShare(
  token: string,
  { visibility, selectedComponents }: ShareOptions,
  noteId?: string | null,
): Promise<ShareUpdateResult> {
  if (!shareAccount()) return NOT_SIGNED_IN;
  // A missing note is treated like no note at all: `note` is null and only visibility and
  // selection are sent.
  const note = noteId ? await collectNoteData(noteId) : null;
  // Needs both a note and a selection. With a note alone, the title is sent but neither components
  // nor hash, and `uploadFiles` gets an empty set.
  const components = note && selectedComponents && buildSharePayloadComponents(note, selectedComponents);
  try {
    const answer = await askShares('share.update', pathPart(token), {
      method: 'PUT',
      body: {
        visibility,
        selectedComponents,
        ...(note && { noteTitle: note.noteTitle }),
        ...(components && { components, contentHash: computeShareContentHash(components) }),
      },
    });
    const uploads = note
      ? await uploadFiles(answer, components ?? {}, note)
      : { slidesUploadFailed: false, audioUploadFailed: false, imagesUploadFailed: false };
    // The request may have named no visibility, so `unlisted` stands in when the answer names none
    // either.
    const link = readLink(answer, visibility ?? 'unlisted');
    return { success: true, ...link, ...uploads, updatedAt: String(answer.updatedAt ?? '') };
  } catch (error) {
    return shareFailure(error);
  }
}

function readLink({ shareToken, shareUrl, visibility }: Record<string, unknown>, wanted: ShareVisibility) {
  // This error is no refusal by the cloud, so `shareFailure` marks it with `isConnectionLost`.
  if (typeof shareToken !== 'string' || typeof shareUrl !== 'string')
    throw new Error('Network error occurred');
  return { shareToken, shareUrl, visibility: (visibility as ShareVisibility | undefined) ?? wanted };
}

/**
 * `exists: false` together with an `error` means that nobody knows. Check `error` before making a
 * new link, or an existing private one may be overlooked.
 */
export async function getShareByNoteId(noteId: string): Promise<FoundShare<ShareInfo>> {
  if (!shareAccount()) return { exists: false, share: null };
  try {
    const id = pathPart(await remoteId('lecture_note', noteId));
    const { exists, share } = await askShares('share.get_by_note', `by-note/${id}`);
    // Only a real `true` counts; a missing field or another value reads as no link.
    return { exists: exists === true, share: (share as ShareInfo | undefined) ?? null };
  } catch (error) {
    return { exists: false, share: null, error: shareFailure(error).error };
  }
}

/**
 * As with a single note, empty lists can also stand for a failure, and then `error` is set.
 */
export async function getMySharesAndFolders(): Promise<MyShares> {
  if (!shareAccount()) return { shares: [], folders: [] };
  try {
    const { shares, folders } = await askShares('share.list', 'my-shares');
    return {
      shares: (shares as MyShares['shares'] | undefined) ?? [],
      folders: (folders as MyShares['folders'] | undefined) ?? [],
    };
  } catch (error) {
    return { shares: [], folders: [], error: shareFailure(error).error };
  }
}
