import { useContext } from 'react';
import { useTranslation } from 'react-i18next';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { MediaAccessContext } from './media-access.ts';

/** Saves a picture or a file of a note to a place that the user chooses. */
export function useMediaDownload(): (address: string | undefined) => Promise<void> {
  const { t } = useTranslation('common');
  const access = useContext(MediaAccessContext);
  return async (address) => {
    try {
      await access?.files.download(address ?? '');
    } catch (error) {
      console.error('[NoteEditor] A file of the note could not be saved:', error);
      showErrorToast(t('editorMedia.downloadFailed'));
    }
  };
}
