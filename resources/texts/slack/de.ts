/*
 * Holds the German wording for connecting Slack, choosing a channel, writing a summary and sending
 * a note there. The table is plain data whose nested keys repeat those of enSlack, so a text is
 * found by the same path in either language. Both imports are type-only and vanish at runtime, so
 * loading this table doesn't load the English one.
 */
import type { Translation } from '../text-table.ts';
import type { enSlack } from './en.ts';

/**
 * The user is addressed with "du" throughout. {{team}} is a placeholder and must keep its
 * spelling: with a team called Design, connectedTo reads "Mit Slack verbunden: Design". In
 * summary, the last three reasons add that the user can write the text themselves, while
 * noteNotFound and noContent just state the cause. Each text under error ends with the next step
 * to take.
 */
export const deSlack: Translation<typeof enSlack> = {
  shareToSlack: 'In Slack teilen',
  dialogTitle: 'In Slack teilen',
  connect: {
    description: 'Verbinde Slack, um diese Notiz in einen Kanal zu senden.',
    button: 'Slack verbinden',
    connecting: 'Im Browser fortfahren…',
    denied: 'Slack wurde nicht verbunden, weil der Zugriff verweigert wurde.',
    failed: 'Slack konnte nicht verbunden werden. Versuche es erneut.',
  },
  connectedTo: 'Mit Slack verbunden: {{team}}',
  disconnect: 'Trennen',
  channel: {
    label: 'Kanal',
    loading: 'Kanäle werden geladen…',
    loadFailed: 'Die Kanäle konnten nicht geladen werden.',
    empty: 'Dieser Slack-Workspace hat keine Kanäle, in die du senden kannst.',
    placeholder: 'Kanal auswählen',
    privateBadge: 'privat',
  },
  summary: {
    label: 'Zusammenfassung',
    regenerate: 'Neu schreiben',
    generating: 'Zusammenfassung wird geschrieben…',
    placeholder: 'Ein paar Worte zur Notiz...',

    // why there is no summary; the message can be sent all the same
    noteNotFound: 'Diese Notiz gibt es hier nicht mehr.',
    noContent: 'In dieser Notiz gibt es noch nichts zusammenzufassen.',
    generationFailed: 'Die Zusammenfassung konnte nicht geschrieben werden. Du kannst selbst eine schreiben.',
    extraAiOff:
      'KI-Zusammenfassungen für Nachrichten sind in den Einstellungen ausgeschaltet. Du kannst selbst eine schreiben.',
    quotaExceeded: 'Dein KI-Kontingent ist aufgebraucht. Du kannst selbst eine Zusammenfassung schreiben.',
  },
  cancel: 'Abbrechen',
  send: 'Senden',
  sending: 'Wird gesendet…',
  sendSuccess: 'An Slack gesendet',
  error: {
    notInChannel:
      'Orvo ist noch nicht in diesem Kanal. Füge in Slack die Orvo-App hinzu und versuche es dann erneut.',
    notConnected: 'Slack ist nicht mehr verbunden. Verbinde es erneut.',
    channelNotFound: 'Diesen Kanal gibt es nicht mehr. Wähle einen anderen.',
    shareFailed: 'Es konnte kein Link zur Notiz erstellt werden. Versuche es erneut.',
    generic: 'Die Notiz konnte nicht an Slack gesendet werden. Versuche es erneut.',
  },
};
