/*
 * Holds the files chosen for an import together with the messages about them. Picker and drop both
 * end in addFiles, where the shared addAudioFiles works out the next selection from the current
 * files, the offered ones and the limits. Files, error and notice form one state, so a message is
 * always replaced along with the list it belongs to. The step is kept here but is set by the
 * caller.
 */
import { type ChangeEvent, type DragEvent, useCallback, useRef, useState } from 'react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import {
  addAudioFiles,
  MAX_AUDIO_IMPORT_FILES,
  SUPPORTED_AUDIO_IMPORT_EXTENSIONS,
} from '#shared/recording/audio-import.ts';

const LIMITS = { extensions: SUPPORTED_AUDIO_IMPORT_EXTENSIONS, maxFiles: MAX_AUDIO_IMPORT_FILES };

export type AudioUploadStep = 'idle' | 'converting' | 'processing' | 'error';

interface Selection {
  files: readonly File[];
  error?: string | undefined;
  notice?: string | undefined;
}

/**
 * A shared constant, so it must not be changed in place; each update builds a new Selection.
 */
const NOTHING: Selection = { files: [] };

/** The files that an import is to take, in their order, by picker or by drop. */
export function useAudioFileUpload() {
  const t = useTextLookup('emptyState');
  const picker = useRef<HTMLInputElement>(null);
  const [{ files, error, notice }, setSelection] = useState(NOTHING);
  const [step, setStep] = useState<AudioUploadStep>('idle');
  const [isDragOver, setDragOver] = useState(false);

  // The result replaces the whole selection, so earlier messages last only if addAudioFiles
  // returns them.
  const addFiles = (offered: readonly File[]) => setSelection(addAudioFiles(files, offered, LIMITS, t));
  return {
    files,
    error,
    notice,
    step,
    setStep,
    isDragOver,
    picker,
    addFiles,
    // Keeps the files and drops the notice; undefined clears the error.
    setError: (message: string | undefined) => setSelection({ files, error: message }),
    // Removes by position, so of two entries for the same file only the chosen one goes. The error
    // stays, the notice doesn't.
    removeFile: (index: number) =>
      setSelection({ files: files.filter((_, place) => place !== index), error }),
    moveFile(index: number, by: -1 | 1) {
      // Swaps two neighbours: with files a, b, c, index 0 and by 1 give b, a, c. At either end the
      // neighbour is undefined, and nothing changes.
      const [file, other] = [files[index], files[index + by]];
      if (!file || !other) return;
      const moved = [...files];
      moved[index] = other;
      moved[index + by] = file;
      setSelection({ files: moved, error, notice });
    },
    pickFiles(event: ChangeEvent<HTMLInputElement>) {
      // Copied into an array before the input is cleared, as clearing empties its selection. A
      // null list counts as no files.
      addFiles([...(event.target.files ?? [])]);
      // The same file can be chosen again.
      event.target.value = '';
    },
    dropTarget: {
      onDragOver(event: DragEvent) {
        // Without this the browser doesn't allow a drop here, and onDrop would never run.
        event.preventDefault();
        setDragOver(true);
      },
      onDragLeave: () => setDragOver(false),
      onDrop(event: DragEvent) {
        // Keeps the browser from handling the dropped file itself, such as by opening it.
        event.preventDefault();
        setDragOver(false);
        addFiles([...event.dataTransfer.files]);
      },
    },
    reset: useCallback(() => {
      // The callback has no dependencies and so keeps its identity, which lets callers use it in
      // effects.
      setSelection(NOTHING);
      setStep('idle');
      setDragOver(false);
      if (picker.current) picker.current.value = '';
    }, []),
  };
}
