import { useCallback } from 'react';
import { api } from '#bridge/client/window.ts';
import { closeSettingsDialog } from '#renderer/foundation/settings/open-settings.ts';
import { useNote } from '#renderer/notes/note-provider.tsx';
import type { RunResult } from '../runs/run-result.ts';

/** Shows what a run has made. */
export function useOpenRunResult(): (result: RunResult) => void {
  const { selectNote } = useNote();
  return useCallback(
    (result) => {
      if ('url' in result) {
        void api.app.openExternal(result.url);
        return;
      }
      // The list of automations may lie over the notes.
      closeSettingsDialog();
      selectNote(result.noteId, result.accountId);
    },
    [selectNote],
  );
}
