/*
 * Draws the step from the phase that `useSpeechModelDownload` reports and keeps no state of its
 * own. "checking" and "installed" draw nothing, "cloud" has its own screen, and the other phases
 * share a layout whose title, text and buttons change. While a download runs, the three lines and
 * the percentage are two views of the same `progress`. A download that finishes here waits for a
 * press, whereas a model found installed ends the step by itself.
 */
import { ArrowUpRight, Check, Cloud, Download, Gamepad2 } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { formatModelSize } from '#renderer/models/model-size.ts';
import {
  StepBody,
  StepButtons,
  StepFooter,
  StepMainButton,
  StepNote,
  StepTitle,
} from '../stage/step-parts.tsx';
import { StepStage } from '../stage/step-stage.tsx';
import type { StepProps } from '../steps.tsx';
import { lineFill } from './line-fill.ts';
import { useSpeechModelDownload } from './use-speech-model-download.ts';

/**
 * Translation keys in the order they fill, as the index is the line that `lineFill` gets. At a
 * progress of 0.5 the fills are 1, 0.5 and 0.
 */
const LINES = ['speech.line1', 'speech.line2', 'speech.line3'] as const;

/** The maker's website has a small game; without a website there is none. */
const website = URL.parse(bootstrap.website);

/**
 * Offers the large speech model, without which Orvo hears as well, but makes more mistakes. "Later" leaves a running
 * download to itself; the settings show how far it is.
 */
export function SpeechStep({ onComplete }: StepProps) {
  const { t, i18n } = useTranslation('onboarding');
  const { phase, progress, size, download, retry } = useSpeechModelDownload();
  // biome-ignore lint/correctness/useExhaustiveDependencies: what `onComplete` does stays the same
  useEffect(() => {
    // "installed" means that the hook has not seen the model missing. One that arrives after that
    // is reported as "done" and doesn't end the step here, so the user sees that it has come.
    if (phase === 'installed') onComplete();
  }, [phase]);
  // Nothing is drawn while it is unknown whether there is something to offer, so the offer doesn't
  // flash up before an immediate end. The return stands below the hooks, which have to run in each
  // phase.
  if (phase === 'checking' || phase === 'installed') return null;
  if (phase === 'cloud') return <CloudSpeech onComplete={onComplete} />;

  // Capped before it is rounded, so a progress above 1 still reads 100; 0.376 reads 38.
  const percent = Math.round(Math.min(progress, 1) * 100);
  // The lines are filled outright when done: the hook turns a missing progress into 0, which would
  // empty them again.
  const isDone = phase === 'done';
  const isDownloading = phase === 'downloading';
  const title = isDone ? 'speech.doneTitle' : phase === 'error' ? 'speech.failedTitle' : 'speech.title';
  // Just these two phases have a text. The check before `body[phase]` narrows the phase to these
  // keys, so a new phase with a text needs an entry here and a place in that check.
  const body = { idle: 'speech.body', error: 'speech.failedDescription' } as const;
  return (
    <>
      <StepStage size="full">
        <div className="flex h-full flex-col items-center justify-center gap-1 px-6 text-center">
          {LINES.map((line, index) => (
            <FillingLine key={line} fill={isDone ? 1 : lineFill(progress, index)}>
              {t(line)}
            </FillingLine>
          ))}
          <Caption percent={isDownloading ? percent : undefined} isDone={isDone} />
        </div>
      </StepStage>
      <StepTitle>{t(title)}</StepTitle>
      {(phase === 'idle' || phase === 'error') && <StepBody>{t(body[phase])}</StepBody>}
      {isDownloading && website && <GameLink website={website} />}
      <StepFooter>
        <StepButtons>
          {!isDone && (
            <Button variant="secondary" size="lg" onClick={() => onComplete()}>
              {t('later')}
            </Button>
          )}
          {phase === 'idle' && (
            <StepMainButton onClick={() => void download()}>
              <Download aria-hidden />
              {t('speech.download')}
              {size > 0 && ` · ${formatModelSize(size, i18n.language)}`}
            </StepMainButton>
          )}
          {isDownloading && (
            <Button size="lg" disabled className="tabular-nums">
              {t('speech.downloading', { percent })}
            </Button>
          )}
          {phase === 'error' && <StepMainButton onClick={retry}>{t('speech.retry')}</StepMainButton>}
          {isDone && <StepMainButton onClick={() => onComplete()}>{t('speech.next')}</StepMainButton>}
        </StepButtons>
      </StepFooter>
    </>
  );
}

/**
 * For the phase "cloud", where there is nothing to download: no progress, no "Later", just one
 * button that leads on.
 */
function CloudSpeech({ onComplete }: StepProps) {
  const { t } = useTranslation('onboarding');
  return (
    <>
      <StepStage size="full">
        <Cloud
          aria-hidden
          strokeWidth={1.25}
          className="absolute inset-0 m-auto size-32 text-(--stage-soft)"
        />
      </StepStage>
      <StepTitle>{t('speech.cloudTitle')}</StepTitle>
      <StepBody>{t('speech.cloudDescription')}</StepBody>
      <StepNote>{t('speech.cloudNote')}</StepNote>
      <StepFooter>
        <StepButtons>
          <StepMainButton onClick={() => onComplete()}>{t('speech.next')}</StepMainButton>
        </StepButtons>
      </StepFooter>
    </>
  );
}

/** Grey, with the same text in ink over it, as far as it is filled. */
function FillingLine({ fill, children }: { fill: number; children: string }) {
  // The upper copy is cut from the right: a fill of 0.25 hides 75% of its width. Both copies need
  // the same text and must not wrap, or the ink would not lie on the grey. The upper one is hidden
  // from screen readers, which would otherwise read the line twice. The transition smooths the
  // jumps between two reports of progress.
  return (
    <span className="relative whitespace-nowrap font-bold text-4xl text-(--stage-hair) leading-tight">
      {children}
      <span
        aria-hidden
        className="absolute inset-0 text-(--stage-ink) transition-[clip-path] duration-400 ease-linear"
        style={{ clipPath: `inset(0 ${(1 - fill) * 100}% 0 0)` }}
      >
        {children}
      </span>
    </span>
  );
}

/** With a percentage while there is one. */
function Caption({ percent, isDone }: { percent: number | undefined; isDone: boolean }): ReactNode {
  const { t } = useTranslation('onboarding');
  const look = 'mt-4 flex items-center gap-1 text-sm tabular-nums';
  // Compared with undefined because 0 is a percentage too: a download that has just begun must
  // show 0% and be a progress bar.
  if (percent === undefined)
    return (
      <span className={cn(look, !isDone && 'text-(--stage-soft)')}>
        {t('speech.model')}
        {isDone && <Check className="size-4" aria-hidden />}
      </span>
    );
  return (
    <span
      role="progressbar"
      aria-label={t('speech.model')}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
      className={cn(look, 'text-(--stage-soft)')}
    >
      {t('speech.model')} · {percent}%
    </span>
  );
}

/**
 * Takes a parsed address, so the caller has to check for null first.
 */
function GameLink({ website }: { website: URL }) {
  const { t, i18n } = useTranslation('onboarding');
  // The leading slash puts the path at the root of the site, whatever path `website` has: with the
  // language "de" it is `/de/game`. A failure is logged and changes nothing in the step.
  const open = () =>
    void api.app
      .openExternal(new URL(`/${i18n.language}/game`, website).href)
      .catch((error) => console.error('[SpeechStep] The game could not be opened:', error));
  return (
    <Button variant="secondary" size="sm" className="mx-auto mt-3" onClick={open}>
      <Gamepad2 aria-hidden />
      {t('speech.game')}
      <ArrowUpRight aria-hidden />
    </Button>
  );
}
