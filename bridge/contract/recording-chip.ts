import * as v from 'valibot';
import type { RecentTranscript, StartCardView } from '#shared/recording/floating-windows.ts';
import { getLanguageByCode } from '#shared/recording/spoken-languages.ts';
import { operation, programDomain } from './operation.ts';

const pixels = v.pipe(v.number(), v.finite());
/** Of the screen. */
const point = v.object({ x: pixels, y: pixels });

const settingChange = v.variant('key', [
  v.object({
    key: v.literal('lectureLanguage'),
    value: v.pipe(
      v.string(),
      v.check((code) => getLanguageByCode(code) !== undefined, 'a language'),
    ),
  }),
  v.object({ key: v.picklist(['diarization', 'includeSystemAudio']), value: v.boolean() }),
]);
export type StartCardSettingChange = v.InferInput<typeof settingChange>;

const meetingCard = v.object({
  title: v.pipe(v.string(), v.maxLength(500)),
  countdownMs: v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(60_000)),
});
export type MeetingStartCardRequest = v.InferInput<typeof meetingCard>;

/**
 * The small windows that float above all others while something is recorded, or is about to be. Each operation is for the
 * window that it belongs to; what others ask for is ignored.
 */
export const recordingChip = programDomain<RecordingChipEvents>().operations({
  /** Opens the note that is being recorded. */
  openApp: operation([]).answers<void>({ windowOnly: true }),
  /** From there on the chip goes with the pointer. */
  beginDrag: operation([point]).answers<void>({ windowOnly: true }),
  /** Where the user let go, if the page knows it. */
  endDrag: operation([v.optional(point)]).answers<void>({ windowOnly: true }),
  /** The latest lines of the note that is being recorded, in whichever account it is; null without a recording. */
  getRecentTranscript: operation([]).answers<RecentTranscript | null>({ windowOnly: true }),

  /** Null while there is no card. */
  getStartCard: operation([]).answers<StartCardView | null>({ windowOnly: true }),
  changeStartCardSetting: operation([settingChange]).answers<void>({ windowOnly: true }),
  setStartCardLanguageListOpen: operation([v.boolean()]).answers<void>({ windowOnly: true }),
  /** The user doesn't want this meeting to be recorded by itself. */
  closeStartCard: operation([]).answers<void>({ windowOnly: true }),

  /** Counts down to the recording of a meeting; false when the window has to do that itself. */
  showMeetingStartCard: operation([meetingCard]).answers<boolean>({ windowOnly: true }),
  endMeetingStartCard: operation([]).answers<void>({ windowOnly: true }),
});

export interface RecordingChipEvents {
  startCardChanged: StartCardView | null;
  /** "start": the window starts the recording. "handBack": it counts down itself from now on. */
  meetingStartCardResult: 'start' | 'cancel' | 'handBack';
  /** The user wants to see a note that the core has told of, as in a notification. Without an account: the current one. */
  openNote: { noteId: string; accountId?: string | null };
}
