import type { TextTable } from '../text-table.ts';

/** The chat screens and the wiki chat: sessions, the composer, answers, approvals, and failures. */
export const enChat = {
  // chats and wiki chats
  title: 'Chat',
  newChat: 'New chat',
  newWikiChat: 'New wiki chat',
  askWiki: 'Ask the wiki',
  wikiChat: 'Wiki chat',
  wikiMode: 'Wiki',
  wikiEmptyTitle: 'What would you like to know?',
  wikiEmptyDescription: 'Orvo answers from your wiki, which it has written from your notes.',
  wikiPlaceholder: 'Ask the wiki...',
  wikiArchive: 'Save to the wiki',
  wikiArchiveRequest: 'Save this answer to the wiki.',

  // composer and empty chat
  placeholder: 'Ask about your notes...',
  emptyTitle: 'What would you like to know?',
  emptyDescription: 'Ask about your notes. You can add notes and images to your question.',

  // states of an answer
  thinking: 'Thinking…',
  wikiSearching: 'Searching the wiki…',
  loadingConversation: 'Loading the chat…',
  responseStopped: 'Answer stopped',
  scrollToLatest: 'Go to the latest message',
  wikiArchived: 'Saved to the wiki',

  // what can be done with an answer or a chat
  copy: 'Copy',
  copied: 'Copied',
  regenerate: 'Answer again',
  retry: 'Try again',
  delete: 'Delete',
  deleteConfirm: 'Delete this chat?',
  deleteConfirmDescription: "The whole conversation will be deleted. This can't be undone.",
  dismiss: 'Dismiss',

  // recent chats
  noRecentChats: 'No chats yet',
  recentChats: 'Recent chats',
  justNow: 'Just now',

  // notes and images attached to a question
  attachNotes: 'Add notes',
  attachSearchPlaceholder: 'Search notes...',
  attachNoNotes: 'No notes found',
  attachRemove: 'Remove note',
  imageRemove: 'Remove image',
  imageEnlarge: 'Enlarge image',
  imagesUnsupportedModel: "This model can't read images. Remove them or choose another model.",
  attachFolder: 'Add all notes of this folder',
  detachFolder: 'Remove all notes of this folder',

  // models that can't use connected tools
  mcpUnsupportedModelHint: "This model can't use your connected tools.",
  mcpSwitchToOrvoModel: "Switch to Orvo's model",

  // approving what a chat wants to do, and connecting services
  toolDeny: 'Deny',
  apiCallBody: 'Request content',
  apiCallKeyNeeded:
    '{{name}} needs your API key. Orvo keeps it on this device and sends it only to {{host}}.',
  apiCallKeyPlaceholder: '{{name}} API key',
  apiCallGetKey: 'Get an API key',
  apiCallSaveAndRun: 'Save and run',
  apiCallKeySaveFailed: "Couldn't save the API key. Check it and try again.",
  apiKeyInMessage: 'Your message contains an API key. Remove it to send the message.',
  actionConnect: 'Connect {{name}}',
  actionConnectShort: 'Connect',
  actionStatusNeedsConnect: 'Not connected',
  actionStatusNeedsSignIn: 'Sign-in needed',
  actionStatusSigningIn: 'Signing in…',
  actionStatusConnected: 'Connected',
  actionSignInWaiting: 'Continue in your browser…',
  actionSignInReopen: 'Open the browser again',
  actionCancel: 'Cancel',
  actionChooseService: 'Choose a service to connect',
  actionShowMore: 'Show {{count}} more',
  actionContinueAfterConnect: '{{name}} is connected now. Please continue.',
  actionStatusDraft: 'Draft',
  actionOpenedGmail: 'Opened in Gmail',
  actionOpenedCalendar: 'Opened in Google Calendar',
  actionReopen: 'Open again',
  serviceGmail: 'Gmail',
  serviceGoogleCalendar: 'Google Calendar',
  draftBody: 'Content',
  actionStatusNeedsApproval: 'Needs your approval',
  actionStatusRunning: 'Running…',
  actionStatusDone: 'Done',
  actionStatusDenied: 'Denied',
  actionStatusFailed: 'Failed',
  approvalRunIn: 'Run in {{service}}',
  cliAllowTitle: 'Let Orvo use {{program}}?',
  cliAllowDescription: 'Orvo runs {{program}} on this computer, with your access to files and accounts.',
  cliAllowAndRun: 'Allow and run',
  approvalSendSlack: 'Send to Slack',
  approvalChannel: 'Channel',
  approvalMessage: 'Message',
  approvalFieldTitle: 'Title',
  approvalFieldBody: 'Content',
  draftOpenGmail: 'Open in Gmail',
  draftOpenCalendar: 'Open in Google Calendar',
  toolOutputTooLarge: 'The result was too long to show.',

  // tools of the chat, and the notes an answer came from
  chatToolSearchNotes: 'Search notes',
  chatSources: 'Sources',
  chatSourceDeleted: 'Deleted',
  chatToolListNotes: 'List notes',
  chatToolReadNote: 'Read a note',
  chatToolFindTools: 'Find tools',
  chatToolFindConnections: 'Find connections',
  chatToolFindPlugins: 'Find plugins',
  chatToolComposeGmail: 'Write an email in Gmail',
  chatToolComposeCalendarEvent: 'Write an event in Google Calendar',
  automationCreate: 'Create automation',
  chatToolSlackListChannels: 'List Slack channels',
  chatToolSlackShareNote: 'Share a note to Slack',
  toolDenied: 'You denied this.',

  // failures
  responseTooLarge: 'The answer got too long. Ask for a shorter one.',
  codexModelUnavailable: "Your Codex account can't use this model. Choose another one.",
  loadChatFailed: "Couldn't load this chat.",
  loadChatsFailed: "Couldn't load your chats.",
  createChatFailed: "Couldn't start a new chat.",
  deleteChatFailed: "Couldn't delete this chat.",
  updateChatFailed: "Couldn't change this chat.",
  legacyChatReadonly: 'This older chat can only be read. Start a new chat to continue.',
  workspaceChatModelUnsupported: "This model can't answer in a workspace chat. Choose another one.",
  responseFailed: "Couldn't get an answer. Try again.",
  responseFailedNetwork: "Couldn't get an answer. Check your internet connection and try again.",

  // reasoning and sending
  thoughtBriefly: 'Thought briefly',
  thoughtFor: 'Thought for {{seconds}}s',
  send: 'Send',
  stop: 'Stop',

  // opening a link of an answer
  externalLink: {
    title: 'Open this link?',
    description: 'It leads to a page outside Orvo.',
    copy: 'Copy link',
    open: 'Open link',
    close: 'Close',
  },

  // code, files, diagrams, and tables inside an answer
  streamdown: {
    copyCode: 'Copy code',
    downloadFile: 'Download file',
    downloadImage: 'Download image',
    imageNotAvailable: 'Image not available',
    diagram: 'Diagram',
    viewFullscreen: 'View full screen',
    exitFullscreen: 'Exit full screen',
    downloadDiagram: 'Download diagram',
    downloadDiagramAs: 'Download diagram as {{format}}',
    copyTable: 'Copy table',
    copyTableAs: 'Copy table as {{format}}',
    downloadTable: 'Download table',
    downloadTableAs: 'Download table as {{format}}',
  },
} as const satisfies TextTable;
