import * as v from 'valibot';
import { accountDomain, bytes, operation } from './operation.ts';

const file = {
  data: bytes,
  mimeType: v.string(),
  originalName: v.string(),
};

const importRequest = v.object({
  ...file,
  /** Where the file is put: an image gets a reference that syncs with the note or the chat. */
  noteId: v.optional(v.string()),
  chatSessionId: v.optional(v.string()),
  /** What stands in the note until the file does. */
  placeholderId: v.optional(v.string()),
  /** The user's own image when `data` is a copy made smaller for syncing. */
  original: v.optional(v.object(file)),
});
export type EditorMediaImportRequest = v.InferInput<typeof importRequest>;

export interface EditorMediaImportResult {
  fileName: string;
  filePath: string;
  fileSize: number;
  /** What the text keeps: "orvo-file:///<id>" for an image with a reference, else the file's local address. */
  fileUrl: string;
  mimeType: string;
  /** The user's own name for it. */
  originalName: string;
  fileRefId?: string;
}

export const editorMedia = accountDomain().operations({
  /** The local address ("orvo-media://…") of a referenced image, by the id of its reference; null without a file. */
  resolveFile: operation([v.string()]).answers<string | null>(),
  importFile: operation([importRequest]).answers<EditorMediaImportResult>(),
  /** The file that was taken in for a placeholder, when the note was left before it had it; null when there is none. */
  findImport: operation([v.string()]).answers<EditorMediaImportResult | null>(),
  /** Any address that a text may hold. */
  download: operation([v.string()]).answers<{ canceled: boolean }>({ windowOnly: true }),
});
