import type { TextTable } from '../text-table.ts';

/** The saved transcript: editing, playing, exporting, searching, timestamps, and the microphone. */
export const enTranscriptSections = {
  // editing and deleting sections
  editTranscript: 'Edit',
  doneEditing: 'Done',
  playSection: 'Play section',
  transcriptUpdated: 'Changes saved',
  transcriptUpdateFailed: 'Failed to save',
  deleteEntry: 'Delete',
  deleteEntryDialogTitle: 'Delete this transcript section?',
  deleteEntryDialogDescription:
    'The selected text will be removed from the transcript. This cannot be undone.',
  deleteEntryWithAudio: "Also delete this section's audio",
  deleteEntryWithAudioDescription:
    'The matching part of the recording is removed and later timestamps are adjusted.',
  deleteEntryConfirm: 'Delete',
  deleteEntryFailed: 'Failed to delete',
  transcriptLineGone: 'This part of the transcript has changed in the meantime. Try again.',

  // playback and export
  audioLoading: 'Loading audio',
  recordingNotHereYet: 'This recording isn’t on this device yet',
  playRecording: 'Play recording',
  pauseRecording: 'Pause recording',
  changePlaybackSpeed: 'Change playback speed',
  exportRecording: 'Download audio',
  exportRecordingDone: 'Recording saved.',
  exportRecordingFailed: "Couldn't export the recording.",
  exportRecordingStopFirst: 'Recording in progress — stop the recording before downloading the audio.',

  // transcribing and translating a saved recording again
  retranscribeAll: 'Retranscribe all',
  retranscribeConfirmTitle: 'Retranscribe the whole recording?',
  retranscribeConfirmDescription:
    "Orvo transcribes the saved recording again from the start and replaces the current transcript. Your edits and translations won't be kept.",
  retranscribeConfirm: 'Retranscribe',
  retranscribeRecordingMissing: 'This note has no recording to transcribe again',
  retranscribeFailed: "Couldn't retranscribe",
  translatingTranscript: 'Translating the transcript…',
  translateTranscriptDone: 'Transcript translated',
  translateTranscriptFailed: "Couldn't translate the transcript",
  translateTranscriptConfirmTitle: 'Translate the transcript?',
  translateTranscriptConfirmDescription:
    'Also translate the transcript already saved in this note. Translation language: {{language}}',
  translateTranscriptConfirm: 'Translate',

  // search and replace
  searchPlaceholder: 'Search transcript...',
  noteSearchPlaceholder: 'Search note...',
  searchNoResults: 'No results',
  searchMatchCount: '{{current}} of {{total}}',
  searchTooltip: 'Search',
  previousSearchMatch: 'Previous search match',
  nextSearchMatch: 'Next search match',
  closeSearch: 'Close search',
  toggleReplace: 'Find and replace',
  replacePlaceholder: 'Replace with...',
  replaceAll: 'Replace all',
  replaceAllDone: '{{total}} replaced',
  replaceNoMatches: 'Nothing to replace',
  replaceAllFailed: 'Failed to replace',
  undoReplace: 'Undo',
  undoReplaceFailed: 'Failed to undo',

  // the floating transcript panel
  panelDragHandle: 'Drag to move the transcript panel',
  popOutPanel: 'Pop out to a floating panel',
  expandPanel: 'Expand the panel',
  collapsePanel: 'Collapse the panel',

  // timestamps
  timestampSlashLabel: 'Timestamp',
  jumpToTimestamp: '{{time}} · Click to jump to this moment',
  timestampUnavailable: 'Timestamps can be added while recording or playing audio',
  addToNote: 'Add timestamp to note',
  addedToNote: 'Added to note',
  noteNotOpen: 'Open the note to add a timestamp',

  // the microphone; the keys of the first section are the core's warning codes
  micWarning: {
    'mic-fallback':
      'The selected microphone is unavailable. Recording continues with the default microphone.',
    'mic-rerouted': 'The system input device changed. Recording continues with the new microphone.',
    'mic-reconnected': 'Microphone reconnected. Recording continues.',
    'mic-silent':
      'No sound is being picked up from the microphone. Check your input device in System Settings.',
    'system-audio-lost': 'System audio capture stopped. Recording continues with the microphone only.',
  },
  micDisconnectedTitle: 'Microphone disconnected',
  micDisconnectedDescription:
    'Recording continues as silence and resumes automatically when the microphone reconnects.',
  micDisconnectedWaitingFor: 'Waiting for: {{device}}',
  micDisconnectedUseOther: 'Use another microphone',
  micDisconnectedSwitchFailed: "Couldn't open that microphone. Choose another one.",
  micDisconnectedTag: 'Mic disconnected',
  micDisconnectedOpenAppHint: 'Open Orvo to choose another microphone.',
  micErrorNoAudio: 'The microphone did not deliver any audio. Please check your input device and try again.',
} as const satisfies TextTable;
