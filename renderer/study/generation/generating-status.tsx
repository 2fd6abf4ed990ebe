/*
 * Shows a line with a spinner that tells which stage a quiz has reached. `useShownStage` lets the
 * visible stage lag behind the real progress, so that a stage can be read before the next replaces
 * it, and `useSmoothPlace` slides the centred line when its width changes. The text is there
 * twice: plain for screen readers, and animated for the eye.
 */
import { LoaderCircle } from 'lucide-react';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { RollingText } from './rolling-text.tsx';
import {
  isSameStudyStage,
  nextStage,
  STUDY_STAGE_MIN_HOLD_MS,
  type StudyProgress,
  type StudyStage,
  stageHolds,
  studyStageFor,
} from './stages.ts';

/** How far a quiz is that is being made. */
export function StudyGeneratingStatus({ progress }: { progress: StudyProgress | undefined }) {
  const { t } = useTranslation('study');
  const stage = useShownStage(progress);
  const pair = useSmoothPlace();
  const text =
    stage.name === 'writing'
      ? t('create.progress', { done: stage.done, total: stage.total })
      : t(stage.name === 'starting' ? 'create.generatingStarted' : 'create.readingNotes');
  return (
    <div role="status" className="flex h-10 items-center justify-center text-muted-foreground text-sm">
      <span className="sr-only">{text}</span>
      <span ref={pair} aria-hidden className="flex items-center gap-2">
        <LoaderCircle className="size-4 animate-spin" />
        <RollingText text={text} />
      </span>
    </div>
  );
}

function useShownStage(progress: StudyProgress | undefined): StudyStage {
  const [shown, setShown] = useState(() => ({
    stage: { name: 'starting' } as StudyStage,
    since: performance.now(),
  }));
  const target = studyStageFor(progress);
  const isThere = isSameStudyStage(shown.stage, target);
  // Lets a waiting timer read the target as it is when it fires: if the count goes from 2 to 4
  // during the wait, the timer sees 4.
  const next = useRef(target);
  next.current = target;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a newer count is taken when the time comes
  useEffect(() => {
    if (isThere) return;
    const held = performance.now() - shown.since;
    // Waits for what is left of the hold time; a stage that was shown long enough, or doesn't
    // hold, gives way with a delay of 0.
    const delay = stageHolds(shown.stage) ? Math.max(0, STUDY_STAGE_MIN_HOLD_MS - held) : 0;
    const timer = setTimeout(() => {
      setShown({ stage: nextStage(shown.stage, next.current), since: performance.now() });
    }, delay);
    return () => clearTimeout(timer);
  }, [shown, isThere, target.name]);
  return shown.stage;
}

/** Lets an element that is centred move when its width changes, instead of jumping. */
function useSmoothPlace() {
  const element = useRef<HTMLSpanElement>(null);
  const left = useRef<number>(undefined);
  // Without a dependency list it measures after each commit, before paint. If the left edge goes
  // from 100 to 90, `moved` is 10: the line starts 10px to the right, at its old place, and eases
  // to the new one. The first run has no old place and yields 0.
  useLayoutEffect(() => {
    const now = element.current?.offsetLeft ?? 0;
    const moved = (left.current ?? now) - now;
    left.current = now;
    if (moved === 0 || matchMedia('(prefers-reduced-motion: reduce)').matches) return;
    element.current?.animate(
      { transform: [`translateX(${moved}px)`, 'none'] },
      { duration: 300, easing: 'ease-out' },
    );
  });
  return element;
}
