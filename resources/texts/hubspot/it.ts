/*
 * Supplies the Italian wording for linking HubSpot, finding records, adding a note to them and
 * reviewing earlier additions. Refused access and a failed connection have different texts,
 * because only the second invites the user to try again. The object takes its keys from the type
 * of the English table, which is not loaded from here at run time.
 */
import type { Translation } from '../text-table.ts';
import type { enHubSpot } from './en.ts';

/**
 * Buttons and sentences both use the informal imperative (Collega, Riprova). Forms such as
 * Aggiunta and Non riuscita are feminine. Two strings contain a straight apostrophe, as in
 * l'accesso, and are therefore double-quoted. In the error group, rate_limited asks for a short
 * wait while network_error points to the internet connection, so each code keeps its own advice.
 */
export const itHubSpot: Translation<typeof enHubSpot> = {
  syncToHubSpot: 'Aggiungi a HubSpot',
  connect: {
    description: 'Collega HubSpot per aggiungere questa nota a contatti, aziende e trattative.',
    button: 'Collega HubSpot',
    connecting: 'Continua nel browser…',
    denied: "HubSpot non è stato collegato perché l'accesso è stato negato.",
    failed: 'Impossibile collegare HubSpot. Riprova.',
  },
  connected: 'Collegato a HubSpot',
  disconnect: 'Scollega',
  records: {
    label: 'Aggiungi a',
    searchPlaceholder: 'Cerca contatti, aziende e trattative...',
    search: 'Cerca',
    searching: 'Ricerca…',
    empty: 'Nessun risultato',
    contacts: 'Contatti',
    companies: 'Aziende',
    deals: 'Trattative',
  },
  decisions: {
    label: 'Decisioni',
    placeholder: 'Una decisione per riga...',
  },
  actionItems: {
    label: 'Attività',
    add: 'Aggiungi attività',
    titlePlaceholder: "Che cosa c'è da fare...",
    dueDate: 'Scadenza',
    remove: 'Rimuovi attività',
  },
  includeSummary: 'Includi il riassunto',
  includeTranscript: 'Includi la trascrizione',
  cancel: 'Annulla',
  sync: {
    button: 'Aggiungi a HubSpot',
    working: 'Aggiunta…',
    success: 'Aggiunta a HubSpot',
  },
  history: {
    title: 'Aggiunte precedenti',
    done: 'Aggiunta',
    pending: 'In corso',
    failed: 'Non riuscita',
    retry: 'Riprova',
  },

  // by error code; every other code shows the generic text
  error: {
    not_connected: 'HubSpot non è più collegato. Collegalo di nuovo.',
    not_authenticated: 'Accedi a Orvo per usare HubSpot.',
    rate_limited: 'HubSpot è occupato. Riprova tra un momento.',
    note_not_found: 'Questa nota non è più qui.',
    network_error: 'Impossibile raggiungere HubSpot. Controlla la connessione a Internet e riprova.',
    generic: 'HubSpot non ha potuto farlo. Riprova.',
  },
};
