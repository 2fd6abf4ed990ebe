/** What an Orvo may have behind it, once the addresses for it are set. */
export type Service =
  /** Accounts to sign in to, with the cloud's language models and transcription. */
  | 'cloud'
  /** What goes out of an account: links to notes, Slack, Notion, HubSpot, and the calendar that comes in. */
  | 'integrations'
  /** The same notes on all devices of an account, workspaces and team spaces. */
  | 'sync'
  /** Signing in to Claude with a subscription. */
  | 'claude'
  /** What is new, and what doesn't work. */
  | 'announcements'
  | 'updates'
  | 'releaseNotes'
  | 'support'
  | 'feedback';
