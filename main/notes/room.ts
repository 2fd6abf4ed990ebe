/*
 * Describes the notes part of the program as a `Room`: what to connect on opening, which
 * operations and routes to serve, what to finish or stop at clean-up and which work to take up
 * again. Calling `notes` only builds this object; the work happens when its functions are called.
 */
import { captureDataStore } from '#main/database/store/swappable-data-store.ts';
import type { App } from '#main/foundation/app.ts';
import type { Room } from '#main/foundation/room.ts';
import { normalizeNoteMemosAndReport, stopNoteMemoNormalization } from './components/memo-normalization.ts';
import { connectSystemTrash } from './files/file-disposal.ts';
import { followMovedStorage } from './files/moved-storage.ts';
import { removeUnrecordedFiles } from './files/stored-files.ts';
import { readFirstNotes, serveFirstNotes } from './library/sidebar-operations.ts';
import { registerEditorMediaProtocol } from './media/media-route.ts';
import { type NoteNeeds, setupNoteOperations } from './operations.ts';
import { finishAnnotatedPdfUploads } from './slides/annotated-pdf.ts';
import { servePdfToolkit } from './slides/pdf-toolkit.ts';
import { removeEntriesOfLivingNotes } from './trash/note-trash-restore.ts';

/**
 * What `App` already offers is left out of `needs` by type, since `operations` takes it from
 * `core`.
 */
export const notes = (needs: Omit<NoteNeeds, keyof App>): Room => ({
  name: 'notes',
  open({ desktop }) {
    connectSystemTrash((path) => desktop.system.moveToTrash(path));
  },
  operations(core) {
    setupNoteOperations({ ...core, ...needs });
    registerEditorMediaProtocol(core.server);
    servePdfToolkit(core.server);
    // The account is looked up when the callback runs, not when it is registered, so the notes are
    // those of the account selected by then.
    serveFirstNotes(core.server, core.desktop.windows.mayBeBusy, () =>
      core.accounts.runSelected(readFirstNotes),
    );
  },
  cleanUps: { annotatedPdfs: finishAnnotatedPdfUploads, sync: stopNoteMemoNormalization },
  services: [
    {
      name: 'movedStorage',
      moment: 'beforeWindow',
      start: ({ accounts }) => accounts.runSelected(followMovedStorage),
    },
  ],
  finishLeftWork: [
    followMovedStorage,
    () => normalizeNoteMemosAndReport(captureDataStore(), 'store_open'),
    removeUnrecordedFiles,
    () => removeEntriesOfLivingNotes(),
  ],
});
