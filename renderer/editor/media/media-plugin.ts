import { nanoid, type Path, PathApi, type TElement } from 'platejs';
import { createPlatePlugin, type PlateEditor } from 'platejs/react';
import type { DragEvent } from 'react';
import { BaseMediaKit } from '#shared/rich-text/plugins.ts';
import { isLineOfText, type RichTextElement } from '#shared/rich-text/value.ts';
import { withoutUndo } from '../collab-binding.ts';
import { findUploadError, type MediaType, mediaTypeOf, type UploadError } from './media-limits.ts';
import type { UploadedEditorFile } from './use-upload-file.ts';

/** A picture or another file in a note, as an upload leaves it. */
export interface EditorMediaNode extends RichTextElement {
  type: MediaType;
  url: string;
  isUpload: true;
  fileRefId?: string;
  localPath?: string;
  mimeType: string;
  name: string;
  originalName: string;
  placeholderId: string;
  initialWidth?: number;
  initialHeight?: number;
}

interface MediaOptions {
  error: UploadError | null;
  /** The picture whose caption is shown although it is empty. */
  captionId: string | null;
  /** The picture that fills the window. */
  previewId: string | null;
  /** The picture that is being moved. */
  draggedId: string | null;
}

/**
 * Files that placeholders wait for, by the placeholder's id. They outlive their editor: who leaves a note while its
 * picture is on the way finds it there on coming back.
 */
export const uploadingFiles = new Map<string, File>();

const OPTIONS: MediaOptions = {
  error: null,
  captionId: null,
  previewId: null,
  draggedId: null,
};

export const MediaPlugin = createPlatePlugin({
  key: 'noteMedia',
  options: OPTIONS,
  handlers: {
    onPaste: ({ editor, event }) => {
      const { files, types } = event.clipboardData;
      if (files.length === 0 || types.includes('text/html')) return false;
      event.preventDefault();
      insertMediaAtCaret(editor, [...files]);
      return true;
    },
    // What nobody takes here is refused. Dragged text is the browser's own business: it shows where it would land.
    onDragOver: ({ editor, event, getOptions }) => {
      const isWanted = getOptions().draggedId !== null || event.dataTransfer.types.includes('Files');
      if (!isWanted || editor.api.isReadOnly()) return false;
      event.preventDefault();
      return true;
    },
    onDrop: ({ editor, event, getOptions, setOption }) => {
      const { draggedId } = getOptions();
      if (draggedId) {
        event.preventDefault();
        // A picture that is drawn anew in its new place hears of no end of the drag.
        setOption('draggedId', null);
        moveMedia(editor, draggedId, event);
        return true;
      }
      const files = [...event.dataTransfer.files];
      // Text of the note itself is moved by the editor.
      if (files.length === 0 || event.dataTransfer.types.includes('application/x-slate-fragment'))
        return false;
      event.preventDefault();
      // Behind the block under the pointer: nobody aims between two letters.
      const place = editor.api.findEventRange(event);
      const block = place && editor.api.block({ at: place })?.[1];
      if (block) editor.tf.select(block, { edge: 'end' });
      insertMediaAtCaret(editor, files);
      return true;
    },
  },
});

export const MediaKit = [...BaseMediaKit, MediaPlugin];

/** In place of the empty block at the caret, else right there; below code, which has only lines. */
export function insertMediaAtCaret(editor: PlateEditor, files: File[]): void {
  const code = editor.api.above({ match: { type: 'code_block' } })?.[1];
  if (code) {
    insertMedia(editor, files, { at: PathApi.next(code) });
    return;
  }
  const block = editor.api.block<TElement>({ highest: true });
  const isFree = block && isLineOfText(block[0]) && editor.api.isEmpty(block[0]);
  insertMedia(editor, files, isFree ? { at: block[1], replaces: true } : {});
}

/** Before or behind the block under the pointer, whichever is nearer: the editor would tear the line apart there. */
function moveMedia(editor: PlateEditor, id: string, event: DragEvent): void {
  const from = editor.api.node({ at: [], match: { id } })?.[1];
  const place = editor.api.findEventRange(event);
  const [block, path] = (place && editor.api.block({ at: place })) ?? [];
  const box = block && editor.api.toDOMNode(block)?.getBoundingClientRect();
  if (!from || !path || !box || PathApi.equals(path, from)) return;
  const isBehind = event.clientY > box.top + box.height / 2;
  const next = isBehind ? PathApi.next(path) : path;
  // Those behind a moved block move up.
  const isFurtherDown = PathApi.isSibling(from, next) && PathApi.isBefore(from, next);
  const to = isFurtherDown ? PathApi.previous(next) : next;
  if (to && !PathApi.equals(to, from)) editor.tf.withNewBatch(() => editor.tf.moveNodes({ at: from, to }));
}

interface MediaPlace {
  /** Without it the caret's. */
  at?: Path;
  /** The block there makes way. */
  replaces?: boolean;
}

/** Puts in a placeholder for each file, which then takes it in; or tells why the files can't be had together. */
export function insertMedia(editor: PlateEditor, files: readonly File[], { at, replaces }: MediaPlace): void {
  const error = findUploadError(files);
  if (error) {
    editor.setOption(MediaPlugin, 'error', error);
    return;
  }
  const placeholders = files.map(placeholderFor);
  editor.tf.withNewBatch(() => {
    editor.tf.withoutNormalizing(() => {
      if (at && replaces) editor.tf.removeNodes({ at });
      editor.tf.insertNodes(placeholders, { ...(at && { at }), select: true });
    });
  });
}

function placeholderFor(file: File): TElement {
  const id = nanoid();
  uploadingFiles.set(id, file);
  return { ...createPlaceholder(mediaTypeOf(file)), id };
}

const EMBEDDED_PICTURE = /^data:(image\/[\w.+-]+);base64,(.+)$/s;

/** A page may carry its pictures as text, which every save of the note would then move about. */
export function takeInEmbeddedPicture(block: RichTextElement): RichTextElement {
  const [, type, content] = (block.type === 'img' && EMBEDDED_PICTURE.exec(block.url ?? '')) || [];
  if (!type || !content) return block;
  const bytes = Uint8Array.from(atob(content), (letter) => letter.charCodeAt(0));
  const { url: _url, type: _type, id: _id, ...kept } = block;
  const file = new File([bytes], `image.${type.slice('image/'.length).replace(/\+.*/, '')}`, { type });
  return { ...kept, ...placeholderFor(file) } as RichTextElement;
}

export function createPlaceholder(mediaType: MediaType) {
  return { type: 'placeholder', mediaType, children: [{ text: '' }] };
}

/**
 * The file is there: the placeholder becomes its picture. For undo the picture was there from the beginning, so that
 * no step leads back to a placeholder.
 */
export function fillPlaceholder(
  editor: PlateEditor,
  placeholder: RichTextElement,
  uploaded: UploadedEditorFile,
  size?: { width: number; height: number },
): void {
  const path = editor.api.findPath(placeholder as never);
  if (!path) return;
  const { type: _type, id, mediaType, children, ...kept } = placeholder;
  const { url, fileRefId, localPath, mimeType, name, originalName } = uploaded;
  const node: EditorMediaNode = {
    ...kept,
    type: mediaType as MediaType,
    id,
    url,
    isUpload: true,
    ...(fileRefId ? { fileRefId } : { localPath }),
    mimeType,
    name,
    originalName,
    placeholderId: String(id),
    ...(size && { initialWidth: size.width, initialHeight: size.height }),
    children,
  };
  const { children: _children, ...properties } = node;
  withoutUndo(editor, () => {
    editor.tf.setNodes(properties, { at: path });
    editor.tf.unsetNodes('mediaType', { at: path });
  });
  rewriteStep(editor, node);
  uploadingFiles.delete(String(id));
}

function rewriteStep(editor: PlateEditor, node: EditorMediaNode): void {
  for (const { operations } of editor.history.undos) {
    const index = operations.findIndex(
      (operation) => operation.type === 'insert_node' && operation.node.id === node.id,
    );
    const inserted = operations[index];
    if (inserted?.type === 'insert_node') operations[index] = { ...inserted, node: node as never };
  }
}
