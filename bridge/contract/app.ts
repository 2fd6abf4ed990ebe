import * as v from 'valibot';
import type { CalendarEventNote } from './lecture-notes.ts';
import { named, operation, programDomain } from './operation.ts';

/** Where a recording that was started outside a note goes: an account's personal space, or this device (null). */
export interface PrivateNoteDestination {
  accountId: string | null;
}

export interface StartRecordingOptions {
  followSystemAudioSetting?: boolean;
}

export type StartRecordingRequest = [
  destination?: PrivateNoteDestination | null,
  calendarEvent?: CalendarEventNote | null,
  options?: StartRecordingOptions,
];

const url = named('url', v.string());

export const app = programDomain<AppEvents>().operations({
  /** The main window's page has drawn its first frames and can be shown. */
  ready: operation([]).answers<void>({ windowOnly: true }),
  /** Opens a link in the program that the user has for it. */
  openExternal: operation([url]).answers<void>({ insideOnly: true }),
  /** The disk path of a file that the user picked in this window, kept there under a key; null when it has none. */
  getFilePath: operation([v.string()]).answers<string | null>({ windowOnly: true }),
  /** A notification of the system without a sound; a click on it brings the main window. */
  notify: operation([v.object({ title: v.string(), body: v.string() })]).answers<void>({ windowOnly: true }),
  getVersion: operation([]).answers<string>(),
  /** Whether the desktop has a tray for Orvo's icon. */
  hasTray: operation([]).answers<boolean>({ windowOnly: true }),
  /** The development profile that Orvo runs under, if any. */
  getDevProfileName: operation([]).answers<string | null>(),
});

/** The first four are wishes from outside the window: the tray, the shortcut, the dock. */
export interface AppEvents {
  startRecording: StartRecordingRequest;
  newNote: undefined;
  openCalendarEvent: CalendarEventNote;
  openSettings: undefined;
  /** A link of Orvo's own scheme was opened. */
  deepLink: string;
  /** Something that the user should know, in their language. */
  notice: string;
}
