/*
 * Holds the French texts for working with a transcript that already exists: editing and deleting
 * sections, playback and export, transcribing or translating again, search and replace, the
 * floating panel, timestamps and microphone trouble. Most entries are plain strings, some with a
 * slot in double braces that takes a value at display time. The one nested entry is micWarning,
 * which is read in two steps, first the group and then the code. frTranscript spreads this table
 * after the recording, summary and speaker texts, so its value wins over theirs for a shared key.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSections } from './en-sections.ts';

/**
 * Slot names such as {{current}} are identifiers, not words to translate: with current 3 and total
 * 12, searchMatchCount reads "3 sur 12". {{language}} and {{device}} stand after a colon, so any
 * name fits without an article or elision. The micWarning keys need quotes because a hyphen cannot
 * stand in a bare property name. Confirmation texts spell out what is lost: retranscribing
 * replaces the transcript and drops edits and translations, and deleting a section with its audio
 * also shifts the later timestamps. Strings with a straight apostrophe are in double quotes; going
 * back to single quotes would need the curly one or an escape.
 */
export const frTranscriptSections: Translation<typeof enTranscriptSections> = {
  // editing and deleting sections
  editTranscript: 'Modifier',
  doneEditing: 'Terminé',
  playSection: 'Lire la section',
  transcriptUpdated: 'Modifications enregistrées',
  transcriptUpdateFailed: 'Échec de l’enregistrement',
  deleteEntry: 'Supprimer',
  deleteEntryDialogTitle: 'Supprimer cette section de la transcription ?',
  deleteEntryDialogDescription:
    'Le texte sélectionné sera retiré de la transcription. Cette action est irréversible.',
  deleteEntryWithAudio: 'Supprimer aussi l’audio de cette section',
  deleteEntryWithAudioDescription:
    'La partie correspondante de l’enregistrement est retirée et les horodatages suivants sont ajustés.',
  deleteEntryConfirm: 'Supprimer',
  deleteEntryFailed: 'Échec de la suppression',
  transcriptLineGone: 'Cette partie de la transcription a changé entre-temps. Réessayez.',

  // playback and export
  audioLoading: 'Chargement de l’audio',
  recordingNotHereYet: 'Cet enregistrement n’est pas encore sur cet appareil',
  playRecording: 'Lire l’enregistrement',
  pauseRecording: 'Mettre l’enregistrement en pause',
  changePlaybackSpeed: 'Changer la vitesse de lecture',
  exportRecording: 'Télécharger l’audio',
  exportRecordingDone: 'Enregistrement sauvegardé.',
  exportRecordingFailed: 'Impossible d’exporter l’enregistrement.',
  exportRecordingStopFirst:
    'Enregistrement en cours : arrêtez l’enregistrement avant de télécharger l’audio.',

  // transcribing and translating a saved recording again
  retranscribeAll: 'Tout retranscrire',
  retranscribeConfirmTitle: "Retranscrire tout l'enregistrement ?",
  retranscribeConfirmDescription:
    "Orvo transcrit de nouveau l'enregistrement conservé depuis le début et remplace la transcription actuelle. Vos modifications et traductions ne seront pas gardées.",
  retranscribeConfirm: 'Retranscrire',
  retranscribeRecordingMissing: "Cette note n'a pas d'enregistrement à retranscrire",
  retranscribeFailed: 'Impossible de retranscrire',
  translatingTranscript: 'Traduction de la transcription…',
  translateTranscriptDone: 'Transcription traduite',
  translateTranscriptFailed: 'Impossible de traduire la transcription',
  translateTranscriptConfirmTitle: 'Traduire la transcription ?',
  translateTranscriptConfirmDescription:
    'Traduire aussi la transcription déjà enregistrée dans cette note. Langue cible : {{language}}',
  translateTranscriptConfirm: 'Traduire',

  // search and replace
  searchPlaceholder: 'Rechercher dans la transcription...',
  noteSearchPlaceholder: 'Rechercher dans la note...',
  searchNoResults: 'Aucun résultat',
  searchMatchCount: '{{current}} sur {{total}}',
  searchTooltip: 'Rechercher',
  previousSearchMatch: 'Résultat précédent',
  nextSearchMatch: 'Résultat suivant',
  closeSearch: 'Fermer la recherche',
  toggleReplace: 'Rechercher et remplacer',
  replacePlaceholder: 'Remplacer par...',
  replaceAll: 'Tout remplacer',
  replaceAllDone: '{{total}} remplacés',
  replaceNoMatches: 'Rien à remplacer',
  replaceAllFailed: 'Échec du remplacement',
  undoReplace: 'Annuler',
  undoReplaceFailed: 'Échec de l’annulation',

  // the floating transcript panel
  panelDragHandle: 'Faire glisser pour déplacer la transcription',
  popOutPanel: 'Détacher dans un panneau flottant',
  expandPanel: 'Agrandir le panneau',
  collapsePanel: 'Réduire le panneau',

  // timestamps
  timestampSlashLabel: 'Horodatage',
  jumpToTimestamp: '{{time}} · Cliquez pour aller à ce moment',
  timestampUnavailable: 'Les horodatages s’ajoutent pendant l’enregistrement ou la lecture',
  addToNote: 'Ajouter l’horodatage à la note',
  addedToNote: 'Ajouté à la note',
  noteNotOpen: 'Ouvrez la note pour ajouter un horodatage',

  // the microphone; the keys of the first section are the core's warning codes
  micWarning: {
    'mic-fallback':
      'Le microphone sélectionné n’est pas disponible. L’enregistrement continue avec le microphone par défaut.',
    'mic-rerouted':
      'Le périphérique d’entrée du système a changé. L’enregistrement continue avec le nouveau microphone.',
    'mic-reconnected': 'Microphone reconnecté. L’enregistrement continue.',
    'mic-silent':
      'Le microphone ne capte aucun son. Vérifiez votre périphérique d’entrée dans les réglages système.',
    'system-audio-lost':
      "La capture du son de l'ordinateur s'est arrêtée. L'enregistrement continue avec le microphone seul.",
  },
  micDisconnectedTitle: 'Microphone déconnecté',
  micDisconnectedDescription:
    'L’enregistrement continue en silence et reprend automatiquement dès que le microphone est reconnecté.',
  micDisconnectedWaitingFor: 'En attente de : {{device}}',
  micDisconnectedUseOther: 'Utiliser un autre microphone',
  micDisconnectedSwitchFailed: 'Impossible d’ouvrir ce microphone. Choisissez-en un autre.',
  micDisconnectedTag: 'Micro déconnecté',
  micDisconnectedOpenAppHint: 'Ouvrez Orvo pour choisir un autre microphone.',
  micErrorNoAudio: 'Le microphone n’a transmis aucun son. Vérifiez votre périphérique d’entrée et réessayez.',
};
