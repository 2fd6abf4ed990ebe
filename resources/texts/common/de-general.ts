/*
 * Holds the German wording shared across the app: general buttons and error notices, microphone
 * and recording controls, media in notes, updates, usage, team workspaces and the introduction of
 * agent apps. It is plain data with no logic, and names in double braces are slots for values put
 * in when a text is shown. Both imports are type-only and vanish on compilation, so the English
 * table lends its shape here without being loaded. Some groups, such as editorMedia and
 * workspaceUx, are nested objects, so their texts are reached through the group's key; the rest
 * are flat keys told apart by their prefixes.
 */
import type { Translation } from '../text-table.ts';
import type { enGeneral } from './en-general.ts';

/**
 * The annotation ties the keys to the English table, so a key belongs in both. Slot names are
 * matched by spelling and stay untranslated, but may move within a sentence. Units stand in the
 * text, so values come bare: percentage 40 gives "Noch 40%". In workspaceUx, _one carries the
 * singular and _other the plural: members reads "Mitglied 1" but "Mitglieder 3", and German counts
 * 0 as plural. The key without a suffix repeats the plural, so change both together. Elsewhere
 * abbreviations avoid the choice, as "1 Std. 5 Min." shows. editedAgo needs a phrase that follows
 * "Bearbeitet", such as "vor 5 Minuten".
 */
export const deGeneral: Translation<typeof enGeneral> = {
  // Shared words and general notices
  cancel: 'Abbrechen',
  close: 'Schließen',
  closeError: 'Meldung schließen',
  confirm: 'OK',
  completed: 'Fertig',
  delete: 'Löschen',
  dismiss: 'Ausblenden',
  more: 'Mehr',
  retry: 'Erneut versuchen',
  save: 'Speichern',
  saving: 'Wird gespeichert...',
  starting: 'Wird gestartet...',
  loading: 'Wird geladen...',
  title: 'Titel',
  untitled: 'Ohne Titel',
  language: 'Sprache',
  selectModel: 'Modell wählen',
  continueResponse: 'Antwort fortsetzen',
  editedAgo: 'Bearbeitet {{time}}',
  errorOccurred: 'Etwas ist schiefgegangen. Versuche es erneut.',
  loadPictureFrom: 'Bild von {{place}} laden',
  failedToLoad: 'Der Inhalt konnte nicht geladen werden',
  onlyLetters:
    'Dieser Text kann nicht so angezeigt werden, wie er geschrieben wurde. Du kannst seine Wörter hier lesen und kopieren, aber nicht ändern.',
  serverErrorDescription: 'Der Server konnte nicht antworten. Versuche es gleich noch einmal.',
  unknownError: 'Unbekannter Fehler',
  unexpectedError: 'Etwas ist schiefgegangen',
  unexpectedErrorDescription:
    'Diese Ansicht konnte nicht angezeigt werden. Versuche es erneut und starte Orvo neu, wenn es wieder passiert.',
  localModelTextTooLong:
    'Der Text ist zu lang für das Modell auf diesem Computer. Wähle ein anderes Modell oder weniger Text.',
  modelServerAway:
    'Der Server dieses Modells antwortet nicht. Prüfe, ob er läuft und von hier aus erreichbar ist.',
  modelServerRefusedKey:
    'Der Server dieses Modells nimmt den API-Schlüssel nicht an. Vielleicht ist er abgelaufen: Gib in den Einstellungen einen neuen ein.',
  localModelReplyEndless:
    'Das Modell auf diesem Computer kam zu keinem Ende. Versuche es noch einmal oder wähle ein anderes Modell.',
  localModelStopped:
    'Das Modell auf diesem Computer hat aufgehört, vielleicht weil der Arbeitsspeicher nicht reicht. Schließe andere Programme und versuche es erneut, oder wähle ein anderes Modell.',
  modelRequired: 'Dafür braucht es ein Modell. Wähle zuerst eines aus oder lade es herunter.',
  signOutServerPending:
    'Du bist auf diesem Gerät abgemeldet. Der Server schließt die Abmeldung ab, sobald er erreichbar ist.',
  deleteChatConfirm: 'Diesen Chat löschen?',
  deleteChatConfirmDescription:
    'Die ganze Unterhaltung wird gelöscht. Das lässt sich nicht rückgängig machen.',
  squareZabbleGame: 'Zabble-Spiel',

  // Microphone
  microphone: 'Mikrofon',
  selectMicrophone: 'Mikrofon wählen',
  defaultMicrophone: 'Standardmikrofon',
  defaultMicrophoneWithName: 'Standard ({{name}})',
  loadingDevices: 'Mikrofone werden gesucht...',
  noMicrophonesFound: 'Kein Mikrofon gefunden',
  microphoneNotConnected: '{{name}} (nicht verbunden)',
  muteMicrophone: 'Mikrofon aus',
  // The banner shows what stands between double asterisks in bold.
  micModeBannerTitle: 'Für klarere Aufnahmen',
  micModeBannerDescription:
    'Öffne während der Aufnahme in der Menüleiste **Mikrofonmodus** und wähle **Standard**, damit jede Stimme im Raum zu hören ist.',

  // Floating recording chip, countdown and preview
  recordingChipAutoLanguage: 'Sprache erkennen',
  recordingChipComputerAudioLabel: 'Computerton',
  recordingChipSpeakersLabel: 'Sprecher',
  recordingChipMeetingStartsIn: 'Aufnahme des Meetings in {{seconds}} s',
  recordingChipStartsIn: 'Aufnahme beginnt in {{seconds}} s',
  recordingChipStartHeld: 'Wartet auf deine Auswahl',
  recordingChipStarting: 'Wird gestartet…',
  recordingChipStarted: 'Aufnahme läuft',
  recordingChipOpenApp: 'Orvo öffnen',
  recordingChipSettingFixed: 'Während der Aufnahme nicht änderbar',
  recordingChipSettingOn: 'An',
  recordingChipSettingOff: 'Aus',
  recordingChipSpeakerLabel: 'Sprecher {{number}}',

  // Media in a note
  editorMedia: {
    addImage: 'Bild hinzufügen',
    addVideo: 'Video hinzufügen',
    addAudioFile: 'Audiodatei hinzufügen',
    addFile: 'Datei hinzufügen',
    uploadFailed: 'Die Datei konnte nicht hinzugefügt werden',
    downloadFailed: 'Die Datei konnte nicht gespeichert werden',
    fileTooLarge: 'Zu groß: {{files}}. Erlaubt sind höchstens {{maxFileSize}}.',
    invalidFileSize: 'Die Größe dieser Dateien konnte nicht geprüft werden: {{files}}',
    invalidFileType: 'Dateien dieser Art lassen sich hier nicht hinzufügen: {{files}}',
    tooFewFiles: 'Füge mindestens {{minFileCount}} hinzu (Dateityp: {{fileType}})',
    tooManyFiles: 'Höchstens {{maxFileCount}} auf einmal',
    tooManyFilesForType: 'Höchstens {{maxFileCount}} auf einmal (Dateityp: {{fileType}})',
  },

  // Updates and what's new
  updateDownloading: 'Update wird heruntergeladen…',
  updateDownloadingVersion: 'Orvo {{version}} wird heruntergeladen…',
  updateDownloadingPercent: 'Wird heruntergeladen… {{percent}}%',
  updateReadyTitle: 'Orvo {{version}} ist bereit',
  updateReadyTitleNoVersion: 'Ein Update ist bereit',
  updateReadyDescription: 'Starte Orvo neu, um es zu installieren.',
  updateReadyStatus: 'Version {{version}} ist bereit',
  updateRestartNow: 'Jetzt neu starten',
  updateRestartToUpdate: 'Für das Update neu starten',
  updateRestartWhileRecording: 'Neustart möglich, sobald die Aufnahme endet',
  updateBannerTitle: 'Orvo {{version}} kann installiert werden',
  updateCheckForUpdates: 'Nach Updates suchen',
  updateChecking: 'Es wird nach Updates gesucht…',
  updateCheckFailed: 'Es konnte nicht nach Updates gesucht werden',
  updateTryAgain: 'Erneut versuchen',
  updateUpToDate: 'Orvo ist auf dem neuesten Stand',
  updateSettingsLabel: 'Updates',
  updateSettingsDescription: 'Du hast Version {{version}}',
  updateWhatsNew: 'Neuigkeiten',
  updatedToVersion: 'Orvo hat jetzt Version {{version}}',
  whatsNewTitle: 'Neu in Orvo',
  whatsNewLoading: 'Neuigkeiten werden geladen…',
  whatsNewUnavailable: 'Die Neuigkeiten sind gerade nicht verfügbar.',
  whatsNewVersionTitle: 'Version {{version}}',
  whatsNewView: 'Ansehen',
  // Headings of a release note's sections
  whatsNewAdded: 'Neu',
  whatsNewImproved: 'Verbessert',
  whatsNewFixed: 'Behoben',

  // Usage quota
  usage: 'Nutzung',
  aiUsage: 'KI-Nutzung',
  cloudTranscription: 'Cloud-Transkription',
  usageRemaining: 'Noch {{percentage}}%',
  usageLessThanOneRemaining: 'Weniger als 1% übrig',
  usageUnavailable: 'Nicht verfügbar',
  unlimited: 'Unbegrenzt',
  localTranscriptionUnlimited: 'Die Transkription auf deinem Computer ist unbegrenzt',
  usageResetsIn: 'Neues Kontingent in {{duration}}',
  usageResetsSoon: 'Neues Kontingent in weniger als einer Minute',
  usageDurationDaysHours: '{{days}} T. {{hours}} Std.',
  usageDurationHoursMinutes: '{{hours}} Std. {{minutes}} Min.',
  usageDurationMinutes: '{{minutes}} Min.',
  usageLoadError: 'Deine Nutzung konnte nicht geladen werden. Versuche es erneut',
  usageRetry: 'Erneut versuchen',
  signInForTranscription: 'Zum Nutzen anmelden',

  // New layout of an installed speech model
  modelMigration: {
    title: 'Dein Spracherkennungsmodell gibt es in einer neuen Version',
    description:
      'Orvo braucht sie, um auf diesem Gerät Sprache in Text zu verwandeln. Der Download ersetzt die alte Version.',
    damaged:
      'Das Spracherkennungsmodell war beschädigt. Bis du es neu herunterlädst, schreibt ein kleineres mit.',
    downloadNow: 'Jetzt herunterladen',
    downloadLater: 'Später',
    downloading: 'Spracherkennungsmodell wird heruntergeladen...',
    downloadComplete: 'Das Spracherkennungsmodell ist bereit',
    downloadFailed:
      'Das Spracherkennungsmodell konnte nicht heruntergeladen werden. Prüfe deine Internetverbindung und versuche es erneut.',
    recordingActive: 'Du kannst das Spracherkennungsmodell herunterladen, sobald die Aufnahme endet.',
  },

  // Team workspaces
  workspaceUx: {
    accountMenu: 'Konto und Arbeitsbereiche',
    noWorkspaces: 'Keine beigetretenen Arbeitsbereiche',
    workspaceUnavailable:
      'Dieser Arbeitsbereich ist für das aktuelle Konto nicht verfügbar. Aktualisiere, um den Zugriff erneut zu prüfen.',
    createTitle: 'Team-Arbeitsbereich erstellen',
    createDescription:
      'Ein gemeinsamer Ort für die Notizen deiner Firma, deines Vereins oder deines Projektteams.',
    nameLabel: 'Name des Team-Arbeitsbereichs',
    namePlaceholder: 'z. B. Orvo-Produktteam',
    defaultChannelDescription:
      'Der Kanal „Allgemein“ wird automatisch erstellt. Notizen werden mit den Kanalmitgliedern geteilt. Du kannst ohne weitere Kanäle direkt loslegen.',
    personalFolderHint:
      'Erstelle einen Ordner im persönlichen Bereich, um deine eigenen Notizen zu organisieren.',
    createAction: 'Team-Arbeitsbereich erstellen',
    creating: 'Wird erstellt…',
    personalSpace: 'Persönlicher Workspace',
    teamWorkspace: 'Team-Arbeitsbereich',
    channels: 'Kanäle',
    allNotes: 'Alle Notizen',
    addChannel: 'Kanal erstellen',
    workspaceMembers: 'Mitglieder im Arbeitsbereich',
    noChannels: 'Keine beigetretenen Kanäle',
    manageWorkspace: 'Arbeitsbereich verwalten',
    recordingDestination: 'Neue Aufnahmen in {{destination}} · Mit {{count}} Kanalmitgliedern geteilt',
    recordingDestination_one: 'Neue Aufnahmen in {{destination}} · Mit {{count}} Kanalmitglied geteilt',
    recordingDestination_other: 'Neue Aufnahmen in {{destination}} · Mit {{count}} Kanalmitgliedern geteilt',
    viewMembers: '{{count}} Kanalmitglieder anzeigen',
    viewMembers_one: '{{count}} Kanalmitglied anzeigen',
    viewMembers_other: '{{count}} Kanalmitglieder anzeigen',
    members: 'Mitglieder {{count}}',
    members_one: 'Mitglied {{count}}',
    members_other: 'Mitglieder {{count}}',
    openAiChat: 'KI fragen',
    openAiChatDescription: 'KI-Chat öffnen und Notizen für die Unterhaltung auswählen.',
    startingRecording: 'Wird gestartet…',
    startRecording: 'Aufnahme starten',
    channelNotes: 'Kanalnotizen',
    createWorkspace: 'Team-Arbeitsbereich erstellen',
    chooseAccount: 'Konto auswählen',
    personalWorkspaceName: 'Persönlicher Workspace von {{name}}',
    home: 'Startseite',
    privateNotesDescription:
      'Nur du kannst auf diese Notizen zugreifen. Sie werden nicht mit anderen Mitgliedern dieses Workspace geteilt.',
    externalAccountMismatch:
      'Dieser Bereich verwendet ein anderes Konto als deine externen Integrationen. Das Teilen ist daher nicht verfügbar.',
    chooseNoteChannel: 'Wähle einen Kanal für diese Notiz aus. Sie wird mit den Kanalmitgliedern geteilt.',
  },
  workspacePrompts: {
    title: 'Prompts für Zusammenfassungen',
    description: 'Alle in {{name}} können ihre Notizen mit diesen Prompts zusammenfassen.',
    common: 'Im Arbeitsbereich geteilt',
  },

  // Introduction of agent apps
  agentAppsIntroTitle: 'Lass deine KI-Apps mit deinen Notizen arbeiten',
  agentAppsIntroBody:
    'Frag sie nach deinen Meetings oder lass dir eine Zusammenfassung geben. Du kannst das jederzeit in den Einstellungen ausschalten.',
  agentAppsIntroNext: 'Erlauben',
  agentAppsIntroLater: 'Jetzt nicht',
  agentAppsIntroDone: 'Fertig',
  agentAppsIntroDoneTitle: 'Alles verbunden',
  agentAppsIntroDoneOne: '{{app}} kann jetzt mit deinen Notizen arbeiten. Frag doch mal etwas.',
  agentAppsIntroDoneMany:
    'Deine KI-Apps können jetzt mit deinen Notizen arbeiten. Frag eine davon doch mal etwas.',
  agentAppsIntroClaudeRestart: 'Falls Claude offen ist, starte es einmal neu.',
  agentAppsIntroAntigravityHint:
    'Antigravity fragt vielleicht, bevor es deine Notizen liest. Erlaube es dann.',
  agentAppsIntroOffer: 'Ich kann jetzt deine Orvo-Notizen lesen. Was möchtest du wissen?',
  // Requests to try out in an agent app
  agentAppsTryDecisions: 'Was haben wir in meinem letzten Meeting entschieden?',
  agentAppsTryTasks: 'Liste meine Aufgaben aus den Notizen dieser Woche auf',
  agentAppsTryDraft: 'Schreib eine E-Mail mit den Ergebnissen des heutigen Meetings',
};
