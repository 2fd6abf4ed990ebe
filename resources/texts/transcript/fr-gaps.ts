/*
 * Contains the French texts for model descriptions, suggested follow-up actions, team templates,
 * the model picker, and stretches of a recording that were not transcribed. The last group follows
 * an interruption from start to end: transcription pauses while recording goes on, the app waits
 * for the connection or catches up, and whatever is still missing is offered for transcription
 * afterwards. The pause texts pair a reason with a statement of what will happen to the missing
 * part. teamTemplates and modelPicker are nested objects; the other entries are flat strings, and
 * the English table contributes its type alone.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptGaps } from './en-gaps.ts';

/**
 * transcriptGapTitle has _one and _other variants chosen by count: 1 gives "1 partie non
 * transcrite", 3 gives "3 parties non transcrites". French plural rules put zero in the "one"
 * category too. The unsuffixed text equals the _other form, so edit both together. For lengths,
 * 135 seconds split into minutes 2 and seconds 15 reads "2 min 15 s"; sentences with a duration
 * slot already supply the words around such a text. Apostrophes are the curly kind, which needs no
 * escape, whereas a straight one would end the single-quoted string. Nesting keeps cancel and
 * keywords in teamTemplates apart from top-level keys of those names.
 */
export const frTranscriptGaps: Translation<typeof enTranscriptGaps> = {
  // what a model is good at
  modelTraitTopDeepReasoning: 'Haut de gamme · raisonnement approfondi',
  modelTraitTopLongContext: 'Haut de gamme · textes longs',
  modelTraitHighLongRunning: 'Hautes performances · travaux de longue durée',
  modelTraitBalancedFast: 'Équilibré · réponse rapide',
  modelTraitLightFastest: 'Léger · réponse la plus rapide',
  modelTraitTopAgentic: 'Haut de gamme · travail autonome',
  modelTraitBalancedEveryday: 'Équilibré · usage quotidien',
  modelTraitLightFast: 'Léger · réponse rapide',
  modelTraitHighComplex: 'Hautes performances · travaux complexes',
  modelTraitUltraFastCoding: 'Ultra-rapide · programmation',
  modelTraitLightSimple: 'Léger · tâches simples',
  modelTraitAutoFast: 'Auto · réponse rapide',
  modelTraitLightCareful: 'Léger · réponse soignée',

  // follow-up actions suggested for a note
  noteActionSuggestionsLabel: 'Actions de suivi suggérées',
  noteActionSuggestionsTitle: 'Actions suggérées',
  useNoteActionSuggestion: 'Utiliser {{title}} dans le chat',
  connectNoteActionSuggestion: 'Connecter {{title}}',
  dismissNoteActionSuggestion: 'Ignorer l’action suggérée',
  noteActionConnectionRequired: 'Connexion requise',
  noteActionRiskRead: 'Lecture seule',
  noteActionRiskWrite: 'Modifie des données',
  noteActionRiskDestructive: 'Supprime des données',

  // templates of a team space, and the model picker
  teamTemplates: {
    pickerLabel: 'Modèle de résumé',
    pickerEmpty: 'Pas encore de modèles d’équipe',
    teamSection: 'Modèles d’équipe',
    defaultBadge: 'Par défaut',
    defaultSummary: 'Résumé par défaut',
    manage: 'Gérer les modèles…',
    createdBy: 'Créé par {{name}}',
    editedBy: 'Modifié par {{name}}',
    dialogTitle: 'Modèles d’équipe',
    dialogDescription: 'Ces modèles et mots-clés s’appliquent à toutes les notes dans {{spaceName}}.',
    emptyTitle: 'Pas encore de modèles',
    emptyDescription: 'Avec un modèle, les notes de réunion de tout le monde suivent la même forme.',
    createFirst: 'Créer le premier modèle',
    newTemplate: 'Nouveau modèle',
    editTemplate: 'Modifier le modèle',
    deleteTemplate: 'Supprimer le modèle',
    templateName: 'Nom du modèle',
    templateNamePlaceholder: 'p. ex. Notes de la réunion hebdomadaire',
    templatePrompt: 'Prompt',
    templatePromptPlaceholder:
      'p. ex. Commencez par les décisions, puis listez qui fait quoi et pour quand...',
    templatePromptHelp: 'Vous pouvez aussi coller un format que votre équipe utilise déjà.',
    makeDefault: 'Utiliser comme modèle par défaut',
    setDefault: 'Définir par défaut',
    cancel: 'Annuler',
    save: 'Enregistrer',
    close: 'Fermer',
    keywords: 'Mots-clés de l’équipe',
    keywordsPlaceholder: 'p. ex. noms de personnes, de produits, termes techniques...',
    keywordsHelp:
      'Ces termes rendent la transcription plus précise. Ils s’ajoutent aux mots-clés de chaque note.',
    saveKeywords: 'Enregistrer les mots-clés',
    errorConflict: 'Un autre membre vient de modifier ce modèle. Consultez la dernière version.',
    errorSaveFailed: 'Impossible d’enregistrer. Réessayez plus tard.',
  },
  modelPicker: {
    maxMode: 'Mode MAX',
    detailedSummary: 'Résumé détaillé',
    detailedShort: 'Détaillé',
    maxDescription: 'Réfléchit davantage et répond avec plus de précision.',
    detailedDescription: 'Résume en détail sans rien oublier.',
    autoDescription: 'Extrêmement rapide',
    proDescription: 'Orvo choisit le modèle le plus récent et le plus performant pour votre tâche.',
    proBadge: 'Performances maximales',
    localDescription: 'Fonctionne sans connexion Internet.',
    featuredModels: 'Utilisés actuellement : {{models}}',
    onlyWithModel: 'Fonctionne avec le modèle {{model}}.',
  },

  // transcription pauses while the recording goes on
  transcriptionPausedTitle: 'Transcription en pause · l’enregistrement continue',
  transcriptionPausedReasonNetwork: 'Votre connexion Internet a été interrompue.',
  transcriptionPausedReasonQuota: 'Vous avez atteint votre limite de transcription cloud.',
  transcriptionPausedReasonAuth: 'Reconnectez-vous pour utiliser la transcription cloud.',
  transcriptionPausedReasonServer: 'La transcription cloud a rencontré un problème.',
  transcriptionPausedReasonOnDevice: 'La transcription sur l’appareil a rencontré un problème.',
  transcriptionPausedFillAuto: 'À l’arrêt, la partie manquante sera transcrite automatiquement.',
  transcriptionPausedFillManual: 'À l’arrêt, vous pourrez transcrire la partie manquante depuis la note.',
  transcriptionPausedNotSaved:
    'La conservation des enregistrements est désactivée : rien ne sera gardé à partir d’ici.',
  transcriptionPausedMarker: 'Non transcrit depuis {{time}}',
  transcriptionPausedDivider: 'Après {{time}} · enregistrement seul',
  transcriptionPausedTag: 'Transcription en pause',

  // waiting for the connection, then catching up
  networkWaitMarker: 'En attente de la connexion Internet · la transcription reprendra dès son retour',
  networkCatchUpMarker: 'Connexion rétablie · transcription des {{duration}} d’audio restantes',
  networkWaitTag: 'En attente de connexion',
  networkCatchUpTag: '{{duration}} d’audio restantes',
  processingRemainingAudioFor: 'Traitement des {{duration}} d’audio restantes...',
  networkWaitTitle: 'En attente de la connexion Internet',
  networkWaitDescription: 'La transcription reprendra dès son retour. L’enregistrement continue.',
  networkCatchUpDivider: 'Transcription des {{duration}} d’audio restantes',

  // durations of audio
  audioDurationSeconds: '{{seconds}} s',
  audioDurationMinutes: '{{minutes}} min',
  audioDurationMinutesSeconds: '{{minutes}} min {{seconds}} s',

  // parts of a recording without a transcript
  transcriptGapTitle: '{{count}} parties non transcrites',
  transcriptGapTitle_one: '{{count}} partie non transcrite',
  transcriptGapTitle_other: '{{count}} parties non transcrites',
  transcriptGapFilling: 'Transcription de la partie manquante',
  transcriptGapPending: 'L’enregistrement est conservé. Appuyez pour le transcrire.',
  transcriptGapWaitNetwork: 'La transcription a échoué. Vérifiez votre connexion, puis appuyez de nouveau.',
  transcriptGapWaitQuota:
    'La partie manquante attend, car vous avez atteint votre limite de transcription cloud.',
  transcriptGapWaitAuth: 'Reconnectez-vous pour transcrire la partie manquante.',
  transcriptGapWaitManual:
    'L’enregistrement est conservé. Transcrivez-le sur cet appareil quand vous voulez.',
  transcriptGapFillButton: 'Transcrire la partie manquante',
  transcriptGapFilled: 'Partie manquante transcrite',
};
