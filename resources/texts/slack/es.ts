/*
 * Holds the Spanish wording for sending a note to Slack, from connecting an account to the outcome
 * of the send. Its groups follow the steps of the dialog and use the same keys as enSlack, which
 * is imported for its type alone and adds nothing at runtime.
 */
import type { Translation } from '../text-table.ts';
import type { enSlack } from './en.ts';

/**
 * The wording uses the informal "tú", as in "Conecta" and "puedes". {{team}} closes connectedTo
 * without a colon, so a team called Design gives "Conectado a Slack Design". A refused connection
 * (denied) explains the cause without asking for another try, whereas failed does ask for one;
 * keep the two apart when rewording.
 */
export const esSlack: Translation<typeof enSlack> = {
  shareToSlack: 'Compartir en Slack',
  dialogTitle: 'Compartir en Slack',
  connect: {
    description: 'Conecta Slack para enviar esta nota a un canal.',
    button: 'Conectar Slack',
    connecting: 'Continúa en tu navegador…',
    denied: 'No se conectó Slack porque se denegó el acceso.',
    failed: 'No se pudo conectar Slack. Vuelve a intentarlo.',
  },
  connectedTo: 'Conectado a Slack {{team}}',
  disconnect: 'Desconectar',
  channel: {
    label: 'Canal',
    loading: 'Cargando canales…',
    loadFailed: 'No se pudieron cargar los canales.',
    empty: 'Este espacio de Slack no tiene canales a los que puedas enviar.',
    placeholder: 'Elegir un canal',
    privateBadge: 'privado',
  },
  summary: {
    label: 'Resumen',
    regenerate: 'Escribir de nuevo',
    generating: 'Escribiendo un resumen…',
    placeholder: 'Añade unas palabras sobre la nota...',

    // why there is no summary; the message can be sent all the same
    noteNotFound: 'Esta nota ya no está aquí.',
    noContent: 'Esta nota aún no tiene nada que resumir.',
    generationFailed: 'No se pudo escribir un resumen. Puedes escribirlo tú.',
    extraAiOff: 'Los resúmenes con IA para mensajes están desactivados en los ajustes. Puedes escribirlo tú.',
    quotaExceeded: 'Alcanzaste tu límite de uso de IA. Puedes escribir tú el resumen.',
  },
  cancel: 'Cancelar',
  send: 'Enviar',
  sending: 'Enviando…',
  sendSuccess: 'Enviado a Slack',
  error: {
    notInChannel: 'Orvo aún no está en este canal. Añade la app de Orvo en Slack y vuelve a intentarlo.',
    notConnected: 'Slack ya no está conectado. Conéctalo de nuevo.',
    channelNotFound: 'Este canal ya no existe. Elige otro.',
    shareFailed: 'No se pudo crear un enlace a la nota. Vuelve a intentarlo.',
    generic: 'No se pudo enviar la nota a Slack. Vuelve a intentarlo.',
  },
};
