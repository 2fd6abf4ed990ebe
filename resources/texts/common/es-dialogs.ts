/*
 * Gives the Spanish wording for the dialogs defined in enCoreDialogs, and reaches the full Spanish
 * table through esCommon. The English object is imported as a type only, so it shapes the check at
 * compile time but supplies no text at run time: what a dialog says in Spanish has to be written
 * out here. The reader is addressed informally, as tú, throughout.
 */
import type { Translation } from '../text-table.ts';
import type { enCoreDialogs } from './en-dialogs.ts';

/**
 * The annotation ties the groups and keys to the English object, so a rename has to be made on
 * both sides. Labels belong to their group and are not interchangeable: close is "Cerrar" in
 * startupLogs but "Salir de Orvo" in authStorageStartup, where the button quits the app.
 * unsavedText likewise has two ways of leaving without saving, quit for the app and signOut for
 * the session. Keep the warnings as strong as in English: localAccountData.confirm has to say that
 * whatever isn't synced to the cloud is lost, since it is read before the removal.
 */
export const esCoreDialogs: Translation<typeof enCoreDialogs> = {
  localAccountData: {
    title: 'Datos de cuentas en este dispositivo',
    description:
      'Las notas de las cuentas en las que cerraste sesión siguen en este dispositivo. Aquí puedes eliminarlas. Las notas sincronizadas seguirán en la nube.',
    action: 'Eliminar de este dispositivo',
    removed: 'Los datos de la cuenta se eliminaron de este dispositivo',
    failed: 'No se pudieron eliminar los datos de la cuenta. Puede que queden notas sin sincronizar.',
    confirm:
      'Se eliminarán de este dispositivo las notas, grabaciones y archivos de la cuenta. Lo que no esté sincronizado con la nube se perderá.',
    cancel: 'Cancelar',
  },
  legacyKeywordRecovery: {
    title: 'Recuperar palabras clave anteriores',
    restored: 'Se recuperaron las palabras clave anteriores',
    missing: 'Esta nota no tiene palabras clave anteriores',
    failed: 'No se pudieron recuperar las palabras clave anteriores',
    detail:
      'Una versión anterior de Orvo guardó en este dispositivo palabras clave para esta nota. Impórtalas solo si son de esta cuenta.',
    account: 'Cuenta',
    note: 'Nota',
    device: 'Este dispositivo',
    cancel: 'Cancelar',
    import: 'Importar',
  },
  startupLogs: {
    title: 'No se pudo iniciar Orvo',
    detail:
      'Tus notas siguen en este dispositivo. Vuelve a iniciar Orvo y, si sigue ocurriendo, envíanos los registros.',
    disclosure:
      'Los registros nos ayudan a encontrar la causa. Contienen datos técnicos y las direcciones de correo con las que iniciaste sesión.',
    close: 'Cerrar',
    send: 'Enviar registros',
    update: 'Actualizar Orvo',
    sent: 'Registros enviados. ¡Gracias!',
    failed: 'No se pudieron enviar los registros',
    failureDetail: 'Comprueba tu conexión y vuelve a iniciar Orvo para enviarlos.',
    updatingTitle: 'Actualizando Orvo',
    updatingMessage: 'Instalando la actualización…',
    updatingDetail: 'Orvo se reiniciará solo al terminar.',
  },
  authStorageStartup: {
    title: 'Orvo no puede abrir tu sesión',
    message: 'Tus cuentas están guardadas en este dispositivo, pero Orvo no puede desbloquearlas.',
    detail:
      'Desbloquea el almacén de contraseñas del sistema y vuelve a intentarlo. Tus notas no se ven afectadas.',
    retry: 'Volver a intentar',
    close: 'Salir de Orvo',
  },

  // Asked before quitting while a text isn't saved
  unsavedText: {
    message: 'No se pudo guardar parte del texto',
    detail:
      'Es posible que el disco esté lleno. Libera espacio o guarda el texto como archivo en otro lugar.',
    saveAsFile: 'Guardar como archivo…',
    quit: 'Salir sin guardar',
    signOut: 'Cerrar sesión sin guardar',
    goBack: 'Volver',
    untitled: 'Nota sin título',
  },
  quitWhileRecording: {
    message: 'La grabación sigue en curso',
    detail: 'Si sales, Orvo detiene la grabación y la guarda.',
    goOn: 'Seguir grabando',
    quit: 'Detener y salir',
  },
};
