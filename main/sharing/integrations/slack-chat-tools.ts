/*
 * Offers a chat two Slack tools, one that lists channels and one that shares a note. The provider
 * holds the metadata and instructions, and createTools builds the runnable tools for one chat's
 * context. Both sides use the same name constants and input schemas, so what is described and what
 * is run stay in step. A share needs a channel ID, which the model gets from the listing.
 */
import { toJsonSchema } from '@valibot/to-json-schema';
import type { ToolSet } from 'ai';
import * as v from 'valibot';
import { findChatNote } from '#main/chat/reading/note-rows.ts';
import type { ConnectedToolProvider } from '#main/chat/tools/connected-tool-service.ts';
import { toolInput } from '#main/chat/tools/tool-input.ts';
import type { ChatToolContext, ConnectedToolMetadata } from '#main/chat/tools/tool-source.ts';
import type { SlackService } from './slack-service.ts';

const LIST_CHANNELS = 'Slack__list_channels_orvo';
const SHARE_NOTE = 'Slack__share_note_orvo';

/**
 * Takes no arguments, and being strict it refuses unknown keys.
 */
const listInput = v.strictObject({});
const shareInput = v.strictObject({
  channelId: v.pipe(
    v.string(),
    v.minLength(1),
    v.description('Exact channel ID returned by the Slack channel tool.'),
  ),
  summary: v.pipe(
    v.string(),
    v.minLength(1),
    v.maxLength(3000),
    v.description('User-visible message summarizing the note.'),
  ),
  noteId: v.optional(
    v.pipe(
      v.string(),
      v.minLength(1),
      v.description('The note to share, from searchNotes or readNote. Required outside a note’s own chat.'),
    ),
  ),
});
type ShareInput = v.InferOutput<typeof shareInput>;

/**
 * The short name is the full one without its prefix: "Slack__share_note_orvo" gives
 * "share_note_orvo".
 */
const ofSlack = (
  name: string,
  schema: v.GenericSchema,
  details: Pick<ConnectedToolMetadata, 'description' | 'annotations'>,
) => ({
  name: name.replace(/^Slack__/, ''),
  namespacedName: name,
  serverName: 'Slack',
  inputSchema: toJsonSchema(schema),
  ...details,
});

const LIST_METADATA = ofSlack(LIST_CHANNELS, listInput, {
  description: 'List the Slack channels that an Orvo note can be shared to, with the ID of each.',
  annotations: { readOnlyHint: true },
});
const SHARE_METADATA = ofSlack(SHARE_NOTE, shareInput, {
  description:
    'Send an Orvo note to a Slack channel: the message, with the note’s title and a link to it. The user is asked first.',
  annotations: { readOnlyHint: false, openWorldHint: true },
});

/** Chats of users who have connected Slack list its channels and send notes there. */
export function createSlackToolProvider(slack: SlackService): ConnectedToolProvider {
  return {
    id: 'orvo-slack',
    name: 'Slack',
    tools: [LIST_METADATA, SHARE_METADATA],
    instructions: [
      'Slack is connected through Orvo and can share an Orvo note: the open note, or one found with the note tools (pass its noteId).',
      'Never guess a channel ID. If the user did not identify a channel, list channels and ask them to choose before sharing.',
      'Sending a Slack message is an external write. Only call the share tool after the user has chosen the destination and the visible message is ready.',
    ].join('\n'),
    // Answers within a bounded wait: when the cloud is slow, the last known state counts, or false
    // if there is none.
    isConnected: () => slack.isConnected(),
    createTools: (context) => createSlackTools(slack, context),
  };
}

/** Failures have a code as their message, which the model is told. */
export function createSlackTools(slack: SlackService, context: ChatToolContext): ToolSet {
  return {
    [LIST_CHANNELS]: {
      description: LIST_METADATA.description,
      inputSchema: toolInput(listInput),
      async execute() {
        const { success, channels, error } = await slack.listChannels();
        if (!success) throw new Error(error ?? 'slack_channel_list_failed');
        // Only these three fields go to the model, whatever else a channel carries.
        return { channels: channels.map(({ id, name, isPrivate }) => ({ id, name, isPrivate })) };
      },
    },
    [SHARE_NOTE]: {
      description: SHARE_METADATA.description,
      inputSchema: toolInput(shareInput),
      // Without a named note the chat's own is used, and "slack_note_required" is thrown if there
      // is none. A named one that findChatNote doesn't find ends in "slack_note_not_found", even
      // while another note is open.
      async execute({ channelId, summary, noteId: named }: ShareInput) {
        // The open note doesn't stand in for one that was named: the user has agreed to that one.
        const noteId = named === undefined ? context.noteId : (await findChatNote(named, context))?.id;
        if (!noteId) throw new Error(named === undefined ? 'slack_note_required' : 'slack_note_not_found');
        // withNoteLink is left out, so the link is included. For a note without a share, post
        // creates one before sending.
        const posted = await slack.post(noteId, { channelId, summary });
        if (!posted.success) throw new Error(posted.error || 'slack_share_failed');
        return { success: true, channelId };
      },
    },
  };
}
