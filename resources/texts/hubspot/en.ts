import type { TextTable } from '../text-table.ts';

/** Adding a note to HubSpot records as a meeting. */
export const enHubSpot = {
  syncToHubSpot: 'Add to HubSpot',
  connect: {
    description: 'Connect HubSpot to add this note to your contacts, companies, and deals.',
    button: 'Connect HubSpot',
    connecting: 'Continue in your browser…',
    denied: "HubSpot wasn't connected because access was denied.",
    failed: "Couldn't connect HubSpot. Try again.",
  },
  connected: 'Connected to HubSpot',
  disconnect: 'Disconnect',
  records: {
    label: 'Add to',
    searchPlaceholder: 'Search contacts, companies, and deals...',
    search: 'Search',
    searching: 'Searching…',
    empty: 'No results',
    contacts: 'Contacts',
    companies: 'Companies',
    deals: 'Deals',
  },
  decisions: {
    label: 'Decisions',
    placeholder: 'One decision per line...',
  },
  actionItems: {
    label: 'Action items',
    add: 'Add action item',
    titlePlaceholder: 'What needs to be done...',
    dueDate: 'Due date',
    remove: 'Remove action item',
  },
  includeSummary: 'Include the summary',
  includeTranscript: 'Include the transcript',
  cancel: 'Cancel',
  sync: {
    button: 'Add to HubSpot',
    working: 'Adding…',
    success: 'Added to HubSpot',
  },
  history: {
    title: 'Added before',
    done: 'Added',
    pending: 'In progress',
    failed: 'Failed',
    retry: 'Try again',
  },

  // by error code; every other code shows the generic text
  error: {
    not_connected: 'HubSpot is no longer connected. Connect it again.',
    not_authenticated: 'Sign in to Orvo to use HubSpot.',
    rate_limited: 'HubSpot is busy. Try again in a moment.',
    note_not_found: 'This note is no longer here.',
    network_error: "Couldn't reach HubSpot. Check your internet connection and try again.",
    generic: "HubSpot couldn't do that. Try again.",
  },
} as const satisfies TextTable;
