import type { AiSuggestionType } from '#shared/rich-text/value.ts';
import type { ErrorCode } from '../error-codes.ts';

/** What the core and the windows that show a note tell each other about its live document. */

/** The answer to a window that joins. */
export interface MeetingNotesCollabBootstrap {
  noteId: string;
  /** A document that was closed and opened again has another id, and its state can't be compared with the old one's. */
  sessionId: string;
  /** The whole document as one update. */
  bootstrap: Uint8Array;
  revision: number;
  /** Whether edits of the AI come as suggestions. */
  reviewMode: boolean;
  /** Somebody looks for a fault: windows tell what they do to the document. */
  isLogged: boolean;
}

export interface MeetingNotesCollabAck {
  sessionId: string;
  /** How far the core's document reaches after the update. */
  stateVector: Uint8Array;
}

/** Absent in what concerns notes outside every account. */
interface OfAccount {
  accountId?: string | null;
}

export interface MeetingNotesCollabUpdate extends OfAccount {
  noteId: string;
  sessionId: string;
  update: Uint8Array;
  revision: number;
}

export interface MeetingNotesSaveEvent extends OfAccount {
  noteId: string;
  /** Only of a save that worked. */
  updatedAt?: string;
  /** What went wrong with one that didn't. */
  error?: string;
  errorCode?: ErrorCode;
}

export type MeetingNotesStatus = 'idle' | 'reading' | 'thinking' | 'writing' | 'error' | 'disabled';

export interface MeetingNotesStatusInfo extends OfAccount {
  noteId: string;
  /** Whether the AI writes along in this note. */
  enabled: boolean;
  status: MeetingNotesStatus;
  errorCode?: string;
  lastUpdated: number;
}

export interface MeetingNotesAutoFillStatus {
  enabled: boolean;
  isProcessing: boolean;
  status: 'idle' | 'disabled';
  lastUpdated: number;
}

/** "conflicted": the user changed what was suggested. "stale": part of it is gone. Neither can be rejected any more. */
export type AiSuggestionStatus = 'active' | 'stale' | 'conflicted';

export interface AiSuggestionView {
  id: string;
  type: AiSuggestionType;
  anchorNodeId: string;
  insertedNodeIds: string[];
  /** The suggested blocks in their stored form. */
  renderSnapshot: string | null;
  status: AiSuggestionStatus;
  creationRevision: number;
  createdAt: number;
  updatedAt: number;
}

export interface AiSuggestionFeedback {
  suggestionId: string;
  decision: 'accepted' | 'rejected';
}

export interface MeetingNotesSuggestionsEvent extends OfAccount {
  noteId: string;
  revision: number;
  suggestions: AiSuggestionView[];
}
