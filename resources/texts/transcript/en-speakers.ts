import type { TextTable } from '../text-table.ts';

/** Cloud transcription, speakers and their names, live notes of a recording, and the GPU. */
export const enTranscriptSpeakers = {
  // cloud transcription and speaker separation
  diarization: 'Separate speakers',
  diarizationDescription: 'The transcript shows who said what',
  diarizationClear: "Don't separate speakers",
  diarizationClearDescription: "The transcript won't show who said what",
  recordingOptionsTranscription: 'Transcription',
  cloudTranscription: 'Cloud transcription',
  cloudTranscriptionDescription:
    'Transcribe faster and more accurately. Your audio is sent to the cloud for it.',
  cloudTranscriptionIntelMacOnly: 'Macs with an Intel processor transcribe in the cloud only.',
  cloudTranscriptionAlwaysOn: 'Always on',
  chatgptTranscription: 'Transcribe with ChatGPT',
  chatgptTranscriptionDescription: 'Use your ChatGPT account to transcribe recordings',
  cloudTranscriptionLoginRequired: 'Sign in to use cloud transcription.',
  diarizationInitializing: 'Getting ready to separate speakers...',
  diarizationFinalizing: 'Finishing speaker separation...',

  // speakers, and separating them in a saved transcript
  speaker: 'Speaker {{number}}',
  renameSpeaker: 'Rename speaker',
  renameSpeakerScope: 'The new name applies to the whole note.',
  resetSpeakerName: 'Reset name',
  speakerRenameFailed: "Couldn't rename the speaker",
  speakerSuggestionChip: 'Suggested',
  speakerSuggestionAccept: 'Use this name',
  speakerSuggestionDismiss: 'Dismiss this name',
  speakerAutoRecognized: 'Recognized',
  speakerAutoRecognizedTooltip: 'Orvo recognized this speaker by voice',
  speakerRenameSearchPlaceholder: 'Search or enter a name...',
  speakerRenameSuggestionGroup: 'Suggestion',
  speakerRenameVoiceMatch: 'Voice match',
  speakerRenameProfilesGroup: 'Speaker profiles',
  speakerRenameMeBadge: 'Me',
  speakerRenameCreateProfile: 'Create a speaker profile for {{name}}',
  speakerRenameThisNoteOnly: 'Use this name in this note only',
  speakerRenameManageProfiles: 'Manage speaker profiles',
  diarizationError: "Couldn't separate the speakers",
  diarizationBatteryWarning: 'Separating speakers uses more battery.',
  diarizationLockedOn: 'The speakers of this transcript are already separated.',
  diarizationLockedOff: 'This transcript was made without separating speakers.',
  diarizationUploadRequiresDiarized:
    "This note's transcript separates speakers. Turn on speaker separation to add this audio.",
  diarizationUploadRequiresStandard:
    "This note's transcript doesn't separate speakers. Turn off speaker separation to add this audio.",
  diarizationLockedMixed:
    "Only parts of this note's transcript separate speakers, so no audio can be added. Add it to a new note instead.",
  diarizeTranscript: 'Separate speakers',
  diarizeTranscriptRunning: 'Separating speakers {{progress}}%',
  diarizeTranscriptConfirmTitle: 'Separate the speakers in this transcript?',
  diarizeTranscriptConfirmDescription:
    'Orvo recognizes the speakers in the saved recording and splits the transcript by speaker. The text stays as it is; only long sections with several people talking are transcribed again.',
  diarizeSpeakerlessConfirmDescription:
    'Orvo recognizes the speakers in the saved recording and fills them in where they are missing.',
  diarizeTranscriptDone: 'Speakers separated',
  diarizeTranscriptRecordingMissing: 'This note has no recording to recognize speakers in',
  transcriptionRestartRequired: 'The speech engine has stopped answering. Restart Orvo, then try again.',

  // options of a summary
  addInstruction: 'Add instructions',
  additionalInstructionPlaceholder: 'Add specific instructions...',
  summaryOptions: 'Summary options',
  summaryModeLabel: 'Template',
  summaryContextLabel: 'Sources',
  summaryModelLabel: 'Model',

  // notes beside a running recording, and speaking shares
  collectingAudio: 'Listening...',
  processingRemainingAudio: 'Processing the remaining audio...',
  speakerRecognitionAccuracyInfo: 'Speakers may not always be recognized correctly.',
  recordingConsentNotice: "Let everyone know that you're recording.",
  speakerShare: 'Speaking time',
  generateSpeakerSummaries: 'Summarize by speaker',
  speakerSummariesGenerating: 'Summarizing by speaker...',
  regenerateSpeakerSummaries: 'Summarize by speaker again',
  speakerSummariesFailed: "Couldn't summarize by speaker",

  // choosing the GPU, and its failures
  gpuDevice: 'GPU',
  gpuDeviceAuto: 'Auto',
  gpuDeviceAutoDescription: 'Orvo picks the best GPU',
  gpuDeviceDescription: 'The GPU used for speech recognition',
  gpuInitTrying: 'Trying {{deviceName}}...',
  gpuInitFailed: "Couldn't initialize the GPU",
  gpuInitFailedDescription:
    "Speech recognition couldn't start on this GPU. Try another one, or let Orvo choose.",
  gpuInitAllFailed: "Couldn't initialize any GPU",
  gpuInitAllFailedDescription:
    'All available GPUs failed to initialize. Speech recognition may not work on this system.',
  gpuInitAllFailedDetail: 'The following devices were tried:',
  gpuErrorReportTitle: 'GPU Error Report',
  gpuErrorCopyReport: 'Copy Error Report',
  gpuErrorReportCopied: 'Error report copied to clipboard',
  gpuErrorReportFeedback: 'Please submit this report as an issue so we can investigate:',
  gpuErrorFeedbackLink: 'Submit Feedback',
  gpuErrorTryAnother: 'Try Another GPU',
  gpuErrorUseAuto: 'Use Auto Mode',
} as const satisfies TextTable;
