/*
 * Holds the Italian wording for exporting a note to Notion, covering the connection, the choice of
 * page, progress, errors and the headings placed in the exported page.
 */
import type { Translation } from '../text-table.ts';
import type { enNotion } from './en.ts';

/**
 * Strings with a straight apostrophe, such as the denied text with l'accesso, are in double quotes
 * because the apostrophe would end a single-quoted one. The network_error text adds a check of the
 * internet connection, while generic only suggests a retry, so generic suits a failure whose cause
 * is not known. Markers keep their English names: speaker 2 gives 'Voce 2'.
 */
export const itNotion: Translation<typeof enNotion> = {
  exportToNotion: 'Esporta in Notion',
  connect: {
    description: 'Collega Notion per esportare questa nota come pagina.',
    button: 'Collega Notion',
    connecting: 'Continua nel browser…',
    denied: "Notion non è stato collegato perché l'accesso è stato negato.",
    failed: 'Impossibile collegare Notion. Riprova.',
  },
  connectedTo: 'Collegato a Notion {{workspace}}',
  disconnect: 'Scollega',
  page: {
    label: 'Esporta sotto questa pagina',
    searchPlaceholder: 'Cerca pagine...',
    loading: 'Caricamento delle pagine…',
    loadFailed: 'Impossibile caricare le tue pagine.',
    empty: "Nessuna pagina trovata. Dai a Orvo l'accesso a una pagina in Notion.",
    untitled: 'Senza titolo',
  },
  contents: 'Che cosa esportare',
  useTabs: 'Usa schede per le parti della nota',
  cancel: 'Annulla',
  export: 'Esporta',
  exporting: 'Esportazione…',
  exportSuccess: 'Esportata in Notion',

  // headings inside the exported page
  section: {
    summary: 'Riassunto',
    note: 'Nota',
    transcript: 'Trascrizione',
    memo: 'Memo',
    slides: 'Slide',
    speaker: 'Voce {{number}}',
    slideFile: 'Slide',
    slideMemo: 'Memo della slide {{number}}',
    slideComments: 'Commenti alla slide {{number}}',
  },

  // by error code
  error: {
    not_connected: 'Notion non è più collegato. Collegalo di nuovo.',
    not_authenticated: 'Accedi a Orvo per esportare in Notion.',
    invalid_request: 'Notion non ha accettato questa nota. Prova a esportarne di meno.',
    rate_limited: 'Notion è occupato. Riprova tra un momento.',
    no_content: 'Questa nota non ha ancora niente da esportare.',
    note_not_found: 'Questa nota non è più qui.',
    network_error: 'Impossibile esportare la nota. Controlla la connessione a Internet e riprova.',
    generic: 'Impossibile esportare la nota. Riprova.',
  },
};
