/*
 * Plays an eight-second scene over and over: a week fills with events, the line of the present
 * moves down to a meeting, an alert comes and is pressed, and a recording chip appears.
 * CalendarPicture reads the clock once, wraps it at the loop and hands it down. The parts keep no
 * timers of their own and work out opacity and place from that number, so a given second looks the
 * same in each loop.
 */
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { useLanguage } from '#renderer/foundation/language/language.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { stageEase, useStageClock } from '../stage/stage-clock.ts';
import { ALERT_WIDTH, MeetingAlertPicture, RecordingChipPicture } from './pictures.tsx';

/** Seconds: the line of the present reaches the meeting, the alert comes, is pressed and goes, and a recording runs. */
const NOW_AT = 1.5;
/**
 * The line sets off at 1.5 and takes 0.9 seconds, so the alert starts to come just before it
 * arrives at 2.4.
 */
const ALERT_AT = 2.3;
const PRESS_AT = 4.3;
const ALERT_OUT_AT = 4.6;
const CHIP_AT = 4.8;
/**
 * The fade takes 0.4 seconds and ends at 7.8, before the loop starts again at 8, so the jump back
 * to an empty week is not seen.
 */
const FADE_AT = 7.4;
const LOOP = 8;
/** The alert is there. */
const STILL = { at: 3.5 };

const STAGE_WIDTH = 520;
const ALERT_SCALE = 0.78;

/** A Monday. */
const MONDAY = new Date(2024, 0, 1);
const TODAY_COLUMN = 2;
const COLUMNS = [0, 1, 2, 3, 4];
const FIRST_HOUR = 9;
/**
 * The seven rows are the hours 9 to 15, so the grid ends at 16 and events have to lie between 9
 * and 16. The head of 30 has to agree with the line height of the day names in WeekLines.
 */
const GRID = { x: 22, y: 20, width: 476, head: 30, row: 38, rows: 7 };
const LABEL_WIDTH = 46;
/**
 * (476 - 46) / 5 = 86 pixels.
 */
const COLUMN_WIDTH = (GRID.width - LABEL_WIDTH) / COLUMNS.length;

const NOW_FROM = 11.4;
/**
 * The same hour as the start of the meeting below; change both together, or the line stops beside
 * it.
 */
const NOW_TO = 13;
const MEETING = { column: TODAY_COLUMN, from: 13, to: 14 };
/**
 * They fade in one after the other in this order, not by day. Column and start together are the
 * React key, so no two may share both.
 */
const OTHERS = [
  { column: 0, from: 9.5, to: 11 },
  { column: 1, from: 12, to: 13 },
  { column: 3, from: 10, to: 11.5 },
  { column: 4, from: 13.5, to: 15 },
  { column: 2, from: 9.5, to: 10.5 },
];

const left = (column: number) => LABEL_WIDTH + column * COLUMN_WIDTH;
/**
 * Hour 13 lies at 30 + (13 - 9) * 38 = 182 pixels; fractions such as 9.5 fall between the lines.
 */
const top = (hour: number) => GRID.head + (hour - FIRST_HOUR) * GRID.row;

/** A meeting comes, and Orvo offers to record it. */
export function CalendarPicture() {
  const { currentLanguage } = useLanguage();
  const clock = useStageClock(undefined, undefined, STILL) % LOOP;
  return (
    <div className="absolute inset-0" aria-hidden style={{ opacity: 1 - stageEase((clock - FADE_AT) / 0.4) }}>
      <WeekGrid clock={clock} locale={currentLanguage} />
      <AlertPreview clock={clock} />
      <RecordingChipPicture
        time={clock}
        shown={stageEase((clock - CHIP_AT) / 0.35)}
        style={{ right: 16, top: 118 }}
      />
    </div>
  );
}

export function WeekGrid({ clock, locale }: { clock: number; locale: string }) {
  const { t } = useTranslation('onboarding');
  // An hour of the day as a fraction: 11.4 until the clock reaches 1.5, then eased to 13 at 2.4,
  // where it stays.
  const now = NOW_FROM + (NOW_TO - NOW_FROM) * stageEase((clock - NOW_AT) / 0.9);
  return (
    <div
      className="absolute overflow-hidden rounded-xl border border-(--stage-hair) bg-(--stage-card) text-[11px]"
      style={{ left: GRID.x, top: GRID.y, width: GRID.width, height: GRID.head + GRID.rows * GRID.row }}
    >
      <WeekLines locale={locale} />
      {OTHERS.map((event, index) => (
        <Block
          key={`${event.column} ${event.from}`}
          {...event}
          shown={stageEase((clock - 0.45 - 0.2 * index) / 0.4)}
        />
      ))}
      <Block {...MEETING} shown={stageEase((clock - 0.25) / 0.4)} label={t('calendar.exampleMeeting')} />
      <div
        className="absolute h-0.5 rounded-full bg-recording"
        style={{
          left: left(TODAY_COLUMN),
          width: COLUMN_WIDTH,
          top: top(now) - 1,
          opacity: stageEase((clock - NOW_AT + 0.3) / 0.3),
        }}
      />
    </div>
  );
}

/** What stays the same while time passes. */
const WeekLines = memo(function WeekLines({ locale }: { locale: string }) {
  const dayName = new Intl.DateTimeFormat(locale, { weekday: 'short' });
  // The 24-hour cycle keeps the afternoon hours short, 13 instead of 1 PM, so they fit the narrow
  // label column.
  const hourName = new Intl.DateTimeFormat(locale, { hour: 'numeric', hourCycle: 'h23' });
  return (
    <>
      {COLUMNS.map((column) => (
        <div
          key={column}
          className={cn(
            'absolute top-0 bottom-0 border-(--stage-hair) border-l text-center leading-[30px]',
            column === TODAY_COLUMN ? 'bg-(--stage-paper) font-semibold' : 'text-(--stage-soft)',
          )}
          style={{ left: left(column), width: COLUMN_WIDTH }}
        >
          {dayName.format(at(column, 12))}
        </div>
      ))}
      {Array.from({ length: GRID.rows }, (_, row) => FIRST_HOUR + row).map((hour) => (
        <div
          key={hour}
          className="absolute inset-x-0 border-(--stage-hair) border-t pt-0.5 pl-1.5 text-(--stage-soft) text-[10px]"
          style={{ top: top(hour) }}
        >
          {hourName.format(at(0, hour))}
        </div>
      ))}
    </>
  );
});

/**
 * Built from local parts and formatted in the local time zone, so the names do not shift with the
 * zone. Column 4 gives 5 January, a Friday.
 */
const at = (column: number, hour: number) =>
  new Date(MONDAY.getFullYear(), MONDAY.getMonth(), MONDAY.getDate() + column, hour);

/** An event of the week; the next one has a label. */
function Block({
  column,
  from,
  to,
  shown,
  label,
}: {
  column: number;
  from: number;
  to: number;
  shown: number;
  /**
   * Its presence also picks the strong colour.
   */
  label?: string;
}) {
  return (
    <div
      className={cn(
        'absolute overflow-hidden rounded-sm px-1 py-0.5 font-medium text-[10px] leading-tight',
        label ? 'bg-sky-600 text-white' : 'bg-sky-200',
      )}
      style={{
        left: left(column) + 2,
        width: COLUMN_WIDTH - 4,
        top: top(from) + 1,
        height: (to - from) * GRID.row - 2,
        opacity: shown,
      }}
    >
      {label}
    </div>
  );
}

/**
 * Coming and going are multiplied into one value, so the alert slides back to the right as it
 * fades. It is pressed from 4.3 to 4.55, just before it starts to go at 4.6.
 */
function AlertPreview({ clock }: { clock: number }) {
  return (
    <MeetingAlertPicture
      x={STAGE_WIDTH - ALERT_WIDTH * ALERT_SCALE - 6}
      y={16}
      scale={ALERT_SCALE}
      slide={40}
      shown={stageEase((clock - ALERT_AT) / 0.45) * (1 - stageEase((clock - ALERT_OUT_AT) / 0.3))}
      pressed={clock >= PRESS_AT && clock < PRESS_AT + 0.25}
    />
  );
}
