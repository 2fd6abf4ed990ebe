/*
 * Imports a file through the files interface of the current MediaAccess and reports progress and
 * result as React state. uploadFile shrinks the file where that helps, sends its bytes and keeps
 * the outcome; findUploaded asks for an earlier import under the same placeholder id. Both tie
 * their state to the access object they began with, so that a late answer for another one changes
 * nothing on screen.
 */
import i18next from 'i18next';
import { useContext, useEffect, useRef, useState } from 'react';
import type { EditorMediaImportResult } from '#bridge/contract/editor-media.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { type MediaAccess, MediaAccessContext } from './media-access.ts';
import { shrinkForSync } from './shrink-image.ts';

export interface UploadedEditorFile {
  fileRefId?: string;
  fileName: string;
  key: string;
  /** Where the file lies, unless it has a reference. */
  localPath?: string;
  mimeType: string;
  name: string;
  originalName: string;
  size: number;
  type: string;
  url: string;
}

interface Upload {
  /**
   * The access object that the state belongs to, compared by identity.
   */
  scope: MediaAccess | undefined;
  isUploading: boolean;
  progress: number;
  uploadingFile?: File;
  uploadedFile?: UploadedEditorFile;
}

const IDLE = { isUploading: false, progress: 0 };
const STARTED_PERCENT = 10;

/**
 * Takes files into the account's storage, for the placeholder of this id. What was begun for another account or note shows
 * nothing here.
 */
export function useUploadFile(placeholderId: string) {
  const access = useContext(MediaAccessContext);
  // Lets a running upload see the access of now, while its closure keeps the one it began with. It
  // is emptied at unmount, so nothing is shown after that either.
  const current = useRef<MediaAccess | undefined>(undefined);
  const [upload, setUpload] = useState<Upload>({ scope: access, ...IDLE });
  useEffect(() => {
    current.current = access;
    return () => {
      current.current = undefined;
    };
  }, [access]);

  const uploadFile = async (file: File): Promise<UploadedEditorFile> => {
    const isCurrent = () => access !== undefined && current.current === access;
    if (!access || !isCurrent()) throw new Error('editor_media_scope_changed');
    const show = (state: Partial<Upload>) =>
      isCurrent() && setUpload((held) => ({ ...held, scope: access, ...state }));
    show({ isUploading: true, progress: STARTED_PERCENT, uploadingFile: file, uploadedFile: undefined });
    try {
      const uploadedFile = await importFile(access, file, placeholderId);
      show({ progress: 100, uploadedFile });
      return uploadedFile;
    } catch (error) {
      // The caller still gets the error after a change of access, but the user sees no toast about
      // a note that was left.
      if (isCurrent())
        showErrorToast(getErrorMessage(error) || i18next.t('editorMedia.uploadFailed', { ns: 'common' }));
      throw error;
    } finally {
      // Leaves uploadedFile alone: after a success the result stays while progress falls from 100
      // back to 0.
      show({ ...IDLE, uploadingFile: undefined });
    }
  };
  /** Shows the file that was taken in before a crash, if there is one. */
  const findUploaded = async (): Promise<void> => {
    const imported = await access?.files.findImport(placeholderId);
    if (imported && current.current === access) {
      setUpload((held) => ({ ...held, scope: access, uploadedFile: toUploadedFile(imported) }));
    }
  };
  // Checked while rendering, so state of a former access is hidden at once, without waiting for an
  // effect to reset it.
  const { scope: _scope, ...state } = upload.scope === access ? upload : { scope: access, ...IDLE };
  return { ...(state as Omit<Upload, 'scope'>), uploadFile, findUploaded };
}

async function importFile(
  { files, noteId }: MediaAccess,
  file: File,
  placeholderId: string,
): Promise<UploadedEditorFile> {
  // Returns the same object when there is nothing to shrink; the comparison below relies on that
  // to send the original only beside a smaller copy.
  const synced = await shrinkForSync(file);
  const imported = await files.importFile({
    ...(await contentOf(synced)),
    ...(noteId !== null && { noteId }),
    ...(synced !== file && { original: await contentOf(file) }),
    placeholderId,
  });
  return toUploadedFile(imported);
}

function toUploadedFile(imported: EditorMediaImportResult): UploadedEditorFile {
  const { fileRefId, fileName, filePath, fileSize, fileUrl, mimeType, originalName } = imported;
  return {
    ...(fileRefId ? { fileRefId } : { localPath: filePath }),
    fileName,
    key: fileName,
    mimeType,
    name: originalName,
    originalName,
    size: fileSize,
    type: mimeType,
    url: fileUrl,
  };
}

async function contentOf(file: File) {
  return {
    data: new Uint8Array(await file.arrayBuffer()),
    mimeType: file.type,
    originalName: file.name,
  };
}

export function getErrorMessage(error: unknown): string {
  if (!(error instanceof Error)) return 'Something went wrong, please try again later.';
  // An error with a list of issues gives one line for each. An empty list gives an empty string,
  // for which uploadFile shows its general text.
  const { issues } = error as { issues?: { message: string }[] };
  return Array.isArray(issues) ? issues.map(({ message }) => message).join('\n') : error.message;
}
