import * as v from 'valibot';
import {
  type FolderShareInfo,
  type FolderShareProgress,
  type FolderShareResult,
  type FoundShare,
  type MyShares,
  SHARE_VISIBILITIES,
  type ShareComponentSelection,
  type ShareFailure,
  type ShareInfo,
  type ShareNoteData,
  type ShareResult,
  type ShareUpdateResult,
} from '#shared/sharing/share-records.ts';
import { accountDomain, named, operation } from './operation.ts';

const noteId = named('noteId', v.string());
const folderId = named('folderId', v.string());
const token = named('token', v.string());
const selection = v.object({
  transcript: v.boolean(),
  summary: v.boolean(),
  slides: v.boolean(),
  meeting_notes: v.boolean(),
  memo: v.boolean(),
  audio: v.boolean(),
  slideAnnotations: v.boolean(),
}) satisfies v.GenericSchema<ShareComponentSelection>;
const options = named(
  'options',
  v.object({
    visibility: v.optional(v.picklist(SHARE_VISIBILITIES)),
    selectedComponents: v.optional(selection),
  }),
);

/** Links that show notes to others. Failures are answers: "not_authenticated" asks for a sign-in. */
export const shares = accountDomain<SharesEvents>().operations({
  create: operation([noteId, v.optional(options, {})]).answers<ShareResult>(),
  list: operation([]).answers<ShareInfo[]>(),
  listAll: operation([]).answers<MyShares>(),
  /** Null for a note that is gone. */
  collect: operation([noteId]).answers<ShareNoteData | null>(),
  getByNote: operation([noteId]).answers<FoundShare<ShareInfo>>(),
  /** With a note the link shows what that says now. */
  update: operation([token, options, v.nullish(noteId)]).answers<ShareUpdateResult>(),
  /** Answers once all notes are done. One that is being shared already isn't shared twice. */
  createFolder: operation([folderId, v.optional(options, {})]).answers<FolderShareResult>(),
  /** Of a folder that is being shared now; null for any other. */
  getFolderProgress: operation([folderId]).answers<FolderShareProgress | null>(),
  /** The result of a folder that is being shared now, once it is there; null for any other. */
  followFolder: operation([folderId]).answers<FolderShareResult | null>(),
  getFolder: operation([folderId]).answers<FoundShare<FolderShareInfo>>(),
  /** What the links of its notes show; null when there are none. */
  getFolderSelection: operation([folderId]).answers<ShareComponentSelection | null>(),
  deleteFolder: operation([token]).answers<{ success: true } | ShareFailure>(),
});

export interface SharesEvents {
  changed: { accountId: string | null };
  /** Only to the window that asked. */
  folderProgress: FolderShareProgress;
}
