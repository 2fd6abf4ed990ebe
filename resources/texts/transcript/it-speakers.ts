/*
 * Supplies the Italian wording for telling speakers apart, both as a recording option and as a
 * later step on a saved transcript, and for naming the voices that were found. The same table
 * holds the texts for cloud transcription, summary options, speaking time and the choice of GPU.
 * It is flat and holds strings only, with braces marking the values to be filled in. Like its
 * sibling tables it takes its key set from the English one through a type import and is spread
 * into the combined Italian transcript table.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSpeakers } from './en-speakers.ts';

/**
 * The diarization keys separate states that look alike. LockedOn and LockedOff report how the
 * existing transcript was made, the two UploadRequires texts tell the user to switch the option to
 * match it before adding audio, and LockedMixed refuses added audio altogether and points to a new
 * note. The percent sign belongs to the progress string, so the value is passed without one: 40
 * gives "Riconoscimento di chi parla 40%". Likewise number 2 gives "Voce 2". Short labels agree
 * with an unspoken noun: Automatica is feminine because of GPU, and Sempre attiva because of
 * trascrizione, so changing that noun can change the ending.
 */
export const itTranscriptSpeakers: Translation<typeof enTranscriptSpeakers> = {
  // cloud transcription and speaker separation
  diarization: 'Distingui chi parla',
  diarizationDescription: 'La trascrizione mostra chi ha detto che cosa',
  diarizationClear: 'Non distinguere chi parla',
  diarizationClearDescription: 'La trascrizione non mostrerà chi ha detto che cosa',
  recordingOptionsTranscription: 'Trascrizione',
  cloudTranscription: 'Trascrizione nel cloud',
  cloudTranscriptionDescription:
    'Trascrivi più in fretta e con più precisione. Per farlo, il tuo audio viene inviato al cloud.',
  cloudTranscriptionIntelMacOnly: 'I Mac con processore Intel trascrivono solo nel cloud.',
  cloudTranscriptionAlwaysOn: 'Sempre attiva',
  chatgptTranscription: 'Trascrivi con ChatGPT',
  chatgptTranscriptionDescription: 'Usa il tuo account ChatGPT per trascrivere le registrazioni',
  cloudTranscriptionLoginRequired: 'Accedi per usare la trascrizione nel cloud.',
  diarizationInitializing: 'Preparazione del riconoscimento di chi parla...',
  diarizationFinalizing: 'Completamento del riconoscimento di chi parla...',

  // speakers, and separating them in a saved transcript
  speaker: 'Voce {{number}}',
  renameSpeaker: 'Rinomina chi parla',
  renameSpeakerScope: 'Il nuovo nome vale in tutta la nota.',
  resetSpeakerName: 'Ripristina il nome',
  speakerRenameFailed: 'Impossibile cambiare il nome',
  speakerSuggestionChip: 'Suggerito',
  speakerSuggestionAccept: 'Usa questo nome',
  speakerSuggestionDismiss: 'Ignora questo nome',
  speakerAutoRecognized: 'Riconosciuto',
  speakerAutoRecognizedTooltip: 'Orvo ha riconosciuto questa persona dalla voce',
  speakerRenameSearchPlaceholder: 'Cerca o scrivi un nome...',
  speakerRenameSuggestionGroup: 'Suggerimento',
  speakerRenameVoiceMatch: 'La voce corrisponde',
  speakerRenameProfilesGroup: 'Profili vocali',
  speakerRenameMeBadge: 'Io',
  speakerRenameCreateProfile: 'Crea un profilo vocale per {{name}}',
  speakerRenameThisNoteOnly: 'Usa questo nome solo in questa nota',
  speakerRenameManageProfiles: 'Gestisci i profili vocali',
  diarizationError: 'Impossibile distinguere chi parla',
  diarizationBatteryWarning: 'Distinguere chi parla consuma più batteria.',
  diarizationLockedOn: 'In questa trascrizione chi parla è già distinto.',
  diarizationLockedOff: 'Questa trascrizione è stata fatta senza distinguere chi parla.',
  diarizationUploadRequiresDiarized:
    "La trascrizione di questa nota distingue chi parla. Attiva l'opzione per aggiungere questo audio.",
  diarizationUploadRequiresStandard:
    "La trascrizione di questa nota non distingue chi parla. Disattiva l'opzione per aggiungere questo audio.",
  diarizationLockedMixed:
    'Solo alcune parti di questa trascrizione distinguono chi parla, quindi non si può aggiungere audio. Aggiungilo a una nuova nota.',
  diarizeTranscript: 'Distingui chi parla',
  diarizeTranscriptRunning: 'Riconoscimento di chi parla {{progress}}%',
  diarizeTranscriptConfirmTitle: 'Distinguere chi parla in questa trascrizione?',
  diarizeTranscriptConfirmDescription:
    "Orvo riconosce chi parla nella registrazione salvata e divide la trascrizione di conseguenza. Il testo resta com'è; vengono trascritte di nuovo solo le sezioni lunghe in cui parlano più persone.",
  diarizeSpeakerlessConfirmDescription:
    'Orvo riconosce chi parla nella registrazione salvata e lo aggiunge dove manca.',
  diarizeTranscriptDone: 'Chi parla è ora distinto',
  diarizeTranscriptRecordingMissing: 'Questa nota non ha una registrazione in cui riconoscere chi parla',
  transcriptionRestartRequired: 'Il motore vocale non risponde più. Riavvia Orvo, poi riprova.',

  // options of a summary
  addInstruction: 'Aggiungi istruzioni',
  additionalInstructionPlaceholder: 'Aggiungi istruzioni specifiche...',
  summaryOptions: 'Opzioni del riassunto',
  summaryModeLabel: 'Template',
  summaryContextLabel: 'Fonti',
  summaryModelLabel: 'Modello',

  // notes beside a running recording, and speaking shares
  collectingAudio: 'In ascolto...',
  processingRemainingAudio: "Elaborazione dell'audio rimasto...",
  speakerRecognitionAccuracyInfo: 'Chi parla potrebbe non essere sempre riconosciuto correttamente.',
  recordingConsentNotice: 'Fai sapere a tutti che stai registrando.',
  speakerShare: 'Tempo di parola',
  generateSpeakerSummaries: 'Riassumi per persona',
  speakerSummariesGenerating: 'Riassunto per persona in corso...',
  regenerateSpeakerSummaries: 'Riassumi di nuovo per persona',
  speakerSummariesFailed: 'Impossibile riassumere per persona',

  // choosing the GPU, and its failures
  gpuDevice: 'GPU',
  gpuDeviceAuto: 'Automatica',
  gpuDeviceAutoDescription: 'Orvo sceglie la GPU migliore',
  gpuDeviceDescription: 'La GPU usata per il riconoscimento vocale',
  gpuInitTrying: 'Prova di {{deviceName}}...',
  gpuInitFailed: 'Impossibile avviare la GPU',
  gpuInitFailedDescription:
    "Il riconoscimento vocale non è partito su questa GPU. Provane un'altra o lascia scegliere a Orvo.",
  gpuInitAllFailed: 'Impossibile avviare una GPU',
  gpuInitAllFailedDescription:
    'Nessuna delle GPU disponibili è partita. Il riconoscimento vocale potrebbe non funzionare su questo sistema.',
  gpuInitAllFailedDetail: 'Dispositivi provati:',
  gpuErrorReportTitle: 'Rapporto di errore della GPU',
  gpuErrorCopyReport: 'Copia il rapporto di errore',
  gpuErrorReportCopied: 'Rapporto di errore copiato negli appunti',
  gpuErrorReportFeedback: 'Inviaci questo rapporto, così possiamo cercare la causa:',
  gpuErrorFeedbackLink: 'Invia un commento',
  gpuErrorTryAnother: "Prova un'altra GPU",
  gpuErrorUseAuto: 'Usa la modalità automatica',
};
