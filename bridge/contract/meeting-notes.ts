import * as v from 'valibot';
import type { FailureAnswer } from '#shared/coded-error.ts';
import type {
  AiSuggestionFeedback,
  AiSuggestionView,
  MeetingNotesAutoFillStatus,
  MeetingNotesCollabAck,
  MeetingNotesCollabBootstrap,
  MeetingNotesCollabUpdate,
  MeetingNotesSaveEvent,
  MeetingNotesStatusInfo,
  MeetingNotesSuggestionsEvent,
} from '#shared/notes/meeting-notes.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { accountDomain, bytes, named, operation } from './operation.ts';

const noteId = named('noteId', v.string());
const ofSuggestion = v.object({ noteId, suggestionId: v.string() });
/** Anything but a list would read as an empty note, and empty the stored one. */
const content = v.custom<RichTextValue>(Array.isArray, 'The content is no list of blocks');

const count = named('count', v.optional(v.number()));
const debugPayload = v.object({
  event: v.string(),
  instanceId: v.string(),
  origin: v.optional(v.string()),
  updateBytes: count,
  incomingRevision: count,
  sendToMain: v.optional(v.boolean()),
  details: v.optional(v.record(v.string(), v.unknown())),
  doc: v.optional(
    v.object({
      stateVectorBytes: v.number(),
      rootLength: v.number(),
      clientIds: v.array(v.number()),
      preview: v.string(),
      content: v.string(),
    }),
  ),
  selection: v.optional(
    v.object({
      collapsed: v.boolean(),
      anchor: v.string(),
      focus: v.string(),
      activeBlockId: v.optional(v.string()),
      activeBlockType: v.optional(v.string()),
      selectedText: v.optional(v.string()),
      anchorBefore: v.optional(v.string()),
      anchorAfter: v.optional(v.string()),
      activeBlockText: v.optional(v.string()),
    }),
  ),
  operations: v.optional(v.object({ changeKind: v.string(), summaries: v.array(v.string()) })),
});
export type MeetingNotesDebugPayload = v.InferInput<typeof debugPayload>;

type Done = { success: true };

/** The document of a note that several windows and the AI write in at once; the core holds and saves it. */
export const meetingNotes = accountDomain<MeetingNotesEvents>().operations({
  collabConnect: operation([noteId]).answers<MeetingNotesCollabBootstrap>({ windowOnly: true }),
  /** No `ack`: the document that the update belongs to isn't open any more, and no other one took it. */
  collabSendUpdate: operation([
    v.object({ noteId, sessionId: v.optional(v.nullable(v.string())), update: bytes }),
  ]).answers<Done & { ack: MeetingNotesCollabAck | null }>({ lastSave: true, windowOnly: true }),
  collabDisconnect: operation([noteId]).answers<Done>({ lastSave: true, windowOnly: true }),
  /** Saves again what could not be saved; answers at once, events tell what came of it. */
  flushPendingSave: operation([noteId]).answers<Done>({ lastSave: true }),
  /** Kept only while the log of live documents is switched on. */
  debugLogCollabEvent: operation([v.object({ noteId, payload: debugPayload })]).answers<Done>(),

  startAutoFill: operation([noteId]).answers<Done | FailureAnswer>(),
  stopAutoFill: operation([noteId]).answers<Done>(),
  /** All of it, or its first blocks: opening the document of a long note takes longer than reading that. */
  getContent: operation([noteId, v.optional(v.number())]).answers<RichTextValue>(),
  /**
   * Takes the whole text, and answers once it is stored. With the text that the writer began with (`base`), what others
   * have changed since then stays.
   */
  userEdit: operation([v.object({ noteId, content, base: v.optional(content) })]).answers<Done>({
    lastSave: true,
    insideOnly: true,
  }),
  getAutoFillStatus: operation([noteId]).answers<MeetingNotesAutoFillStatus>(),

  getSuggestions: operation([noteId]).answers<AiSuggestionView[]>(),
  /** Null when the note has no document open. */
  acceptSuggestion: operation([ofSuggestion]).answers<AiSuggestionFeedback | null>(),
  /** Empty when the user has changed what was suggested: that stays. */
  rejectSuggestion: operation([ofSuggestion]).answers<AiSuggestionFeedback[]>(),
  acceptAllSuggestions: operation([noteId]).answers<AiSuggestionFeedback[]>(),
  rejectAllSuggestions: operation([noteId]).answers<AiSuggestionFeedback[]>(),
  setReviewMode: operation([v.object({ noteId, enabled: v.boolean() })]).answers<Done>(),
});

export interface MeetingNotesEvents {
  /** Only to windows that joined the note's document, and never to the one that made the change. */
  collabUpdate: MeetingNotesCollabUpdate;
  /** These go to the main window. */
  saved: MeetingNotesSaveEvent;
  saveFailed: MeetingNotesSaveEvent;
  statusChanged: MeetingNotesStatusInfo;
  suggestionsChanged: MeetingNotesSuggestionsEvent;
}
