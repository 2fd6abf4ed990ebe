import type { SlateEditor } from 'platejs';
import {
  createRecordingTimestamp,
  parseTimestamp,
  TIMESTAMP_BOUNDARY_PATTERN,
} from '#shared/rich-text/recording-timestamp.ts';
import { getCurrentMs } from '../recording-timeline.ts';
import { leaveVoid } from '../write-below.ts';

type InsertOptions = Parameters<SlateEditor['tf']['insertNodes']>[1];

/** Puts a chip and a blank at the selection, or where the options say. */
export function insertRecordingTimestamp(editor: SlateEditor, ms: number, options?: InsertOptions): void {
  editor.tf.insertNodes([createRecordingTimestamp(ms), { text: ' ' }], options);
}

/** Where the user last wrote, or at the end of the note; what they have selected stays. */
export function addRecordingTimestamp(editor: SlateEditor, ms: number): void {
  const { selection } = editor;
  // A picture has the caret, but no text.
  const at = selection && !editor.api.void() ? editor.api.end(selection) : editor.api.end([]);
  insertRecordingTimestamp(editor, ms, { select: true, ...(at && { at }) });
}

/** Inserts the current moment of the recording; false, and no change, when there is none. */
export function insertRecordingTimestampNow(editor: SlateEditor, options?: InsertOptions): boolean {
  const ms = getCurrentMs();
  if (ms === undefined) return false;
  if (!options?.at) leaveVoid(editor);
  insertRecordingTimestamp(editor, ms, { select: true, ...options });
  return true;
}

/** Turns a time that was just typed, such as 12:34, into a chip. */
export function tryConvertTimestampBeforeCaret(editor: SlateEditor): boolean {
  const { selection } = editor;
  if (!selection || editor.api.isExpanded()) return false;
  const { path, offset } = selection.focus;
  const leaf = editor.api.node(path)?.[0];
  if (!leaf || typeof leaf.text !== 'string') return false;
  const time = TIMESTAMP_BOUNDARY_PATTERN.exec(leaf.text.slice(0, offset))?.[1];
  const ms = time ? parseTimestamp(time) : undefined;
  if (!time || ms === undefined) return false;
  editor.tf.delete({ at: { anchor: { path, offset: offset - time.length }, focus: { path, offset } } });
  insertRecordingTimestamp(editor, ms, { select: true });
  return true;
}

type TimestampInserter = (ms: number) => void;

const inserters = new Map<string, TimestampInserter>();

/** Lets other views put timestamps into the note; a note has one inserter, the last one registered. */
export function registerNoteTimestampInserter(noteId: string, inserter: TimestampInserter): () => void {
  inserters.set(noteId, inserter);
  return () => {
    if (inserters.get(noteId) === inserter) inserters.delete(noteId);
  };
}

/** False when the note is not open for writing. */
export function insertTimestampIntoNote(noteId: string, ms: number): boolean {
  const inserter = inserters.get(noteId);
  inserter?.(ms);
  return inserter !== undefined;
}
