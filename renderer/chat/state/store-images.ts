/*
 * Turns a draft's images into ones a question can carry: picked files are shrunk and imported
 * under the chat's id, those without a file keep their url.
 */
import type { AccountClient } from '#bridge/client/api.ts';
import { shrinkImage, shrunkImageName } from '#renderer/editor/media/shrink-image.ts';
import type { ChatImage } from '#shared/chat/message.ts';
import type { DraftImage } from './drafts.ts';

/** More than this models don't look at. */
const LIMITS = { maxEdgePx: 1568, maxUntouchedBytes: 1024 * 1024 };

/** Takes the images of a question into the account's storage, in their order. */
export function storeImages(
  editorMedia: Pick<AccountClient['editorMedia'], 'importFile'>,
  chatSessionId: string,
  images: readonly DraftImage[],
): Promise<ChatImage[]> {
  // All run at once, yet the results keep the input's order. One failure rejects the whole, though
  // other imports may still go through.
  return Promise.all(
    images.map(async ({ file, url, mediaType, filename }): Promise<ChatImage> => {
      if (!file) return { url, mediaType, ...(filename && { filename }) };
      const image = await shrinkImage(file, LIMITS);
      // The same object back means the file goes in as picked, under its own name.
      const originalName = image === file ? file.name : shrunkImageName(file.name);
      const stored = await editorMedia.importFile({
        data: new Uint8Array(await image.arrayBuffer()),
        mimeType: image.type,
        originalName,
        chatSessionId,
      });
      if (!stored.fileRefId) throw new Error('The image has no reference');
      return { url: stored.fileUrl, mediaType: stored.mimeType, filename: originalName };
    }),
  );
}
