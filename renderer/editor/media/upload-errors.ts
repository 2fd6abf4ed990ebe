/*
 * Turns the error that MediaPlugin holds in its 'error' option into a translated toast, then sets
 * the option back to null. messageKey picks the text from the error's code, and the error's data
 * fills in names and limits.
 */
import { useEditorRef, usePluginOption } from 'platejs/react';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { UPLOAD_ERRORS, type UploadError } from './media-limits.ts';
import { MediaPlugin } from './media-plugin.ts';

function messageKey({ code, data }: UploadError) {
  switch (code) {
    case UPLOAD_ERRORS.invalidFileSize:
      return 'editorMedia.invalidFileSize';
    case UPLOAD_ERRORS.invalidFileType:
      return 'editorMedia.invalidFileType';
    case UPLOAD_ERRORS.fileTooLarge:
      return 'editorMedia.fileTooLarge';
    case UPLOAD_ERRORS.tooFewFiles:
      return 'editorMedia.tooFewFiles';
    default:
      // Reached by every code without a case above; whether the data names a file type decides
      // between the two texts.
      return data.fileType ? 'editorMedia.tooManyFilesForType' : 'editorMedia.tooManyFiles';
  }
}

/** Tells why files were not taken into the note. */
export function useUploadErrorToast(): void {
  const { t } = useTranslation('common');
  const editor = useEditorRef();
  const error = usePluginOption(MediaPlugin, 'error');
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each error
  useEffect(() => {
    // Clearing the option below changes error to null and runs this effect once more, which ends
    // here.
    if (!error) return;
    const { files, fileType, maxFileCount = 0, minFileCount = 0, maxFileSize = '' } = error.data;
    const names = files.map(({ name }) => name).join(', ');
    const values = { files: names, fileType: fileType ?? '', maxFileCount, minFileCount, maxFileSize };
    showErrorToast(t(messageKey(error), values));
    // The same files may be tried again.
    editor.setOption(MediaPlugin, 'error', null);
  }, [error]);
}
