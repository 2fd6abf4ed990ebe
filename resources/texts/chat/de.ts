/*
 * Provides the German text for the chat and wiki chat screens, from the empty chat and the
 * composer through answer states, approvals and service connections to failure messages. The table
 * only stores strings; marks in double braces, such as {{name}}, stay in them as plain text until
 * other code fills them in. Most entries sit at the top level, while the link dialog and the
 * controls inside an answer have their own nested groups, so a short key such as copy can exist in
 * both places with different wording. The imports are used for typing alone and leave nothing
 * behind at run time.
 */
import type { Translation } from '../text-table.ts';
import type { enChat } from './en.ts';

/**
 * Keep the names inside double braces exactly as they are and move only the words around them.
 * German often puts the verb last, so a mark can stand mid-sentence: with PNG for format,
 * downloadTableAs becomes “Tabelle als PNG herunterladen”, and 12 for seconds turns thoughtFor
 * into “12 s nachgedacht”. The user is addressed as “du” throughout. wikiArchiveRequest and
 * actionContinueAfterConnect are worded as something said to the assistant, unlike labels such as
 * wikiArchive. apiCallKeyNeeded promises where the key is kept and which host receives it, so its
 * wording must follow any change in that behaviour.
 */
export const deChat: Translation<typeof enChat> = {
  // chats and wiki chats
  title: 'Chat',
  newChat: 'Neuer Chat',
  newWikiChat: 'Neuer Wiki-Chat',
  askWiki: 'Das Wiki fragen',
  wikiChat: 'Wiki-Chat',
  wikiMode: 'Wiki',
  wikiEmptyTitle: 'Was möchtest du wissen?',
  wikiEmptyDescription: 'Orvo antwortet aus deinem Wiki, das es aus deinen Notizen geschrieben hat.',
  wikiPlaceholder: 'Das Wiki fragen...',
  wikiArchive: 'Im Wiki speichern',
  wikiArchiveRequest: 'Speichere diese Antwort im Wiki.',

  // composer and empty chat
  placeholder: 'Frage etwas zu deinen Notizen...',
  emptyTitle: 'Was möchtest du wissen?',
  emptyDescription: 'Frage etwas zu deinen Notizen. Du kannst auch Notizen und Bilder anhängen.',

  // states of an answer
  thinking: 'Denkt nach…',
  wikiSearching: 'Das Wiki wird durchsucht…',
  loadingConversation: 'Chat wird geladen…',
  responseStopped: 'Antwort gestoppt',
  answerFinished: 'Antwort fertig',
  scrollToLatest: 'Zur neuesten Nachricht',
  wikiArchived: 'Im Wiki gespeichert',

  // what can be done with an answer or a chat
  copy: 'Kopieren',
  copied: 'Kopiert',
  regenerate: 'Neu antworten',
  retry: 'Erneut versuchen',
  delete: 'Löschen',
  deleteConfirm: 'Diesen Chat löschen?',
  deleteConfirmDescription: 'Die ganze Unterhaltung wird gelöscht. Das lässt sich nicht rückgängig machen.',
  dismiss: 'Ausblenden',

  // recent chats
  noRecentChats: 'Noch keine Chats',
  recentChats: 'Letzte Chats',
  justNow: 'Gerade eben',

  // notes and images attached to a question
  attachNotes: 'Notizen hinzufügen',
  attachSearchPlaceholder: 'Notizen suchen...',
  attachNoNotes: 'Keine Notizen gefunden',
  attachRemove: 'Notiz entfernen',
  imageRemove: 'Bild entfernen',
  imageEnlarge: 'Bild vergrößern',
  imagesUnsupportedModel:
    'Dieses Modell kann keine Bilder lesen. Entferne sie oder wähle ein anderes Modell.',
  attachFolder: 'Alle Notizen dieses Ordners hinzufügen',
  detachFolder: 'Alle Notizen dieses Ordners entfernen',

  // models that can't use connected tools
  mcpUnsupportedModelHint: 'Dieses Modell kann deine verbundenen Werkzeuge nicht verwenden.',
  mcpSwitchToOrvoModel: 'Zu Orvos Modell wechseln',

  // approving what a chat wants to do, and connecting services
  toolDeny: 'Ablehnen',
  apiCallBody: 'Inhalt der Anfrage',
  apiCallKeyNeeded:
    '{{name}} braucht deinen API-Schlüssel. Orvo bewahrt ihn auf diesem Gerät auf und sendet ihn nur an {{host}}.',
  apiCallKeyPlaceholder: 'API-Schlüssel für {{name}}',
  apiCallGetKey: 'API-Schlüssel holen',
  apiCallSaveAndRun: 'Speichern und ausführen',
  apiCallKeySaveFailed:
    'Der API-Schlüssel konnte nicht gespeichert werden. Prüfe ihn und versuche es erneut.',
  apiKeyInMessage: 'Deine Nachricht enthält einen API-Schlüssel. Entferne ihn, um sie zu senden.',
  actionConnect: '{{name}} verbinden',
  actionConnectShort: 'Verbinden',
  actionStatusNeedsConnect: 'Nicht verbunden',
  actionStatusNeedsSignIn: 'Anmeldung nötig',
  actionStatusSigningIn: 'Anmeldung läuft…',
  actionStatusConnected: 'Verbunden',
  actionSignInWaiting: 'Im Browser fortfahren…',
  actionSignInReopen: 'Browser noch einmal öffnen',
  actionCancel: 'Abbrechen',
  actionChooseService: 'Dienst zum Verbinden wählen',
  actionShowMore: '{{count}} weitere anzeigen',
  actionContinueAfterConnect: '{{name}} ist jetzt verbunden. Bitte mach weiter.',
  actionStatusDraft: 'Entwurf',
  actionOpenedGmail: 'In Gmail geöffnet',
  actionOpenedCalendar: 'In Google Kalender geöffnet',
  actionReopen: 'Noch einmal öffnen',
  serviceGmail: 'Gmail',
  serviceGoogleCalendar: 'Google Kalender',
  draftBody: 'Inhalt',
  actionStatusNeedsApproval: 'Braucht deine Zustimmung',
  actionStatusRunning: 'Läuft…',
  actionStatusDone: 'Erledigt',
  actionStatusDenied: 'Abgelehnt',
  actionStatusFailed: 'Fehlgeschlagen',
  approvalRunIn: 'In {{service}} ausführen',
  cliAllowTitle: 'Darf Orvo {{program}} verwenden?',
  cliAllowDescription:
    'Orvo führt {{program}} auf diesem Computer aus, mit deinem Zugriff auf Dateien und Konten.',
  cliAllowAndRun: 'Erlauben und ausführen',
  approvalSendSlack: 'An Slack senden',
  approvalChannel: 'Kanal',
  approvalMessage: 'Nachricht',
  approvalFieldTitle: 'Titel',
  approvalFieldBody: 'Inhalt',
  draftOpenGmail: 'In Gmail öffnen',
  draftOpenCalendar: 'In Google Kalender öffnen',
  toolOutputTooLarge: 'Das Ergebnis war zu lang, um es zu zeigen.',

  // tools of the chat, and the notes an answer came from
  chatToolSearchNotes: 'Notizen durchsuchen',
  chatSources: 'Quellen',
  chatSourceDeleted: 'Gelöscht',
  chatToolListNotes: 'Notizen auflisten',
  chatToolReadNote: 'Notiz lesen',
  chatToolFindTools: 'Werkzeuge finden',
  chatToolFindConnections: 'Verbindungen finden',
  chatToolFindPlugins: 'Plugins finden',
  chatToolComposeGmail: 'E-Mail in Gmail schreiben',
  chatToolComposeCalendarEvent: 'Termin in Google Kalender schreiben',
  automationCreate: 'Automation erstellen',
  chatToolSlackListChannels: 'Slack-Kanäle auflisten',
  chatToolSlackShareNote: 'Notiz in Slack teilen',
  toolDenied: 'Du hast das abgelehnt.',

  // failures
  responseTooLarge: 'Die Antwort wurde zu lang. Bitte um eine kürzere.',
  codexModelUnavailable: 'Dein Codex-Konto kann dieses Modell nicht verwenden. Wähle ein anderes.',
  loadChatFailed: 'Dieser Chat konnte nicht geladen werden.',
  loadChatsFailed: 'Deine Chats konnten nicht geladen werden.',
  createChatFailed: 'Es konnte kein neuer Chat begonnen werden.',
  deleteChatFailed: 'Dieser Chat konnte nicht gelöscht werden.',
  updateChatFailed: 'Dieser Chat konnte nicht geändert werden.',
  legacyChatReadonly: 'Dieser ältere Chat lässt sich nur noch lesen. Beginne einen neuen, um weiterzumachen.',
  wikiBuilding: 'Das Wiki wird gerade aufgebaut. Versuche es danach erneut.',
  wikiBusy: 'Das Wiki beantwortet noch eine andere Frage. Versuche es gleich noch einmal.',
  wikiModelMissing: 'Wähle zuerst ein Modell für das Wiki.',
  workspaceChatModelUnsupported:
    'Dieses Modell kann in einem Chat des Arbeitsbereichs nicht antworten. Wähle ein anderes.',
  responseFailed: 'Es kam keine Antwort. Versuche es erneut.',
  responseFailedNetwork: 'Es kam keine Antwort. Prüfe deine Internetverbindung und versuche es erneut.',

  // reasoning and sending
  thoughtBriefly: 'Kurz nachgedacht',
  thoughtFor: '{{seconds}} s nachgedacht',
  send: 'Senden',
  stop: 'Stoppen',

  // opening a link of an answer
  externalLink: {
    title: 'Diesen Link öffnen?',
    description: 'Er führt zu einer Seite außerhalb von Orvo.',
    copy: 'Link kopieren',
    open: 'Link öffnen',
    close: 'Schließen',
  },

  // code, files, diagrams, and tables inside an answer
  streamdown: {
    copyCode: 'Code kopieren',
    downloadFile: 'Datei herunterladen',
    downloadImage: 'Bild herunterladen',
    imageNotAvailable: 'Bild nicht verfügbar',
    diagram: 'Diagramm',
    viewFullscreen: 'Im Vollbild ansehen',
    exitFullscreen: 'Vollbild beenden',
    downloadDiagram: 'Diagramm herunterladen',
    downloadDiagramAs: 'Diagramm als {{format}} herunterladen',
    copyTable: 'Tabelle kopieren',
    copyTableAs: 'Tabelle als {{format}} kopieren',
    downloadTable: 'Tabelle herunterladen',
    downloadTableAs: 'Tabelle als {{format}} herunterladen',
  },
};
