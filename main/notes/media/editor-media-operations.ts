/*
 * Answers windows that resolve, import, look up or download the media of notes and chats. The
 * first three requests go straight to other modules, while the download is worked out here. A web
 * address is fetched after the save dialog; any other must pass `downloadablePath`, once before
 * the dialog and once after it, before the file is copied.
 */
import { copyFile, writeFile } from 'node:fs/promises';
import { basename } from 'node:path';
import type { Sender } from '#bridge/server/caller.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { CodedError } from '#shared/coded-error.ts';
import { parseEditorMediaReference } from '#shared/notes/editor-media.ts';
import { resolveEditorImageReference } from './editor-image-references.ts';
import { isLegacyEditorMediaAllowed, resolveEditorMediaPath } from './editor-media-path.ts';
import { EditorMediaStorageService } from './editor-media-storage.ts';
import { findImport } from './recent-imports.ts';

export type EditorMediaNeeds = Pick<App, 'desktop' | 'windowOf'>;

/** What windows may ask about the images and files inside notes and chats. */
export function setupEditorMediaHandlers({ desktop, windowOf }: EditorMediaNeeds): void {
  const storage = new EditorMediaStorageService();
  const choosePlace = (sender: Sender, suggestedPath: string) => {
    const parent = windowOf(sender);
    return desktop.dialogs.saveFile({ suggestedPath, ...(parent && { parent }) });
  };

  createDomainHandlers('editorMedia', {
    resolveFile: (_caller, fileRefId) => resolveEditorImageReference(fileRefId),
    importFile: (_caller, request) => storage.importFile(request),
    findImport: (_caller, placeholderId) => findImport(placeholderId),

    async download({ sender }, address) {
      if (/^https?:/i.test(address)) return downloadFromWeb(address, (name) => choosePlace(sender, name));

      const path = await downloadablePath(address);
      const target = await choosePlace(sender, basename(path));
      if (!target) return { canceled: true };
      // While the dialog was open, the image may have changed or been taken from the account.
      if ((await downloadablePath(address).catch(() => null)) !== path) {
        // A second check that fails outright counts as null and ends here too, not with an error
        // of its own.
        throw new CodedError('editor_media_reference_changed');
      }
      await copyFile(path, target);
      return { canceled: false };
    },
  });
}

/**
 * A file reference is first resolved to a local address, while anything else is taken as one
 * already. Both then pass the same path and account checks, and a file that can't be found is
 * refused like a forbidden one.
 */
async function downloadablePath(address: string): Promise<string> {
  const fileRefId = parseEditorMediaReference(address);
  const local = fileRefId ? await resolveEditorImageReference(fileRefId) : address;
  const path = local && resolveEditorMediaPath(local);
  if (!path || !(await isLegacyEditorMediaAllowed(path).catch(() => false))) {
    throw new Error(`Not a downloadable editor media URL: ${address}`);
  }
  return path;
}

async function downloadFromWeb(
  address: string,
  choosePlace: (name: string) => Promise<string | null>,
): Promise<{ canceled: boolean }> {
  // The place is chosen first, so canceling costs no request. The status is checked before
  // writing, so an error page isn't saved as the image.
  const target = await choosePlace(nameIn(address));
  if (!target) return { canceled: true };
  const response = await networkFetch(address);
  if (!response.ok) throw new Error(`The download failed with status ${response.status}`);
  await writeFile(target, new Uint8Array(await response.arrayBuffer()));
  return { canceled: false };
}

function nameIn(address: string): string {
  const last = new URL(address).pathname.split('/').at(-1) ?? '';
  try {
    // The base name is taken after decoding, because '%2F' can bring in a slash: 'a%2Fb.png' gives
    // 'b.png'. An empty last part, or an escape that can't be decoded, gives 'image'.
    return basename(decodeURIComponent(last)) || 'image';
  } catch {
    return 'image';
  }
}
