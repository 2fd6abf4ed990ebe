/*
 * Supplies the German wording for connecting HubSpot, picking records, adding a note to them and
 * looking back at earlier additions. The groups follow the steps of that flow, with separate texts
 * for waiting, success and failure. The English table is imported as a type only, so it shapes
 * this object during type checking and is not loaded from here at run time.
 */
import type { Translation } from '../text-table.ts';
import type { enHubSpot } from './en.ts';

/**
 * Keys stay as in the English table and only the values are German. Sentences address the user as
 * du (Verbinde, Versuche), while buttons use the infinitive (HubSpot verbinden). Input hints end
 * in three dots, running work in the single … character. not_connected asks to reconnect HubSpot
 * but not_authenticated asks for a sign-in to the app itself, so the two must not be swapped.
 */
export const deHubSpot: Translation<typeof enHubSpot> = {
  syncToHubSpot: 'Zu HubSpot hinzufügen',
  connect: {
    description: 'Verbinde HubSpot, um diese Notiz bei Kontakten, Unternehmen und Deals abzulegen.',
    button: 'HubSpot verbinden',
    connecting: 'Im Browser fortfahren…',
    denied: 'HubSpot wurde nicht verbunden, weil der Zugriff verweigert wurde.',
    failed: 'HubSpot konnte nicht verbunden werden. Versuche es erneut.',
  },
  connected: 'Mit HubSpot verbunden',
  disconnect: 'Trennen',
  records: {
    label: 'Hinzufügen zu',
    searchPlaceholder: 'Kontakte, Unternehmen und Deals suchen...',
    search: 'Suchen',
    searching: 'Es wird gesucht…',
    empty: 'Keine Treffer',
    contacts: 'Kontakte',
    companies: 'Unternehmen',
    deals: 'Deals',
  },
  decisions: {
    label: 'Entscheidungen',
    placeholder: 'Eine Entscheidung pro Zeile...',
  },
  actionItems: {
    label: 'Aufgaben',
    add: 'Aufgabe hinzufügen',
    titlePlaceholder: 'Was zu tun ist...',
    dueDate: 'Fällig am',
    remove: 'Aufgabe entfernen',
  },
  includeSummary: 'Mit Zusammenfassung',
  includeTranscript: 'Mit Transkript',
  cancel: 'Abbrechen',
  sync: {
    button: 'Zu HubSpot hinzufügen',
    working: 'Wird hinzugefügt…',
    success: 'Zu HubSpot hinzugefügt',
  },
  history: {
    title: 'Früher hinzugefügt',
    done: 'Hinzugefügt',
    pending: 'In Arbeit',
    failed: 'Fehlgeschlagen',
    retry: 'Erneut versuchen',
  },

  // by error code; every other code shows the generic text
  error: {
    not_connected: 'HubSpot ist nicht mehr verbunden. Verbinde es erneut.',
    not_authenticated: 'Melde dich bei Orvo an, um HubSpot zu nutzen.',
    rate_limited: 'HubSpot ist ausgelastet. Versuche es gleich noch einmal.',
    note_not_found: 'Diese Notiz gibt es hier nicht mehr.',
    network_error: 'HubSpot ist nicht erreichbar. Prüfe deine Internetverbindung und versuche es erneut.',
    generic: 'Bei HubSpot hat das nicht geklappt. Versuche es erneut.',
  },
};
