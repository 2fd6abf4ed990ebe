/*
 * Supplies the German wording for the wiki that Codex builds from the user's notes: setting up
 * Codex, building and deleting, choosing a model, progress, failures, articles and questions. It
 * is data only, and its keys and nesting follow the English wiki table through the type. Besides
 * labels it holds two texts worded as requests, lintRequest and archiveRequest, which ask for work
 * to be done on the wiki. The user is addressed with du throughout.
 */
import type { Translation } from '../text-table.ts';
import type { enWiki } from './en.ts';

/**
 * Each failure reason has a title and two endings: action tells the user to continue a build that
 * can go on, actionWhenDone to start a new one, so the two must not be swapped or made alike. In
 * the same way purgeConfirmDescriptionActive adds to the plain deletion warning that the running
 * build stops. Keep the command codex login untranslated, as the user types it. Slots stay as
 * written: processed 3 and total 10 give '3 von 10 Notizen'. failedNotes puts its count after a
 * colon, so one sentence fits both one note and several.
 */
export const deWiki: Translation<typeof enWiki> = {
  // start, and whether Codex is ready
  createWiki: 'Wiki erstellen',
  emptyDescription: 'Codex liest deine Notizen und macht daraus ein Wiki zum Stöbern und Fragen.',
  codexUnavailable: 'Codex ist nicht installiert',
  installCodex: 'Installiere Codex auf diesem Computer und prüfe dann erneut.',
  loginRequired: 'Bei Codex anmelden',
  loginInstructions: 'Führe in einem Terminal codex login aus, wähle ChatGPT und prüfe dann erneut.',
  codexDisabled: 'Codex ist ausgeschaltet',
  openCodexSettings: 'Codex-Einstellungen öffnen',
  codexReady: 'Codex ist bereit',
  refresh: 'Erneut prüfen',

  // building the wiki, and deleting it
  start: 'Jetzt aufbauen',
  stop: 'Stoppen',
  resume: 'Fortsetzen',
  purge: 'Wiki löschen',
  purgeConfirmTitle: 'Das ganze Wiki löschen?',
  purgeConfirmDescription:
    'Alle Artikel werden gelöscht. Deine Notizen bleiben, wie sie sind. Das lässt sich nicht rückgängig machen.',
  purgeConfirmDescriptionActive:
    'Der Aufbau hört auf, und alle Artikel werden gelöscht. Deine Notizen bleiben, wie sie sind. Das lässt sich nicht rückgängig machen.',
  purgeConfirmAction: 'Wiki löschen',
  purgeCancel: 'Abbrechen',
  purgeWorking: 'Wird gelöscht…',
  purgeFailed: 'Das Wiki konnte nicht gelöscht werden. Versuche es erneut.',
  processing: 'Aufbau fortsetzen',

  // model and reasoning effort
  model: 'Modell',
  modelPlaceholder: 'Modell auswählen',
  modelUnavailable: '{{model}} ist nicht mehr verfügbar. Wähle ein anderes Modell.',
  chooseModelAgain: 'Wähle das Modell neu',
  effortLabel: 'Denkaufwand',
  effortDefault: 'Standard',
  fastMode: 'Schneller Modus',
  fastModeDescription: 'Schneller, verbraucht aber mehr von deinem Codex-Kontingent',
  effort: {
    none: 'Keiner',
    minimal: 'Minimal',
    low: 'Niedrig',
    medium: 'Mittel',
    high: 'Hoch',
    xhigh: 'Sehr hoch',
    max: 'Maximal',
    ultra: 'Ultra',
  },
  accountWarning: 'Der Aufbau des Wikis verbraucht das Kontingent deines ChatGPT-Abos.',

  // progress and failures
  activityEmptyTitle: 'Noch nichts los',
  activityEmptyDescription: 'Sobald der Aufbau beginnt, kannst du Codex hier bei der Arbeit zusehen.',
  keepOpen: 'Lass Orvo laufen, bis das Wiki fertig ist.',
  processed: '{{processed}} von {{total}} Notizen',
  failedNotes: 'Notizen, die nicht hineinkamen: {{count}}',
  failureShowNotes: 'Notizen anzeigen ({{count}})',
  failureMoreNotes: 'und {{count}} weitere',
  failureReason: {
    usageLimit: {
      title: 'Dein Codex-Kontingent ist aufgebraucht.',
      action: 'Setze den Aufbau fort, sobald du ein neues hast.',
      actionWhenDone: 'Starte den Aufbau neu, sobald du ein neues hast.',
    },
    signIn: {
      title: 'Codex ist abgemeldet.',
      action: 'Melde dich wieder an und setze den Aufbau dann fort.',
      actionWhenDone: 'Melde dich wieder an und starte den Aufbau dann neu.',
    },
    noModel: {
      title: 'Kein Modell ist ausgewählt.',
      action: 'Wähle ein Modell und setze den Aufbau dann fort.',
      actionWhenDone: 'Wähle ein Modell und starte den Aufbau dann neu.',
    },
    network: {
      title: 'Deine Internetverbindung war weg.',
      action: 'Prüfe deine Verbindung und setze den Aufbau dann fort.',
      actionWhenDone: 'Prüfe deine Verbindung und starte den Aufbau dann neu.',
    },
    diskFull: {
      title: 'Deine Festplatte ist voll.',
      action: 'Schaffe etwas Platz und setze den Aufbau dann fort.',
      actionWhenDone: 'Schaffe etwas Platz und starte den Aufbau dann neu.',
    },
  },
  eta: 'Noch etwa {{time}}',
  agentActivity: 'Was Codex tut',

  // articles
  articles: 'Artikel',
  selectFile: 'Artikel auswählen',
  loadingWiki: 'Wiki wird geladen…',
  saved: 'Gespeichert',
  saveFailed: 'Speichern fehlgeschlagen',
  saving: 'Wird gespeichert…',
  unsavedConflict: 'Dieser Artikel wurde geändert, während du ihn bearbeitet hast.',
  keepMine: 'Meine Fassung behalten',
  reload: 'Neue Fassung laden',

  // tree, questions, and upkeep
  noFiles: 'Noch keine Artikel',
  askWiki: 'Das Wiki fragen',
  askDescription: 'Orvo sucht die Antwort in deinem Wiki.',
  askPlaceholder: 'Das Wiki fragen...',
  askWorking: 'Das Wiki wird durchsucht…',
  askEmptyWiki: 'Erstelle zuerst dein Wiki und frage es dann, was du willst.',
  askError: 'Es kam keine Antwort. Versuche es erneut.',
  lint: 'Wiki aufräumen',
  lintRequest: 'Prüfe das Wiki auf tote Links, Widersprüche und doppelte Artikel und räume es auf.',
  archive: 'Im Wiki speichern',
  archiveRequest: 'Speichere diese Antwort im Wiki.',
  updatingWiki: 'Das Wiki wird aktualisiert…',
  wikiJustUpdated: 'Das Wiki wurde gerade aktualisiert',
  readingArticle: '{{title}} wird geöffnet…',
  noSuchFile: 'Diesen Artikel gibt es nicht.',
  readFailed: 'Dieser Artikel konnte nicht geöffnet werden.',
  lintWorking: 'Wird aufgeräumt…',
  lintComplete: 'Wiki aufgeräumt',
  lintFailed: 'Das Wiki konnte nicht aufgeräumt werden',
  archiveWorking: 'Wird im Wiki gespeichert…',
  suggestTopics: 'Welche Themen stehen in meinem Wiki?',
  suggestRecap: 'Was ist diese Woche neu in meinem Wiki?',
};
