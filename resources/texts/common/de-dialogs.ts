/*
 * Gives the German wording for dialogs about situations outside normal note taking: removing
 * account data from a device, bringing back earlier keywords, a failed start, a locked sign-in
 * store, and quitting with unsaved text or a running recording. Each dialog has its own inner
 * object, so a caller takes one group and reads its title or message, its explanation and its
 * button labels together. The structure is tied to the type of enCoreDialogs, and there are no
 * slots to fill, so each string is complete as it stands.
 */
import type { Translation } from '../text-table.ts';
import type { enCoreDialogs } from './en-dialogs.ts';

/**
 * The same key can mean different things per group: unsavedText.quit gives up the unsaved text,
 * while quitWhileRecording.quit stops the recording, which its detail says will be saved. Button
 * labels therefore name the consequence and shouldn't be shared between groups. Several texts
 * state facts that must stay true of the program: localAccountData.confirm warns that unsynced
 * content is lost, and startupLogs.disclosure says the logs include the signed-in email addresses.
 * The user is addressed as "du" throughout.
 */
export const deCoreDialogs: Translation<typeof enCoreDialogs> = {
  localAccountData: {
    title: 'Kontodaten auf diesem Gerät',
    description:
      'Notizen von Konten, bei denen du dich abgemeldet hast, bleiben auf diesem Gerät. Hier kannst du sie entfernen. In der Cloud gespeicherte Notizen bleiben dort.',
    action: 'Von diesem Gerät entfernen',
    removed: 'Die Kontodaten wurden von diesem Gerät entfernt',
    failed:
      'Die Kontodaten konnten nicht entfernt werden. Vielleicht warten noch Notizen auf die Synchronisierung.',
    confirm:
      'Notizen, Aufnahmen und Dateien des Kontos werden von diesem Gerät entfernt. Was nicht mit der Cloud synchronisiert ist, geht verloren.',
    cancel: 'Abbrechen',
  },
  legacyKeywordRecovery: {
    title: 'Frühere Schlüsselwörter zurückholen',
    restored: 'Die früheren Schlüsselwörter sind wieder da',
    missing: 'Für diese Notiz gibt es keine früheren Schlüsselwörter',
    failed: 'Die früheren Schlüsselwörter konnten nicht zurückgeholt werden',
    detail:
      'Eine frühere Version von Orvo hat auf diesem Gerät Schlüsselwörter für diese Notiz gespeichert. Importiere sie nur, wenn sie zu diesem Konto gehören.',
    account: 'Konto',
    note: 'Notiz',
    device: 'Dieses Gerät',
    cancel: 'Abbrechen',
    import: 'Importieren',
  },
  startupLogs: {
    title: 'Orvo konnte nicht starten',
    detail:
      'Deine Notizen sind weiterhin auf diesem Gerät. Starte Orvo neu und sende uns die Protokolle, wenn es wieder passiert.',
    disclosure:
      'Die Protokolle helfen uns, die Ursache zu finden. Sie enthalten technische Angaben und die E-Mail-Adressen, mit denen du angemeldet bist.',
    close: 'Schließen',
    send: 'Protokolle senden',
    update: 'Orvo aktualisieren',
    sent: 'Die Protokolle wurden gesendet. Danke!',
    failed: 'Die Protokolle konnten nicht gesendet werden',
    failureDetail: 'Prüfe deine Verbindung und starte Orvo neu, um sie zu senden.',
    updatingTitle: 'Orvo wird aktualisiert',
    updatingMessage: 'Update wird installiert…',
    updatingDetail: 'Orvo startet danach von selbst neu.',
  },
  authStorageStartup: {
    title: 'Orvo kann deine Anmeldung nicht öffnen',
    message: 'Deine Konten sind auf diesem Gerät gespeichert, aber Orvo kann sie nicht entsperren.',
    detail:
      'Entsperre den Passwortspeicher deines Systems und versuche es erneut. Deine Notizen sind nicht betroffen.',
    retry: 'Erneut versuchen',
    close: 'Orvo beenden',
  },

  // Asked before quitting while a text isn't saved
  unsavedText: {
    message: 'Ein Teil deines Textes konnte nicht gespeichert werden',
    detail:
      'Vielleicht ist die Festplatte voll. Schaffe etwas Platz oder speichere den Text als Datei an einem anderen Ort.',
    saveAsFile: 'Als Datei speichern…',
    quit: 'Ohne Speichern beenden',
    signOut: 'Ohne Speichern abmelden',
    goBack: 'Zurück',
    untitled: 'Notiz ohne Titel',
  },
  quitWhileRecording: {
    message: 'Die Aufnahme läuft noch',
    detail: 'Beim Beenden stoppt Orvo die Aufnahme und speichert sie.',
    goOn: 'Weiter aufnehmen',
    quit: 'Stoppen und beenden',
  },
};
