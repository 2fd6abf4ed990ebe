/*
 * Holds the French wording for exporting a note to Notion, covering the connection, the choice of
 * page, progress, errors and the headings placed in the exported page.
 */
import type { Translation } from '../text-table.ts';
import type { enNotion } from './en.ts';

/**
 * The denied and failed texts describe different outcomes: the first names refused access as the
 * cause, while the second names no cause and suggests another try. Typographic apostrophes, as in
 * n’a, let the strings stay in single quotes without escapes. The markers are kept in English, so
 * comments on slide 4 are headed 'Commentaires de la diapositive 4'. The user is addressed as vous
 * throughout.
 */
export const frNotion: Translation<typeof enNotion> = {
  exportToNotion: 'Exporter vers Notion',
  connect: {
    description: 'Connectez Notion pour exporter cette note comme une page.',
    button: 'Connecter Notion',
    connecting: 'Continuez dans votre navigateur…',
    denied: 'Notion n’a pas été connecté, car l’accès a été refusé.',
    failed: 'Impossible de connecter Notion. Réessayez.',
  },
  connectedTo: 'Connecté à Notion {{workspace}}',
  disconnect: 'Déconnecter',
  page: {
    label: 'Exporter sous cette page',
    searchPlaceholder: 'Rechercher des pages...',
    loading: 'Chargement des pages…',
    loadFailed: 'Impossible de charger vos pages.',
    empty: 'Aucune page trouvée. Donnez à Orvo l’accès à une page dans Notion.',
    untitled: 'Sans titre',
  },
  contents: 'Ce que vous exportez',
  useTabs: 'Utiliser des onglets pour les parties de la note',
  cancel: 'Annuler',
  export: 'Exporter',
  exporting: 'Exportation…',
  exportSuccess: 'Exporté vers Notion',

  // headings inside the exported page
  section: {
    summary: 'Résumé',
    note: 'Note',
    transcript: 'Transcription',
    memo: 'Mémo',
    slides: 'Diapositives',
    speaker: 'Locuteur {{number}}',
    slideFile: 'Diapositives',
    slideMemo: 'Mémo de la diapositive {{number}}',
    slideComments: 'Commentaires de la diapositive {{number}}',
  },

  // by error code
  error: {
    not_connected: 'Notion n’est plus connecté. Connectez-le de nouveau.',
    not_authenticated: 'Connectez-vous à Orvo pour exporter vers Notion.',
    invalid_request: 'Notion n’a pas accepté cette note. Essayez d’en exporter moins.',
    rate_limited: 'Notion est occupé. Réessayez dans un instant.',
    no_content: 'Cette note n’a encore rien à exporter.',
    note_not_found: 'Cette note n’est plus ici.',
    network_error: 'Impossible d’exporter la note. Vérifiez votre connexion Internet et réessayez.',
    generic: 'Impossible d’exporter la note. Réessayez.',
  },
};
