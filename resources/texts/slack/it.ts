/*
 * Holds the Italian wording for sending a note to Slack, grouped into connecting, the channel
 * list, the summary and the errors of sending. The table has no logic of its own, and its keys are
 * those of enSlack, referred to by type so that the English texts aren't pulled in at runtime.
 */
import type { Translation } from '../text-table.ts';
import type { enSlack } from './en.ts';

/**
 * The user is addressed with "tu". Texts with a straight apostrophe, such as "l'accesso" or
 * "l'app", stand in double quotes, because inside single quotes the apostrophe would end the
 * string. {{team}} is replaced by name, so it stays untranslated: a team called Design gives
 * "Collegato a Slack Design".
 */
export const itSlack: Translation<typeof enSlack> = {
  shareToSlack: 'Condividi su Slack',
  dialogTitle: 'Condividi su Slack',
  connect: {
    description: 'Collega Slack per inviare questa nota a un canale.',
    button: 'Collega Slack',
    connecting: 'Continua nel browser…',
    denied: "Slack non è stato collegato perché l'accesso è stato negato.",
    failed: 'Impossibile collegare Slack. Riprova.',
  },
  connectedTo: 'Collegato a Slack {{team}}',
  disconnect: 'Scollega',
  channel: {
    label: 'Canale',
    loading: 'Caricamento dei canali…',
    loadFailed: 'Impossibile caricare i canali.',
    empty: 'Questo spazio Slack non ha canali in cui puoi scrivere.',
    placeholder: 'Scegli un canale',
    privateBadge: 'privato',
  },
  summary: {
    label: 'Riassunto',
    regenerate: 'Scrivi di nuovo',
    generating: 'Scrittura di un riassunto…',
    placeholder: 'Aggiungi qualche parola sulla nota...',

    // why there is no summary; the message can be sent all the same
    noteNotFound: 'Questa nota non è più qui.',
    noContent: 'Questa nota non ha ancora niente da riassumere.',
    generationFailed: 'Impossibile scrivere un riassunto. Puoi scriverne uno tu.',
    extraAiOff: 'I riassunti AI per i messaggi sono disattivati nelle impostazioni. Puoi scriverne uno tu.',
    quotaExceeded: "Hai raggiunto il limite di utilizzo dell'AI. Puoi scrivere tu un riassunto.",
  },
  cancel: 'Annulla',
  send: 'Invia',
  sending: 'Invio…',
  sendSuccess: 'Inviato a Slack',
  error: {
    notInChannel: "Orvo non è ancora in questo canale. Aggiungi l'app Orvo in Slack, poi riprova.",
    notConnected: 'Slack non è più collegato. Collegalo di nuovo.',
    channelNotFound: 'Questo canale non esiste più. Scegline un altro.',
    shareFailed: 'Impossibile creare un link alla nota. Riprova.',
    generic: 'Impossibile inviare la nota a Slack. Riprova.',
  },
};
