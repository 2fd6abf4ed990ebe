/*
 * Holds the German wording of the settings pages, from section names and general options through
 * shortcuts, dictation and AI models to connected apps and speaker profiles. The texts mostly come
 * in families with a common prefix: a label, a description that explains it, and then one text per
 * state, such as checking, connected, signed out or not installed. Nothing here picks a state; the
 * code that shows the page chooses the key. As with the other German tables, the English
 * counterpart is imported as a type only, which gives the compiler something to check against at
 * no runtime cost.
 */
import type { Translation } from '../text-table.ts';
import type { enSettings } from './en-settings.ts';

/**
 * Several texts lean on what is shown beside them: "diesen Befehl" in the Codex texts needs a
 * command in view, and agentAppsOtherStep2 needs the text to paste. Numbered and step keys
 * describe actions in order, so their wording can't be swapped freely. Slots after a colon, like
 * feature in shortcutInUse, take a value unchanged, with no German article or case ending to fit.
 * Mind count: in speakerProfileStats it is the number of recordings, so count 3 and minutes 12
 * give "Aufnahmen: 3 · 12 Min.", while in speakerProfileMinutes it is the minutes themselves.
 * Names in „“ must match the label the user looks for.
 */
export const deSettings: Translation<typeof enSettings> = {
  // Names of the settings sections; quick dictation, automations and notes from elsewhere have theirs below
  settings: 'Einstellungen',
  settingsGeneral: 'Allgemein',
  settingsAi: 'KI',
  settingsCalendar: 'Kalender',
  settingsAgents: 'KI-Apps',
  settingsCodex: 'Codex',
  settingsClaude: 'Claude',
  settingsSpeakers: 'Sprecher',
  settingsAccount: 'Konto',
  settingsSync: 'Synchronisierung',
  settingsMigration: 'Notizimport',
  settingsAbout: 'Info',
  beta: 'Beta',

  // General
  languageDescription: 'Die Sprache der Fenster und Menüs von Orvo',
  theme: 'Erscheinungsbild',
  themeDescription: 'Hell, dunkel oder wie dein System',
  themeSystem: 'Wie das System',
  themeLight: 'Hell',
  themeDark: 'Dunkel',
  trayIcon: 'Symbol im Infobereich',
  trayIconDescription: 'Von dort eine Aufnahme starten oder Orvo öffnen',
  trayIconUnavailable: 'Dein Desktop hat keinen Infobereich',
  trayIconKeptForShortcuts: 'Bleibt an, solange Orvo auf deine Tastenkürzel achtet',
  trayIconKeptForMenuBarMeeting: 'Bleibt an, solange es dein nächstes Meeting zeigt',
  meetingNotifications: 'Hinweise auf Meetings',
  meetingNotificationsDescription: 'Wenn ein Meeting beginnt, bietet Orvo an, es aufzunehmen',
  recordingChip: 'Schwebende Aufnahmesteuerung',
  recordingChipDescription: 'Zeigt beim Aufnehmen eine kleine Steuerung über anderen Fenstern',

  // Recording shortcut and quick dictation
  recordingShortcut: 'Tastenkürzel für Aufnahmen',
  recordingShortcutEnabled: 'Aus jeder App heraus aufnehmen',
  recordingShortcutEnabledDescription:
    'Drücke das Tastenkürzel, um eine Aufnahme zu starten, ohne zu Orvo zu wechseln',
  quickTranscribe: 'Schnelles Diktat',
  quickTranscribeDescription:
    'Halte in einer beliebigen App das Tastenkürzel gedrückt und sprich. Wenn du loslässt, stehen deine Worte dort, wo der Cursor ist.',
  quickTranscribeEnabled: 'In jede App diktieren',
  quickTranscribeShortcut: 'Tastenkürzel',
  quickTranscribeShortcutHint: 'Halte es gedrückt, während du sprichst',
  quickTranscribeShortcutRecording: 'Drücke die Tasten…',
  quickTranscribeShortcutRequiresKey: 'Drücke dazu noch eine andere Taste',
  quickTranscribeShortcutReset: 'Zurücksetzen',
  quickTranscribeFnKeyHint:
    'Wenn die Fn-Taste noch etwas anderes öffnet, ändere das in deinen Tastatureinstellungen.',
  quickTranscribeOnDevice: 'Nur auf diesem Gerät diktieren',
  quickTranscribeOnDeviceDescription: 'Deine Stimme wird hier zu Text und nirgendwohin gesendet',
  quickTranscribeOnDeviceModelMissing: 'Lade zuerst das Spracherkennungsmodell herunter.',
  shortcutInUse: 'Dieses Tastenkürzel gehört schon zu: {{feature}}',
  shortcutSystemReserved: 'Dein System verwendet dieses Tastenkürzel schon',
  shortcutTaken: 'Ein anderes Programm verwendet diese Tasten. Wähle andere.',
  shortcutsUnavailable:
    'Dein Desktop lässt Orvo keine Tastenkürzel erkennen, während du andere Apps verwendest',
  accessibilityPermissionNeeded:
    'Orvo braucht deine Erlaubnis unter „Bedienungshilfen“, um dieses Tastenkürzel zu erkennen.',

  // Introduction of the recording shortcut
  recordingShortcutIntro: {
    newFeature: 'Neu',
    title: 'Aus jeder App heraus aufnehmen',
    titleDoubleTap: 'Drücke zweimal {{key}}, um aufzunehmen',
    description:
      'Du musst nicht erst zu Orvo wechseln. Das Tastenkürzel kannst du in den Einstellungen ändern.',
    stepEnable: 'Schalte das Tastenkürzel ein',
    stepPrompt: 'Wähle „{{button}}“',
    stepTurnOn: 'Schalte Orvo in der Liste ein',
    enable: 'Einschalten',
    later: 'Jetzt nicht',
    permissionTitle: 'Nur noch eine Erlaubnis',
    permissionDescription:
      'Dein System fragt, ob Orvo das Tastenkürzel erkennen darf, während du andere Apps verwendest.',
    waiting: 'Wartet auf die Erlaubnis…',
    readyTitle: 'Alles bereit',
    readyDescription: 'Drücke irgendwo das Tastenkürzel, um aufzunehmen.',
    readyAutoClose: 'Dieses Fenster schließt sich gleich von selbst',
    trayNote: 'Orvo bleibt im Infobereich, damit das Tastenkürzel immer funktioniert.',
  },

  // AI
  speechModel: 'Spracherkennungsmodell',
  speechModelSmall:
    'Auf diesem Gerät verwandelt ein kleines Modell Sprache in Text. Das große macht weniger Fehler ({{size}}).',
  speechModelLarge: 'Auf diesem Gerät verwandelt das große Modell Sprache in Text.',
  autoSummarizeAfterRecording: 'Nach der Aufnahme zusammenfassen',
  autoSummarizeAfterRecordingDescription:
    'Orvo schreibt die Zusammenfassung von selbst, wenn eine Aufnahme endet',
  extraAiFeatures: 'Modell für kleine Aufgaben',
  extraAiFeaturesDescription: 'Arbeitet im Hintergrund, während du Notizen machst',
  extraAiFeaturesInclude: 'Wird verwendet für',
  extraAiOff: 'Aus',
  extraAiOffDescription: 'Keine KI für kleine Aufgaben',
  futureFeatures: 'Und bald noch mehr',
  translation: 'Übersetzung',
  cloudModelsLoadFailed: 'Die Cloud-Modelle konnten nicht geladen werden',
  openAiCompatibleApiUrl: 'OpenAI-kompatibler Server',
  openAiCompatibleApiUrlDescription: 'Die Adresse eines Servers, dessen Modelle du verwenden möchtest',
  openAiCompatibleApiKey: 'API-Schlüssel',
  openAiCompatibleApiKeyDescription: 'Nur, wenn der Server einen verlangt',
  openAiCompatibleApiError: 'Die Modelle dieses Servers konnten nicht geladen werden: {{error}}',

  // Codex
  codexDescription:
    'Verwende die Modelle deines ChatGPT-Abos in Orvo, über das Werkzeug Codex auf diesem Computer.',
  codexEnable: 'Codex-Modelle verwenden',
  codexEnableDescription: 'Sie erscheinen neben Orvos eigenen Modellen',
  codexChecking: 'Codex wird geprüft…',
  codexCheckFailed: 'Codex konnte nicht geprüft werden',
  codexConnected: 'Verbunden',
  codexSignedOut: 'Abgemeldet',
  codexSignInTitle: 'Bei Codex anmelden',
  codexSignInDescription:
    'Führe diesen Befehl in einem Terminal aus, melde dich mit deinem ChatGPT-Konto an und prüfe dann erneut.',
  codexNotInstalled: 'Nicht installiert',
  codexNotInstalledTitle: 'Codex installieren',
  codexNotInstalledDescription: 'Führe diesen Befehl in einem Terminal aus und prüfe dann erneut.',
  codexRecheck: 'Erneut prüfen',
  codexUpdate: 'Aktualisieren',
  codexUpdateFailedTitle: 'Codex konnte nicht aktualisiert werden',
  codexUpdateFailedDescription: 'Führe diesen Befehl in einem Terminal aus und prüfe dann erneut.',
  codexWorkingDir: 'Arbeitsordner',
  codexWorkingDirDescription: 'Wo Codex während eines Chats Dateien liest und schreibt',
  codexFullAccess: 'Voller Zugriff',
  codexFullAccessWarning:
    'Codex darf ohne Rückfrage jede Datei auf diesem Computer ändern und das Netzwerk nutzen.',

  // Claude
  claudeDescription: 'Verwende die Modelle deines Claude-Abos in Orvo.',
  claudeEnable: 'Claude-Modelle verwenden',
  claudeEnableDescription: 'Sie erscheinen neben Orvos eigenen Modellen',
  claudeChecking: 'Claude wird geprüft…',
  claudeCheckFailed: 'Claude konnte nicht geprüft werden',
  claudeConnected: 'Verbunden',
  claudeSignedOut: 'Abgemeldet',
  claudeSignInTitle: 'Bei Claude anmelden',
  claudeSignInDescription: 'Dein Browser öffnet sich, und du meldest dich mit deinem Claude-Abo an.',
  claudeSessionExpiredDescription:
    'Deine Anmeldung bei Claude ist abgelaufen. Melde dich wieder an, um die Modelle weiter zu nutzen.',
  claudeSignInAction: 'Anmelden',
  claudeSigningIn: 'Wartet auf deinen Browser…',
  claudeNotInstalled: 'Nicht installiert',
  claudeNotInstalledTitle: 'Claude installieren',
  claudeNotInstalledDescription: 'Installiere Claude auf diesem Computer und prüfe dann erneut.',
  claudeRecheck: 'Erneut prüfen',
  claudeConnectorTitle: 'Deine Notizen in Claude nutzen',
  claudeConnectorDescription:
    'Füge den Orvo-Konnektor hinzu, und Claude kann deine Notizen in jeder Unterhaltung finden und lesen.',
  claudeConnectorRequirement: 'Funktioniert mit Notizen, die mit deinem Orvo-Konto synchronisiert sind.',
  claudeConnectorStepOpen: 'Suche Orvo im Konnektorenverzeichnis von Claude',
  claudeConnectorStepConnect: 'Verbinde es und melde dich bei Orvo an',
  claudeConnectorStepApprove: 'Erlaube den Zugriff auf deine Notizen',
  claudeConnectorDirectoryAction: 'Konnektorenverzeichnis öffnen',
  // An answer that Claude couldn't give
  claudeDisabled:
    'Claude ist ausgeschaltet. Schalte es in den Einstellungen ein oder wähle ein anderes Modell.',
  claudeModelUnavailable: 'Dein Claude-Abo enthält dieses Modell nicht. Wähle ein anderes.',
  claudeRequestFailed: 'Claude konnte nicht antworten. Versuche es erneut.',

  // Agent apps
  agentAppsIntro:
    'Apps, denen du es erlaubst, können auf diesem Computer deine Orvo-Notizen durchsuchen und lesen.',
  agentAppsAntigravityHint: 'Antigravity fragt vielleicht, bevor es deine Notizen liest. Erlaube es dann.',
  agentAppsDevBuild: 'Eine Entwicklungsversion von Orvo lässt sich nicht mit anderen Apps verbinden.',
  agentAppsTemporaryLocation:
    'Orvo läuft von einem vorübergehenden Ort aus. Installiere es zuerst und verbinde dann deine Apps.',
  agentAppsUsed: 'Zuletzt verwendet {{time}}',
  agentAppsAsksEachTime: 'Fragt dich jedes Mal',
  agentAppsNotConnected:
    'Orvo konnte die Konfiguration dieser App nicht ändern. Schalte sie hier aus und wieder ein, um es noch einmal zu versuchen.',
  agentAppsNotInstalled: 'Nicht installiert',
  agentAppsFailed: 'Das Verbinden hat nicht geklappt',
  agentAppsOtherTitle: 'Andere App verbinden',
  agentAppsOtherDescription: 'Jede App, die MCP unterstützt, kann deine Notizen nutzen.',
  agentAppsOtherStep1: 'Öffne die MCP-Einstellungen der App',
  agentAppsOtherStep2: 'Füge einen Server hinzu und setze diesen Text ein',
  agentAppsOtherStep3: 'Speichere und starte die App dann neu',
  agentAppsCopy: 'Kopieren',
  agentAppsCopied: 'Kopiert',

  // Speaker profiles
  speakerProfilesDescription:
    'Orvo erkennt Menschen an ihrer Stimme und nennt sie in deinen Transkripten beim Namen.',
  speakerProfilesEmpty:
    'Noch niemand da. Füge eine Person hinzu oder gib jemandem in einem Transkript einen Namen.',
  speakerProfileAdd: 'Person hinzufügen',
  speakerProfileNamePlaceholder: 'Name',
  speakerProfileOthers: 'Andere Personen',
  speakerProfilePrivacyNote: 'Stimmen werden nur auf diesem Gerät verglichen.',
  speakerProfileMeBadge: 'Ich',
  speakerProfileMeEmptyHint:
    'Trag in einem Transkript bei deiner Stimme deinen Namen ein, und Orvo erkennt dich wieder.',
  speakerProfileMeNamePlaceholder: 'Dein Name',
  speakerProfileStats: 'Aufnahmen: {{count}} · {{minutes}} Min.',
  speakerProfileRename: 'Umbenennen',
  speakerProfileDelete: 'Löschen',
  speakerProfileDeleteTitle: 'Diese Person löschen?',
  // The name may be empty, so it stands last.
  speakerProfileDeleteDescription:
    'Namen in deinen Transkripten bleiben. Orvo erkennt diese Stimme dann nicht mehr: {{name}}',
  speakerProfileRecordingCount: 'Aufnahmen: {{count}}',
  speakerProfileManageRecordings: 'Verknüpfte Aufnahmen',
  speakerProfileLinkedRecordings: 'Verknüpfte Aufnahmen',
  speakerProfileLinkedRecordingsEmpty: 'Mit dieser Person sind keine Aufnahmen verknüpft',
  speakerProfileMinutes: '{{count}} Min.',
  speakerProfileRemoveLink: 'Verknüpfung lösen',
  speakerProfileVoiceMap: 'Stimmenkarte',
  speakerProfileVoiceMapTitle: 'Stimmenkarte',
  speakerProfileVoiceMapDescription:
    'Jeder Punkt ist eine Stimme aus einer deiner Aufnahmen. Stimmen, die ähnlich klingen, liegen nah beieinander.',
  speakerProfileVoiceMapCaveat:
    'Die Karte vereinfacht, was Orvo hört. Nimm die Abstände deshalb nur als groben Anhaltspunkt.',
  speakerProfileVoiceMapEmpty: 'Für eine Karte gibt es noch nicht genug Stimmen.',
  speakerProfileVoiceMapProjection: 'Hier zählt nur die Nähe, nicht die Richtung',
  speakerProfileVoiceMapSimilarity: 'Ähnlichkeit {{value}}',
  speakerProfileVoiceMapSizeLegend: 'Je größer der Punkt, desto länger wurde gesprochen',
  speakerProfileVoiceMapSuggestLegend: 'Eine gestrichelte Linie führt zu der Person, die es sein könnte',
  speakerProfileVoiceMapUnassigned: 'Noch ohne Namen',
};
