/*
 * Holds the French texts around making a recording: the tabs and chat of a note, copying,
 * recording options, automatic summaries, languages, computer sound and meeting videos. There is
 * no logic, just a flat object from key to string. None of these strings has a slot to fill, so
 * each can be shown as it stands. frTranscript spreads this table first, so a key repeated in a
 * later part would replace the text given here. The English table is imported as a type alone, so
 * it serves the type check and brings no English text in at run time.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptRecording } from './en-recording.ts';

/**
 * Keys are the contract with callers and stay in English; translate values only. French
 * "enregistrement" means both saving and recording, so the key decides: saveFailed and
 * autoSaveActive are about saving, recordingStopped about recording. Several texts promise
 * behaviour and must change along with it: forceStopTooltip says that audio not yet transcribed is
 * dropped, clearing a transcript is called irreversible, while a deleted meeting video goes to the
 * computer's trash and leaves note and recording in place. The two LockedByVideo texts explain why
 * computer sound and kept recordings cannot be switched off while meeting videos are recorded.
 * Curly apostrophes need no escape inside single quotes; a straight one would end the string.
 */
export const frTranscriptRecording: Translation<typeof enTranscriptRecording> = {
  // tabs of a note
  transcriptTab: 'Transcription',
  summaryTab: 'Résumé',
  noteTab: 'Note',
  chatTab: 'Chat',
  memoTab: 'Mémo',
  studyTab: 'Quiz',
  slideMemoTab: 'Mémos par diapositive',
  slideCommentTab: 'Commentaires',
  addTab: 'Ajouter un onglet',
  closeTab: 'Fermer l’onglet',
  moveTabHere: 'Déplacer l’onglet ici',
  addTabHint: 'Ajoutez un onglet pour le voir ici.',

  // chat about one note
  chatPlaceholder: 'Posez une question sur cette note...',
  sendMessage: 'Envoyer le message',
  stopGeneration: 'Arrêter la réponse',
  chatEmptyState: 'Posez une question sur cette note',
  chatEmptyStateDescription:
    'Demandez ce que vous voulez sur la transcription, le résumé ou les diapositives de cette note.',
  chatError: 'Aucune réponse reçue. Réessayez.',
  clearChat: 'Effacer le chat',
  confirmClearChat: 'Effacer ce chat ? Ses messages ne pourront pas être récupérés.',
  chatCleared: 'Chat effacé',

  // placeholders and language names
  transcriptPlaceholder: 'La transcription apparaîtra ici...',
  summaryPlaceholder: 'Écrire un résumé...',
  transcriptEmptyState: 'Pas encore de transcription. Démarrez un enregistrement ou ajoutez un fichier.',
  summaryEmptyState: 'Pas encore de résumé.',
  korean: 'Coréen',
  english: 'Anglais',

  // copying the transcript
  copy: 'Copier',
  selectNote: 'Choisir une note',
  nothingToCopy: 'Rien à copier',
  copySuccess: 'Copié dans le presse-papiers',
  copyFailed: 'Échec de la copie',
  copyOriginal: 'Copier l’original',
  copyTranslated: 'Copier la traduction',
  copyTextOnly: 'Copier sans les locuteurs',
  copyOriginalTextOnly: 'Copier l’original sans les locuteurs',
  copyTranslatedTextOnly: 'Copier la traduction sans les locuteurs',
  includeTimestamps: 'Inclure les horodatages',

  // recording file and recording options
  addRecordingFile: 'Ajouter un fichier d’enregistrement',
  continueRecording: 'Continuer l’enregistrement',
  recordingOptions: 'Options d’enregistrement',
  recordingOptionsTooltipDescription: 'Choisissez comment cet enregistrement est fait et conservé.',
  recordingOptionsBasic: 'Général',
  recordingOptionsQuality: 'Qualité',
  recordingOptionsStorage: 'Stockage',
  recordingOptionsAdvanced: 'Avancé',
  uploadAudio: 'Importer de l’audio',

  // summary status and automatic summaries
  summarizeTooltip: 'Résumer cette note',
  retrySummarizeTooltip: 'Résumer de nouveau',
  summarizing: 'Résumé en cours...',
  summaryDone: 'Résumé prêt',
  autoSummaryFailed: 'Impossible de résumer cette note automatiquement',
  autoSummaryOffer: 'Résumer automatiquement après chaque enregistrement ?',
  autoSummaryTurnOn: 'Activer',
  autoSummaryOfferHint: 'Vous pouvez changer cela à tout moment dans les réglages.',
  autoSummaryOfferDecline: 'Pas maintenant',
  autoSummaryTurnedOn: 'Les résumés automatiques sont activés',
  autoSummaryResummarize:
    'La transcription contient de nouvelles parties qui ne sont pas encore dans le résumé.',
  autoSummaryBlockedQuota:
    'Cette note n’a pas été résumée, car vous avez atteint votre limite d’utilisation de l’IA.',
  autoSummaryBlockedLogin: 'Connectez-vous pour résumer cette note automatiquement.',
  autoSaveActive: 'Enregistrement automatique activé',
  notSaved: 'Non enregistré',
  saveFailed: 'Échec de l’enregistrement',

  // languages and translation
  lectureLanguage: 'Langue parlée',
  recordingLanguage: 'Langue de l’enregistrement',
  autoDetectLanguage: 'Détecter la langue',
  translation: 'Traduction',
  translationDescription: 'Traduire la transcription pendant l’enregistrement',
  translationClearDescription: 'Désactiver la traduction',
  llmTools: 'Outils d’IA',
  batteryWarning: 'Consomme plus de batterie',
  noTranslation: 'Pas de traduction',
  translationNoneStatus: 'Traduction désactivée',

  // recording state and controls
  recording: 'Enregistrement',
  recordingInProgress: 'Enregistrement en cours',
  recordingStopped: 'Enregistrement arrêté',
  goToRecordingNote: 'Aller à la note en cours d’enregistrement',
  processing: 'Traitement...',
  emptyTranscript: 'Pas de texte',
  noteTaker: 'Notetaker AI',
  startRecording: 'Démarrer l’enregistrement',
  recordingInAnotherNote: 'Une autre note est en cours d’enregistrement',
  stopRecording: 'Arrêter l’enregistrement',
  forceStop: 'Forcer l’arrêt',
  forceStopTooltip: 'Arrêter maintenant et ignorer l’audio non encore transcrit',
  modelLoading: 'Chargement du modèle...',
  clearTranscriptTooltip: 'Effacer la transcription',
  clearTranscriptConfirmTitle: 'Effacer la transcription ?',
  clearTranscriptConfirmDescription:
    'Toute la transcription de cette note sera supprimée. Cette action est irréversible.',

  // system audio and meeting videos
  includeSystemAudio: 'Inclure le son de l’ordinateur',
  includeSystemAudioDescription:
    'Enregistrer aussi ce que joue votre ordinateur, comme les autres participants d’une réunion',
  includeSystemAudioCardDescription: 'Enregistrer aussi ce que joue votre ordinateur',
  recordingAudioSource: 'Source audio',
  recordingAudioMicrophoneOnly: 'Microphone seul',
  recordingAudioMicrophoneAndComputer: 'Microphone et son de l’ordinateur',
  systemAudioLockedByVideo:
    'Le son de l’ordinateur reste activé tant que les vidéos de réunion sont enregistrées',
  saveAudioLockedByVideo:
    'Les enregistrements sont toujours conservés tant que les vidéos de réunion sont enregistrées',
  saveMeetingVideo: 'Enregistrer la vidéo de la réunion',
  saveMeetingVideoDescription: 'Enregistrer une fenêtre ou un écran avec le son',
  saveMeetingVideoClear: 'Ne pas enregistrer la vidéo de la réunion',
  saveMeetingVideoClearDescription: 'Seul le son sera enregistré',

  // choosing the screen, and the saved meeting videos
  screenRecordingSource: 'Fenêtre ou écran',
  screenRecordingSelectSource: 'Choisir une fenêtre ou un écran',
  screenRecordingPickerTitle: 'Que faut-il enregistrer ?',
  screenRecordingPickerDescription: 'Orvo en conserve une vidéo avec votre enregistrement.',
  loadingScreenSources: 'Recherche des fenêtres et des écrans...',
  screenRecordingWindow: 'Fenêtre',
  screenRecordingScreen: 'Écran',
  screenSourcesLoadFailed: 'Impossible de charger vos fenêtres et écrans',
  screenSourcesEmpty: 'Aucune fenêtre ni aucun écran trouvé',
  screenSourcesLimited:
    'Ce bureau ne montre à Orvo que certaines fenêtres. Les autres et l’écran entier ne peuvent pas être enregistrés ici.',
  screenRecordingPermissionHint: 'Vérifiez qu’Orvo a le droit d’enregistrer l’écran, puis réessayez.',
  screenRecordingOpenSettings: 'Ouvrir les réglages système',
  screenRecordingStartFailed:
    'Impossible de démarrer la vidéo de la réunion. Le son continue d’être enregistré.',
  screenRecordingSaveFailed: 'Impossible d’enregistrer la vidéo de la réunion',
  meetingVideos: 'Vidéos de réunion',
  screenRecordingLocalOnly: 'Uniquement sur cet appareil',
  deleteMeetingVideo: 'Supprimer la vidéo de la réunion',
  deleteMeetingVideoDialogTitle: 'Supprimer cette vidéo de réunion ?',
  deleteMeetingVideoDialogDescription:
    'La vidéo va dans la corbeille de votre ordinateur. La note et son enregistrement restent.',
  moveVideoToTrash: 'Mettre à la corbeille',
  meetingVideoMovedToTrash: 'Vidéo de réunion mise à la corbeille',
  meetingVideoDeleteFailed: 'Impossible de supprimer la vidéo de la réunion',

  // energy saver and recording instructions
  energyEfficiencyMode: 'Économie d’énergie',
  energyEfficiencyModeDescription:
    'Transcrire en consommant moins. Le texte peut apparaître un peu plus tard.',
  energyEfficiencyModeClearDescription: 'Désactiver l’économie d’énergie',
  recordingInstructions: 'Démarrez l’enregistrement, et la transcription apparaîtra ici.',
};
