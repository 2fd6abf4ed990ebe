/*
 * Supplies the Italian wording for dialogs about leftover account data, older keywords, failed
 * startup, locked sign-in storage and quitting with unsaved text or a running recording. Each
 * dialog has its own nested group, so words such as "cancel", "close" and "title" can recur
 * without clashing. The object has no logic, and the English table serves as its type only.
 */
import type { Translation } from '../text-table.ts';
import type { enCoreDialogs } from './en-dialogs.ts';

/**
 * Groups carry a text for each outcome, not just the question: legacyKeywordRecovery tells
 * restored, missing and failed apart, so finding no keywords isn't reported as an error. In
 * unsavedText, quit and signOut both say that the text is lost ("senza salvare"), and that warning
 * has to survive rewording. No string here has a slot to fill, so each can be shown as it stands.
 * Strings with a straight apostrophe, as in "dell'account", use double quotes because single ones
 * would end at the apostrophe.
 */
export const itCoreDialogs: Translation<typeof enCoreDialogs> = {
  localAccountData: {
    title: 'Dati degli account su questo dispositivo',
    description:
      'Le note degli account da cui sei uscito restano su questo dispositivo. Puoi rimuoverle qui. Le note sincronizzate restano nel cloud.',
    action: 'Rimuovi da questo dispositivo',
    removed: "I dati dell'account sono stati rimossi da questo dispositivo",
    failed: "Impossibile rimuovere i dati dell'account. Forse ci sono note non ancora sincronizzate.",
    confirm:
      "Le note, le registrazioni e i file dell'account verranno rimossi da questo dispositivo. Ciò che non è sincronizzato con il cloud andrà perso.",
    cancel: 'Annulla',
  },
  legacyKeywordRecovery: {
    title: 'Recupera le parole chiave precedenti',
    restored: 'Le parole chiave precedenti sono state recuperate',
    missing: 'Questa nota non ha parole chiave precedenti',
    failed: 'Impossibile recuperare le parole chiave precedenti',
    detail:
      'Una versione precedente di Orvo ha salvato su questo dispositivo delle parole chiave per questa nota. Importale solo se appartengono a questo account.',
    account: 'Account',
    note: 'Nota',
    device: 'Questo dispositivo',
    cancel: 'Annulla',
    import: 'Importa',
  },
  startupLogs: {
    title: 'Impossibile avviare Orvo',
    detail:
      'Le tue note sono ancora su questo dispositivo. Riavvia Orvo e, se il problema persiste, inviaci i log.',
    disclosure:
      "I log ci aiutano a trovare la causa. Contengono dati tecnici e gli indirizzi email con cui hai effettuato l'accesso.",
    close: 'Chiudi',
    send: 'Invia i log',
    update: 'Aggiorna Orvo',
    sent: 'Log inviati. Grazie!',
    failed: 'Impossibile inviare i log',
    failureDetail: 'Controlla la connessione e riavvia Orvo per inviarli.',
    updatingTitle: 'Aggiornamento di Orvo',
    updatingMessage: "Installazione dell'aggiornamento…",
    updatingDetail: 'Al termine Orvo si riavvierà da solo.',
  },
  authStorageStartup: {
    title: 'Orvo non riesce ad aprire la tua sessione',
    message: 'I tuoi account sono salvati su questo dispositivo, ma Orvo non riesce a sbloccarli.',
    detail: "Sblocca l'archivio delle password del sistema e riprova. Le tue note non sono coinvolte.",
    retry: 'Riprova',
    close: 'Esci da Orvo',
  },

  // Asked before quitting while a text isn't saved
  unsavedText: {
    message: 'Parte del testo non è stata salvata',
    detail: 'Il disco potrebbe essere pieno. Libera spazio o salva il testo come file in un altro posto.',
    saveAsFile: 'Salva come file…',
    quit: 'Esci senza salvare',
    signOut: 'Disconnettiti senza salvare',
    goBack: 'Torna indietro',
    untitled: 'Nota senza titolo',
  },
  quitWhileRecording: {
    message: 'La registrazione è ancora in corso',
    detail: 'Se esci, Orvo interrompe la registrazione e la salva.',
    goOn: 'Continua a registrare',
    quit: 'Interrompi ed esci',
  },
};
