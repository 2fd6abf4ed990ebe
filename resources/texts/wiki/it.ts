/*
 * Supplies the Italian wording for the wiki screens: readiness of Codex, building and deleting,
 * model choice, progress and failures, articles, and questions. The module is a single constant
 * with no code to run, and its imports serve the type annotation alone. The structure comes from
 * the English table through typeof, so a change of keys starts there and is then carried over to
 * this object. Wording can be changed here freely as long as the keys and the names in double
 * braces stay as they are, since those are what tie a text to its place and its values.
 */
import type { Translation } from '../text-table.ts';
import type { enWiki } from './en.ts';

/**
 * Texts that contain a straight apostrophe, such as "L'azione" and "c'è", are in double quotes,
 * because in single quotes the apostrophe would end the string. In failureMoreNotes, "altre" is
 * feminine plural to agree with note, the notes being counted: a count of 4 gives "e altre 4".
 * Wiki itself is masculine, hence "tutto il wiki" and "mettilo in ordine". The two purge
 * descriptions share their ending, and the Active one adds that building stops, so a change to the
 * common part belongs in both. The interface uses the informal tu, and lintRequest and
 * archiveRequest are commands in that same form.
 */
export const itWiki: Translation<typeof enWiki> = {
  // start, and whether Codex is ready
  createWiki: 'Crea il tuo wiki',
  emptyDescription: 'Codex legge le tue note e ne fa un wiki facile da sfogliare e da interrogare.',
  codexUnavailable: 'Codex non è installato',
  installCodex: 'Installa Codex su questo computer e controlla di nuovo.',
  loginRequired: 'Accedi a Codex',
  loginInstructions: 'Esegui codex login in un terminale e scegli ChatGPT, poi controlla di nuovo.',
  codexDisabled: 'Codex è disattivato',
  openCodexSettings: 'Apri le impostazioni di Codex',
  codexReady: 'Codex è pronto',
  refresh: 'Controlla di nuovo',

  // building the wiki, and deleting it
  start: 'Avvia la creazione',
  stop: 'Ferma',
  resume: 'Continua',
  purge: 'Elimina wiki',
  purgeConfirmTitle: 'Eliminare tutto il wiki?',
  purgeConfirmDescription:
    "Tutti i suoi articoli verranno eliminati. Le tue note restano come sono. L'azione non può essere annullata.",
  purgeConfirmDescriptionActive:
    "La creazione si ferma e tutti i suoi articoli verranno eliminati. Le tue note restano come sono. L'azione non può essere annullata.",
  purgeConfirmAction: 'Elimina wiki',
  purgeCancel: 'Annulla',
  purgeWorking: 'Eliminazione…',
  purgeFailed: 'Impossibile eliminare il wiki. Riprova.',
  processing: 'Continua la creazione',

  // model and reasoning effort
  model: 'Modello',
  modelPlaceholder: 'Scegli un modello',
  modelUnavailable: '{{model}} non è più disponibile. Scegli un altro modello.',
  chooseModelAgain: 'Scegli di nuovo un modello',
  effortLabel: 'Impegno nel ragionamento',
  effortDefault: 'Predefinito',
  fastMode: 'Modalità rapida',
  fastModeDescription: 'Creazione più veloce, ma raggiungi prima il limite di Codex',
  effort: {
    none: 'Nessuno',
    minimal: 'Minimo',
    low: 'Basso',
    medium: 'Medio',
    high: 'Alto',
    xhigh: 'Molto alto',
    max: 'Massimo',
    ultra: 'Ultra',
  },
  accountWarning: 'La creazione del wiki rientra nel limite del tuo abbonamento ChatGPT.',

  // progress and failures
  activityEmptyTitle: 'Ancora niente in corso',
  activityEmptyDescription: 'Quando la creazione inizia, qui puoi guardare Codex al lavoro.',
  keepOpen: 'Tieni aperto Orvo finché il wiki non è finito.',
  processed: '{{processed}} di {{total}} note',
  failedNotes: 'Note che non è stato possibile aggiungere: {{count}}',
  failureShowNotes: 'Mostra note ({{count}})',
  failureMoreNotes: 'e altre {{count}}',
  failureReason: {
    usageLimit: {
      title: 'Hai raggiunto il limite di Codex.',
      action: 'Continua quando si rinnova.',
      actionWhenDone: 'Avvia di nuovo la creazione quando si rinnova.',
    },
    signIn: {
      title: 'Codex è disconnesso.',
      action: 'Accedi di nuovo, poi continua.',
      actionWhenDone: 'Accedi di nuovo, poi riavvia la creazione.',
    },
    noModel: {
      title: 'Nessun modello scelto.',
      action: 'Scegli un modello, poi continua.',
      actionWhenDone: 'Scegli un modello, poi riavvia la creazione.',
    },
    network: {
      title: 'La connessione a Internet si è interrotta.',
      action: 'Controlla la connessione, poi continua.',
      actionWhenDone: 'Controlla la connessione, poi riavvia la creazione.',
    },
    diskFull: {
      title: 'Il disco è pieno.',
      action: 'Libera spazio, poi continua.',
      actionWhenDone: 'Libera spazio, poi riavvia la creazione.',
    },
  },
  eta: 'Mancano circa {{time}}',
  agentActivity: 'Attività di Codex',

  // articles
  articles: 'Articoli',
  selectFile: 'Scegli un articolo',
  loadingWiki: 'Caricamento del wiki…',
  saved: 'Salvato',
  saveFailed: 'Salvataggio non riuscito',
  saving: 'Salvataggio…',
  unsavedConflict: 'Questo articolo è cambiato mentre lo modificavi.',
  keepMine: 'Tieni la mia versione',
  reload: 'Carica la nuova versione',

  // tree, questions, and upkeep
  noFiles: 'Ancora nessun articolo',
  askWiki: 'Chiedi al wiki',
  askDescription: 'Orvo cerca la risposta nel tuo wiki.',
  askPlaceholder: 'Chiedi al wiki...',
  askWorking: 'Ricerca nel wiki…',
  askEmptyWiki: 'Crea prima il tuo wiki, poi chiedigli quello che vuoi.',
  askError: 'Nessuna risposta ricevuta. Riprova.',
  lint: 'Metti in ordine il wiki',
  lintRequest: 'Cerca nel wiki link interrotti, contraddizioni e articoli duplicati, e mettilo in ordine.',
  archive: 'Salva nel wiki',
  archiveRequest: 'Salva questa risposta nel wiki.',
  updatingWiki: 'Aggiornamento del wiki…',
  wikiJustUpdated: 'Il wiki è stato appena aggiornato',
  readingArticle: 'Apertura di {{title}}…',
  noSuchFile: 'Questo articolo non esiste.',
  readFailed: 'Impossibile aprire questo articolo.',
  lintWorking: 'Riordino…',
  lintComplete: 'Wiki in ordine',
  lintFailed: 'Impossibile mettere in ordine il wiki',
  archiveWorking: 'Salvataggio nel wiki…',
  suggestTopics: 'Quali argomenti tratta il mio wiki?',
  suggestRecap: "Che cosa c'è di nuovo nel mio wiki questa settimana?",
};
