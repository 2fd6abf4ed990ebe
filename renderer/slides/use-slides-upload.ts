/*
 * Lets the user pick a PDF and stores it with the note. openFilePicker clicks the hidden input,
 * whose change event goes to handleFileChange and from there to uploadFile. The file is read whole
 * into memory before it is saved, and the caller hears the new component's id only after a
 * success.
 */
import { type ChangeEvent, type RefObject, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { notifyNoteSlidesChanged } from '#renderer/foundation/reads/change-notices.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { isPdfFile } from '#shared/texts/slide-texts.ts';

export const SLIDES_FILE_ACCEPT = '.pdf,application/pdf';

interface SlidesUpload {
  /** Of a hidden file input, which the caller renders with `SLIDES_FILE_ACCEPT`. */
  fileInputRef: RefObject<HTMLInputElement | null>;
  isUploading: boolean;
  openFilePicker: () => void;
  handleFileChange: (event: ChangeEvent<HTMLInputElement>) => Promise<void>;
}

/** Adds a PDF to a note. */
export function useSlidesUpload(noteId: string, onUploaded?: (componentId?: string) => void): SlidesUpload {
  const { t } = useTranslation('slideViewer');
  const { noteComponents } = useAccountDataApi();
  const fileInputRef = useRef<HTMLInputElement>(null);
  const [isUploading, setUploading] = useState(false);

  const uploadFile = async (file: File) => {
    if (!noteId) return;
    // The input's accept merely guides the file dialog, where other files can still be chosen.
    if (!isPdfFile(file)) {
      showErrorToast(t('pdfOnlyError'));
      return;
    }
    setUploading(true);
    try {
      const fileData = new Uint8Array(await file.arrayBuffer());
      const answer = await noteComponents.saveSlidesFile({ noteId, fileName: file.name, fileData });
      if (!answer.success) throw new Error(answer.error);
      notifyNoteSlidesChanged(noteId);
      onUploaded?.(answer.component.id);
    } catch (error) {
      console.error('Slide upload error:', error);
      // What the core says is for the log: it knows one language.
      showErrorToast(t('saveError'));
    } finally {
      // Runs after a failure too, or the upload would seem to go on forever.
      setUploading(false);
    }
  };

  return {
    fileInputRef,
    isUploading,
    openFilePicker: () => fileInputRef.current?.click(),
    async handleFileChange({ target }) {
      // Taken out before the value is cleared, because clearing empties target.files; the File
      // itself stays readable.
      const file = target.files?.[0];
      // The same file can be chosen again.
      target.value = '';
      if (file) await uploadFile(file);
    },
  };
}
