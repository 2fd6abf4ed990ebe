import { type ComponentType, lazy } from 'react';

export type ImportDialog = ComponentType<{ open: boolean; onOpenChange: (open: boolean) => void }>;

/** Dialogs that turn what lies elsewhere into notes. The home screen leads to those that are here. */
export const importDialogs: {
  /** Recordings from files. */
  uploadRecording?: ImportDialog;
  /** Videos from websites. */
  mediaImport?: ImportDialog;
} = {
  uploadRecording: lazy(async () => ({
    default: (await import('../recording/jobs/import-dialogs.tsx')).UploadRecordingDialog,
  })),
  mediaImport: lazy(async () => ({
    default: (await import('../recording/media-import/media-import-dialog.tsx')).MediaImportDialog,
  })),
};
