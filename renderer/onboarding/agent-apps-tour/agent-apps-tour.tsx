import { type ComponentType, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLanguage } from '#renderer/foundation/language/language.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { useStageClock } from '../stage/stage-clock.ts';
import { progress, SceneTime } from './scene-time.ts';
import { FixWordsScene, MeetingScene, SpeakersScene, SubtitlesScene, TranslateScene } from './scenes.tsx';

const SCENES = [
  { Scene: MeetingScene, label: 'sceneMeeting' },
  { Scene: SubtitlesScene, label: 'sceneSubtitles' },
  { Scene: FixWordsScene, label: 'sceneFixWords' },
  { Scene: SpeakersScene, label: 'sceneSpeakers' },
  { Scene: TranslateScene, label: 'sceneTranslate' },
] as const;

/** In seconds of a scene, of which this many pass in one second: nobody reads as fast as the apps write. */
const DURATION = 10;
const SPEED = 0.9;
/** Whoever wants less motion sees each scene at its end, and goes on to the next one by hand. */
const STILL = { at: (DURATION - 0.5) / SPEED };
/** What scenes are laid out for; the stage may be smaller. */
const STAGE_WIDTH = 640;

/** Shows again and again what an AI app does with the user's notes once it may. */
export function AgentAppsTour({ className }: { className?: string }) {
  const { t } = useTranslation('agentAppsTour');
  // Each run of a scene has a clock of its own, also when the same one begins anew.
  const [{ index, run }, setShown] = useState({ index: 0, run: 0 });
  const time = useStageClock(DURATION / SPEED, run, STILL) * SPEED;
  const isOver = time >= DURATION;
  const show = (next: number) => setShown((latest) => ({ index: next, run: latest.run + 1 }));
  useEffect(() => {
    if (isOver) setShown((latest) => ({ index: (latest.index + 1) % SCENES.length, run: latest.run + 1 }));
  }, [isOver]);
  return (
    <div className={cn('flex flex-col gap-1.5', className)}>
      <SceneStage Scene={SCENES[index]?.Scene ?? MeetingScene} time={time} />
      <div className="flex shrink-0 justify-center">
        {SCENES.map(({ label }, at) => (
          <button
            key={label}
            type="button"
            tabIndex={-1}
            aria-pressed={at === index}
            onClick={() => show(at)}
            className={cn(
              'relative min-w-0 truncate rounded-full px-2 py-0.5 text-[11px] text-muted-foreground hover:bg-accent',
              at === index && 'shrink-0 bg-accent text-foreground',
            )}
          >
            {at === index && (
              <span
                className="absolute inset-y-0 left-0 bg-primary/15"
                style={{ width: `${(time / DURATION) * 100}%` }}
              />
            )}
            <span className="relative">{t(label)}</span>
          </button>
        ))}
      </div>
    </div>
  );
}

/** A scene as it looks at one moment, as large as its place allows. */
export function SceneStage({ Scene, time }: { Scene: ComponentType; time: number }) {
  const { currentLanguage } = useLanguage();
  const stage = useRef<HTMLDivElement>(null);
  const [scale, setScale] = useState(1);
  useLayoutEffect(() => {
    const element = stage.current;
    if (!element) return;
    const measure = () => setScale(element.clientWidth / STAGE_WIDTH);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return (
    <div className="grid h-[280px] min-h-40 justify-center [container-type:size]">
      <div
        ref={stage}
        lang={currentLanguage}
        aria-hidden
        className="relative aspect-13/7 w-[min(100cqw,100cqh*13/7)] overflow-hidden rounded-lg bg-[radial-gradient(circle_at_30%_20%,#eef6ff,#c9dff5)] text-slate-800"
      >
        <div
          className="absolute top-0 left-0 aspect-13/7 origin-top-left"
          style={{
            width: STAGE_WIDTH,
            transform: `scale(${scale})`,
            opacity: progress(time, 0, 0.35) * (1 - progress(time, DURATION - 0.45, DURATION)),
          }}
        >
          <SceneTime value={time}>
            <Scene />
          </SceneTime>
        </div>
      </div>
    </div>
  );
}
