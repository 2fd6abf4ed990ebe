/*
 * Holds the Italian chat texts as one constant object, keyed by purpose and not by wording, so a
 * sentence can be reworded without touching the code that reads it. Top-level keys cover the
 * composer, answer states, attachments, approvals, tools and errors, and two inner objects group
 * the link dialog and the controls for rich content. Values with double braces are templates whose
 * slots are filled at display time, and the rest can be shown as they are. Typing the object
 * against enChat ties its structure to the English source, which is imported for its type alone
 * and so adds nothing at runtime.
 */
import type { Translation } from '../text-table.ts';
import type { enChat } from './en.ts';

/**
 * Strings containing a straight apostrophe, such as scrollToLatest or wikiBusy, are in double
 * quotes; single quotes would end the string at the apostrophe. Slots may move within a sentence
 * but not change name: apiCallKeyNeeded opens with "A {{name}} serve", and thoughtFor with seconds
 * = 8 gives "Riflessione di 8 s". Three dots mark input hints such as placeholder, while the
 * single ellipsis character marks something under way, as in thinking or actionStatusRunning. Keys
 * inside externalLink are separate from top-level ones: the outer copy is "Copia", while
 * externalLink.copy is "Copia link", so changing one leaves the other alone.
 */
export const itChat: Translation<typeof enChat> = {
  // chats and wiki chats
  title: 'Chat',
  newChat: 'Nuova chat',
  newWikiChat: 'Nuova chat con il wiki',
  askWiki: 'Chiedi al wiki',
  wikiChat: 'Chat con il wiki',
  wikiMode: 'Wiki',
  wikiEmptyTitle: 'Che cosa vuoi sapere?',
  wikiEmptyDescription: 'Orvo risponde dal tuo wiki, che ha scritto dalle tue note.',
  wikiPlaceholder: 'Chiedi al wiki...',
  wikiArchive: 'Salva nel wiki',
  wikiArchiveRequest: 'Salva questa risposta nel wiki.',

  // composer and empty chat
  placeholder: 'Chiedi qualcosa sulle tue note...',
  emptyTitle: 'Che cosa vuoi sapere?',
  emptyDescription: 'Chiedi qualcosa sulle tue note. Puoi aggiungere note e immagini alla domanda.',

  // states of an answer
  thinking: 'Riflessione…',
  wikiSearching: 'Ricerca nel wiki…',
  loadingConversation: 'Caricamento della chat…',
  responseStopped: 'Risposta interrotta',
  answerFinished: 'Risposta completata',
  scrollToLatest: "Vai all'ultimo messaggio",
  wikiArchived: 'Salvato nel wiki',

  // what can be done with an answer or a chat
  copy: 'Copia',
  copied: 'Copiato',
  regenerate: 'Rispondi di nuovo',
  retry: 'Riprova',
  delete: 'Elimina',
  deleteConfirm: 'Eliminare questa chat?',
  deleteConfirmDescription: "Tutta la conversazione verrà eliminata. L'azione non può essere annullata.",
  dismiss: 'Ignora',

  // recent chats
  noRecentChats: 'Ancora nessuna chat',
  recentChats: 'Chat recenti',
  justNow: 'Poco fa',

  // notes and images attached to a question
  attachNotes: 'Aggiungi note',
  attachSearchPlaceholder: 'Cerca note...',
  attachNoNotes: 'Nessuna nota trovata',
  attachRemove: 'Rimuovi nota',
  imageRemove: 'Rimuovi immagine',
  imageEnlarge: 'Ingrandisci immagine',
  imagesUnsupportedModel: 'Questo modello non legge le immagini. Rimuovile o scegli un altro modello.',
  attachFolder: 'Aggiungi tutte le note di questa cartella',
  detachFolder: 'Rimuovi tutte le note di questa cartella',

  // models that can't use connected tools
  mcpUnsupportedModelHint: 'Questo modello non può usare i tuoi strumenti collegati.',
  mcpSwitchToOrvoModel: 'Passa al modello di Orvo',

  // approving what a chat wants to do, and connecting services
  toolDeny: 'Rifiuta',
  apiCallBody: 'Contenuto della richiesta',
  apiCallKeyNeeded:
    'A {{name}} serve la tua chiave API. Orvo la conserva su questo dispositivo e la invia solo a {{host}}.',
  apiCallKeyPlaceholder: 'Chiave API di {{name}}',
  apiCallGetKey: 'Ottieni una chiave API',
  apiCallSaveAndRun: 'Salva ed esegui',
  apiCallKeySaveFailed: 'Impossibile salvare la chiave API. Controllala e riprova.',
  apiKeyInMessage: 'Il tuo messaggio contiene una chiave API. Rimuovila per inviarlo.',
  actionConnect: 'Collega {{name}}',
  actionConnectShort: 'Collega',
  actionStatusNeedsConnect: 'Non collegato',
  actionStatusNeedsSignIn: 'Accesso necessario',
  actionStatusSigningIn: 'Accesso in corso…',
  actionStatusConnected: 'Collegato',
  actionSignInWaiting: 'Continua nel browser…',
  actionSignInReopen: 'Apri di nuovo il browser',
  actionCancel: 'Annulla',
  actionChooseService: 'Scegli un servizio da collegare',
  actionShowMore: 'Mostra altri {{count}}',
  actionContinueAfterConnect: 'Ora {{name}} è collegato. Continua, per favore.',
  actionStatusDraft: 'Bozza',
  actionOpenedGmail: 'Aperto in Gmail',
  actionOpenedCalendar: 'Aperto in Google Calendar',
  actionReopen: 'Apri di nuovo',
  serviceGmail: 'Gmail',
  serviceGoogleCalendar: 'Google Calendar',
  draftBody: 'Contenuto',
  actionStatusNeedsApproval: 'Serve la tua approvazione',
  actionStatusRunning: 'In corso…',
  actionStatusDone: 'Fatto',
  actionStatusDenied: 'Rifiutato',
  actionStatusFailed: 'Non riuscito',
  approvalRunIn: 'Esegui in {{service}}',
  cliAllowTitle: 'Consentire a Orvo di usare {{program}}?',
  cliAllowDescription: 'Orvo esegue {{program}} su questo computer, con il tuo accesso a file e account.',
  cliAllowAndRun: 'Consenti ed esegui',
  approvalSendSlack: 'Invia a Slack',
  approvalChannel: 'Canale',
  approvalMessage: 'Messaggio',
  approvalFieldTitle: 'Titolo',
  approvalFieldBody: 'Contenuto',
  draftOpenGmail: 'Apri in Gmail',
  draftOpenCalendar: 'Apri in Google Calendar',
  toolOutputTooLarge: 'Il risultato era troppo lungo da mostrare.',

  // tools of the chat, and the notes an answer came from
  chatToolSearchNotes: 'Cerca note',
  chatSources: 'Fonti',
  chatSourceDeleted: 'Eliminata',
  chatToolListNotes: 'Elenca note',
  chatToolReadNote: 'Leggi una nota',
  chatToolFindTools: 'Trova strumenti',
  chatToolFindConnections: 'Trova collegamenti',
  chatToolFindPlugins: 'Trova plugin',
  chatToolComposeGmail: "Scrivi un'email in Gmail",
  chatToolComposeCalendarEvent: 'Scrivi un evento in Google Calendar',
  automationCreate: 'Crea automazione',
  chatToolSlackListChannels: 'Elenca i canali Slack',
  chatToolSlackShareNote: 'Condividi una nota su Slack',
  toolDenied: 'Hai rifiutato.',

  // failures
  responseTooLarge: 'La risposta è diventata troppo lunga. Chiedine una più breve.',
  codexModelUnavailable: 'Il tuo account Codex non può usare questo modello. Scegline un altro.',
  loadChatFailed: 'Impossibile caricare questa chat.',
  loadChatsFailed: 'Impossibile caricare le tue chat.',
  createChatFailed: 'Impossibile iniziare una nuova chat.',
  deleteChatFailed: 'Impossibile eliminare questa chat.',
  updateChatFailed: 'Impossibile modificare questa chat.',
  legacyChatReadonly: 'Questa vecchia chat si può solo leggere. Iniziane una nuova per continuare.',
  wikiBuilding: 'Il wiki è in fase di creazione. Riprova quando è finito.',
  wikiBusy: "Il wiki sta ancora rispondendo a un'altra domanda. Riprova tra un momento.",
  wikiModelMissing: 'Scegli prima un modello per il wiki.',
  workspaceChatModelUnsupported:
    'Questo modello non può rispondere in una chat dello spazio di lavoro. Scegline un altro.',
  responseFailed: 'Nessuna risposta ricevuta. Riprova.',
  responseFailedNetwork: 'Nessuna risposta ricevuta. Controlla la connessione a Internet e riprova.',

  // reasoning and sending
  thoughtBriefly: 'Breve riflessione',
  thoughtFor: 'Riflessione di {{seconds}} s',
  send: 'Invia',
  stop: 'Ferma',

  // opening a link of an answer
  externalLink: {
    title: 'Aprire questo link?',
    description: 'Porta a una pagina fuori da Orvo.',
    copy: 'Copia link',
    open: 'Apri link',
    close: 'Chiudi',
  },

  // code, files, diagrams, and tables inside an answer
  streamdown: {
    copyCode: 'Copia codice',
    downloadFile: 'Scarica file',
    downloadImage: 'Scarica immagine',
    imageNotAvailable: 'Immagine non disponibile',
    diagram: 'Diagramma',
    viewFullscreen: 'Vedi a schermo intero',
    exitFullscreen: 'Esci da schermo intero',
    downloadDiagram: 'Scarica diagramma',
    downloadDiagramAs: 'Scarica diagramma come {{format}}',
    copyTable: 'Copia tabella',
    copyTableAs: 'Copia tabella come {{format}}',
    downloadTable: 'Scarica tabella',
    downloadTableAs: 'Scarica tabella come {{format}}',
  },
};
