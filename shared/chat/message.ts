import type { DynamicToolUIPart, InferUIMessageChunk, ToolUIPart, UIMessage } from 'ai';

/**
 * Messages of a chat, as they are stored, sent to models and drawn. They are those of the client library, whose parts
 * are texts, reasoning, calls of tools and more, with what Orvo adds: notes and images of a question.
 */
export type ChatUiMessage = UIMessage<ChatMessageMetadata, ChatDataParts>;
export type ChatMessagePart = ChatUiMessage['parts'][number];

/** What an answer is made of while it is written. */
export type ChatStreamChunk = InferUIMessageChunk<ChatUiMessage>;

/** `tool-` and the name of the tool, or "dynamic-tool" with a `toolName`. */
export type ChatToolPart = ToolUIPart | DynamicToolUIPart;

/** By the part's type without "data-". */
type ChatDataParts = { 'note-attachment': NoteAttachment; image: ChatImage };

/** A note that the user has added to a question. */
export interface NoteAttachment {
  noteId: string;
  title: string;
  /** Of its folder; may be empty. */
  path: string;
}

export interface ChatImage {
  /** An `orvo-file` reference. */
  url: string;
  mediaType: string;
  filename?: string;
}

export interface ChatMessageMetadata {
  /** ISO time; in messages of earlier versions as the database writes times. Of an answer it is when it was complete. */
  createdAt?: string;
  /** Of the stored message; its `id` in a window that has seen it being written is another. */
  dbId?: string;
  modelId?: string;
  maxMode?: boolean;
  attachments?: NoteAttachment[];
  /** Of an answer: how long it has stood still for the user's yes or no. */
  waitedMs?: number;
  /** The answer was stopped, or broke off. */
  isAborted?: boolean;
  /** The question got no answer, and nobody had stopped it. */
  hasFailed?: boolean;
  /** Written by a version that kept only the text. */
  isLegacy?: boolean;
  /** The question asks to go on with this answer. */
  resumeOfMessageId?: string;
  /** What the wiki was asked to do, and has done: "archive" keeps an answer as a page. */
  wikiAction?: string;
  /** The answer that the wiki is to keep. */
  wikiAnswerId?: string;
  wikiArchived?: boolean;
}

export function getMessageText({ parts }: Pick<ChatUiMessage, 'parts'>): string {
  return parts.map((part) => (part.type === 'text' ? part.text : '')).join('');
}

/** The notes that the user has added to the question. */
export function getMessageAttachments({
  parts,
  metadata,
}: Pick<ChatUiMessage, 'parts' | 'metadata'>): readonly NoteAttachment[] {
  const attached = parts.flatMap((part) => (part.type === 'data-note-attachment' ? [part.data] : []));
  return attached.length > 0 ? attached : (metadata?.attachments ?? []);
}

export function isToolPart(part: ChatMessagePart): part is ChatToolPart {
  return part.type === 'dynamic-tool' || part.type.startsWith('tool-');
}

/** It stands still until the user has said yes or no. */
export const waitsForApproval = ({ parts }: Pick<ChatUiMessage, 'parts'>): boolean =>
  parts.some((part) => isToolPart(part) && part.state === 'approval-requested');

export function getToolPartName(part: ChatToolPart): string {
  return part.type === 'dynamic-tool' ? part.toolName : part.type.slice('tool-'.length);
}
