/*
 * Paints the moving picture of the app's window. `TourStage` reads the stage clock, `tourMoment`
 * turns that time into a chapter, its progress and an opacity, and `ChapterPanel` draws them,
 * while `Sunlight` sways by the same time. The side list and the note don't depend on the time and
 * are memoized, so a tick passes them by. The whole picture is hidden from screen readers.
 */
import { FileText } from 'lucide-react';
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { useStageClock } from '../stage/stage-clock.ts';
import { ChapterPanel } from './chapter-panel.tsx';
import { CHAPTERS, SECONDS_PER_CHAPTER, tourMoment } from './tour-time.ts';

/** Each chapter stands there written, until it is the next one's turn. */
const STILL = { at: SECONDS_PER_CHAPTER - 0.2, every: SECONDS_PER_CHAPTER };

/** Orvo's window in the morning sun, telling what it does. */
export function TourStage() {
  const { t } = useTranslation('onboarding');
  // `STILL` names a moment at 4.8 of a chapter's 5 seconds. There `k` is 2 * 4.8 / 5 = 1.92, when
  // the pictures are written out, and the fade-out, which takes the last 0.16 seconds, hasn't
  // begun. A longer fade-out or later texts would need another moment.
  const time = useStageClock(undefined, undefined, STILL);
  // `opacity` goes to the chapter's picture alone. The tabs above it stay fully visible, and their
  // highlight jumps when the chapter changes.
  const { chapter, k, opacity } = tourMoment(time);
  return (
    <div aria-hidden className="absolute inset-0 overflow-hidden">
      <Sunlight time={time} />
      <div className="absolute inset-x-[22px] top-[18px] -bottom-[14px] flex flex-col overflow-hidden rounded-xl border border-white/70 bg-white/80 text-[10px] leading-[1.35] shadow-xl">
        <div className="flex h-5 shrink-0 items-center gap-1 px-2.5">
          {['bg-red-300', 'bg-amber-300', 'bg-emerald-300'].map((colour) => (
            <span key={colour} className={`size-1.5 rounded-full ${colour}`} />
          ))}
        </div>
        <div className="flex min-h-0 flex-1">
          <SideNotes />
          <NoteBody />
          <div className="flex w-[42%] shrink-0 flex-col border-(--stage-hair) border-l bg-white/80 p-2">
            <div className="mb-2 flex shrink-0 gap-0.5 overflow-hidden rounded-md bg-(--stage-paper) p-0.5">
              {CHAPTERS.map((name) => (
                <span
                  key={name}
                  className={cn(
                    'whitespace-nowrap rounded px-1 py-0.5 text-[9px]',
                    name === chapter ? 'bg-white font-semibold shadow-sm' : 'text-(--stage-soft)',
                  )}
                >
                  {t(`tour.chapter.${name}`)}
                </span>
              ))}
            </div>
            <div style={{ opacity }}>
              <ChapterPanel chapter={chapter} k={k} />
            </div>
          </div>
        </div>
      </div>
    </div>
  );
}

/**
 * `x` and `y` are the centre in percent of the box, and `size` is where along the gradient's
 * radius the colour has run out. Being transparent from there on, a light lets what lies beneath
 * it show.
 */
const light = (x: number, y: number, size: number, colour: string) =>
  `radial-gradient(circle at ${x}% ${y}%, ${colour}, transparent ${size}%)`;
const SKY = 'linear-gradient(oklch(0.94 0.04 75), oklch(0.88 0.05 245))';
/**
 * Each inner pair is one layer whose two lights move together. A pair's first string is also its
 * React key, so the two pairs must not begin with the same light.
 */
const LIGHTS = [
  [light(12, 8, 46, 'oklch(0.95 0.07 85 / 0.9)'), light(28, 92, 50, 'oklch(0.9 0.05 230 / 0.8)')],
  [light(88, 16, 42, 'oklch(0.93 0.05 55 / 0.7)'), light(82, 88, 48, 'oklch(0.88 0.06 255 / 0.8)')],
];

/**
 * Four soft lights that sway slowly, two one way and two the other. They are drawn once and only moved: drawn anew for each
 * frame they would keep a computer without a graphics card busy.
 */
function Sunlight({ time }: { time: number }) {
  // Sways between -6 and 6 percent, once round in 4π, about 12.6 seconds. At π seconds the first
  // layer stands at 6% and the second at -6%.
  const drift = 6 * Math.sin(0.5 * time);
  return (
    <div className="absolute inset-0" style={{ background: SKY }}>
      {LIGHTS.map((lights, index) => (
        <div
          key={lights[0]}
          className="absolute inset-y-0 -inset-x-[6%] will-change-transform"
          style={{
            background: lights.join(', '),
            transform: `translateX(${(index === 0 ? drift : -drift).toFixed(2)}%)`,
          }}
        />
      ))}
    </div>
  );
}

/**
 * It has no props, so `memo` keeps it from rendering again with each tick of `TourStage`; its own
 * translation hook can still do so. The dates are React keys and must differ in every language.
 */
const SideNotes = memo(function SideNotes() {
  const { t } = useTranslation('onboarding', { keyPrefix: 'tour.demo' });
  const notes = [
    [t('date1'), t('noteTitle')],
    [t('date2'), t('note2')],
    [t('date3'), t('note3')],
  ] as const;
  return (
    <div className="w-[92px] shrink-0 border-(--stage-hair) border-r p-1.5">
      {notes.map(([date, title], index) => (
        <div key={date} className={cn('mb-1 rounded-md px-1.5 py-1', index === 0 && 'bg-(--stage-paper)')}>
          <div className="text-(--stage-soft) text-[8px]">{date}</div>
          <div className="flex items-center gap-1">
            <FileText className="size-2.5 shrink-0 text-(--stage-soft)" />
            <span className="truncate">{title}</span>
          </div>
        </div>
      ))}
    </div>
  );
});

/**
 * Takes its title and summary from the same keys as the chapter pictures, so a changed text
 * changes in both places.
 */
const NoteBody = memo(function NoteBody() {
  const { t } = useTranslation('onboarding', { keyPrefix: 'tour.demo' });
  return (
    <div className="min-w-0 flex-1 p-2.5 opacity-45">
      <p className="font-bold text-[13px] leading-tight">{t('noteTitle')}</p>
      <p className="mt-0.5 mb-2 text-(--stage-soft) italic">{t('noteMeta')}</p>
      <p className="mb-0.5 font-semibold">{t('summaryHeading')}</p>
      <p className="mb-2 border-(--stage-hair) border-l-2 pl-1.5">{t('summary')}</p>
      <p className="mb-0.5 font-semibold">{t('discussionHeading')}</p>
      <p>• {t('discussion1')}</p>
      <p>• {t('discussion2')}</p>
    </div>
  );
});
