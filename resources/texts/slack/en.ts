import type { TextTable } from '../text-table.ts';

/** Sending a note to a Slack channel. */
export const enSlack = {
  shareToSlack: 'Share to Slack',
  dialogTitle: 'Share to Slack',
  connect: {
    description: 'Connect Slack to send this note to a channel.',
    button: 'Connect Slack',
    connecting: 'Continue in your browser…',
    denied: "Slack wasn't connected because access was denied.",
    failed: "Couldn't connect Slack. Try again.",
  },
  connectedTo: 'Connected to Slack {{team}}',
  disconnect: 'Disconnect',
  channel: {
    label: 'Channel',
    loading: 'Loading channels…',
    loadFailed: "Couldn't load the channels.",
    empty: 'This Slack workspace has no channels you can send to.',
    placeholder: 'Choose a channel',
    privateBadge: 'private',
  },
  summary: {
    label: 'Summary',
    regenerate: 'Write again',
    generating: 'Writing a summary…',
    placeholder: 'Add a few words about the note...',

    // why there is no summary; the message can be sent all the same
    noteNotFound: 'This note is no longer here.',
    noContent: 'This note has nothing to summarize yet.',
    generationFailed: "Couldn't write a summary. You can write one yourself.",
    extraAiOff: 'AI summaries for messages are turned off in the settings. You can write one yourself.',
    quotaExceeded: "You've reached your AI usage limit. You can write a summary yourself.",
  },
  cancel: 'Cancel',
  send: 'Send',
  sending: 'Sending…',
  sendSuccess: 'Sent to Slack',
  error: {
    notInChannel: "Orvo isn't in this channel yet. Add the Orvo app to it in Slack, then try again.",
    notConnected: 'Slack is no longer connected. Connect it again.',
    channelNotFound: 'This channel no longer exists. Choose another one.',
    shareFailed: "Couldn't create a link to the note. Try again.",
    generic: "Couldn't send the note to Slack. Try again.",
  },
} as const satisfies TextTable;
