/*
 * Draws three ways to start a recording side by side and acts them out in turn: a button, a
 * shortcut and a meeting alert. FinishPicture turns the running time into one Moment and passes
 * it, or a way's own time from it, to the parts, so that pointer, keys, underline and chip stay in
 * step. The parts hold no state. Ways that are not among the turns are still drawn, but dimmed and
 * without being pressed.
 */
import { AudioLines } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { tappedModifier } from '#shared/shortcut.ts';
import { ALERT_WIDTH, MeetingAlertPicture, RecordingChipPicture } from '../calendar/pictures.tsx';
import { keyInWords, keysOf, macKeyWord } from '../shortcut/shortcut-art.tsx';
import { stageEase } from '../stage/stage-clock.ts';
import { COLUMNS, isPressed, isTapped, type Moment, momentOf, TAPS, TURN, WAYS, type Way } from './ways.ts';

const ALERT_SCALE = 0.42;
const ALERT_Y = 82;
/**
 * Centres the scaled alert on its column: 422 - 372 * 0.42 / 2 = 343.88.
 */
const ALERT_LEFT = COLUMNS.alert - (ALERT_WIDTH * ALERT_SCALE) / 2;

/** The ways to a recording at one moment. */
export function FinishPicture({
  time,
  turns,
  shortcut,
  canHearShortcuts,
  isMac,
}: {
  /**
   * In seconds, and free to run past the end of a loop, since momentOf wraps it.
   */
  time: number;
  /** Those that work now. */
  turns: readonly Way[];
  shortcut: string;
  /** Where no program may, there is nothing to turn on. */
  canHearShortcuts: boolean;
  isMac: boolean;
}) {
  // The chip comes 0.2 seconds after the first way's press and fades from 0.4 seconds before the
  // end of the loop, so the next round begins without it. It swells briefly when a later way is
  // pressed.
  const moment = momentOf(time, turns);
  const { clock, loop, sinceRecording, isPressedAgain, ownTime } = moment;
  const opacityOf = (way: Way) => (turns.includes(way) ? 1 : 0.4);
  return (
    <div className="absolute inset-0" aria-hidden>
      <div
        className="transition-transform duration-120"
        style={{ transform: isPressedAgain ? 'scale(1.12)' : undefined, transformOrigin: '485px 35px' }}
      >
        <RecordingChipPicture
          time={clock}
          shown={stageEase((sinceRecording - 0.2) / 0.3) * (1 - stageEase((clock - loop + 0.4) / 0.3))}
          style={{ right: 20, top: 20 }}
        />
      </div>
      <HomeRecordButton pressed={isPressed(ownTime('button'))} />
      <div className="absolute inset-0" style={{ opacity: opacityOf('shortcut') }}>
        <ShortcutKeys shortcut={shortcut} isMac={isMac} ownTime={ownTime('shortcut')} />
      </div>
      <div className="absolute inset-0" style={{ opacity: opacityOf('alert') }}>
        <MeetingAlertPicture
          x={ALERT_LEFT}
          y={ALERT_Y}
          scale={ALERT_SCALE}
          pressed={isPressed(ownTime('alert'))}
        />
      </div>
      <Pointer moment={moment} />
      {WAYS.map((way) => (
        <WayLabel
          key={way}
          way={way}
          isOff={!turns.includes(way)}
          isActive={moment.active === way}
          shortcut={shortcut}
          canHearShortcuts={canHearShortcuts}
          isMac={isMac}
        />
      ))}
      <Underline moment={moment} />
    </div>
  );
}

const HomeRecordButton = ({ pressed }: { pressed: boolean }) => (
  <div
    className="absolute top-[92px] grid h-9 w-18 place-items-center rounded-full bg-recording text-white"
    style={{
      left: COLUMNS.button,
      transform: `translateX(-50%) scale(${pressed ? 0.93 : 1})`,
      filter: pressed ? 'brightness(0.88)' : undefined,
    }}
  >
    <AudioLines className="size-4.5" />
  </div>
);

function ShortcutKeys({ shortcut, isMac, ownTime }: { shortcut: string; isMac: boolean; ownTime: number }) {
  // A shortcut is either one modifier tapped twice or keys held together, and this decides both
  // the timing and whether a finger is drawn.
  const isDoubleTap = tappedModifier(shortcut) !== null;
  // Tapped keys go down at 0.7 and 1.1 for 0.14 seconds, others once at 1.1 for 0.18. Without a
  // turn the own time is -1, which lies in neither range, so the keys stay up.
  const pressed = isDoubleTap ? isTapped(ownTime) : isPressed(ownTime);
  return (
    <div
      className="absolute top-[82px] flex w-[150px] -translate-x-1/2 justify-center gap-1"
      style={{ left: COLUMNS.shortcut }}
    >
      {keysOf(shortcut, isMac).map((key) => (
        <Keycap key={key} symbol={key} word={macKeyWord(key, isMac)} pressed={pressed} />
      ))}
      {isDoubleTap && <Fingertip ownTime={ownTime} />}
    </div>
  );
}

/**
 * The cap sinks by 2 pixels while its lower edge shrinks from 4 to 2, which together look like a
 * key going down. With a word the symbol moves to the upper corner and the word stands below it.
 */
const Keycap = ({ symbol, word, pressed }: { symbol: string; word?: string; pressed: boolean }) => (
  <span
    className="relative grid h-14 min-w-9 place-items-center rounded-lg border border-(--stage-hair) border-b-4 bg-(--stage-card) px-2 font-medium text-xs"
    style={{ transform: pressed ? 'translateY(2px)' : undefined, borderBottomWidth: pressed ? 2 : undefined }}
  >
    {word ? (
      <span className="flex h-full w-11 flex-col justify-between py-1">
        <span className="self-end">{symbol}</span>
        <span className="text-[10px]">{word}</span>
      </span>
    ) : (
      <span className={cn(symbol.length > 1 && 'min-w-9 text-center')}>{symbol}</span>
    )}
  </span>
);

/** Comes from above the key and touches it at each tap. */
function Fingertip({ ownTime }: { ownTime: number }) {
  // Fades in from 0.15 to 0.4 and out from 1.1 to 1.35, so it is still there for the second tap at
  // 1.1.
  const shown = stageEase((ownTime - 0.15) / 0.25) * (1 - stageEase((ownTime - 1.1) / 0.25));
  // 1 at the moment of contact, 0.04 seconds after each tap begins, and down to 0 within 0.13
  // seconds on either side. Between the taps, at 0.94, both terms are negative, and the 0 in the
  // maximum keeps the finger from rising above its hovering height.
  const touch = Math.max(0, ...TAPS.map((tap) => 1 - Math.abs(ownTime - (tap + 0.04)) / 0.13));
  // Pixels above the key: it sinks from 34 to a hovering height of 18 by 0.5 seconds, and contact
  // brings it to 0. The shadow below grows tighter and darker with it.
  const height = (34 - 16 * stageEase((ownTime - 0.15) / 0.35)) * (1 - touch);
  return (
    <span
      className="absolute top-[20px] h-7 w-5.5 rounded-full border border-black/10 bg-[#e8c4a8]"
      style={{
        opacity: shown,
        transform: `translateY(${-height}px)`,
        boxShadow: `0 ${2 + height / 2}px ${3 + height / 3}px rgb(0 0 0 / ${0.18 + 0.2 * touch})`,
      }}
    />
  );
}

/** The mouse's, for the ways that are clicked. */
function Pointer({ moment: { active, sinceTurn } }: { moment: Moment }) {
  // The shortcut needs no mouse, and before the first turn there is nothing to point at.
  if (active !== 'button' && active !== 'alert') return null;
  // The 306 and 46 are measured in the unscaled alert, so they are scaled like the alert itself
  // and follow it when its scale or place changes.
  const target =
    active === 'button'
      ? { x: COLUMNS.button + 9, y: 112 }
      : { x: ALERT_LEFT + 306 * ALERT_SCALE, y: ALERT_Y + 46 * ALERT_SCALE };
  // Falls from 1 to 0 between 0.1 and 0.8 seconds, so the pointer comes from the lower right and
  // rests on its target before the press at 1.1.
  const away = 1 - stageEase((sinceTurn - 0.1) / 0.7);
  // Gone by 2.1 seconds, before the turn ends at 2.4, so its jump to the next target is not seen.
  const shown = stageEase((sinceTurn - 0.1) / 0.2) * (1 - stageEase((sinceTurn - TURN + 0.5) / 0.2));
  return (
    <svg
      viewBox="0 0 16 22"
      className="absolute top-0 left-0 h-5.5 w-4 origin-top-left drop-shadow-sm"
      aria-hidden
      style={{
        opacity: shown,
        transform: `translate(${target.x + 36 * away}px, ${target.y + 78 * away}px) scale(${isPressed(sinceTurn) ? 0.86 : 1})`,
      }}
    >
      <path d="M1 1v16.5l4.2-3.8 2.7 6.6 3-1.3-2.7-6.4H14z" fill="#111" stroke="#fff" strokeWidth="1.2" />
    </svg>
  );
}

function WayLabel({
  way,
  isOff,
  isActive,
  shortcut,
  canHearShortcuts,
  isMac,
}: {
  way: Way;
  isOff: boolean;
  isActive: boolean;
  shortcut: string;
  canHearShortcuts: boolean;
  isMac: boolean;
}) {
  const { t } = useTranslation('onboarding');
  const keys = keysOf(shortcut, isMac);
  // Why the shortcut is off: it cannot be heard at all, or it is merely not turned on. Used only
  // when the way is off.
  const shortcutOff = canHearShortcuts ? 'finish.ways.shortcutOff' : 'finish.ways.shortcutUnavailable';
  // For each way a heading and a line below it; the way of this label picks its pair at the end. A
  // shortcut tapped twice is put into words, others are listed as keys, such as A + B.
  const texts = {
    button: [t('finish.ways.button'), t('finish.ways.buttonWhere')],
    shortcut: [
      tappedModifier(shortcut)
        ? t('finish.ways.shortcutTwice', { key: keyInWords(keys[0] ?? '', isMac) })
        : keys.join(' + '),
      t(isOff ? shortcutOff : 'finish.ways.shortcutWhere'),
    ],
    alert: [t('finish.ways.alert'), t(isOff ? 'finish.ways.alertOff' : 'finish.ways.alertWhere')],
  }[way];
  return (
    <div
      className="absolute top-[168px] w-[150px] -translate-x-1/2 text-center text-xs leading-tight"
      style={{ left: COLUMNS[way], opacity: isOff ? 0.4 : isActive ? 1 : 0.5 }}
    >
      <p className="font-semibold text-sm leading-tight">{texts[0]}</p>
      <p className="mt-1 text-(--stage-soft)">{texts[1]}</p>
    </div>
  );
}

/** Glides to the way whose turn it is. */
function Underline({ moment: { active, previous, sinceTurn } }: { moment: Moment }) {
  if (!active) return null;
  // The first turn has no previous way, so start and end are the same and the line appears in
  // place.
  const from = COLUMNS[previous ?? active];
  // From button to shortcut it runs from 92 to 258 in 0.35 seconds; halfway through the easing it
  // is at 175.
  const x = from + (COLUMNS[active] - from) * stageEase(sinceTurn / 0.35);
  return (
    <div className="absolute top-[234px] h-0.5 w-10 rounded-full bg-recording" style={{ left: x - 20 }} />
  );
}
