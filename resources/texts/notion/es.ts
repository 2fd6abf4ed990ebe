/*
 * Holds the Spanish wording for exporting a note to Notion: the connection, the choice of page,
 * progress, errors and the headings inside the exported page.
 */
import type { Translation } from '../text-table.ts';
import type { enNotion } from './en.ts';

/**
 * Two errors ask for different steps and must stay distinct: not_connected concerns the link to
 * Notion, whereas not_authenticated asks the user to sign in to the app itself. The markers keep
 * their English names inside the Spanish text, so slide 4 gives 'Memo de la diapositiva 4'.
 * 'Diapositivas' appears under both slides and slideFile; they are separate keys, and either can
 * be reworded without the other.
 */
export const esNotion: Translation<typeof enNotion> = {
  exportToNotion: 'Exportar a Notion',
  connect: {
    description: 'Conecta Notion para exportar esta nota como página.',
    button: 'Conectar Notion',
    connecting: 'Continúa en tu navegador…',
    denied: 'No se conectó Notion porque se denegó el acceso.',
    failed: 'No se pudo conectar Notion. Vuelve a intentarlo.',
  },
  connectedTo: 'Conectado a Notion {{workspace}}',
  disconnect: 'Desconectar',
  page: {
    label: 'Exportar dentro de esta página',
    searchPlaceholder: 'Buscar páginas...',
    loading: 'Cargando páginas…',
    loadFailed: 'No se pudieron cargar tus páginas.',
    empty: 'No se encontraron páginas. Da acceso a Orvo a una página en Notion.',
    untitled: 'Sin título',
  },
  contents: 'Qué exportar',
  useTabs: 'Usar pestañas para las partes de la nota',
  cancel: 'Cancelar',
  export: 'Exportar',
  exporting: 'Exportando…',
  exportSuccess: 'Exportado a Notion',

  // headings inside the exported page
  section: {
    summary: 'Resumen',
    note: 'Nota',
    transcript: 'Transcripción',
    memo: 'Memo',
    slides: 'Diapositivas',
    speaker: 'Hablante {{number}}',
    slideFile: 'Diapositivas',
    slideMemo: 'Memo de la diapositiva {{number}}',
    slideComments: 'Comentarios de la diapositiva {{number}}',
  },

  // by error code
  error: {
    not_connected: 'Notion ya no está conectado. Conéctalo de nuevo.',
    not_authenticated: 'Inicia sesión en Orvo para exportar a Notion.',
    invalid_request: 'Notion no aceptó esta nota. Prueba a exportar menos.',
    rate_limited: 'Notion está ocupado. Vuelve a intentarlo en un momento.',
    no_content: 'Esta nota aún no tiene nada que exportar.',
    note_not_found: 'Esta nota ya no está aquí.',
    network_error: 'No se pudo exportar la nota. Comprueba tu conexión a internet y vuelve a intentarlo.',
    generic: 'No se pudo exportar la nota. Vuelve a intentarlo.',
  },
};
