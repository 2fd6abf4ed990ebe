/*
 * Draws the picture beside one chapter of the tour from its progress `k` alone; no state or timer
 * is kept here. `ChapterPanel` picks the picture, which turns `k` into widths and opacities
 * through `stageEase` and into partly typed text through `typedPart`. Before its span a piece is
 * hidden or empty, and after it the piece stays complete. A chapter lasts five seconds, so 1 of
 * `k` is 2.5 seconds.
 */
import { Circle, FileText } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { AgentAppLogo } from '#renderer/settings/agent-apps/agent-app-logo.tsx';
import { getSpeakerColor } from '#renderer/transcript/speakers/speaker-color.ts';
import { stageEase } from '../stage/stage-clock.ts';
import { type Chapter, typedPart } from './tour-time.ts';

/** Of the time that they speak, in percent. */
const SPEAKER_SHARE = [48, 33, 19];
/**
 * `text` is a translation key and the React key as well. The second line begins at 1.3, just after
 * the first is typed out at 1.25. At k = 0.75 the first has (0.75 - 0.25) / 1, half of its
 * letters.
 */
const LINES = [
  { speaker: 1, time: '13:25:37', text: 'transcript1', from: 0.25, to: 1.25 },
  { speaker: 2, time: '13:25:59', text: 'transcript2', from: 1.3, to: 1.75 },
] as const;
/**
 * The class names stand here whole because Tailwind finds them by scanning the source; names
 * joined from parts would get no style.
 */
const ACTIONS = [
  { text: 'action1', who: 'who1', tint: 'bg-sky-100 text-sky-800' },
  { text: 'action2', who: 'who2', tint: 'bg-amber-100 text-amber-800' },
  { text: 'action3', who: 'who3', tint: 'bg-emerald-100 text-emerald-800' },
] as const;

/** A chapter's own picture, `k` of it told; a chapter takes from 0 to 2. */
export function ChapterPanel({ chapter, k }: { chapter: Chapter; k: number }) {
  // `PICTURES` is declared further down, which works because it is read while rendering, after the
  // module has loaded. Another chapter is another component, so React mounts its picture anew.
  const Picture = PICTURES[chapter];
  return <Picture k={k} />;
}

const PICTURES: Record<Chapter, (props: { k: number }) => ReactNode> = {
  transcript: TranscriptPicture,
  summary: SummaryPicture,
  question: QuestionPicture,
  apps: AppsPicture,
};

const useDemo = () => useTranslation('onboarding', { keyPrefix: 'tour.demo' }).t;

function TranscriptPicture({ k }: { k: number }) {
  const t = useDemo();
  // The bars are full grown at k = 0.6. At 0.3 the ease stands at one half, so the bar of 48 takes
  // 24% of its column.
  const grown = stageEase(k / 0.6);
  return (
    <>
      <Heading>{t('speakerShare')}</Heading>
      <div className="mb-2 grid gap-1">
        {SPEAKER_SHARE.map((share, index) => (
          <div key={share} className="grid grid-cols-[54px_1fr_auto] items-center gap-1.5">
            <span className="truncate">{t('speaker', { n: index + 1 })}</span>
            <span
              className="h-1.5 rounded-full"
              style={{ width: `${share * grown}%`, backgroundColor: getSpeakerColor(index + 1).color }}
            />
            <span className="w-6 whitespace-nowrap text-right text-(--stage-soft) tabular-nums">
              {share}%
            </span>
          </div>
        ))}
      </div>
      {LINES.map(({ speaker, time, text, from, to }) => (
        <div key={text} className="mb-1.5 flex gap-1.5" style={{ opacity: stageEase((k - from) / 0.15) }}>
          <span
            className="grid size-4 shrink-0 place-items-center rounded-full font-semibold text-[8px]"
            style={getSpeakerColor(speaker)}
          >
            {speaker}
          </span>
          <span className="min-w-0">
            <span className="font-semibold">{t('speaker', { n: speaker })}</span>{' '}
            <span className="text-(--stage-soft) tabular-nums">{time}</span>
            <span className="block">{typedPart(t(text), k, from, to)}</span>
          </span>
        </div>
      ))}
    </>
  );
}

/**
 * The text is typed from 0.1 to 0.9, the second heading fades in until 1.1 and the rows start at
 * 1. The paragraph's minimum height keeps room for it while it is still empty.
 */
function SummaryPicture({ k }: { k: number }) {
  const t = useDemo();
  return (
    <>
      <Heading>{t('summaryHeading')}</Heading>
      <p className="mb-2 min-h-[52px] border-(--stage-hair) border-l-2 pl-2">
        {typedPart(t('summary'), k, 0.1, 0.9)}
      </p>
      <Heading opacity={stageEase((k - 0.9) / 0.2)}>{t('actionsHeading')}</Heading>
      <ActionRows k={k} from={1} />
    </>
  );
}

/**
 * The question is there by 0.3, the answer is typed from 0.35 to 0.8, the rows run from 0.85 to
 * 1.41 and the note comes from 1.5 to 1.7. When one span moves, those after it have to follow.
 */
function QuestionPicture({ k }: { k: number }) {
  const t = useDemo();
  return (
    <>
      <p
        className="mb-2 ml-auto w-fit max-w-[90%] rounded-lg bg-(--stage-paper) px-2 py-1"
        style={{ opacity: stageEase(k / 0.3) }}
      >
        {t('question')}
      </p>
      <div style={{ opacity: stageEase((k - 0.35) / 0.15) }}>
        <p className="mb-1.5 min-h-[13px]">{typedPart(t('answer'), k, 0.35, 0.8)}</p>
        <ActionRows k={k} from={0.85} />
        <span
          className="mt-2 inline-flex max-w-full items-center gap-1 rounded-md border border-(--stage-hair) px-1.5 py-0.5"
          style={{ opacity: stageEase((k - 1.5) / 0.2) }}
        >
          <FileText className="size-2.5 shrink-0 text-(--stage-soft)" aria-hidden />
          <span className="truncate">{t('noteTitle')}</span>
        </span>
      </div>
    </>
  );
}

function AppsPicture({ k }: { k: number }) {
  const t = useDemo();
  const apps = [
    { name: 'Claude', choice: 'claude' },
    { name: 'ChatGPT', choice: 'codex' },
  ] as const;
  return apps.map(({ name, choice }, index) => (
    <div
      key={name}
      className="mb-1.5 flex items-center gap-2 rounded-md border border-(--stage-hair) px-2 py-1.5"
      style={{ opacity: stageEase((k - 0.2 * index) / 0.4) }}
    >
      <AgentAppLogo choice={choice} className="size-4" />
      <span className="font-semibold">{name}</span>
      <span className="ml-auto text-(--stage-soft)">{t('connected')}</span>
    </div>
  ));
}

/**
 * Each row starts 0.18 after the one above and takes 0.2. With `from` = 1 the third begins at 1.36
 * and is full at 1.56. Hidden rows already take their space, so nothing jumps.
 */
function ActionRows({ k, from }: { k: number; from: number }) {
  const t = useDemo();
  return ACTIONS.map(({ text, who, tint }, index) => (
    <div
      key={text}
      className="mb-1 flex items-start gap-1.5"
      style={{ opacity: stageEase((k - from - 0.18 * index) / 0.2) }}
    >
      <Circle className="mt-0.5 size-2.5 shrink-0 text-(--stage-soft)" aria-hidden />
      <span className="min-w-0 flex-1">{t(text)}</span>
      <span className={`shrink-0 rounded-full px-1.5 ${tint}`}>{t(who)}</span>
    </div>
  ));
}

/**
 * Without `opacity` the style's value is undefined, which React leaves out, so the heading is
 * fully visible.
 */
function Heading({ opacity, children }: { opacity?: number; children: string }) {
  return (
    <p className="mb-1 font-semibold text-(--stage-soft)" style={{ opacity }}>
      {children}
    </p>
  );
}
