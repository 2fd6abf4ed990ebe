import type { MicrophoneUser } from '#platform/audio/audio.ts';
import type { CalendarEvent } from '#shared/calendar/calendar-snapshot.ts';

/** Which programs people meet in, and what they are called. */

/** As systems identify the programs, in lower case; parts of them do. */
const MEETING_BUNDLE_IDS = [
  'us.zoom',
  'com.microsoft.teams',
  'com.github.ismaelmartinez.teams_for_linux',
  'com.cisco.webexmeetingsapp',
  'cisco-systems.spark',
  'com.webex',
  'com.tinyspeck.slackmacgap',
  'com.slack.slack',
  'com.hnc.discord',
  'com.discordapp.discord',
  'com.skype.skype',
  'com.apple.facetime',
];

/** A browser at the microphone is nearly always in a call. */
const BROWSER_NAMES: Readonly<Record<string, string>> = {
  chrome: 'Google Chrome',
  'google-chrome': 'Google Chrome',
  chromium: 'Chromium',
  'chromium-browser': 'Chromium',
  msedge: 'Microsoft Edge',
  'microsoft-edge': 'Microsoft Edge',
  firefox: 'Firefox',
  brave: 'Brave',
  'brave-browser': 'Brave',
  opera: 'Opera',
  vivaldi: 'Vivaldi',
  arc: 'Arc',
  dia: 'Dia',
};

const PROGRAM_NAMES: Readonly<Record<string, string>> = {
  ...BROWSER_NAMES,
  'zoom.us': 'Zoom',
  zoom: 'Zoom',
  teams: 'Microsoft Teams',
  'ms-teams': 'Microsoft Teams',
};

const PARTS_OF_MEETING_NAMES = ['zoom', 'teams', 'meet', 'webex', 'slack', 'discord', 'skype', 'facetime'];

export function isMeetingProcess({ name, bundleId }: MicrophoneUser): boolean {
  const id = bundleId?.toLowerCase();
  const owner = id?.replace('.helper', '');
  if (id && owner && MEETING_BUNDLE_IDS.some((known) => id.includes(known) || known.includes(owner))) {
    return true;
  }
  const lowered = name.toLowerCase();
  return (
    Object.hasOwn(BROWSER_NAMES, lowered) || PARTS_OF_MEETING_NAMES.some((part) => lowered.includes(part))
  );
}

/** The same for all processes of one program. */
export function meetingProcessKey({ name, bundleId = '' }: MicrophoneUser): string {
  return bundleId.toLowerCase().replace(/\.helper.*$/, '') || name.toLowerCase();
}

/** What users call the program. */
export function meetingAppName({ name }: MicrophoneUser): string {
  const plain = name.replace(/\s+helper\b.*$/i, '').trim();
  return PROGRAM_NAMES[plain.toLowerCase()] ?? plain;
}

const SERVICES: readonly (readonly [RegExp, string])[] = [
  [/^meet\.google\.com$/, 'Google Meet'],
  [/(^|\.)zoom\.us$/, 'Zoom'],
  [/^teams\.(microsoft|live)\.com$/, 'Microsoft Teams'],
  [/\.webex\.com$/, 'Webex'],
];

/** Where a meeting takes place, by its link. */
export function meetingServiceName(url: string | null): string | null {
  const host = url && URL.parse(url)?.hostname;
  return SERVICES.find(([hosts]) => host && hosts.test(host))?.[1] ?? null;
}

/** Not so where the program is that of another service than the meeting's link. */
export function mayBeCallOf({ name, bundleId = '' }: MicrophoneUser, { meetingUrl }: CalendarEvent): boolean {
  const program = `${bundleId} ${name}`.toLowerCase();
  const own = ['zoom', 'teams', 'webex'].find((part) => program.includes(part));
  const service = meetingServiceName(meetingUrl);
  return !own || !service || service.toLowerCase().includes(own);
}

/** One that people join from their computer. */
export function isAlertableMeeting({ allDay, meetingUrl }: CalendarEvent): boolean {
  return !allDay && /^https?:$/.test((meetingUrl && URL.parse(meetingUrl)?.protocol) || '');
}
