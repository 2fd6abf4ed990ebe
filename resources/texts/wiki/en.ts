import type { TextTable } from '../text-table.ts';

/** The wiki that Codex builds from the notes: building it, reading and editing articles, and asking it. */
export const enWiki = {
  // start, and whether Codex is ready
  createWiki: 'Create your wiki',
  emptyDescription: 'Codex reads your notes and turns them into a wiki that is easy to browse and ask.',
  codexUnavailable: "Codex isn't installed",
  installCodex: 'Install Codex on this computer, then check again.',
  loginRequired: 'Sign in to Codex',
  loginInstructions: 'Run codex login in a terminal and choose ChatGPT, then check again.',
  codexDisabled: 'Codex is turned off',
  openCodexSettings: 'Open Codex settings',
  codexReady: 'Codex is ready',
  refresh: 'Check again',

  // building the wiki, and deleting it
  start: 'Start building',
  stop: 'Stop',
  resume: 'Continue',
  purge: 'Delete wiki',
  purgeConfirmTitle: 'Delete the whole wiki?',
  purgeConfirmDescription:
    "All its articles will be deleted. Your notes stay as they are. This can't be undone.",
  purgeConfirmDescriptionActive:
    "Building stops, and all its articles will be deleted. Your notes stay as they are. This can't be undone.",
  purgeConfirmAction: 'Delete wiki',
  purgeCancel: 'Cancel',
  purgeWorking: 'Deleting…',
  purgeFailed: "Couldn't delete the wiki. Try again.",
  processing: 'Continue building',

  // model and reasoning effort
  model: 'Model',
  modelPlaceholder: 'Choose a model',
  modelUnavailable: '{{model}} is no longer available. Choose another model.',
  chooseModelAgain: 'Choose a model again',
  effortLabel: 'Reasoning effort',
  effortDefault: 'Default',
  fastMode: 'Fast mode',
  fastModeDescription: 'Builds faster and uses more of your Codex limit',
  effort: {
    none: 'None',
    minimal: 'Minimal',
    low: 'Low',
    medium: 'Medium',
    high: 'High',
    xhigh: 'Extra high',
    max: 'Maximum',
    ultra: 'Ultra',
  },
  accountWarning: 'Building the wiki uses the limit of your ChatGPT subscription.',

  // progress and failures
  activityEmptyTitle: 'Nothing happening yet',
  activityEmptyDescription: 'Once building starts, you can watch Codex work here.',
  keepOpen: 'Keep Orvo running until the wiki is finished.',
  processed: '{{processed}} of {{total}} notes',
  failedNotes: "Notes that couldn't be added: {{count}}",
  failureShowNotes: 'Show notes ({{count}})',
  failureMoreNotes: 'and {{count}} more',
  failureReason: {
    usageLimit: {
      title: "You've reached your Codex limit.",
      action: 'Continue once it resets.',
      actionWhenDone: 'Start building again once it resets.',
    },
    signIn: {
      title: 'Codex is signed out.',
      action: 'Sign in again, then continue.',
      actionWhenDone: 'Sign in again, then start building.',
    },
    noModel: {
      title: 'No model is chosen.',
      action: 'Choose a model, then continue.',
      actionWhenDone: 'Choose a model, then start building.',
    },
    network: {
      title: 'Your internet connection dropped.',
      action: 'Check your connection, then continue.',
      actionWhenDone: 'Check your connection, then start building.',
    },
    diskFull: {
      title: 'Your disk is full.',
      action: 'Free up some space, then continue.',
      actionWhenDone: 'Free up some space, then start building.',
    },
  },
  eta: 'About {{time}} left',
  agentActivity: 'Codex activity',

  // articles
  articles: 'Articles',
  selectFile: 'Choose an article',
  loadingWiki: 'Loading the wiki…',
  saved: 'Saved',
  saveFailed: 'Save failed',
  saving: 'Saving…',
  unsavedConflict: 'This article was changed while you were editing it.',
  keepMine: 'Keep my version',
  reload: 'Load the new version',

  // tree, questions, and upkeep
  noFiles: 'No articles yet',
  askWiki: 'Ask the wiki',
  askDescription: 'Orvo looks for the answer in your wiki.',
  askPlaceholder: 'Ask the wiki...',
  askWorking: 'Searching the wiki…',
  askEmptyWiki: 'Create your wiki first, then ask it anything.',
  askError: "Couldn't get an answer. Try again.",
  lint: 'Tidy up the wiki',
  lintRequest: 'Check the wiki for broken links, contradictions, and duplicate articles, and tidy it up.',
  archive: 'Save to the wiki',
  archiveRequest: 'Save this answer to the wiki.',
  updatingWiki: 'Updating the wiki…',
  wikiJustUpdated: 'The wiki was just updated',
  readingArticle: 'Opening {{title}}…',
  noSuchFile: "This article doesn't exist.",
  readFailed: "Couldn't open this article.",
  lintWorking: 'Tidying up…',
  lintComplete: 'Wiki tidied up',
  lintFailed: "Couldn't tidy up the wiki",
  archiveWorking: 'Saving to the wiki…',
  suggestTopics: 'What topics does my wiki cover?',
  suggestRecap: "What's new in my wiki this week?",
} as const satisfies TextTable;
