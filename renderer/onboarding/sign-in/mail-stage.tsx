/*
 * Draws the picture of a code flying from the app's icon to a mailbox. The stage clock supplies a
 * time, mailMoment turns it and the sent flag into the state of the dot, ring and badge, and the
 * markup only places them. Nothing about the animation is stored here, so changes to its timing
 * belong in mail-time.ts.
 */
import { Mail } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { OrvoAppIcon } from '#renderer/kit/orvo-app-icon.tsx';
import { useStageClock } from '../stage/stage-clock.ts';
import { StepStage } from '../stage/step-stage.tsx';
import { CURVE, mailMoment, STAGE_SECONDS } from './mail-time.ts';

/**
 * The four points have to stay in this order: start, two control points and end of a cubic Bézier
 * curve. They are in the units of the 520 by 200 view box, while the dot is placed in pixels, so
 * line and dot match only while the stage is 200 pixels high.
 */
const [FROM, BEND, OTHER_BEND, TO] = CURVE.map(({ x, y }) => `${x} ${y}`);

/** The code on its way from Orvo to the user's mailbox. */
export function MailStage({ sent, email }: { sent: boolean; email: string }) {
  const { t } = useTranslation('onboarding');
  // Until sent is true there is no dot and the badge has scale 0. At a time of 1.2 the dot is gone
  // and the email replaces the sending text, while the badge is still at 0 and grows afterwards.
  const { dot, hasArrived, ring, badge } = mailMoment(sent, useStageClock(STAGE_SECONDS, sent));
  return (
    <StepStage>
      <div className="absolute inset-0 bg-[radial-gradient(circle_at_70%_45%,color-mix(in_oklab,var(--recording)_10%,transparent),transparent_55%)]" />
      <div className="-translate-x-1/2 absolute inset-y-0 left-1/2 w-[520px]">
        <svg viewBox="0 0 520 200" aria-hidden="true" className="absolute inset-0 size-full">
          <path
            d={`M ${FROM} C ${BEND}, ${OTHER_BEND}, ${TO}`}
            fill="none"
            stroke="var(--stage-hair)"
            strokeWidth="1.2"
            strokeDasharray="1.5 5"
            strokeLinecap="round"
          />
        </svg>
        <div className="absolute top-[62px] left-[130px] grid size-[60px] place-items-center rounded-2xl bg-(--stage-card) shadow-md">
          <OrvoAppIcon className="size-9" />
        </div>
        <div
          className="absolute top-[62px] left-[330px] size-[60px] rounded-full border-2 border-recording"
          style={{ transform: `scale(${ring.scale})`, opacity: ring.opacity }}
        />
        <div className="absolute top-[62px] left-[330px] grid size-[60px] place-items-center rounded-full bg-(--stage-card) shadow-md">
          <Mail className="size-6" aria-hidden />
        </div>
        {dot && (
          <span
            className="-translate-1/2 absolute size-3 rounded-full bg-recording ring-4 ring-recording/20"
            style={{ left: dot.x, top: dot.y }}
          />
        )}
        <span
          className="absolute top-[66px] left-[376px] size-2.5 rounded-full bg-recording"
          style={{ transform: `scale(${badge})` }}
        />
        <p
          className={cn(
            'absolute inset-x-6 top-[142px] truncate text-center text-sm',
            !hasArrived && 'text-(--stage-soft)',
          )}
        >
          {hasArrived ? email : t('signin.stageSending')}
        </p>
      </div>
    </StepStage>
  );
}
