/*
 * Takes note files in two ways, dropped on a dashed field or chosen through a button, and shows
 * how the import goes. Both ways end in `run` from `useNotesImport`, whose state decides what the
 * field shows: hint, spinner, result or error. The panel itself keeps no more than whether a drag
 * hovers over the field. Dropped files are sorted out by name and read here, while the button
 * leaves the choosing to the bridge.
 */
import { CircleCheck, FileText, TriangleAlert } from 'lucide-react';
import { type DragEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { isImportable } from '#shared/notes/importable-files.ts';
import { type NotesImportState, useNotesImport } from './use-notes-import.ts';

/** Brings notes from another note taker, or from plain text files. */
export function NoteMigrationPanel() {
  const { t } = useTranslation('onboarding');
  const { state, run, refuse } = useNotesImport();
  const [isDraggedOver, setDraggedOver] = useState(false);
  const isImporting = state.status === 'importing';
  const isDone = state.status === 'done';

  const drop = (event: DragEvent) => {
    // Without this the browser would deal with the drop itself, for instance by opening the file.
    event.preventDefault();
    setDraggedOver(false);
    // The list is copied while the event is still being handled, since a drop's data can't be read
    // later. Files with other names fall out here without a word: of three files with one
    // importable name, one goes on, and the other two don't count as skipped.
    const files = [...event.dataTransfer.files].filter(({ name }) => isImportable(name));
    if (files.length === 0) return refuse();
    // Reading happens inside the work, not before it. A file that can't be read then ends as an
    // error state like any failed import, and nothing is read at all when `run` turns the work
    // down.
    run(async () => api.migration.importFiles(await Promise.all(files.map(readDropped))));
  };

  return (
    <section className="mt-2 grid gap-4 rounded-xl border p-4" aria-labelledby="import-source">
      <div>
        <h4 id="import-source" className="font-medium text-sm">
          Granola
        </h4>
        <p className="mt-0.5 text-muted-foreground text-xs">{t('migrationStep.granolaDescription')}</p>
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button inside does the same for the keyboard */}
      <div
        onDragOver={(event) => {
          // A browser allows a drop only where dragging over is cancelled.
          event.preventDefault();
          setDraggedOver(true);
        }}
        onDragLeave={({ currentTarget, relatedTarget }) => {
          // Leaving is also reported when the pointer moves onto a child such as the button. Only
          // an element outside the field, or null when the drag leaves the window, takes the mark
          // away.
          if (!currentTarget.contains(relatedTarget as Node | null)) setDraggedOver(false);
        }}
        onDrop={drop}
        className={cn(
          'grid min-h-40 place-content-center justify-items-center gap-3 rounded-lg border-2 border-dashed p-6 text-center text-muted-foreground text-sm transition-colors',
          isDraggedOver && 'border-primary bg-primary/8',
        )}
      >
        {(isDraggedOver || !isDone) && (
          <p>{t(isDraggedOver ? 'migrationStep.dropActive' : 'migrationStep.dropHint')}</p>
        )}
        {isDone && <ImportedLine {...state} />}
        {/* Whoever got nothing may want to choose others. */}
        {(!isDone || state.imported === 0) && (
          <Button
            variant="outline"
            size="sm"
            disabled={isImporting}
            onClick={() => run(() => api.migration.pickAndImport())}
          >
            {isImporting ? <Spinner /> : <FileText aria-hidden />}
            {t(isImporting ? 'migrationStep.importing' : 'migrationStep.dropButton')}
          </Button>
        )}
        {state.status === 'error' && (
          <p role="alert" className="text-destructive text-xs">
            {t(`migrationStep.errors.${state.code}`)}
          </p>
        )}
      </div>
    </section>
  );
}

/**
 * Holds the whole file in memory, and passes on its bare name without a folder.
 */
async function readDropped(file: File) {
  return { name: file.name, data: new Uint8Array(await file.arrayBuffer()) };
}

/**
 * One failed file is enough for the warning sign, even beside imported ones. With 3 imported, 1
 * skipped and 0 failed the check mark stays, and the detail follows.
 */
function ImportedLine({ imported, skipped, failed }: NotesImportState & { status: 'done' }) {
  const { t } = useTranslation('onboarding');
  return (
    <p role="status" className="flex flex-wrap items-center justify-center gap-2 text-foreground">
      {failed > 0 ? (
        <TriangleAlert className="size-4 text-destructive" aria-hidden />
      ) : (
        <CircleCheck className="size-4 text-primary" aria-hidden />
      )}
      {t('migrationStep.success', { imported })}
      {skipped + failed > 0 && (
        <span className="text-muted-foreground text-xs">
          {t('migrationStep.successDetail', { skipped, failed })}
        </span>
      )}
    </p>
  );
}
