/*
 * Lets the user put together the list of audio files for an import and say how they become notes.
 * The file state isn't held here: AudioDropArea gets the whole result of useAudioFileUpload, and a
 * drop, a pick, a move or a removal goes back into that hook, which then hands down the new list.
 * Once the list has a file in it, SelectedAudioFileList takes the place of the instructions.
 * ImportModeChoice stands apart from this and works only through its value and onChange.
 */
import { ArrowDown, ArrowUp, FileAudio, Upload, X } from 'lucide-react';
import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { MAX_AUDIO_IMPORT_FILES, SUPPORTED_AUDIO_IMPORT_EXTENSIONS } from '#shared/recording/audio-import.ts';
import type { useAudioFileUpload } from './use-audio-file-upload.ts';

/**
 * The accept attribute wants one string with a dot before each extension, so a list of `wav` and
 * `ogg` would become `.wav,.ogg`.
 */
const ACCEPTED = SUPPORTED_AUDIO_IMPORT_EXTENSIONS.map((extension) => `.${extension}`).join(',');

/** Takes files that are dropped on it, and lets the user choose some. */
export function AudioDropArea({
  upload,
  disabled,
}: {
  /**
   * Typed from the hook's own return value, so a change there shows up here as a type error
   * instead of drifting apart.
   */
  upload: ReturnType<typeof useAudioFileUpload>;
  /**
   * While true, the drop handlers aren't spread onto the area at all, and the button that opens
   * the picker is disabled with the list's buttons.
   */
  disabled: boolean;
}) {
  const { t } = useTranslation('emptyState');
  // `picker` is the hook's ref. The hidden input below must stay attached to it, because the
  // visible button opens the file dialog by clicking that input, and the hook's reset clears the
  // input through the same ref.
  const { files, isDragOver, picker } = upload;
  // Switches the layout, the instructions or the list, the file count and the wording of the
  // button together, so they can't disagree.
  const isEmpty = files.length === 0;
  return (
    <div
      {...(disabled ? {} : upload.dropTarget)}
      data-slot="audio-drop-area"
      className={cn(
        'grid grid-cols-[minmax(0,1fr)] gap-3 rounded-lg border border-dashed p-3 transition-colors',
        isEmpty && 'justify-items-center py-8 text-center',
        isDragOver && 'border-primary bg-primary/5',
      )}
    >
      {isEmpty ? (
        <>
          <Upload className="size-6 text-muted-foreground" aria-hidden />
          <div className="grid gap-1">
            <p className="text-sm">{t('audioDropInstructions')}</p>
            <p className="text-muted-foreground text-xs">
              {t('audioDropFileLimit', { max: MAX_AUDIO_IMPORT_FILES })}
            </p>
          </div>
        </>
      ) : (
        <SelectedAudioFileList
          files={files}
          disabled={disabled}
          onMove={upload.moveFile}
          onRemove={upload.removeFile}
        />
      )}
      <input
        ref={picker}
        type="file"
        multiple
        accept={ACCEPTED}
        className="hidden"
        aria-label={t('selectAudioFile')}
        onChange={upload.pickFiles}
      />
      <div className="flex items-center justify-between gap-2">
        {!isEmpty && (
          <span className="text-muted-foreground text-xs">
            {t('audioFileCount', { count: files.length })}
          </span>
        )}
        <Button variant="outline" size="sm" disabled={disabled} onClick={() => picker.current?.click()}>
          {t(isEmpty ? 'selectAudioFileButton' : 'addMoreAudioFiles')}
        </Button>
      </div>
    </div>
  );
}

/**
 * Shows the files in the order in which the caller holds them. With a single file there is nothing
 * to order, so an icon stands in for the number and the arrows are left out; from two files on,
 * the numbers run from 1. The list changes nothing itself and reports positions, not names, since
 * the same name may occur twice.
 */
export function SelectedAudioFileList({
  files,
  disabled,
  onMove,
  onRemove,
}: {
  files: readonly File[];
  disabled: boolean;
  /**
   * `by` is the direction: -1 swaps with the file above, 1 with the one below. The first file's up
   * arrow and the last file's down arrow are disabled, so a step past either end isn't offered.
   */
  onMove: (index: number, by: -1 | 1) => void;
  onRemove: (index: number) => void;
}) {
  const { t } = useTranslation('emptyState');
  return (
    <ol
      aria-label={t('selectedAudioFiles')}
      className="grid max-h-[min(12rem,19vh)] grid-cols-[minmax(0,1fr)] gap-0.5 overflow-y-auto text-sm"
    >
      {files.map((file, index) => {
        // The name goes into each button's label as well, so that a screen reader can tell one
        // row's buttons from another's.
        const { name } = file;
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: the same file may be there twice
          <li key={`${name} ${index}`} className="flex items-center gap-2 rounded-md py-0.5 pl-1">
            {files.length > 1 ? (
              <span className="w-5 shrink-0 text-right text-muted-foreground tabular-nums">{index + 1}</span>
            ) : (
              <FileAudio className="size-4 shrink-0 text-muted-foreground" aria-hidden />
            )}
            <span className="min-w-0 flex-1 truncate" title={name}>
              {name}
            </span>
            {files.length > 1 && (
              <>
                <ListButton
                  label={t('moveAudioFileUp', { name })}
                  disabled={disabled || index === 0}
                  onClick={() => onMove(index, -1)}
                >
                  <ArrowUp aria-hidden />
                </ListButton>
                <ListButton
                  label={t('moveAudioFileDown', { name })}
                  disabled={disabled || index === files.length - 1}
                  onClick={() => onMove(index, 1)}
                >
                  <ArrowDown aria-hidden />
                </ListButton>
              </>
            )}
            <ListButton
              label={t('removeAudioFile', { name })}
              disabled={disabled}
              onClick={() => onRemove(index)}
            >
              <X aria-hidden />
            </ListButton>
          </li>
        );
      })}
    </ol>
  );
}

/**
 * The button holds only an icon, so `label` is required and becomes its accessible name. The other
 * props are spread last, so a caller's className or variant would replace the ones set here.
 */
function ListButton({ label, ...props }: { label: string } & Parameters<typeof Button>[0]) {
  return <Button variant="ghost" size="icon" className="size-7" aria-label={label} {...props} />;
}

/**
 * For each mode the translation keys of its label and its description, in that order. The radios
 * are drawn in the order of these entries, and `as const` keeps the keys literal for `t`.
 */
const MODES = {
  separate: ['audioImportModeSeparate', 'audioImportModeSeparateDescription'],
  merge: ['audioImportModeMerge', 'audioImportModeMergeDescription'],
} as const;
/**
 * Taken from the keys of MODES, so a mode added there joins the type and the radios at once.
 */
export type ImportMode = keyof typeof MODES;

/** A note for each file, or one for all. */
export function ImportModeChoice({
  value,
  onChange,
  disabled,
}: {
  value: ImportMode;
  onChange: (mode: ImportMode) => void;
  disabled: boolean;
}) {
  const { t } = useTranslation('emptyState');
  // Radios exclude each other by their name. A generated one keeps this group apart from another
  // instance on the same page.
  const group = useId();
  return (
    <fieldset className="grid gap-1.5" disabled={disabled}>
      <legend className="mb-1.5 text-sm">{t('audioImportModeLabel')}</legend>
      <div className="grid grid-cols-2 gap-2">
        {Object.entries(MODES).map(([mode, [label, description]]) => (
          <label
            key={mode}
            className="flex cursor-pointer gap-2 rounded-lg border p-2.5 text-sm has-checked:border-primary has-focus-visible:ring-2 has-focus-visible:ring-ring"
          >
            <input
              type="radio"
              name={group}
              className="mt-0.5 accent-primary outline-none"
              checked={value === mode}
              onChange={() => onChange(mode as ImportMode)}
            />
            <span>
              {t(label)}
              <span className="block text-muted-foreground text-xs">{t(description)}</span>
            </span>
          </label>
        ))}
      </div>
    </fieldset>
  );
}
