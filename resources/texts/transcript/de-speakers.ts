/*
 * Holds the German texts about who is speaking and how speech is recognised: cloud transcription,
 * telling speakers apart during or after a recording, naming them, summaries by speaker, and the
 * choice of graphics processor. The groups follow the course of a task, from switching an option
 * on, through progress, to a result or a failure with advice on what to do next. Brace names mark
 * values that the caller fills in, such as a speaker number or a device name. The object has no
 * logic or state of its own, and its link to the English table exists only in the type system.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSpeakers } from './en-speakers.ts';

/**
 * The upload messages depend on the transcript's state. If it separates speakers, the user is told
 * to switch recognition on; if it does not, to switch it off; if only parts do, neither setting
 * helps and a new note is suggested. The two confirm descriptions differ too: one splits the
 * transcript by voice and may transcribe long mixed sections again, the other only adds missing
 * speakers. In diarizeTranscriptRunning the percent sign is part of the text, so progress must be
 * a bare number: 40 gives "40%". Number 2 in speaker gives "Sprecher 2". Texts ending in a colon
 * introduce what follows them.
 */
export const deTranscriptSpeakers: Translation<typeof enTranscriptSpeakers> = {
  // cloud transcription and speaker separation
  diarization: 'Sprecher unterscheiden',
  diarizationDescription: 'Das Transkript zeigt, wer was gesagt hat',
  diarizationClear: 'Sprecher nicht unterscheiden',
  diarizationClearDescription: 'Das Transkript zeigt nicht, wer was gesagt hat',
  recordingOptionsTranscription: 'Transkription',
  cloudTranscription: 'Cloud-Transkription',
  cloudTranscriptionDescription:
    'Schneller und genauer transkribieren. Dafür wird dein Ton in die Cloud gesendet.',
  cloudTranscriptionIntelMacOnly: 'Macs mit Intel-Prozessor transkribieren nur in der Cloud.',
  cloudTranscriptionAlwaysOn: 'Immer an',
  chatgptTranscription: 'Mit ChatGPT transkribieren',
  chatgptTranscriptionDescription: 'Aufnahmen mit deinem ChatGPT-Konto transkribieren',
  cloudTranscriptionLoginRequired: 'Melde dich an, um die Cloud-Transkription zu nutzen.',
  diarizationInitializing: 'Die Sprechererkennung wird vorbereitet...',
  diarizationFinalizing: 'Die Sprechererkennung wird abgeschlossen...',

  // speakers, and separating them in a saved transcript
  speaker: 'Sprecher {{number}}',
  renameSpeaker: 'Sprecher umbenennen',
  renameSpeakerScope: 'Der neue Name gilt in der ganzen Notiz.',
  resetSpeakerName: 'Namen zurücksetzen',
  speakerRenameFailed: 'Das Umbenennen hat nicht geklappt',
  speakerSuggestionChip: 'Vorschlag',
  speakerSuggestionAccept: 'Diesen Namen verwenden',
  speakerSuggestionDismiss: 'Diesen Namen verwerfen',
  speakerAutoRecognized: 'Erkannt',
  speakerAutoRecognizedTooltip: 'Orvo hat die Person an der Stimme erkannt',
  speakerRenameSearchPlaceholder: 'Namen suchen oder eingeben...',
  speakerRenameSuggestionGroup: 'Vorschlag',
  speakerRenameVoiceMatch: 'Stimme passt',
  speakerRenameProfilesGroup: 'Sprecherprofile',
  speakerRenameMeBadge: 'Ich',
  speakerRenameCreateProfile: 'Sprecherprofil für {{name}} erstellen',
  speakerRenameThisNoteOnly: 'Diesen Namen nur in dieser Notiz verwenden',
  speakerRenameManageProfiles: 'Sprecherprofile verwalten',
  diarizationError: 'Die Sprecher konnten nicht unterschieden werden',
  diarizationBatteryWarning: 'Sprecher zu unterscheiden braucht mehr Akku.',
  diarizationLockedOn: 'In diesem Transkript sind die Sprecher schon unterschieden.',
  diarizationLockedOff: 'Dieses Transkript ist ohne Sprechererkennung entstanden.',
  diarizationUploadRequiresDiarized:
    'Das Transkript dieser Notiz unterscheidet Sprecher. Schalte die Sprechererkennung ein, um diesen Ton hinzuzufügen.',
  diarizationUploadRequiresStandard:
    'Das Transkript dieser Notiz unterscheidet keine Sprecher. Schalte die Sprechererkennung aus, um diesen Ton hinzuzufügen.',
  diarizationLockedMixed:
    'Nur Teile dieses Transkripts unterscheiden Sprecher. Deshalb lässt sich kein Ton hinzufügen. Nimm dafür eine neue Notiz.',
  diarizeTranscript: 'Sprecher unterscheiden',
  diarizeTranscriptRunning: 'Sprecher werden unterschieden {{progress}}%',
  diarizeTranscriptConfirmTitle: 'Die Sprecher in diesem Transkript unterscheiden?',
  diarizeTranscriptConfirmDescription:
    'Orvo erkennt in der gespeicherten Aufnahme, wer spricht, und teilt das Transkript danach auf. Der Text bleibt, wie er ist; nur lange Abschnitte mit mehreren Stimmen werden neu transkribiert.',
  diarizeSpeakerlessConfirmDescription:
    'Orvo erkennt in der gespeicherten Aufnahme, wer spricht, und ergänzt die Sprecher, wo sie fehlen.',
  diarizeTranscriptDone: 'Sprecher unterschieden',
  diarizeTranscriptRecordingMissing: 'Diese Notiz hat keine Aufnahme, in der sich Sprecher erkennen ließen',
  transcriptionRestartRequired:
    'Die Spracherkennung antwortet nicht mehr. Starte Orvo neu und versuche es dann erneut.',

  // options of a summary
  addInstruction: 'Anweisungen hinzufügen',
  additionalInstructionPlaceholder: 'Genaue Anweisungen hinzufügen...',
  summaryOptions: 'Optionen der Zusammenfassung',
  summaryModeLabel: 'Vorlage',
  summaryContextLabel: 'Quellen',
  summaryModelLabel: 'Modell',

  // notes beside a running recording, and speaking shares
  collectingAudio: 'Hört zu...',
  processingRemainingAudio: 'Der restliche Ton wird verarbeitet...',
  speakerRecognitionAccuracyInfo: 'Sprecher werden nicht immer richtig erkannt.',
  recordingConsentNotice: 'Sag allen Bescheid, dass du aufnimmst.',
  speakerShare: 'Redezeit',
  generateSpeakerSummaries: 'Nach Sprechern zusammenfassen',
  speakerSummariesGenerating: 'Wird nach Sprechern zusammengefasst...',
  regenerateSpeakerSummaries: 'Noch einmal nach Sprechern zusammenfassen',
  speakerSummariesFailed: 'Das Zusammenfassen nach Sprechern hat nicht geklappt',

  // choosing the GPU, and its failures
  gpuDevice: 'Grafikprozessor',
  gpuDeviceAuto: 'Automatisch',
  gpuDeviceAutoDescription: 'Orvo wählt den besten Grafikprozessor',
  gpuDeviceDescription: 'Der Grafikprozessor für die Spracherkennung',
  gpuInitTrying: '{{deviceName}} wird versucht...',
  gpuInitFailed: 'Der Grafikprozessor ließ sich nicht starten',
  gpuInitFailedDescription:
    'Auf diesem Grafikprozessor konnte die Spracherkennung nicht starten. Nimm einen anderen oder lass Orvo wählen.',
  gpuInitAllFailed: 'Kein Grafikprozessor ließ sich starten',
  gpuInitAllFailedDescription:
    'Keiner der vorhandenen Grafikprozessoren ließ sich starten. Vielleicht funktioniert die Spracherkennung auf diesem System nicht.',
  gpuInitAllFailedDetail: 'Diese Geräte wurden versucht:',
  gpuErrorReportTitle: 'Fehlerbericht zum Grafikprozessor',
  gpuErrorCopyReport: 'Fehlerbericht kopieren',
  gpuErrorReportCopied: 'Fehlerbericht in die Zwischenablage kopiert',
  gpuErrorReportFeedback: 'Sende uns diesen Bericht, damit wir der Sache nachgehen können:',
  gpuErrorFeedbackLink: 'Rückmeldung senden',
  gpuErrorTryAnother: 'Anderen Grafikprozessor versuchen',
  gpuErrorUseAuto: 'Automatisch wählen lassen',
};
