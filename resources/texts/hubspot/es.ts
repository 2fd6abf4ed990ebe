/*
 * Supplies the Spanish wording for linking HubSpot, searching its records, adding a note and
 * showing what was added earlier. Each nested group belongs to one part of that flow, and the
 * error group is looked up by code rather than by step. The English table serves only as the type
 * that gives this object its shape.
 */
import type { Translation } from '../text-table.ts';
import type { enHubSpot } from './en.ts';

/**
 * Sentences and hints speak to the user as tú (Conecta, Vuelve a intentarlo), while buttons use
 * the infinitive (Conectar HubSpot). syncToHubSpot and sync.button carry the same words, so a
 * change to one usually belongs in the other. The record kinds named in connect.description and
 * records.searchPlaceholder match the labels contacts, companies and deals: contactos, empresas,
 * negocios.
 */
export const esHubSpot: Translation<typeof enHubSpot> = {
  syncToHubSpot: 'Añadir a HubSpot',
  connect: {
    description: 'Conecta HubSpot para añadir esta nota a tus contactos, empresas y negocios.',
    button: 'Conectar HubSpot',
    connecting: 'Continúa en tu navegador…',
    denied: 'No se conectó HubSpot porque se denegó el acceso.',
    failed: 'No se pudo conectar HubSpot. Vuelve a intentarlo.',
  },
  connected: 'Conectado a HubSpot',
  disconnect: 'Desconectar',
  records: {
    label: 'Añadir a',
    searchPlaceholder: 'Buscar contactos, empresas y negocios...',
    search: 'Buscar',
    searching: 'Buscando…',
    empty: 'Sin resultados',
    contacts: 'Contactos',
    companies: 'Empresas',
    deals: 'Negocios',
  },
  decisions: {
    label: 'Decisiones',
    placeholder: 'Una decisión por línea...',
  },
  actionItems: {
    label: 'Tareas',
    add: 'Añadir tarea',
    titlePlaceholder: 'Qué hay que hacer...',
    dueDate: 'Fecha límite',
    remove: 'Quitar tarea',
  },
  includeSummary: 'Incluir el resumen',
  includeTranscript: 'Incluir la transcripción',
  cancel: 'Cancelar',
  sync: {
    button: 'Añadir a HubSpot',
    working: 'Añadiendo…',
    success: 'Añadido a HubSpot',
  },
  history: {
    title: 'Añadido antes',
    done: 'Añadido',
    pending: 'En curso',
    failed: 'Falló',
    retry: 'Volver a intentar',
  },

  // by error code; every other code shows the generic text
  error: {
    not_connected: 'HubSpot ya no está conectado. Conéctalo de nuevo.',
    not_authenticated: 'Inicia sesión en Orvo para usar HubSpot.',
    rate_limited: 'HubSpot está ocupado. Vuelve a intentarlo en un momento.',
    note_not_found: 'Esta nota ya no está aquí.',
    network_error:
      'No se pudo contactar con HubSpot. Comprueba tu conexión a internet y vuelve a intentarlo.',
    generic: 'HubSpot no pudo hacerlo. Vuelve a intentarlo.',
  },
};
