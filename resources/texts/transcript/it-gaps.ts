/*
 * Holds the Italian texts for a mixed group of features: model traits, suggested follow-up
 * actions, team templates, the model picker, and above all transcription that falls behind or
 * stops while the recording goes on. That last group follows the course of events: a pause with
 * its reason, waiting for the connection, catching up, and finally the gaps left to fill from the
 * saved recording. teamTemplates and modelPicker are nested groups, and the other entries are
 * plain strings. Many strings carry slots in double braces, and the duration texts produce the
 * kind of value that the {{duration}} slots take.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptGaps } from './en-gaps.ts';

/**
 * transcriptGapTitle comes in plural forms: count 1 with the _one key gives "1 parte non
 * trascritta", count 3 with _other gives "3 parti non trascritte". The key without a suffix
 * repeats the plural text, so change both together. Minutes 2 and seconds 5 give "2 min 5 s", and
 * in networkCatchUpDivider that reads "Trascrizione dei restanti 2 min 5 s di audio"; the wording
 * around {{duration}} is plural to suit. The FillAuto and FillManual texts promise different
 * things after stopping, the first automatic transcription, the second a step taken from the note.
 * The NotSaved text is for recordings that are not kept.
 */
export const itTranscriptGaps: Translation<typeof enTranscriptGaps> = {
  // what a model is good at
  modelTraitTopDeepReasoning: 'Massimo livello · ragionamento approfondito',
  modelTraitTopLongContext: 'Massimo livello · testi lunghi',
  modelTraitHighLongRunning: 'Alte prestazioni · lavori di lunga durata',
  modelTraitBalancedFast: 'Equilibrato · risposta rapida',
  modelTraitLightFastest: 'Leggero · la risposta più rapida',
  modelTraitTopAgentic: 'Massimo livello · lavoro autonomo',
  modelTraitBalancedEveryday: 'Equilibrato · uso quotidiano',
  modelTraitLightFast: 'Leggero · risposta rapida',
  modelTraitHighComplex: 'Alte prestazioni · lavori complessi',
  modelTraitUltraFastCoding: 'Rapidissimo · programmazione',
  modelTraitLightSimple: 'Leggero · compiti semplici',
  modelTraitAutoFast: 'Automatico · risposta rapida',
  modelTraitLightCareful: 'Leggero · risposta accurata',

  // follow-up actions suggested for a note
  noteActionSuggestionsLabel: 'Prossimi passi suggeriti',
  noteActionSuggestionsTitle: 'Azioni suggerite',
  useNoteActionSuggestion: 'Usa {{title}} nella chat',
  connectNoteActionSuggestion: 'Collega {{title}}',
  dismissNoteActionSuggestion: "Ignora l'azione suggerita",
  noteActionConnectionRequired: 'Collega prima',
  noteActionRiskRead: 'Sola lettura',
  noteActionRiskWrite: 'Modifica dati',
  noteActionRiskDestructive: 'Elimina dati',

  // templates of a team space, and the model picker
  teamTemplates: {
    pickerLabel: 'Template del riassunto',
    pickerEmpty: 'Ancora nessun template del team',
    teamSection: 'Template del team',
    defaultBadge: 'Predefinito',
    defaultSummary: 'Riassunto predefinito',
    manage: 'Gestisci template…',
    createdBy: 'Creato da {{name}}',
    editedBy: 'Modificato da {{name}}',
    dialogTitle: 'Template del team',
    dialogDescription: 'Questi template e queste parole chiave valgono per tutte le note in {{spaceName}}.',
    emptyTitle: 'Ancora nessun template',
    emptyDescription: 'Con un template, le note delle riunioni di tutti hanno la stessa struttura.',
    createFirst: 'Crea il primo template',
    newTemplate: 'Nuovo template',
    editTemplate: 'Modifica template',
    deleteTemplate: 'Elimina template',
    templateName: 'Nome del template',
    templateNamePlaceholder: 'es. Note della riunione settimanale',
    templatePrompt: 'Prompt',
    templatePromptPlaceholder: 'es. Inizia dalle decisioni, poi elenca chi fa che cosa ed entro quando...',
    templatePromptHelp: 'Puoi anche incollare un formato che il tuo team usa già.',
    makeDefault: 'Usa come template predefinito',
    setDefault: 'Imposta come predefinito',
    cancel: 'Annulla',
    save: 'Salva',
    close: 'Chiudi',
    keywords: 'Parole chiave del team',
    keywordsPlaceholder: 'es. nomi di persone, prodotti e termini tecnici...',
    keywordsHelp:
      'Questi termini rendono la trascrizione più precisa. Si aggiungono alle parole chiave di ogni nota.',
    saveKeywords: 'Salva parole chiave',
    errorConflict: "Un altro membro ha appena modificato questo template. Guarda l'ultima versione.",
    errorSaveFailed: 'Impossibile salvare. Riprova più tardi.',
  },
  modelPicker: {
    maxMode: 'Modalità MAX',
    detailedSummary: 'Riassunto dettagliato',
    detailedShort: 'Dettagliato',
    maxDescription: 'Riflette più a fondo e risponde con più precisione.',
    detailedDescription: 'Riassume nei dettagli senza tralasciare niente.',
    autoDescription: 'Estremamente rapido',
    proDescription: 'Orvo sceglie il modello più recente e capace per il tuo compito.',
    proBadge: 'Massime prestazioni',
    localDescription: 'Funziona senza connessione a Internet.',
    featuredModels: 'In uso ora: {{models}}',
    onlyWithModel: 'Funziona con il modello {{model}}.',
  },

  // transcription pauses while the recording goes on
  transcriptionPausedTitle: 'Trascrizione in pausa · la registrazione continua',
  transcriptionPausedReasonNetwork: 'La connessione a Internet si è interrotta.',
  transcriptionPausedReasonQuota: 'Hai raggiunto il limite di trascrizione nel cloud.',
  transcriptionPausedReasonAuth: 'Accedi di nuovo per usare la trascrizione nel cloud.',
  transcriptionPausedReasonServer: 'La trascrizione nel cloud ha avuto un problema.',
  transcriptionPausedReasonOnDevice: 'La trascrizione sul dispositivo ha avuto un problema.',
  transcriptionPausedFillAuto:
    'Quando fermi la registrazione, la parte mancante verrà trascritta automaticamente.',
  transcriptionPausedFillManual:
    'Quando fermi la registrazione, potrai trascrivere la parte mancante dalla nota.',
  transcriptionPausedNotSaved:
    'Il salvataggio delle registrazioni è disattivato: da qui in poi non verrà conservato niente.',
  transcriptionPausedMarker: 'Non trascritto da {{time}}',
  transcriptionPausedDivider: 'Dopo {{time}} · solo registrazione',
  transcriptionPausedTag: 'Trascrizione in pausa',

  // waiting for the connection, then catching up
  networkWaitMarker: 'In attesa della connessione a Internet · la trascrizione riprende appena torna',
  networkCatchUpMarker: 'Di nuovo online · trascrizione dei restanti {{duration}} di audio',
  networkWaitTag: 'In attesa della connessione',
  networkCatchUpTag: 'Restano {{duration}} di audio',
  processingRemainingAudioFor: 'Elaborazione dei restanti {{duration}} di audio...',
  networkWaitTitle: 'In attesa della connessione a Internet',
  networkWaitDescription: 'La trascrizione riprende appena torna. La registrazione continua.',
  networkCatchUpDivider: 'Trascrizione dei restanti {{duration}} di audio',

  // durations of audio
  audioDurationSeconds: '{{seconds}} s',
  audioDurationMinutes: '{{minutes}} min',
  audioDurationMinutesSeconds: '{{minutes}} min {{seconds}} s',

  // parts of a recording without a transcript
  transcriptGapTitle: '{{count}} parti non trascritte',
  transcriptGapTitle_one: '{{count}} parte non trascritta',
  transcriptGapTitle_other: '{{count}} parti non trascritte',
  transcriptGapFilling: 'Trascrizione della parte mancante',
  transcriptGapPending: 'La registrazione è salvata. Premi per trascriverla.',
  transcriptGapWaitNetwork: 'Trascrizione non riuscita. Controlla la connessione e premi di nuovo.',
  transcriptGapWaitQuota:
    'La parte mancante si potrà trascrivere quando si rinnova il limite di trascrizione nel cloud.',
  transcriptGapWaitAuth: 'Accedi di nuovo per trascrivere la parte mancante.',
  transcriptGapWaitManual: 'La registrazione è salvata. Trascrivila su questo dispositivo quando vuoi.',
  transcriptGapFillButton: 'Trascrivi la parte mancante',
  transcriptGapFilled: 'Parte mancante trascritta',
};
