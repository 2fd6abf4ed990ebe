/** Where a recording that was started outside a note goes: an account's personal space, or this device (null). */
export interface PrivateNoteDestination {
  accountId: string | null;
}

export interface CalendarEventNote {
  eventId: string;
  title: string;
  start: string;
  end: string;
}

export interface StartRecordingOptions {
  followSystemAudioSetting?: boolean;
}

export type StartRecordingRequest = [
  destination?: PrivateNoteDestination | null,
  calendarEvent?: CalendarEventNote | null,
  options?: StartRecordingOptions,
];

export interface AppOperations {
  /** The main window's page has drawn its first frames and can be shown. */
  ready(): void;
  /** Opens a link in the program that the user has for it. */
  openExternal(url: string): void;
  /** The disk path of a file that the user picked in this window, kept there under `key`; null when it has none. */
  getFilePath(key: string): string | null;
  getVersion(): string;
  /** The development profile that Orvo runs under, if any. */
  getDevProfileName(): string | null;
}

/** All but `deepLink` are wishes from outside the window: the tray, the shortcut, the dock. */
export interface AppEvents {
  startRecording: StartRecordingRequest;
  newNote: undefined;
  openCalendarEvent: CalendarEventNote;
  /** A link of Orvo's own scheme was opened. */
  deepLink: string;
}
