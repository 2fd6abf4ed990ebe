/*
 * Lets the user choose a file for a placeholder block, uploads it and hands the result to
 * fillPlaceholder. A file comes from the picker, from the retry button or, at mount, from
 * uploadingFiles under the element's id, and goes through start into useUploadFile. Once that hook
 * reports an uploadedFile, an effect passes it on, together with the size at which a picture was
 * shown meanwhile. ImageProgress draws that preview and reports its size.
 */
import { AudioLines, FileUp, Film, Image, type LucideIcon, RotateCcw } from 'lucide-react';
import { PathApi } from 'platejs';
import { useEditorReadOnly, useEditorRef } from 'platejs/react';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ElementViewProps } from '../views/element-view.ts';
import type { MediaType } from './media-limits.ts';
import { fillPlaceholder, insertMedia, uploadingFiles } from './media-plugin.ts';
import { useUploadFile } from './use-upload-file.ts';

interface PlaceholderKind {
  accept?: string;
  labelKey: `editorMedia.add${'AudioFile' | 'File' | 'Image' | 'Video'}`;
  icon: LucideIcon;
}

/**
 * Serves both as the entry for 'file' and as the fallback for a media type that the map lacks.
 * Without accept, the picker doesn't filter by type.
 */
const FILE_KIND: PlaceholderKind = { labelKey: 'editorMedia.addFile', icon: FileUp };
const KINDS = new Map<MediaType, PlaceholderKind>([
  ['audio', { accept: 'audio/*', labelKey: 'editorMedia.addAudioFile', icon: AudioLines }],
  ['file', FILE_KIND],
  ['img', { accept: 'image/*', labelKey: 'editorMedia.addImage', icon: Image }],
  ['video', { accept: 'video/*', labelKey: 'editorMedia.addVideo', icon: Film }],
]);

const SPINNER = 'size-4 animate-spin rounded-full border-2 border-current border-r-transparent';

/** Waits for a file, takes it in, and becomes what it is. */
export function PlaceholderElement({ element, attributes, children }: ElementViewProps) {
  const { t } = useTranslation('common');
  const editor = useEditorRef();
  const isReadOnly = useEditorReadOnly();
  const picker = useRef<HTMLInputElement>(null);
  // A ref, since a new size needs no redraw: it is read only when the upload has ended. It stays
  // undefined if no picture has loaded by then.
  const shownSize = useRef<ShownSize>(undefined);
  const { isUploading, progress, uploadingFile, uploadedFile, uploadFile, findUploaded } = useUploadFile(
    String(element.id),
  );
  /** The file of the last attempt: what was pasted lies nowhere to be picked again. */
  const [tried, setTried] = useState<File>();
  // Derived instead of stored: an attempt was made, isn't running and left no file. start sets
  // tried and, through uploadFile, isUploading in one go, so the retry button doesn't flash when
  // an upload begins.
  const hasFailed = tried !== undefined && !isUploading && !uploadedFile;

  const start = (file: File) => {
    setTried(file);
    uploadingFiles.set(String(element.id), file);
    // The user has been told.
    uploadFile(file).catch((error) => console.error('[NoteEditor] A file was not taken in:', error));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: a file that waits for its placeholder starts once
  useEffect(() => {
    // The effects of useUploadFile run before this one because the hook is called further up, so
    // its current scope is already set when start needs it.
    const waiting = uploadingFiles.get(String(element.id));
    if (waiting) start(waiting);
    else if (!isReadOnly) findUploaded().catch((error) => console.error('[NoteEditor]', error));
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the file is there
  useEffect(() => {
    if (uploadedFile) fillPlaceholder(editor, element, uploadedFile, shownSize.current);
  }, [uploadedFile]);

  const pick = ([first, ...others]: File[]) => {
    if (first) start(first);
    // Only the first file belongs to this placeholder. With three files picked and the placeholder
    // at [2], the other two go in from [3] on, right below it.
    const path = editor.api.findPath(element as never);
    if (path && others.length > 0) insertMedia(editor, others, { at: PathApi.next(path) });
  };
  const { accept, labelKey, icon: Icon } = KINDS.get(element.mediaType as MediaType) ?? FILE_KIND;
  const isImage = element.mediaType === 'img';
  return (
    <div {...attributes} className="my-1">
      <div contentEditable={false}>
        {isImage && uploadingFile ? (
          <ImageProgress
            file={uploadingFile}
            onShown={(size) => {
              shownSize.current = size;
            }}
            progress={progress}
          />
        ) : (
          <div className="flex items-center gap-1 rounded-sm bg-muted pr-2">
            <button
              className="flex flex-1 items-center gap-3 rounded-sm p-3 text-left text-muted-foreground outline-none select-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring disabled:pointer-events-none"
              disabled={isUploading || isReadOnly}
              onClick={() => picker.current?.click()}
              onMouseDown={(event) => event.preventDefault()}
              type="button"
            >
              <Icon aria-hidden className="size-5 shrink-0" />
              <span>
                {uploadingFile?.name ?? t(labelKey)}
                {uploadingFile && (
                  <span className="flex items-center gap-1.5 text-xs">
                    {readableSize(uploadingFile.size)} – <span aria-hidden className={SPINNER} /> {progress}%
                  </span>
                )}
              </span>
            </button>
            {hasFailed && !isReadOnly && (
              <button
                className="flex items-center gap-1.5 rounded-md px-2 py-1 text-sm outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring"
                onClick={() => start(tried)}
                onMouseDown={(event) => event.preventDefault()}
                type="button"
              >
                <RotateCcw aria-hidden className="size-3.5" />
                {t('retry')}
              </button>
            )}
          </div>
        )}
        <input
          accept={accept}
          aria-label={t(labelKey)}
          hidden
          multiple
          onChange={({ target }) => {
            // Copied into an array first, since clearing the value below empties the input's
            // selection.
            pick([...(target.files ?? [])]);
            // The same file may be picked again.
            target.value = '';
          }}
          ref={picker}
          type="file"
        />
      </div>
      {children}
    </div>
  );
}

/**
 * Layout size in CSS pixels, not the picture's own: one that is 4000 pixels wide but drawn in a
 * column of 700 reports 700.
 */
interface ShownSize {
  width: number;
  height: number;
}

interface ImageProgressProps {
  file: File;
  progress: number;
  onShown?(size: ShownSize): void;
}

/** The picked picture itself, while its copy is on the way. */
export function ImageProgress({ file, progress, onShown }: ImageProgressProps) {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    // Made in an effect so that each address has its cleanup: another file or an unmount revokes
    // it. Otherwise the browser would hold on to the file's data.
    const created = URL.createObjectURL(file);
    setAddress(created);
    return () => URL.revokeObjectURL(created);
  }, [file]);
  // The first render comes before the effect, so there is nothing to load yet.
  if (!address) return null;
  return (
    <div className="relative mx-auto my-2 w-fit max-w-full">
      <img
        alt={file.name}
        className="block max-w-full rounded-sm"
        onLoad={({ currentTarget: { offsetWidth, offsetHeight } }) =>
          onShown?.({ width: offsetWidth, height: offsetHeight })
        }
        src={address}
      />
      {progress < 100 && (
        <span className="absolute right-2 bottom-2 flex items-center gap-1.5 rounded-full bg-black/60 px-2 py-1 text-white text-xs">
          <span aria-hidden className={SPINNER} />
          {Math.round(progress)}%
        </span>
      )}
    </div>
  );
}

/**
 * The power of 1024 picks the unit: 1536 bytes give unit 1 and "1.5 KB". Sizes under 1024 return
 * early, as they would give a unit below 1 and no name in the list, and zero has no finite
 * logarithm.
 */
function readableSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const units = ['KB', 'MB', 'GB'];
  // Capped at the last name, so 2 × 1024⁴ bytes read "2048.0 GB".
  const unit = Math.min(units.length, Math.floor(Math.log(bytes) / Math.log(1024)));
  return `${(bytes / 1024 ** unit).toFixed(1)} ${units[unit - 1]}`;
}
