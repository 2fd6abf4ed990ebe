/*
 * Holds the French texts for telling speakers apart, along with cloud transcription, summary
 * options, speaking shares and the choice of a GPU. It is a flat object of strings, and the ones
 * that depend on a value carry a slot for a speaker number, a name, a progress figure or a device
 * name. The speaker texts follow the feature from the option set before recording, through
 * renaming and suggested names, to separating speakers in a saved transcript. frTranscript spreads
 * this table third, before the section and gap texts.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSpeakers } from './en-speakers.ts';

/**
 * The texts on adding audio cover three cases. A transcript with speakers asks for the option to
 * be on, one without asks for it to be off, and a mixed one takes no more audio and points to a
 * new note. diarizeTranscriptRunning already contains the percent sign, so progress is a bare
 * number: 40 gives "Distinction des locuteurs 40 %". In the same way, number 2 gives "Locuteur 2".
 * gpuErrorUseAuto names the choice labelled by gpuDeviceAuto, so the two must keep the same word.
 * gpuInitAllFailedDetail ends in a colon because the tried devices are meant to follow it.
 */
export const frTranscriptSpeakers: Translation<typeof enTranscriptSpeakers> = {
  // cloud transcription and speaker separation
  diarization: 'Distinguer les locuteurs',
  diarizationDescription: 'La transcription indique qui a dit quoi',
  diarizationClear: 'Ne pas distinguer les locuteurs',
  diarizationClearDescription: 'La transcription n’indiquera pas qui a dit quoi',
  recordingOptionsTranscription: 'Transcription',
  cloudTranscription: 'Transcription cloud',
  cloudTranscriptionDescription:
    'Transcrire plus vite et avec plus de précision. Votre audio est envoyé dans le cloud pour cela.',
  cloudTranscriptionIntelMacOnly:
    'Les Mac équipés d’un processeur Intel transcrivent uniquement dans le cloud.',
  cloudTranscriptionAlwaysOn: 'Toujours activée',
  chatgptTranscription: 'Transcrire avec ChatGPT',
  chatgptTranscriptionDescription: 'Utiliser votre compte ChatGPT pour transcrire les enregistrements',
  cloudTranscriptionLoginRequired: 'Connectez-vous pour utiliser la transcription cloud.',
  diarizationInitializing: 'Préparation de la distinction des locuteurs...',
  diarizationFinalizing: 'Finalisation de la distinction des locuteurs...',

  // speakers, and separating them in a saved transcript
  speaker: 'Locuteur {{number}}',
  renameSpeaker: 'Renommer le locuteur',
  renameSpeakerScope: 'Le nouveau nom s’applique à toute la note.',
  resetSpeakerName: 'Rétablir le nom',
  speakerRenameFailed: 'Impossible de renommer le locuteur',
  speakerSuggestionChip: 'Suggéré',
  speakerSuggestionAccept: 'Utiliser ce nom',
  speakerSuggestionDismiss: 'Ignorer ce nom',
  speakerAutoRecognized: 'Reconnu',
  speakerAutoRecognizedTooltip: 'Orvo a reconnu ce locuteur à sa voix',
  speakerRenameSearchPlaceholder: 'Rechercher ou saisir un nom...',
  speakerRenameSuggestionGroup: 'Suggestion',
  speakerRenameVoiceMatch: 'Voix correspondante',
  speakerRenameProfilesGroup: 'Profils de locuteurs',
  speakerRenameMeBadge: 'Moi',
  speakerRenameCreateProfile: 'Créer un profil de locuteur pour {{name}}',
  speakerRenameThisNoteOnly: 'Utiliser ce nom dans cette note uniquement',
  speakerRenameManageProfiles: 'Gérer les profils de locuteurs',
  diarizationError: 'Impossible de distinguer les locuteurs',
  diarizationBatteryWarning: 'Distinguer les locuteurs consomme plus de batterie.',
  diarizationLockedOn: 'Les locuteurs de cette transcription sont déjà distingués.',
  diarizationLockedOff: 'Cette transcription a été faite sans distinguer les locuteurs.',
  diarizationUploadRequiresDiarized:
    'La transcription de cette note distingue les locuteurs. Activez cette option pour ajouter cet audio.',
  diarizationUploadRequiresStandard:
    'La transcription de cette note ne distingue pas les locuteurs. Désactivez cette option pour ajouter cet audio.',
  diarizationLockedMixed:
    'Seules certaines parties de cette transcription distinguent les locuteurs : on ne peut donc pas y ajouter d’audio. Ajoutez-le plutôt à une nouvelle note.',
  diarizeTranscript: 'Distinguer les locuteurs',
  diarizeTranscriptRunning: 'Distinction des locuteurs {{progress}} %',
  diarizeTranscriptConfirmTitle: 'Distinguer les locuteurs de cette transcription ?',
  diarizeTranscriptConfirmDescription:
    'Orvo reconnaît les locuteurs dans l’enregistrement conservé et découpe la transcription par locuteur. Le texte reste tel quel ; seules les longues sections où plusieurs personnes parlent sont retranscrites.',
  diarizeSpeakerlessConfirmDescription:
    'Orvo reconnaît les locuteurs dans l’enregistrement conservé et les ajoute là où ils manquent.',
  diarizeTranscriptDone: 'Locuteurs distingués',
  diarizeTranscriptRecordingMissing: 'Cette note n’a pas d’enregistrement où reconnaître les locuteurs',
  transcriptionRestartRequired: 'Le moteur vocal ne répond plus. Redémarrez Orvo, puis réessayez.',

  // options of a summary
  addInstruction: 'Ajouter des instructions',
  additionalInstructionPlaceholder: 'Ajouter des instructions précises...',
  summaryOptions: 'Options du résumé',
  summaryModeLabel: 'Format',
  summaryContextLabel: 'Sources',
  summaryModelLabel: 'Modèle',

  // notes beside a running recording, and speaking shares
  collectingAudio: 'À l’écoute...',
  processingRemainingAudio: 'Traitement de l’audio restant...',
  speakerRecognitionAccuracyInfo: 'Les locuteurs ne sont pas toujours reconnus correctement.',
  recordingConsentNotice: 'Prévenez tout le monde que vous enregistrez.',
  speakerShare: 'Temps de parole',
  generateSpeakerSummaries: 'Résumer par locuteur',
  speakerSummariesGenerating: 'Résumé par locuteur en cours...',
  regenerateSpeakerSummaries: 'Résumer de nouveau par locuteur',
  speakerSummariesFailed: 'Impossible de résumer par locuteur',

  // choosing the GPU, and its failures
  gpuDevice: 'GPU',
  gpuDeviceAuto: 'Auto',
  gpuDeviceAutoDescription: 'Orvo choisit le meilleur GPU',
  gpuDeviceDescription: 'Le GPU utilisé pour la reconnaissance vocale',
  gpuInitTrying: 'Essai : {{deviceName}}...',
  gpuInitFailed: 'Impossible d’initialiser le GPU',
  gpuInitFailedDescription:
    'La reconnaissance vocale n’a pas pu démarrer sur ce GPU. Essayez-en un autre ou laissez Orvo choisir.',
  gpuInitAllFailed: 'Impossible d’initialiser un GPU',
  gpuInitAllFailedDescription:
    'Aucun des GPU disponibles n’a pu être initialisé. La reconnaissance vocale ne fonctionnera peut-être pas sur ce système.',
  gpuInitAllFailedDetail: 'Périphériques essayés :',
  gpuErrorReportTitle: 'Rapport d’erreur du GPU',
  gpuErrorCopyReport: 'Copier le rapport d’erreur',
  gpuErrorReportCopied: 'Rapport d’erreur copié dans le presse-papiers',
  gpuErrorReportFeedback: 'Envoyez-nous ce rapport pour que nous puissions chercher la cause :',
  gpuErrorFeedbackLink: 'Envoyer un commentaire',
  gpuErrorTryAnother: 'Essayer un autre GPU',
  gpuErrorUseAuto: 'Utiliser le mode Auto',
};
