import type { TextTable } from '../text-table.ts';

/** Summaries and their prompts, errors of the speech engine, keywords, chat sessions, and usage limits. */
export const enTranscriptSummary = {
  // making a summary, with or without an own prompt
  generateSummary: 'Generate summary',
  regenerateSummary: 'Regenerate summary',
  summaryEmptyStateNoTranscript: 'Record something or write a note, then summarize it here.',
  summaryEmptyStateWithTranscript: 'This note is ready to summarize.',
  editPrompt: 'Edit prompt',
  editPromptTitle: 'Edit summary prompt',
  editPromptDescription: 'Summaries follow these instructions.',
  systemPrompt: 'System prompt',
  userPrompt: 'User prompt',
  savePrompt: 'Save prompt',
  cancel: 'Cancel',
  resetPrompt: 'Reset to default',
  default: 'Default',
  customPrompt: 'Custom prompt',
  execute: 'Run',
  promptInput: 'Prompt',
  customPromptDialogTitle: 'Summarize with a custom prompt',
  customPromptDialogDescription: 'Describe what the summary should contain and how it should look.',
  customPromptPlaceholder: 'e.g. List the decisions first, then the open questions...',
  customPromptHistory: 'Recent prompts',
  noCustomPromptHistory: "Prompts you've used appear here.",
  deleteCustomPromptHistoryItem: 'Delete this prompt',
  noNoteSelected: 'No note selected',

  // states and errors of the speech engine, recordings, and uploads
  sttStartFailed: "Couldn't start the speech engine",
  sttModelLoading: 'Loading the speech model...',
  sttConnecting: 'Connecting...',
  sttRecording: 'Recording',
  sttProcessing: 'Transcribing...',
  sttError: 'The speech engine ran into a problem',
  sttReady: 'Ready',
  audioUploadFailedGeneric: "Couldn't upload the audio.",
  audioUploadErrorGeneric: 'An error occurred while uploading the audio.',
  unsupportedAudioFormatWithFormats: "This audio format isn't supported. Supported formats: {{formats}}",
  recordingStartFailed: "Couldn't start the recording. Try again.",
  recordingStopFailed: "Couldn't stop the recording. Try again.",
  recordingInterrupted:
    'The recording ended because of a problem. What was recorded until then is in the note.',
  recordingBlockedByDiarization: 'You can record once the speakers have been separated.',
  recordingBlockedByTranscription: 'You can record once the transcription under way is finished.',
  recordingBlockedByBackgroundJob: 'You can record once the background job is finished.',
  systemAudioCaptureFailed: "Couldn't record computer audio.",
  ffmpegMissing:
    'The program ffmpeg is missing, without which no sound can be saved. Install it, then record again.',
  microphoneMissing: 'No microphone is connected. Connect one, then try again.',
  microphoneAccessFailed:
    "Couldn't use the microphone. Check in the system settings that Orvo is allowed to use it, then try again.",
  microphoneAccessFailedWindows:
    "Couldn't use the microphone. Allow it in Windows Settings > Privacy & security > Microphone, then try again.",
  batteryWarningMessage:
    'Transcribing on this device uses more battery. Plug in your computer for long recordings.',
  waitingForSpeechEnd: 'Waiting for the end of the sentence...',

  // output language, language search, and system settings
  outputLanguage: 'Output language',
  selectOutputLanguage: 'Choose an output language',
  sameAsTranscript: 'Same as the transcript',
  german: 'German',
  promptTranscriptHint: 'The transcript is added to your prompt automatically.',
  enterLanguage: 'Enter language...',
  generatingSummary: 'Generating summary...',
  searchLanguage: 'Search languages...',
  noLanguageFound: 'No languages found',
  systemAudioPermissionTitle: 'Allow Orvo to record computer audio',
  systemAudioPermissionMessage:
    'Orvo needs your permission in the system settings to record what your computer plays.',
  openSystemSettings: 'Open system settings',

  // summary failures and notices
  noTranscriptToSummarize: "There's no transcript to summarize yet.",
  summarizeFailed: 'Failed to generate summary.',
  summaryAlreadyRunning: 'This note is already being summarized.',
  recognizingSlideText: 'Reading the slides...',
  slideTextNotFound: 'No text was found in the slides.',
  slideTextLanguageUnavailable:
    'The slides could not be read because this computer has no text recognition for {{language}}.',
  summaryContentConflict: "The summary was edited in the meantime, so the new one didn't replace it.",
  summarizingWarning:
    'Generating summary. You can switch screens; the summary will be saved to this note. Keep Orvo running until it finishes.',
  summaryNotifyAction: 'Notify me',
  summaryNotifyAllowHint: 'Allow notifications, and Orvo tells you when the summary is ready.',

  // keywords
  addContext: 'Add context',
  keywords: 'Keywords',
  keywordsConfigured: 'Keywords added',
  keywordsNone: 'No keywords',
  keywordsTooltip: 'Add names and terms for a more accurate transcript',
  keywordsSettings: 'Keywords',
  keywordsDescription:
    'Add names, terms, and abbreviations that will come up, and Orvo transcribes them correctly.',
  contextSettings: 'Context',
  contextDescription: 'Tell Orvo what this recording is about.',
  contextPlaceholder: 'e.g. names of people, products, and technical terms...',
  keywordPresets: 'Keywords from other notes',
  noKeywordPresets: 'No other notes have keywords yet.',
  extractFromSlides: 'Get from slides',
  extracting: 'Getting keywords...',
  contextSaved: 'Keywords saved',
  contextSaveFailed: "Couldn't save the keywords",
  extractionSuccess: 'Keywords added from the slides',
  extractionFailed: "Couldn't get keywords from the slides",
  noSlidesFound: 'No text was found in the slides',

  // download of the AI model that runs on the device
  modelDownload: {
    title: 'Download the on-device AI model',
    subtitle: 'Summarize and chat right on your computer.',
    bullet1: 'Works without an internet connection',
    bullet2: 'Your notes stay on this device',
    startDownload: 'Download',
    completed: 'The model is ready.',
    error: "Couldn't download the model.",
    retry: 'Try again',
  },

  // sessions of a note's chat
  newChat: 'New chat',
  sessionList: 'Chats',
  sessionListTooltip: 'Show chats',
  noSessions: 'No chats yet',
  deleteSession: 'Delete chat',
  confirmDeleteSession: 'Delete this chat?',
  sessionDeleted: 'Chat deleted',
  selectChatSession: 'Choose a chat',
  switchProviderFailed: "Couldn't switch the model",

  // usage limits
  quotaDialogTitle: 'AI usage limit reached',
  quotaDialogDescription: "You've used all your AI usage for now.",
  quotaDialogTranscription: 'You can keep recording and transcribing on this device.',
  quotaDialogAiFeatures: 'Summaries, chat, and translation are available again after your usage resets.',
  quotaDialogClose: 'Close',
  aiQuotaNoticeTranslationRecording: 'Live translation is paused. Recording continues.',
  aiQuotaNoticeTranslationStopped: "Part of this recording wasn't translated.",
  aiQuotaNoticeMeetingNotes: "Notetaker AI couldn't keep updating this note.",

  // sources of a summary, states of a chat
  context: {
    all: 'All content',
    none: 'Nothing selected',
    selected: 'Selected',
    transcript: 'Transcript',
    memo: 'Memo',
    slide: 'Slides',
    meeting_notes: 'Note',
  },
  chatAborted: 'Answer stopped',
  editMessage: 'Edit message',
  thinking: 'Thinking…',
  localModelWarning: 'Models on this device can be slower and less accurate.',

  // summary templates
  template: 'Template',
  summaryTemplateDefault: 'Default',
  summaryTemplateSlide: 'Slide',
  summaryTemplateCustom: 'Custom',
} as const satisfies TextTable;
