import {
  type ChatMessagePart,
  type ChatToolPart,
  type ChatUiMessage,
  getMessageAttachments,
  getToolPartName,
  isToolPart,
} from '#shared/chat/message.ts';
import { isPlainObject, parsePlainObject } from '#shared/plain-object.ts';
import { NOTE_TOOL_NAMES } from '../constants.ts';

/**
 * A chat remembers what it has read. When the account may no longer read a note, every look at the chat leaves out what
 * came from it; the stored messages keep it for the day that it can be read again.
 */

const UNAVAILABLE_SOURCE = {
  unavailable: true,
  reason: 'This note is no longer available to the user.',
} as const;

type Output = Record<string, unknown>;

/** What the user's own agent gets from a tool is a list, whose text holds the record. */
interface AgentOutputItem {
  type: 'inputText';
  text: string;
}

const isAgentOutput = (output: unknown): output is AgentOutputItem[] => Array.isArray(output);

function readOutput(output: unknown): Output | undefined {
  if (!isAgentOutput(output)) return isPlainObject(output) ? output : undefined;
  return parsePlainObject(output.find((item) => typeof item?.text === 'string')?.text);
}

const recordsIn = (list: unknown): Output[] => (Array.isArray(list) ? list.filter(isPlainObject) : []);

/** The note that a call was about. The model may have mistyped its id; the output has the right one. */
const noteOfCall = ({ input }: ChatToolPart, output: Output | undefined): unknown =>
  output?.noteId ?? (input as Output | undefined)?.noteId;

const isNote = ({ type }: Output) => type === 'note';

function isNoteToolPart(part: ChatMessagePart): part is ChatToolPart {
  return isToolPart(part) && NOTE_TOOL_NAMES.has(getToolPartName(part));
}

/** The ids of all notes that the messages name, each once, in the order in which they come. */
export function referencedNoteIds(messages: readonly ChatUiMessage[]): string[] {
  const ids = messages.flatMap((message) => [
    ...getMessageAttachments(message).map(({ noteId }): unknown => noteId),
    ...(message.metadata?.attachments ?? []).map(({ noteId }) => noteId),
    ...message.parts.filter(isNoteToolPart).flatMap((part) => {
      const output = readOutput(part.output);
      return [
        noteOfCall(part, output),
        ...recordsIn(output?.results).map(({ noteId }) => noteId),
        ...recordsIn(output?.children)
          .filter(isNote)
          .map(({ id }) => id),
      ];
    }),
  ]);
  return [...new Set(ids.filter((id) => typeof id === 'string' && id !== ''))] as string[];
}

export function hideUnreadableSources(
  messages: readonly ChatUiMessage[],
  readableIds: ReadonlySet<string>,
): ChatUiMessage[] {
  const isReadable = (id: unknown) => typeof id !== 'string' || id === '' || readableIds.has(id);

  function hidePart(part: ChatMessagePart): ChatMessagePart[] {
    if (part.type === 'data-note-attachment') return isReadable(part.data.noteId) ? [part] : [];
    if (!isNoteToolPart(part) || part.output === undefined || part.output === null) return [part];
    const output = hideInOutput(part);
    if (output === undefined) return [part];
    const written = isAgentOutput(part.output)
      ? [{ type: 'inputText', text: JSON.stringify(output) }]
      : output;
    return [{ ...part, output: written } as ChatMessagePart];
  }

  /** Undefined where nothing has to be hidden. */
  function hideInOutput(part: ChatToolPart): Output | undefined {
    const output = readOutput(part.output);
    if (!output || !isReadable(noteOfCall(part, output))) return UNAVAILABLE_SOURCE;
    const results = recordsIn(output.results).filter(({ noteId }) => isReadable(noteId));
    const children = recordsIn(output.children).filter((child) => !isNote(child) || isReadable(child.id));
    const count =
      recordsIn(output.results).length - results.length + recordsIn(output.children).length - children.length;
    if (count === 0) return undefined;
    return {
      ...output,
      ...('results' in output && { results }),
      ...('children' in output && { children }),
      unavailableNotes: { count, reason: UNAVAILABLE_SOURCE.reason },
    };
  }

  return messages.map((message) => {
    const { attachments } = message.metadata ?? {};
    return {
      ...message,
      ...(attachments && {
        metadata: {
          ...message.metadata,
          attachments: attachments.filter(({ noteId }) => isReadable(noteId)),
        },
      }),
      parts: message.parts.flatMap(hidePart),
    };
  });
}
