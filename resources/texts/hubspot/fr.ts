/*
 * Supplies the French wording for connecting HubSpot, choosing where a note goes, adding it and
 * listing earlier additions. A step that takes time has its own text for the wait, such as
 * connecting, searching and working, apart from the text of its button. The English table is
 * needed only for its type, which names the keys to translate.
 */
import type { Translation } from '../text-table.ts';
import type { enHubSpot } from './en.ts';

/**
 * Sentences address the user as vous (Connectez, Réessayez), while buttons use the infinitive
 * (Connecter HubSpot). Apostrophes are the typographic ’, so they can stand inside single-quoted
 * strings; a straight one would end the string unless escaped. Deals are called transactions in
 * the description, the search hint and the label alike, so a new term has to replace all three.
 */
export const frHubSpot: Translation<typeof enHubSpot> = {
  syncToHubSpot: 'Ajouter à HubSpot',
  connect: {
    description: 'Connectez HubSpot pour ajouter cette note à vos contacts, entreprises et transactions.',
    button: 'Connecter HubSpot',
    connecting: 'Continuez dans votre navigateur…',
    denied: 'HubSpot n’a pas été connecté, car l’accès a été refusé.',
    failed: 'Impossible de connecter HubSpot. Réessayez.',
  },
  connected: 'Connecté à HubSpot',
  disconnect: 'Déconnecter',
  records: {
    label: 'Ajouter à',
    searchPlaceholder: 'Rechercher des contacts, entreprises et transactions...',
    search: 'Rechercher',
    searching: 'Recherche…',
    empty: 'Aucun résultat',
    contacts: 'Contacts',
    companies: 'Entreprises',
    deals: 'Transactions',
  },
  decisions: {
    label: 'Décisions',
    placeholder: 'Une décision par ligne...',
  },
  actionItems: {
    label: 'Tâches',
    add: 'Ajouter une tâche',
    titlePlaceholder: 'Ce qu’il faut faire...',
    dueDate: 'Échéance',
    remove: 'Retirer la tâche',
  },
  includeSummary: 'Inclure le résumé',
  includeTranscript: 'Inclure la transcription',
  cancel: 'Annuler',
  sync: {
    button: 'Ajouter à HubSpot',
    working: 'Ajout…',
    success: 'Ajouté à HubSpot',
  },
  history: {
    title: 'Ajouté auparavant',
    done: 'Ajouté',
    pending: 'En cours',
    failed: 'Échec',
    retry: 'Réessayer',
  },

  // by error code; every other code shows the generic text
  error: {
    not_connected: 'HubSpot n’est plus connecté. Connectez-le de nouveau.',
    not_authenticated: 'Connectez-vous à Orvo pour utiliser HubSpot.',
    rate_limited: 'HubSpot est occupé. Réessayez dans un instant.',
    note_not_found: 'Cette note n’est plus ici.',
    network_error: 'Impossible de joindre HubSpot. Vérifiez votre connexion Internet et réessayez.',
    generic: 'HubSpot n’a pas pu le faire. Réessayez.',
  },
};
