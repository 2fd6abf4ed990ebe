/*
 * Holds the Spanish wording for sharing notes and folders by link, for the list of shared items
 * and for the failures along the way. Fixed labels, progress texts and error messages sit in one
 * table, so a change of term has to be carried through its groups: "enlace" and "carpeta", for
 * instance, appear in the list, the dialogs and the errors alike. The table is checked against the
 * type of the English one, which is imported as a type and so adds nothing at run time.
 */
import type { Translation } from '../text-table.ts';
import type { enShare } from './en.ts';

/**
 * The visibility labels tell the user who gets access, so their meanings must stay distinct:
 * `unlisted` needs the link, `public` can be found without it, and `private` is for the user
 * alone. Singular and plural are whole sentences because more than the noun changes: "no se pudo
 * incluir 1 nota" becomes "no se pudieron incluir 3 notas". `folderProgress` takes two values;
 * with `processed` 3 and `total` 12 it reads "3 de 12 notas".
 */
export const esShare: Translation<typeof enShare> = {
  // what is only on this device moves to an account before it is shared
  deviceShareTitle: '¿Moverlo antes a tu cuenta?',
  deviceShareDescription:
    'Solo está en este dispositivo. Cuando esté en tu cuenta, podrás compartirlo desde allí.',
  copy: 'Copiar enlace',
  copySuccess: 'Enlace copiado',

  // everything the user shares
  myShares: {
    loading: 'Cargando lo que compartes',
    title: 'Notas compartidas',
    subtitle: 'Notas y carpetas que compartes con un enlace',
    emptyTitle: 'Aún no compartes nada',
    emptyDescription: 'Las notas y carpetas que compartas aparecen aquí.',
    noteCount_one: '{{count}} nota',
    noteCount_other: '{{count}} notas',
    loadError: 'No se pudo cargar lo que compartes',
    openFailed: 'No se pudo abrir el enlace',
    visibilityChanged: 'Visibilidad cambiada',
    visibilityUpdateFailed: 'No se pudo cambiar la visibilidad',
    moreActions: 'Más',
    copyLink: 'Copiar enlace',
    copied: 'Enlace copiado',
    copyFailed: 'No se pudo copiar el enlace',
    visibility: 'Visibilidad',
    unlisted: 'Cualquiera con el enlace',
    public: 'Público',
    private: 'Solo tú',
    publicDescription: 'Cualquiera puede encontrarlo, incluso sin el enlace',
    cancel: 'Cancelar',
    apply: 'Aplicar',
  },

  // the dialogs that share a note or a folder
  dialog: {
    shareNote: 'Compartir nota',
    shareFolder: 'Compartir carpeta',
    loading: 'Preparando la nota…',
    noteMissing: 'Esta nota ya no está aquí.',
    nothingToShare: 'Esta nota aún no tiene nada que compartir.',
    contents: 'Qué compartir',
    create: 'Crear enlace',
    creating: 'Creando el enlace…',
    update: 'Actualizar',
    updating: 'Actualizando…',
    upToDate: 'El enlace muestra la última versión.',
    outOfDate: 'La nota ha cambiado desde que la compartiste.',
    stopSharing: 'Dejar de compartir',
    stopSharingTitle: '¿Dejar de compartir esta carpeta?',
    stopSharingDescription: 'Su enlace y los enlaces a sus notas dejarán de funcionar.',
    folderProgress: '{{processed}} de {{total}} notas',
  },

  // parts of a note, by the codes that a share stores
  component: {
    transcript: 'Transcripción',
    summary: 'Resumen',
    slides: 'Diapositivas',
    meeting_notes: 'Nota',
    memo: 'Memo',
    audio: 'Grabación',
    slideAnnotations: 'Memos y comentarios de las diapositivas',
  },
  errorCollectingData: 'No se pudo cargar la nota. Vuelve a intentarlo.',
  errorCreatingShare: 'No se pudo crear el enlace. Vuelve a intentarlo.',
  errorUpdatingShare: 'No se pudo actualizar el enlace. Vuelve a intentarlo.',
  errorSlidesUpload: 'La nota está compartida, pero no se pudieron subir sus diapositivas.',
  errorAudioUpload: 'La nota está compartida, pero no se pudo subir su grabación.',
  errorImagesUpload: 'La nota está compartida, pero no se pudieron subir sus imágenes.',
  folderSharePartialFail_one: 'La carpeta está compartida, pero no se pudo incluir {{count}} nota.',
  folderSharePartialFail_other: 'La carpeta está compartida, pero no se pudieron incluir {{count}} notas.',

  // why a folder couldn't be shared, by error code
  folderError: {
    not_authenticated: 'Inicia sesión para compartir esta carpeta.',
    folder_not_found: 'Esta carpeta ya no está aquí.',
    no_data_to_share: 'Esta carpeta aún no tiene nada que compartir.',
    network_error: 'No se pudo compartir la carpeta. Comprueba tu conexión a internet y vuelve a intentarlo.',
  },
};
